import { agreeKey } from './auth-key'
import type { Network } from './network'

const TIMES = 5
const LONG_MS = 10_000

/**
 * Finds out that the service has forgotten a key, as after older data were put back there. It can't say so, since nobody could read it:
 * it closes each connection at the first package. A service that is just starting may do the same. So a key counts as forgotten only once
 * the very same service has agreed on another one, and still refuses this one.
 */
export class KeyDoubt {
  private refusals = 0
  private since = 0
  private exchange: { stop(): void } | null = null
  private isServing = false
  private isForgotten = false

  constructor(
    private readonly network: Network,
    private readonly tell: (isForgotten: boolean) => void,
  ) {}

  /** A connection was closed before anything came over it. */
  refused(): void {
    const now = this.network.surroundings.clock.steady()
    if (this.refusals++ === 0) this.since = now
    if (this.isServing && !this.isForgotten) {
      this.isForgotten = true
      this.tell(true)
    }
    if (this.exchange || this.refusals < TIMES || now - this.since < LONG_MS) return
    this.exchange = agreeKey(this.network, () => {
      this.isServing = true
    })
  }

  accepted(): void {
    if (this.refusals === 0) return
    this.stop()
    if (this.isForgotten) this.tell(false)
    this.refusals = 0
    this.isServing = false
    this.isForgotten = false
  }

  stop(): void {
    this.exchange?.stop()
    this.exchange = null
  }
}
