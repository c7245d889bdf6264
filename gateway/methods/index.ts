/*
 * Joins the handler lists of all the areas imported here into one array for the gateway. A new
 * area needs both its import and its line in the array, since importing alone doesn't add its
 * handlers.
 */
import { authMethods } from './auth'
import { callMethods } from './calls'
import { dialogMethods } from './dialogs'
import { fileMethods } from './files'
import { groupMethods } from './groups'
import { historyMethods } from './history'
import { identityMethods } from './identity'
import { memberMethods } from './members'
import { messageMethods } from './messages'
import { otherWalletMethods } from './other-wallets'
import { passwordMethods } from './passwords'
import { peopleMethods } from './people'
import { presenceMethods } from './presence'
import { settingsMethods } from './settings'
import { stateMethods } from './state'
import { voucherMethods } from './vouchers'
import { walletMethods } from './wallet'

/**
 * Spreading keeps the array flat, and it is filled once, when the module loads.
 */
export const methods = [
  ...authMethods,
  ...passwordMethods,
  ...stateMethods,
  ...dialogMethods,
  ...historyMethods,
  ...messageMethods,
  ...peopleMethods,
  ...presenceMethods,
  ...groupMethods,
  ...memberMethods,
  ...fileMethods,
  ...settingsMethods,
  ...callMethods,
  ...walletMethods,
  ...voucherMethods,
  ...identityMethods,
  ...otherWalletMethods,
]
