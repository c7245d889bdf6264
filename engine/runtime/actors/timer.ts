import type { ActorSystem, Scheduled } from './system'

/** One shot that can be armed again and again; only the latest arming fires. What its callback throws is logged and harms no other timer. */
export class CommonTimer {
  private last: Scheduled | null = null

  constructor(
    private readonly system: Pick<ActorSystem, 'after'>,
    private readonly run: () => void,
  ) {}

  schedule(ms: number): void {
    this.cancel()
    this.last = this.system.after(ms, this.run)
  }

  cancel(): void {
    this.last?.cancel()
    this.last = null
  }
}
