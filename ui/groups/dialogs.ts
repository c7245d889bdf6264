import { dialogs } from '../main/modals/dialog'

declare module '../../app/modals' {
  interface Modals {
    editGroup: { gid: number }
    inviteUser: { gid: number }
    inviteUserByLink: { gid: number }
    setNetworkMemberRole: { gid: number; uid: number }
    dialogManagement: { gid: number }
    groupBlockedUsers: { gid: number }
    reactionsLimit: { gid: number }
  }
}

export default dialogs({
  createGroup: () => import('./create/CreateGroupModal'),
  dialogInfo: () => import('./info/DialogInfoModal'),
  dialogManagement: () => import('./manage/ManagementModal'),
  editGroup: () => import('./edit/EditGroupModal'),
  groupBlockedUsers: () => import('./manage/BlockedMembersModal'),
  inviteUser: () => import('./invite/InviteUserModal'),
  inviteUserByLink: () => import('./invite/InviteByLinkModal'),
  reactionsLimit: () => import('./manage/ReactionsLimitModal'),
  selectGroupType: () => import('./create/SelectGroupTypeModal'),
  setNetworkMemberRole: () => import('./members/NetworkMemberRoleModal'),
  userSelection: () => import('./people-selection/UserSelectionModal'),
})
