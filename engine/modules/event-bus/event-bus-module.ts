import { logDebug } from '../../runtime/log'
import type { Of } from '../../schema/codec'
import type { EventBusDeviceConnected, EventBusDeviceDisconnected, EventBusDisposed, EventBusMessage } from '../../schema/updates'
import { CoreModule } from '../container/core-module'
import type { Update } from '../container/update'

export type BusUpdate =
  Of<typeof EventBusMessage> | Of<typeof EventBusDeviceConnected> | Of<typeof EventBusDeviceDisconnected> | Of<typeof EventBusDisposed>

export interface BusOwner {
  onBusUpdate(update: BusUpdate): void
}

/** Early messages are dropped when this device hasn't joined their bus by then. */
const FORGET_MS = 60_000

/** Buses carry messages between the devices that joined them. Hands each its own. */
export class EventBusModule extends CoreModule {
  private readonly owners = new Map<string, BusOwner>()
  /** The first messages may be faster than the answer that lets this device join. */
  private readonly early = new Map<string, BusUpdate[]>()

  registerBus(id: string, owner: BusOwner): void {
    this.owners.set(id, owner)
    const early = this.early.get(id) ?? []
    this.early.delete(id)
    for (const update of early) owner.onBusUpdate(update)
  }

  unregisterBus(id: string, owner: BusOwner): void {
    if (this.owners.get(id) === owner) this.owners.delete(id)
  }

  override applyWeakUpdate(update: Update): boolean {
    switch (update.$) {
      case 'EventBusMessage':
      case 'EventBusDeviceConnected':
      case 'EventBusDeviceDisconnected':
      case 'EventBusDisposed':
        this.onBusUpdate(update)
        return true
      default:
        return false
    }
  }

  private onBusUpdate(update: BusUpdate) {
    const owner = this.owners.get(update.id)
    if (owner) return owner.onBusUpdate(update)
    if (update.$ === 'EventBusDeviceDisconnected') logDebug('EVENTBUS', 'Not Delivered')
    const early = this.early.get(update.id)
    if (early) return void early.push(update)
    this.early.set(update.id, [update])
    this.modules.system.after(FORGET_MS, () => this.early.delete(update.id))
  }
}
