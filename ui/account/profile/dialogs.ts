/*
 * Ties the name editProfile to a module imported on demand.
 */
import { dialogs } from '../../main/modals/dialog'

export default dialogs({
  editProfile: () => import('./EditProfileModal'),
})
