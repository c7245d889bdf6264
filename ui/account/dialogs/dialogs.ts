import { dialogs } from '../../main/modals/dialog'

export default dialogs({
  aboutUs: () => import('./AboutUsModal'),
  confirm: () => import('./ConfirmModal'),
  hotkeysHelp: () => import('./HotkeysHelpModal'),
  info: () => import('./InfoModal'),
  privacy: () => import('./PrivacyModal'),
})
