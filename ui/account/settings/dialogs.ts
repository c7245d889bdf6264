/*
 * Ties the name settings to a module imported on demand.
 */
import { dialogs } from '../../main/modals/dialog'

export default dialogs({
  settings: () => import('./SettingsModal'),
})
