/*
 * Registers the attachment dialog, whose module is imported only on demand.
 */
import { dialogs } from '../../main/modals/dialog'

export default dialogs({
  attachments: () => import('./AttachmentModal'),
})
