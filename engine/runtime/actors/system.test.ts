/*
 * Checks the promises that actors and their system make: order, fairness between mailboxes,
 * stopping, stashing, awaiting and delayed messages. A `Recorder` writes what happens to it into a
 * `seen` list, which the tests compare as a whole or in part. Time is that of the test
 * surroundings: nothing moves on by real waiting, `clock.settle` lets what is due run and
 * `clock.pass` moves the time forward.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { setLogHandler } from '../log'
import { testSurroundings } from '../test-surroundings'
import { Actor } from './actor'
import { type ActorHandle, ActorSystem, DeadLetter, drop } from './system'

type Message =
  | { type: 'Note'; text: string }
  | { type: 'Fail' }
  | { type: 'Hold'; text: string }
  | { type: 'Release' }
  | { type: 'Later'; ms: number; text: string }
  | { type: 'Wait'; for: Promise<string> }
  | { type: 'Unknown' }

/**
 * `seen` comes from outside, so it outlives the actor and also shows what happens after a stop.
 */
class Recorder extends Actor<Message> {
  constructor(private readonly seen: string[]) {
    super()
  }
  override onStart() {
    this.seen.push('start')
  }
  override onStop() {
    this.seen.push('stop')
  }
  onReceive(message: Message): unknown {
    switch (message.type) {
      case 'Note':
        this.seen.push(message.text)
        return `${message.text}!`
      case 'Fail':
        throw new Error('broken')
      case 'Hold':
        // `seen` doubles as the state: until a Release was handled, a Hold is laid aside. Once put
        // back, the same message comes through here again and passes on to the lines below.
        if (!this.seen.includes('released')) return this.stash()
        this.seen.push(message.text)
        return `held ${message.text}`
      case 'Release':
        this.seen.push('released')
        return this.unstash()
      case 'Later':
        return this.schedule({ type: 'Note', text: message.text }, message.ms)
      case 'Wait':
        return this.wait(message.for)
      default:
        // Only `Unknown` gets here. An ask for it fails with a `DeadLetter`.
        return drop(message)
    }
  }
  private async wait(promise: Promise<string>) {
    // The rest runs as a later message of this actor, so other messages may be handled in between,
    // and after a stop it never runs.
    const text = await this.turn(promise)
    this.seen.push(text)
    return text
  }
}

const note = (text: string): Message => ({ type: 'Note', text })

