import type { Timers } from '../surroundings'
import { type Mailbox, Queue } from './mailbox'

const ENVELOPES_A_TURN = 10

/** Serves its mailboxes in turn, one envelope each, and gives the page, the sockets and other dispatchers their turn after every few. */
export class ActorDispatcher<Envelope> {
  private readonly line = new Queue<Mailbox<Envelope>>()
  private running = false

  /** `handle` must not throw; it says whether the turn has to end after this envelope. */
  constructor(
    private readonly soon: Timers['soon'],
    private readonly handle: (mailbox: Mailbox<Envelope>, envelope: Envelope) => boolean,
  ) {}

  enqueue(mailbox: Mailbox<Envelope>): void {
    this.line.push(mailbox)
    if (this.running) return
    this.running = true
    this.soon(this.turn)
  }

  private readonly turn = (): void => {
    for (let served = 0; served < ENVELOPES_A_TURN; served++) {
      const mailbox = this.line.shift()
      if (!mailbox) break
      const envelope = mailbox.waiting.shift()
      const enough = envelope !== undefined && this.handle(mailbox, envelope)
      if (mailbox.waiting.size > 0) this.line.push(mailbox)
      else mailbox.inLine = false
      if (enough) break
    }
    if (this.line.size > 0) this.soon(this.turn)
    else this.running = false
  }
}
