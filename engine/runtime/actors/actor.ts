import type { ActorHandle, ActorScope, ActorSystem, Cancellable, Letter } from './system'

/**
 * A small object with private state that handles one message at a time. `Message` is the union of what it understands.
 *
 * There is no promise class of the engine's own: `await this.turn(promise)` comes back as a later message of this actor, which is all
 * that one was for, and everything else is plain async code with its types.
 */
export abstract class Actor<Message> {
  private scope!: ActorScope
  /** Where others reach this actor. Set before `onStart`, not yet in the constructor. */
  protected self!: ActorHandle<Message>
  protected system!: ActorSystem
  private stashes: Map<string | number, Letter[]> | null = null

  /** Called once by the system. */
  attach(scope: ActorScope, self: ActorHandle<Message>, system: ActorSystem): void {
    this.scope = scope
    this.self = self
    this.system = system
  }

  /**
   * What it returns, or the promise it returns comes to, answers an ask. A throw stops the actor, or fails the asker when it was an ask;
   * a promise that fails later is logged, or fails the asker.
   */
  abstract onReceive(message: Message): unknown

  onStart(): void {}

  /** Runs when the actor is stopped, also after a message it failed at. */
  onStop(): void {}

  /** Brings the outcome of a promise back as a message of this actor. After the actor has stopped it never comes. */
  protected turn<T>(promise: PromiseLike<T>): Promise<T> {
    return new Promise((resolve, reject) => {
      promise.then(
        (value) => this.scope.post({ resume: () => resolve(value) }),
        (failure) => this.scope.post({ resume: () => reject(failure) }),
      )
    })
  }

  /** Sends itself a message, or runs a function as one, after `ms`. */
  protected schedule(message: Message | (() => void), ms: number): Cancellable {
    const scheduled: Cancellable = this.system.after(ms, () => {
      // Called off while it waited in the mailbox still counts.
      const unless = scheduled
      this.scope.post(typeof message === 'function' ? { run: message as () => void, unless } : { message, unless })
    })
    return scheduled
  }

  /** Lays the present message aside, an ask with its asker. What `onReceive` returns for it is ignored. */
  protected stash(key: string | number = 0): void {
    const letter = this.scope.current
    if (!letter) throw new Error('Only a message being handled can be stashed')
    this.scope.current = null
    this.stashes ??= new Map()
    const stash = this.stashes.get(key)
    if (stash) stash.push(letter)
    else this.stashes.set(key, [letter])
  }

  /** Puts the stashed messages back, in their order, before all that wait. */
  protected unstash(key: string | number = 0): void {
    const stash = this.stashes?.get(key)
    this.stashes?.delete(key)
    for (const letter of stash?.reverse() ?? []) this.scope.post(letter, true)
  }
}