describe('actors', () => {
  let lines: string[]
  beforeEach(() => {
    lines = []
    // Keeps the first line only, as more lines may follow the message.
    setLogHandler((tag, level, text) => lines.push(`${level} ${tag}: ${text.split('\n')[0]}`))
  })
  afterEach(() => setLogHandler(null))

  function start() {
    const surroundings = testSurroundings()
    const system = new ActorSystem(surroundings)
    const seen: string[] = []
    // Recorders made by the same `start` share one list, so a second one under the same name adds
    // to what the first wrote.
    const make = () => new Recorder(seen)
    return { system, clock: surroundings.clock, seen, make, ref: system.actorOf('recorder', make) }
  }

  it('is made by its first message and handles all in order', async () => {
    const { system, clock, seen, ref, make } = start()
    // `actorOf` alone hasn't run `onStart` yet.
    expect(seen).toEqual([])
    ref.send(note('a'))
    // While the actor lives, its name leads to the same handle.
    expect(system.actorOf('recorder', make)).toBe(ref)
    ref.send(note('b'))
    // Overtakes `a` and `b`, which still wait, but not the start.
    ref.sendFirst(note('first'))
    await clock.settle()
    expect(seen).toEqual(['start', 'first', 'a', 'b'])
  })

  it('takes turns with others', async () => {
    const { system, clock, seen, ref } = start()
    // More than the ten envelopes of one dispatcher turn, so the work has to carry on over
    // several.
    for (let index = 0; index < 25; index++) ref.send(note(`${index}`))
    system.actorOf('other', () => new Recorder(seen)).send(note('other'))
    await clock.settle()
    // The recorder goes to the back of the line after a single note, though 24 more are waiting.
    expect(seen.indexOf('other')).toBe(3) // start, 0, start, other
    expect(seen.slice(-1)).toEqual(['24'])
  })

  it('stops for good when a handler throws, and its askers are told', async () => {
    const { system, clock, seen, ref, make } = start()
    // Three askers in different positions: this one was handled but its promise never settles,
    // `lost` still waits in the mailbox, and `late` comes after the end. All are told.
    const never = ref.ask({ type: 'Wait', for: new Promise(() => {}) })
    // Sent, not asked: with no asker to take the error, the throw stops the actor.
    ref.send({ type: 'Fail' })
    const waiting = ref.ask(note('lost'))
    await expect(never).rejects.toThrow(DeadLetter)
    await expect(waiting).rejects.toThrow(DeadLetter)
    await expect(ref.ask(note('late'))).rejects.toThrow(DeadLetter)
    expect(seen).toEqual(['start', 'stop'])
    expect(lines[0]).toBe('w ACTOR_SYSTEM: Die(recorder) by Fail with broken')

    // The name is free again and gets a new actor. The old handle isn't connected to it, so its
    // note appears nowhere.
    system.actorOf('recorder', make).send(note('again'))
    ref.send(note('into nothing'))
    await clock.settle()
    expect(seen).toEqual(['start', 'stop', 'start', 'again'])
  })

  it('fails only the asker when an ask throws', async () => {
    const { ref } = start()
    await expect(ref.ask({ type: 'Fail' })).rejects.toThrow('broken')
    // The same actor still answers, so the failed ask didn't stop it.
    expect(await ref.ask<string>(note('alive'))).toBe('alive!')
    await expect(ref.ask({ type: 'Unknown' })).rejects.toThrow('DeadLetter(Unknown)')
  })

  it('finishes stopping when the stop hook throws, and can be made again', async () => {
    const { system, clock } = start()
    class Stubborn extends Actor<string> {
      override onStop() {
        throw new Error('no')
      }
      onReceive = (text: string) => text
    }
    const old = system.actorOf('stubborn', () => new Stubborn())
    // Waiting for an answer makes sure that there is an actor to stop.
    await old.ask('x')
    old.stop()
    await clock.settle()
    // The error in `onStop` must not leave the name taken by a dead actor.
    expect(await system.actorOf('stubborn', () => new Stubborn()).ask('again')).toBe('again')
  })

  it('tries again to make an actor that could not be made', async () => {
    const { system } = start()
    let tries = 0
    const ref = system.actorOf('late', () => {
      if (++tries === 1) throw new Error('not yet')
      return new Recorder([])
    })
    // The failure costs this ask only. The handle stays usable, and the next message calls the
    // factory again.
    await expect(ref.ask(note('a'))).rejects.toThrow('Unable to create actor')
    expect(await ref.ask(note('a'))).toBe('a!')
  })

  it('gives stashed messages back first, in order, and answers their askers then', async () => {
    const { clock, seen, ref } = start()
    // Answered only in the second pass, after the Release; the asker goes into the stash with its
    // message.
    const held = ref.ask<string>({ type: 'Hold', text: 'a' })
    ref.send({ type: 'Hold', text: 'b' })
    ref.send({ type: 'Release' })
    ref.send(note('d'))
    await clock.settle()
    // `a` and `b` overtake `d`, which was already waiting when the Release was handled.
    expect(seen).toEqual(['start', 'released', 'a', 'b', 'd'])
    expect(await held).toBe('held a')
  })

  it('goes on after an await before its next message, and not at all once stopped', async () => {
    const { clock, seen, ref } = start()
    let finish = (_text: string) => {}
    // The promise runs its function at once, so `finish` is the real resolver by the time it is
    // called.
    const answer = ref.ask<string>({ type: 'Wait', for: new Promise((resolve) => (finish = resolve)) })
    await clock.settle()
    finish('awaited')
    // Lets the outcome get into the mailbox ahead of the three notes. Without this pause the notes
    // would be posted first.
    await Promise.resolve()
    for (let index = 0; index < 3; index++) ref.send(note(`${index}`))
    expect(await answer).toBe('awaited')
    await clock.settle()
    // `awaited` before `0` also means that the code after the `await` has run before the next
    // message is handled.
    expect(seen).toEqual(['start', 'awaited', '0', '1', '2'])

    const orphan = ref.ask({ type: 'Wait', for: new Promise((resolve) => (finish = resolve)) })
    await clock.settle()
    ref.stop()
    await expect(orphan).rejects.toThrow(DeadLetter)
    // The promise does settle, but the code waiting in the stopped actor must not go on: `stop`
    // stays the last entry.
    finish('too late')
    await clock.settle()
    expect(seen.slice(-1)).toEqual(['stop'])
  })

  it('sends itself messages later', async () => {
    const { clock, seen, ref } = start()
    ref.send({ type: 'Later', ms: 300_000, text: 'late' })
    // One millisecond short, to show that the message doesn't come early.
    await clock.pass(299_999)
    expect(seen).toEqual(['start'])
    await clock.pass(1)
    expect(seen).toEqual(['start', 'late'])
  })

  it('skips a delayed call that is called off after its time has come', async () => {
    const surroundings = testSurroundings()
    const { clock } = surroundings
    let fire = () => {}
    // Keeps the function, so that the test decides when the time has come. The cancel it returns
    // does nothing, as if the call came too late for the timer.
    const after = (_ms: number, run: () => void) => {
      fire = run
      return () => {}
    }
    const system = new ActorSystem({ ...surroundings, timers: { soon: (run) => clock.soon(run), after } })
    const seen: string[] = []
    let later = { cancel: () => {} }
    class Hasty extends Actor<never> {
      override onStart() {
        later = this.schedule(() => seen.push('called off'), 5)
      }
      onReceive() {}
    }
    system.actorOf('hasty', () => new Hasty())
    await clock.settle()
    fire()
    later.cancel()
    await clock.settle()
    expect(seen).toEqual([])
  })

  it('falls silent when the system stops', async () => {
    const { system, clock, seen, ref } = start()
    ref.send({ type: 'Later', ms: 10, text: 'late' })
    await clock.settle()
    // Posted but not yet handled when the system stops, so the asker has to be told.
    const waiting = ref.ask(note('x'))
    system.stop()
    await expect(waiting).rejects.toThrow(DeadLetter)
    // Goes past the 10 ms of the delayed note, which must not appear any more.
    await clock.pass(20)
    expect(seen).toEqual(['start', 'stop'])
    // A stopped system still gives out a handle, but asks through it fail instead of hanging.
    await expect((system.actorOf('recorder', () => new Recorder(seen)) as ActorHandle<Message>).ask(note('y'))).rejects.toThrow(DeadLetter)
  })
})
