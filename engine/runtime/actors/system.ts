import { asError, logError, logWarning } from '../log'
import type { Surroundings } from '../surroundings'
import type { Actor } from './actor'
import { ActorDispatcher } from './dispatcher'
import { type Mailbox, post, Queue } from './mailbox'

const TAG = 'ACTOR_SYSTEM'
const TOO_LONG_MS = 500
const DISPATCHERS = ['default', 'network_manager', 'heavy'] as const

export type DispatcherId = (typeof DISPATCHERS)[number]

/** Fails an ask whose message nobody handled: the actor was stopped, could not be made, or doesn't know such messages. */
export class DeadLetter extends Error {
  override readonly name = 'DeadLetter'
  constructor(message: unknown, cause?: unknown) {
    super(`DeadLetter(${describe(message)})`, { cause })
  }
}

type Asker = { resolve(value: unknown): void; reject(failure: unknown): void }

export type Letter = { readonly message: unknown; readonly asker?: Asker; readonly unless?: Cancellable }
type Task = { readonly run: () => void; readonly unless?: Cancellable }
/** Brings a promise's outcome into the actor. */
type Resume = { readonly resume: () => void }
type Envelope = Letter | Task | Resume | 'start' | 'stop'

/** A delayed message or call; calling it off works until it really runs. */
export class Cancellable {
  cancelled = false
  constructor(private readonly callOff: () => void) {}
  cancel(): void {
    if (this.cancelled) return
    this.cancelled = true
    this.callOff()
  }
}

/** Where an actor lives, from its address's first use until it stops. */
export class ActorScope implements Mailbox<Envelope> {
  readonly waiting = new Queue<Envelope>()
  inLine = false
  closed = false
  actor: Actor<unknown> | null = null
  /** The message being handled; none once it was stashed. */
  current: Letter | null = null
  readonly askers = new Set<Asker>()
  readonly ref = new ActorHandle<unknown>(this)

  constructor(
    readonly path: string,
    readonly make: () => Actor<unknown>,
    private readonly dispatcher: ActorDispatcher<Envelope>,
  ) {}

  post(envelope: Envelope, first = false): void {
    if (!this.closed) post(this, envelope, this.dispatcher, first)
  }
}

/** The address of an actor. Sending never fails; after the actor has stopped, messages vanish and asks fail. */
export class ActorHandle<Message> {
  constructor(private readonly scope: ActorScope) {}

  get path(): string {
    return this.scope.path
  }

  send(message: Message): void {
    this.scope.post({ message })
  }

  /** Before all that wait. */
  sendFirst(message: Message): void {
    this.scope.post({ message }, true)
  }

  /** The promise comes to what the actor returns for the message. Inside another actor, await it through `this.turn`. */
  ask<Answer = void>(message: Message): Promise<Answer> {
    return new Promise<Answer>((resolve, reject) => {
      if (this.scope.closed) return reject(new DeadLetter(message))
      // The caller names the type of the answer, as the actor's messages define it.
      const asker: Asker = { resolve: resolve as (value: unknown) => void, reject }
      this.scope.askers.add(asker)
      this.scope.post({ message, asker })
    })
  }

  /** Runs a function inside the actor, between its messages. */
  run(task: () => void): void {
    this.scope.post({ run: task })
  }

  /** Lets the actor finish what waits before this, then stops it for good. */
  stop(): void {
    this.scope.post('stop')
  }
}

/** Makes actors by path and lets them run. One engine has one system; several live side by side. */
export class ActorSystem {
  private readonly scopes = new Map<string, ActorScope>()
  private readonly timers = new Set<Cancellable>()
  private readonly dispatchers: Record<DispatcherId, ActorDispatcher<Envelope>>
  isStopped = false

  constructor(readonly surroundings: Surroundings) {
    const dispatcher = () => new ActorDispatcher<Envelope>(surroundings.timers.soon.bind(surroundings.timers), this.process)
    this.dispatchers = { default: dispatcher(), network_manager: dispatcher(), heavy: dispatcher() }
  }

  /** The actor at the path. `make` is called for its first message, and only when nobody lives there yet. */
  actorOf<Message>(path: string, make: () => Actor<Message>, dispatcher: DispatcherId = 'default'): ActorHandle<Message> {
    const known = this.scopes.get(path)
    if (known) return known.ref
    // The scope carries messages of any actor; the address alone knows which ones this one takes.
    const scope = new ActorScope(path, make as () => Actor<unknown>, this.dispatchers[dispatcher])
    if (this.isStopped) scope.closed = true
    else this.scopes.set(path, scope)
    this.surroundings.timers.soon(() => scope.post('start'))
    return scope.ref
  }

  /** Runs later, unless called off or the system has stopped. What it throws is logged. */
  after(ms: number, run: () => void): Cancellable {
    const callOff = this.surroundings.timers.after(ms, () => {
      this.timers.delete(scheduled)
      if (scheduled.cancelled) return
      try {
        run()
      } catch (failure) {
        logError(TAG, failure)
      }
    })
    const scheduled = new Cancellable(() => {
      this.timers.delete(scheduled)
      callOff()
    })
    if (this.isStopped) scheduled.cancel()
    else this.timers.add(scheduled)
    return scheduled
  }

