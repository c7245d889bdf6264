import type { ActorDispatcher } from './dispatcher'

/** First in, first out, with a way in at the front. Taking from either end costs the same however long it is. */
export class Queue<T> {
  private items: (T | undefined)[] = []
  private head = 0

  get size(): number {
    return this.items.length - this.head
  }

  push(item: T): void {
    this.items.push(item)
  }

  pushFirst(item: T): void {
    if (this.head > 0) this.items[--this.head] = item
    else this.items.unshift(item)
  }

  shift(): T | undefined {
    if (this.head === this.items.length) return undefined
    const item = this.items[this.head]
    this.items[this.head++] = undefined
    if (this.head === this.items.length) {
      this.items.length = 0
      this.head = 0
    } else if (this.head > 1024 && this.head * 2 > this.items.length) {
      this.items.splice(0, this.head)
      this.head = 0
    }
    return item
  }
}

export type Mailbox<Envelope> = {
  readonly waiting: Queue<Envelope>
  /** In line for its dispatcher, or being served by it. A mailbox stands in line once, so an actor never handles two messages at a time. */
  inLine: boolean
}

export function post<Envelope>(mailbox: Mailbox<Envelope>, envelope: Envelope, dispatcher: ActorDispatcher<Envelope>, first = false): void {
  if (first) mailbox.waiting.pushFirst(envelope)
  else mailbox.waiting.push(envelope)
  if (mailbox.inLine) return
  mailbox.inLine = true
  dispatcher.enqueue(mailbox)
}
