import { dialogs } from '../../main/modals/dialog'

export default dialogs({
  aboutUs: () => import('./AboutUsModal'),
  browserRecommendation: () => import('./BrowserRecommendationModal'),
  confirm: () => import('./ConfirmModal'),
  hotkeysHelp: () => import('./HotkeysHelpModal'),
  info: () => import('./InfoModal'),
  privacy: () => import('./PrivacyModal'),
})
