/*
 * Registers the media viewer, whose module comes by dynamic import.
 */
import { dialogs } from '../../main/modals/dialog'

export default dialogs({
  mediaViewer: () => import('./MediaViewerModal'),
})
