import type { Peer } from '../../model/peer'
import type { ActorHandle } from '../../runtime/actors/system'
import { logError } from '../../runtime/log'
import type { Modules } from '../container/modules'
import type { Update } from '../container/update'
import { AppStateVM } from '../values/app-state'
import { GlobalStateVM } from '../values/global-state'
import { Conductor, type ConductorMessage } from './conductor-actor'
import type { ConductorListener, EntityEvent } from './entity-events'

/** Passes on what happens to those who listen, and knows how far the start has come. */
export class ConductorModule {
  readonly globalState: GlobalStateVM
  /** After the login. */
  appState!: AppStateVM
  private actor!: ActorHandle<ConductorMessage>
  private readonly listeners: ConductorListener[] = []

  constructor(private readonly modules: Modules) {
    this.globalState = new GlobalStateVM(modules.events)
  }

  create(): void {
    this.appState = new AppStateVM(this.modules.preferences)
    this.actor = this.modules.system.actorOf('conductor', () => new Conductor(this.modules))
  }

  run(): void {
    this.actor.send({ type: 'Start' })
  }

  /** A step of the start-up is done. */
  milestone(message: ConductorMessage): void {
    this.actor.send(message)
  }

  addListener(listener: ConductorListener): void {
    this.listeners.push(listener)
  }

  removeListener(listener: ConductorListener): void {
    const index = this.listeners.indexOf(listener)
    if (index >= 0) this.listeners.splice(index, 1)
  }

  /** Listeners are called before this returns, so they see the change in the order in which it happened. */
  notifyEvent(peer: Peer | null, event: EntityEvent): void {
    this.tell((listener) => listener.onEvent?.(peer, event))
  }

  notifyUpdate(update: Update): void {
    this.tell((listener) => listener.onUpdate?.(update))
  }

  /** Ends when the interface has stored what it was told so far. Until then nobody else would know it after a restart. */
  async whenStored(): Promise<void> {
    await this.modules.platform.whenStored?.()
  }

  private tell(what: (listener: ConductorListener) => void): void {
    for (const listener of [...this.listeners]) {
      try {
        what(listener)
      } catch (failure) {
        logError('Conductor', failure)
      }
    }
  }
}
