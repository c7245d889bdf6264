import type { Operations } from '../../../api'
import type { Core } from '../core'
import { accountOperations } from './account'
import { bindingOperations } from './bindings'
import { callOperations } from './calls'
import { chatOperations } from './chats'
import { extOperations } from './ext'
import { fileOperations } from './files'
import { groupOperations } from './groups'
import { messageOperations } from './messages'
import { peopleOperations } from './people'
import { searchOperations } from './search'
import { sendingOperations } from './sending'
import { settingsOperations } from './settings'
import { walletOperations } from './wallet'

/** All that the interface can ask of one engine. */
export const generateApis = (core: Core): Operations => ({
  ...accountOperations(core),
  ...bindingOperations(core),
  ...callOperations(core),
  ...chatOperations(core),
  ...extOperations(core),
  ...fileOperations(core),
  ...groupOperations(core),
  ...messageOperations(core),
  ...peopleOperations(core),
  ...searchOperations(core),
  ...sendingOperations(core),
  ...settingsOperations(core),
  ...walletOperations(core),
})
