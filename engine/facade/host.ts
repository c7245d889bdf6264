import { ACTIVITY, IDLE_AFTER } from '../../api/idle'
import type { CoreEventBus } from '../modules/container/core-event-bus'
import { logDebug } from '../runtime/log'

/** What the engine uses of the desktop program's bridge to the page. */
export interface HostBridge {
  readonly platform: string
  send(name: 'open address', args: { readonly url: string }): void
  /** Hears every message; gives a function that ends it. */
  listen(listener: (name: string, args: unknown) => void): () => void
}

/** Null in a browser. */
export const findHost = (): HostBridge | null => (globalThis as { host?: HostBridge }).host ?? null

interface Time {
  now(): number
  after(ms: number, run: () => void): void
}

/** Knows whether somebody is there, and tells the engine when that changes: others see it, and what comes meanwhile is counted. */
export class JsIdleModule {
  private isVisible = true
  private isWaiting = false
  private lastActivity = 0

  constructor(
    private readonly events: CoreEventBus,
    private readonly time: Time,
  ) {
    this.post()
    this.visible()
  }

  /** Follows the person's hands on the page, and the window of the desktop program. */
  watch(page: EventTarget, host: HostBridge | null): void {
    for (const name of ACTIVITY) page.addEventListener(name, () => this.visible(), { passive: true })
    host?.listen((name, args) => {
      if (name !== 'focus') return
      const { isFocused } = args as { isFocused: boolean }
      logDebug('JsMessenger', `On Window ${isFocused ? 'focus' : 'blur'}`)
      if (isFocused) this.visible()
      else this.hidden()
    })
  }

  /** Called at every move of the mouse, so it sets no timer of its own while one runs. */
  visible(): void {
    this.lastActivity = this.time.now()
    if (!this.isVisible) {
      this.isVisible = true
      this.post()
    }
    if (!this.isWaiting) this.wait(IDLE_AFTER)
  }

  hidden(): void {
    if (!this.isVisible) return
    this.isVisible = false
    this.post()
  }

  private wait(ms: number): void {
    this.isWaiting = true
    this.time.after(ms, () => {
      this.isWaiting = false
      const left = this.lastActivity + IDLE_AFTER - this.time.now()
      if (left > 0) this.wait(left)
      else this.hidden()
    })
  }

  private post(): void {
    this.events.postSticky({ type: 'app_visible_changed', visible: this.isVisible })
  }
}
