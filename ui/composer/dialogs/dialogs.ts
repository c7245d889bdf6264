/*
 * Maps the name of each dialog to a function that imports its component, so a dialog's code is
 * requested only when that function is called.
 */
import { dialogs } from '../../main/modals/dialog'

export default dialogs({
  deleteMessage: () => import('./DeleteMessageModal'),
  deleteMultipleMessages: () => import('./DeleteMultipleMessagesModal'),
  forward: () => import('./ForwardModal'),
  locationPicker: () => import('./LocationPickerModal'),
  prompt: () => import('./PromptModal'),
  reactions: () => import('./ReactionsModal'),
  shareContact: () => import('./ShareContactModal'),
  stickerPacks: () => import('./StickerPacksModal'),
  warning: () => import('./WarningModal'),
  warningWithTwoButtons: () => import('./WarningWithTwoButtonsModal'),
})
