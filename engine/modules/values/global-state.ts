import type { CoreEventBus } from '../container/core-event-bus'
import { ValueModel } from './value-model'

/** What the whole program shows at every place: connection, visibility, counters. */
export class GlobalStateVM {
  readonly isAppVisible = new ValueModel(false)
  readonly isConnecting = new ValueModel(false)
  /** While changes by others may be missing here: from a lost connection until the difference was loaded. */
  readonly isSyncing = new ValueModel(false)
  /** The service doesn't know this login any more: nothing arrives, and nothing goes out. */
  readonly isLoginForgotten = new ValueModel(false)
  /** The service refuses this client an address. */
  readonly endpointsForbidden = new ValueModel(false)
  /** Unread messages of all chats that count; none until first counted. */
  readonly globalCounter = new ValueModel<number | null>(null)
  /** Those that came while nobody was looking. */
  readonly tempGlobalCounter = new ValueModel(0)
  readonly showcaseCounter = new ValueModel(0)
  readonly mailboxCounter = new ValueModel(0)

  constructor(bus: CoreEventBus) {
    bus.subscribe('app_visible_changed', ({ visible }) => {
      this.isAppVisible.change(visible)
      if (visible) this.tempGlobalCounter.change(0)
    })
    bus.subscribe('connecting_state_changed', ({ connecting }) => this.isConnecting.change(connecting))
  }

  setGlobalCounter(count: number): void {
    this.globalCounter.change(count)
    if (!this.isAppVisible.get()) this.tempGlobalCounter.change(count)
  }
}
