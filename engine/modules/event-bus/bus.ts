import type { Cancellable } from '../../runtime/actors/system'
import { asError, logDebug, logWarning } from '../../runtime/log'
import { JoinEventBus, KeepAliveEventBus, PostToEventBus } from '../../schema'
import type { Modules } from '../container/modules'
import type { BusOwner, BusUpdate } from './event-bus-module'

const TAG = 'EventBus'
/** The service drops a device that it hasn't heard of for so long. */
export const BUS_TIMEOUT_MS = 18_000

export interface BusListener {
  onBusMessage(device: bigint, message: Uint8Array): void
  onDeviceDisconnected(device: bigint): void
  /** The service has closed the bus, or dropped this device. */
  onEnded(): void
}

/** This device's place on a bus, from joining to leaving. */
export class Bus implements BusOwner {
  private isOpen = true
  /** When the service has last answered. */
  private heardAt = 0
  private keepAlive: { request: AbortController; next: Cancellable } | null = null

  constructor(
    private readonly modules: Modules,
    private readonly id: string,
    private readonly listener: BusListener,
  ) {}

  async joinBus(): Promise<void> {
    await this.modules.api.request(JoinEventBus({ id: this.id, timeout: BigInt(BUS_TIMEOUT_MS) }))
    // Left before it was let in.
    if (this.isOpen) this.startBus()
    else this.release()
  }

  /** Takes the place of a device that is on the bus already. */
  startBus(): void {
    this.heardAt = this.modules.surroundings.clock.steady()
    this.planKeepAlive(new AbortController())
    this.modules.eventBus.registerBus(this.id, this)
  }

  sendToDevice(device: bigint, message: Uint8Array): void {
    const call = PostToEventBus({ id: this.id, destinations: [device], message })
    this.modules.api.request(call).catch((failure) => logWarning(TAG, `Not posted: ${asError(failure).message}`))
  }

  dispose(): void {
    if (!this.isOpen) return
    const hasStarted = this.keepAlive !== null
    this.close()
    if (hasStarted) this.release()
  }

  onBusUpdate(update: BusUpdate) {
    if (!this.isOpen) return
    switch (update.$) {
      case 'EventBusMessage':
        // Without a sender nobody could be answered.
        if (update.senderDeviceId !== undefined) this.listener.onBusMessage(update.senderDeviceId, update.message)
        return
      case 'EventBusDeviceDisconnected':
        return this.listener.onDeviceDisconnected(update.deviceId)
      case 'EventBusDisposed':
        return this.end()
      case 'EventBusDeviceConnected':
    }
  }

  private planKeepAlive(request: AbortController): void {
    this.keepAlive = { request, next: this.modules.system.after(BUS_TIMEOUT_MS / 2, () => this.stayAlive()) }
  }

  private stayAlive(): void {
    const { clock } = this.modules.surroundings
    // By now it has dropped this device, and the others talk to nobody.
    if (clock.steady() - this.heardAt >= BUS_TIMEOUT_MS) {
      this.end()
      return
    }
    // One that is still on its way would only say the same later.
    this.keepAlive?.request.abort()
    const request = new AbortController()
    this.planKeepAlive(request)
    const call = KeepAliveEventBus({ id: this.id, timeout: BigInt(BUS_TIMEOUT_MS) })
    this.modules.api.request(call, 0, request.signal).then(
      () => {
        this.heardAt = clock.steady()
      },
      (failure) => {
        logWarning(TAG, `Dropped from the bus: ${asError(failure).message}`)
        this.end()
      },
    )
  }

  private end(): void {
    if (!this.isOpen) return
    this.close()
    this.listener.onEnded()
  }

  private close(): void {
    this.isOpen = false
    this.keepAlive?.request.abort()
    this.keepAlive?.next.cancel()
    this.keepAlive = null
    this.modules.eventBus.unregisterBus(this.id, this)
  }

  /** A moment is how the service is told that this device leaves. */
  private release(): void {
    const left = (failure: unknown) => logDebug(TAG, `Left: ${asError(failure).message}`)
    this.modules.api.request(KeepAliveEventBus({ id: this.id, timeout: 1n })).catch(left)
  }
}