  /** Stops every actor and timer at once; what waits is dropped, and its askers are told. */
  stop(): void {
    this.isStopped = true
    for (const scope of [...this.scopes.values()]) this.remove(scope)
    for (const timer of [...this.timers]) timer.cancel()
  }

  private readonly process = (mailbox: Mailbox<Envelope>, envelope: Envelope): boolean => {
    // Dispatchers of this system hold scopes only.
    const scope = mailbox as ActorScope
    if (scope.closed) return false
    const start = this.surroundings.clock.steady()
    try {
      if (!scope.actor && (envelope === 'stop' || !this.create(scope, envelope))) return false
      if (envelope === 'stop') this.remove(scope)
      else if (envelope !== 'start') handle(scope, envelope)
    } catch (failure) {
      logWarning(TAG, `Die(${scope.path}) by ${describeEnvelope(envelope)} with ${asError(failure).message}`)
      logError(TAG, failure)
      this.remove(scope)
    }
    const ms = this.surroundings.clock.steady() - start
    if (ms > TOO_LONG_MS) logWarning(TAG, `Too long ${scope.path} {${describeEnvelope(envelope)}} in ${ms} ms`)
    // Code that awaits the outcome goes on right after this turn, so nothing else may come in between.
    return typeof envelope === 'object' && 'resume' in envelope
  }

  private create(scope: ActorScope, envelope: Envelope): boolean {
    try {
      const actor = scope.make()
      actor.attach(scope, scope.ref, this)
      scope.actor = actor
      logLateFailure(scope, actor.onStart())
      return true
    } catch (failure) {
      scope.actor = null
      logError(TAG, failure)
      // The next message tries again.
      if (typeof envelope === 'object' && 'asker' in envelope) {
        settle(scope, envelope.asker, (asker) => asker.reject(new DeadLetter('Unable to create actor', failure)))
      }
      return false
    }
  }

  private remove(scope: ActorScope): void {
    if (scope.closed) return
    try {
      if (scope.actor) logLateFailure(scope, scope.actor.onStop())
    } catch (failure) {
      logError(TAG, failure)
    }
    scope.closed = true
    scope.actor = null
    this.scopes.delete(scope.path)
    while (scope.waiting.shift() !== undefined);
    for (const asker of scope.askers) asker.reject(new DeadLetter(`${scope.path} has stopped`))
    scope.askers.clear()
  }
}

function handle(scope: ActorScope, envelope: Letter | Task | Resume): void {
  if ('resume' in envelope) envelope.resume()
  else if (envelope.unless?.cancelled) return
  else if ('run' in envelope) envelope.run()
  else deliver(scope, envelope)
}

function deliver(scope: ActorScope, envelope: Letter): void {
  const { asker, message } = envelope
  scope.current = envelope
  try {
    const answer = scope.actor!.onReceive(message)
    const stashed = scope.current === null
    if (stashed) return
    if (!asker) logLateFailure(scope, answer)
    else if (answer instanceof DeadLetter) settle(scope, asker, () => asker.reject(answer))
    else if (isPromise(answer)) {
      answer.then(
        (value) => settle(scope, asker, () => asker.resolve(value)),
        (failure) => settle(scope, asker, () => asker.reject(failure)),
      )
    } else settle(scope, asker, () => asker.resolve(answer))
  } catch (failure) {
    if (!asker) throw failure
    logError(scope.path, failure)
    settle(scope, asker, () => asker.reject(failure))
  } finally {
    scope.current = null
  }
}

function settle(scope: ActorScope, asker: Asker | undefined, answer: (asker: Asker) => void): void {
  if (asker && scope.askers.delete(asker)) answer(asker)
}

function logLateFailure(scope: ActorScope, result: unknown): void {
  if (isPromise(result)) result.then(undefined, (failure) => logError(scope.path, failure))
}

function isPromise(value: unknown): value is PromiseLike<unknown> {
  return typeof value === 'object' && value !== null && 'then' in value && typeof value.then === 'function'
}

/** For an actor's last `default`: says in the log that a message was not understood. Return it, and an asker learns it too. */
export function drop(message: unknown): DeadLetter {
  logWarning(TAG, `Drop: ${describe(message)}`)
  return new DeadLetter(message)
}

function describeEnvelope(envelope: Envelope): string {
  if (typeof envelope === 'string') return envelope
  return 'message' in envelope ? describe(envelope.message) : 'a task'
}

// The name of a message, never its fields: they may hold what people wrote, or keys.
function describe(message: unknown): string {
  if (typeof message === 'string') return message
  if (typeof message !== 'object' || message === null) return typeof message
  const tag = 'type' in message ? message.type : 'kind' in message ? message.kind : null
  return typeof tag === 'string' ? tag : (message.constructor?.name ?? 'object')
}
