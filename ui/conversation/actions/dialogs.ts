/*
 * Offers the colour dialog by its modal name, through a dynamic import.
 */
import { dialogs } from '../../main/modals/dialog'

export default dialogs({ messageColorSelect: () => import('./MessageColorModal') })
