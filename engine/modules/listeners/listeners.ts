import type { Peer } from '../../model/peer'
import { logError } from '../../runtime/log'
import type { Modules } from '../container/modules'
import type { Update } from '../container/update'
import type { EntityEvent, EntityListener } from './entity-events'

/** Tells the interface, and whoever else listens, what happens to messages, groups and history loads. */
export class EntityListeners {
  private readonly listeners: EntityListener[] = []

  constructor(private readonly modules: Modules) {}

  add(listener: EntityListener): void {
    this.listeners.push(listener)
  }

  remove(listener: EntityListener): void {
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

  private tell(what: (listener: EntityListener) => void): void {
    for (const listener of [...this.listeners]) {
      try {
        what(listener)
      } catch (failure) {
        logError('Listeners', failure)
      }
    }
  }
}
