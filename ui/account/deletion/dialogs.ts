/*
 * Pairs the names of both deletion dialogs with loaders that import their modules on demand.
 */
import { dialogs } from '../../main/modals/dialog'

export default dialogs({
  deleteAccount: () => import('./DeleteAccountModal'),
  deleteAccountVerification: () => import('./DeleteAccountVerificationModal'),
})
