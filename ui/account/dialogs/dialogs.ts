import { dialogs } from '../../main/modals/dialog'

export default dialogs({
  confirm: () => import('./ConfirmModal'),
  info: () => import('./InfoModal'),
})
