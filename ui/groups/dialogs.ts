import { dialogs } from '../main/modals/dialog'

export default dialogs({
  selectGroupType: () => import('./create/SelectGroupTypeModal'),
  createGroup: () => import('./create/CreateGroupModal'),
  userSelection: () => import('./people-selection/UserSelectionModal'),
})
