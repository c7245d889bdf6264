import { logError } from '../log'
import type { Timers } from '../surroundings'

/** One shot that can be armed again and again; only the latest arming fires. What its callback throws is logged and harms no other timer. */
export class CommonTimer {
  private callOff: (() => void) | null = null

  constructor(
    private readonly timers: Pick<Timers, 'after'>,
    private readonly run: () => void,
  ) {}

  get isArmed(): boolean {
    return this.callOff !== null
  }

  schedule(ms: number): void {
    this.cancel()
    this.callOff = this.timers.after(ms, () => {
      this.callOff = null
      try {
        this.run()
      } catch (failure) {
        logError('CommonTimer', failure)
      }
    })
  }

  cancel(): void {
    this.callOff?.()
    this.callOff = null
  }
}
