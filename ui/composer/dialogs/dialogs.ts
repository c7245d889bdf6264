import { dialogs } from '../../main/modals/dialog'

export default dialogs({
  deleteMessage: () => import('./DeleteMessageModal'),
  deleteMultipleMessages: () => import('./DeleteMultipleMessagesModal'),
})
