/*
 * Names the two long post dialogs and imports each on demand.
 */
import { dialogs } from '../../main/modals/dialog'

export default dialogs({
  longPost: () => import('./LongPostModal'),
  readLongPost: () => import('./ReadLongPostModal'),
})
