/*
 * Names the dialogs that have to do with groups and gives each a loader. The loaders are dynamic
 * imports, so the code of a dialog is fetched only when its loader is called.
 */
import { dialogs } from '../main/modals/dialog'

/**
 * Adds to the interface of the other module the values that these dialogs are opened with. It
 * exists for type checking only.
 */
declare module '../../app/modals' {
  interface Modals {
    editGroup: { gid: number }
    inviteUser: { gid: number }
    inviteUserByLink: { gid: number }
    setNetworkMemberRole: { gid: number; uid: number }
    /**
     * Without a page none is asked for; 'transfer' is the only one that can be named.
     */
    dialogManagement: { gid: number; page?: 'transfer' }
    groupBlockedUsers: { gid: number }
    reactionsLimit: { gid: number }
  }
}

export default dialogs({
  createGroup: () => import('./create/CreateGroupModal'),
  dialogInfo: () => import('./info/DialogInfoModal'),
  dialogManagement: () => import('./manage/DialogManagementModal'),
  editGroup: () => import('./edit/EditGroupModal'),
  groupBlockedUsers: () => import('./manage/GroupBlockedUsersModal'),
  inviteUser: () => import('./invite/InviteUserModal'),
  inviteUserByLink: () => import('./invite/InviteUserByLinkModal'),
  reactionsLimit: () => import('./manage/ReactionsLimitModal'),
  selectGroupType: () => import('./create/SelectGroupTypeModal'),
  setNetworkMemberRole: () => import('./members/SetNetworkMemberRoleModal'),
  userSelection: () => import('./people-selection/UserSelectionModal'),
})
