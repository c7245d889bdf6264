import type { Peer } from '../model/peer'
import type { Modules } from '../modules/container/modules'
import type { PlainContext } from '../plain/context'
import type { bindState, JsBindingsModule } from './bindings'
import type { CallEvents } from './call-events'
import type { Files } from './files'
import type { HostBridge, JsIdleModule } from './host'
import type { Run } from './request'
import type { Texts } from './text'

/** What the operations are made from: one engine and what the facade keeps for it. */
export interface Core {
  readonly modules: Modules
  readonly texts: Texts
  readonly context: PlainContext & { readonly texts: Texts }
  readonly run: Run
  readonly files: Files
  readonly state: ReturnType<typeof bindState>
  readonly idle: JsIdleModule
  readonly calls: CallEvents
  readonly host: HostBridge | null
  readonly joinEndpoint: string
  /** The conversation on the screen, to which "send:" links send. */
  openPeer: Peer | null
  /** Throws while nobody is logged in. */
  bindings(): JsBindingsModule
  /** Runs now, or as soon as somebody has logged in; what it gives takes it back. */
  whenLoggedIn(run: () => void): () => void
  /** To be called after every login. */
  loggedIn(): void
  /** Empties the databases of the page; ends when they are gone. */
  deleteDatabases(): Promise<void>
}
