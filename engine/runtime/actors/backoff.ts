import type { Surroundings } from '../surroundings'

/** How long to wait before the next attempt: a random part of a span that grows with every failure, so that clients don't return all at once. */
export class ReconnectBackoff {
  private attempts = 1

  constructor(
    private readonly minMs: number,
    private readonly maxMs: number,
    private readonly maxFailures: number,
    private readonly random: Surroundings['random'],
  ) {}

  onFailure(): void {
    this.attempts = Math.min(this.attempts + 1, this.maxFailures)
  }

  /** After a success. */
  reset(): void {
    this.attempts = 0
  }

  nextDelay(): number {
    const span = this.minMs + Math.trunc((this.maxMs - this.minMs) / this.maxFailures) * this.attempts
    const [a = 0, b = 0, c = 0] = this.random(3)
    return Math.floor((((a << 16) | (b << 8) | c) / 2 ** 24) * span)
  }
}

/** For one request that failed: twice as long after each failure, up to a limit. */
export const growingPause = (firstMs: number, longestMs: number, failures: number): number => Math.min(firstMs * 2 ** failures, longestMs)
