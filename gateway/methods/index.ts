import { authMethods } from './auth'
import { callMethods } from './calls'
import { dialogMethods } from './dialogs'
import { fileMethods } from './files'
import { groupMethods } from './groups'
import { historyMethods } from './history'
import { memberMethods } from './members'
import { messageMethods } from './messages'
import { peopleMethods } from './people'
import { presenceMethods } from './presence'
import { settingsMethods } from './settings'
import { stateMethods } from './state'
import { walletMethods } from './wallet'

export const methods = [
  ...authMethods,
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
]
