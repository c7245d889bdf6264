/*
 * Maps each dialog's name to a dynamic import, so that a dialog's code can be fetched apart from
 * this table. The names are those that type the props, as in DialogProps<'info'>.
 */
import { dialogs } from '../../main/modals/dialog'

export default dialogs({
  aboutUs: () => import('./AboutUsModal'),
  browserRecommendation: () => import('./BrowserRecommendationModal'),
  cameraPermission: () => import('./CameraPermissionModal'),
  changelog: () => import('./ChangelogModal'),
  confirm: () => import('./ConfirmModal'),
  fileDownload: () => import('./FileDownloadModal'),
  hotkeysHelp: () => import('./HotkeysHelpModal'),
  info: () => import('./InfoModal'),
  insufficientInventory: () => import('./InsufficientInventoryModal'),
  privacy: () => import('./PrivacyModal'),
  regulation: () => import('./RegulationModal'),
})
