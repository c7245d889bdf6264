import type { AccountOperations } from './account'
import type { BindingOperations } from './bindings'
import type { CallOperations } from './calls'
import type { ChatOperations } from './chats'
import type { ExtOperations } from './ext'
import type { FileOperations } from './files'
import type { GroupOperations } from './groups'
import type { MessageOperations } from './messages'
import type { PeopleOperations } from './people'
import type { SearchOperations } from './search'
import type { SendingOperations } from './sending'
import type { SettingsOperations } from './settings'
import type { WalletOperations } from './wallet'

export type * from './account'
export type * from './bindings'
export type * from './calls'
export type * from './chats'
export type * from './ext'
export type * from './files'
export type * from './groups'
export type * from './messages'
export type * from './people'
export type * from './search'
export type * from './sending'
export type * from './settings'
export type * from './wallet'

/** Everything the engine does for the interface. */
export interface Operations
  extends BindingOperations,
    AccountOperations,
    ChatOperations,
    SendingOperations,
    ExtOperations,
    MessageOperations,
    FileOperations,
    GroupOperations,
    PeopleOperations,
    SettingsOperations,
    CallOperations,
    WalletOperations,
    SearchOperations {}
