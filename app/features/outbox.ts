import { buildJsonMessage, type JsonEnvelope, readJsonMessage } from '../messages/json'
import type { UiPeer } from '../peers/peer'
import { equal } from '../state/equal'
import type { Data } from './fields'
import { CHANGED, changeOf, judge, Refusal, type Rules, type Waiting, wholeOf, withData, writtenWords } from './judge'
import { editOf, type Version, withEdit, withoutEdit } from './log'
import { isWithheld, type VersionStore, Versions } from './versions'

/** A whole item that was sent to the service. Whether it arrived shows in what the service tells. */
interface Write {
  /** By which the version names itself. */
  id: string
  /** How many of the waiting changes it is about. */
  count: number
  /** Which of the changes it leaves out, or takes back. Their author is told once it is done. */
  refused?: { id: string; textId: string; words: string }[]
  /** Later versions that only put back what this one has covered, or take back what is refused by now. */
  repeated?: string[]
}

/** All that waits for one item. */
export interface Queue {
  peer: UiPeer
  rid: string
  changes: Waiting[]
  write?: Write | undefined
}

/** What the outbox needs of the world around it. */
export interface World extends VersionStore {
  /** What an earlier run of the program has left. */
  load(): readonly Queue[]
  /** Stores a queue before anything else is done, or what is left of it: nothing for an empty one. */
  save(key: string, queue: Queue): void
  rulesOf(peer: UiPeer): Promise<Rules>
  /** Resolves once the service has the item, and nothing that others did meanwhile is still to come. */
  whenReady(peer: UiPeer, rid: string): Promise<void>
  /** As it is stored here. Rejects where there is none. */
  stored(peer: UiPeer, rid: string): Promise<JsonEnvelope>
  /** Gives false when there was no answer: whether it has arrived, shows once the program is up to date. */
  write(peer: UiPeer, rid: string, item: JsonEnvelope, isQuiet: boolean): Promise<boolean>
  ownId(): number
  createId(): string
  /** Whether an item has own changes on their way. */
  waits(rid: string, isWaiting: boolean): void
  /** A change was refused for a reason that its author should know. */
  refused(refusal: Refusal): void
  /** The item looks different now, with an own change or without it. */
  show(peer: UiPeer, rid: string): Promise<void>
}

/** Two programs that overwrite each other without end stop after so many writes. */
const MOST_ROUNDS = 30

const keyOf = (peer: UiPeer, rid: string): string => `${peer.key} ${rid}`

/**
 * Sends changes of items to the service, and lets none get lost when several people change one item in the same moment.
 *
 * The service only takes whole items, so a write can cover what somebody else wrote just before. Every version says from which it was made,
 * though, and the service tells all of them in its order. So when the own write comes back, it is known what it has covered: the item is
 * written once more, with everybody's changes.
 */
export class Outbox {
  private readonly queues = new Map<string, Queue>()
  private readonly running = new Set<string>()
  /** Changes that are being written. What a person does meanwhile is a change of its own. */
  private readonly underWay = new WeakSet<Waiting>()
  private readonly outcomes = new Map<string, { resolve(isWhole: boolean): void; reject(error: unknown, words: string): void }[]>()
  private readonly versions: Versions

  constructor(private readonly world: World) {
    for (const queue of world.load()) {
      // Earlier releases noted a write without its name. What became of it, the item shows.
      if (!queue.write?.id) queue.write = undefined
      this.queues.set(keyOf(queue.peer, queue.rid), queue)
      for (const one of queue.changes) this.underWay.add(one)
    }
    this.versions = new Versions(world, (key) => this.queues.has(key), world.ownId)
  }

  private save = (queue: Queue): void => this.world.save(keyOf(queue.peer, queue.rid), queue)

  /** Resolves once all that was heard until now would be known after a restart. */
  whenSaved = (): Promise<void> => this.versions.whenSaved()

  /**
   * Resolves once the service has taken the change, and rejects when that or the kind of the item refuses it. Says whether all of it was done:
   * what others had decided meanwhile stays.
   */
  change(peer: UiPeer, rid: string, given: Omit<Waiting, 'id'>): Promise<boolean> {
    const key = keyOf(peer, rid)
    const queue = this.queues.get(key) ?? { peer, rid, changes: [] }
    const last = queue.changes.at(-1)
    const isMore = last && !this.underWay.has(last) && goesOn(last, given)
    const change: Waiting = isMore ? last : { id: this.world.createId(), ...given }
    if (isMore) Object.assign(last, { to: given.to, newerThan: given.newerThan })
    else queue.changes.push(change)
    this.queues.set(key, queue)
    this.save(queue)
    this.world.waits(rid, true)
    const outcomes = this.outcomes.get(change.id) ?? []
    this.outcomes.set(change.id, outcomes)
    const outcome = new Promise<boolean>((resolve, reject) => outcomes.push({ resolve, reject }))
    void this.begin(queue, change)
    return outcome
  }

  private async begin(queue: Queue, change: Waiting): Promise<void> {
    const names = Object.keys(change.to)
    if (!names.every((name) => change.from && name in change.from)) {
      // What isn't in `seen` was changed from the item as it is now.
      const item = await this.world.stored(queue.peer, queue.rid).catch(() => null)
      if (item) {
        const { data } = this.withChanges(await this.world.rulesOf(queue.peer), queue, item, change)
        change.from = { ...Object.fromEntries(names.map((name) => [name, data[name] ?? null])), ...change.from }
      }
      if (queue.changes.includes(change)) this.save(queue)
    }
    void this.world.show(queue.peer, queue.rid)
    void this.run(queue)
  }

  /** Goes on with what the program could not hand over before it ended. `onRefused` hears of what nobody waits for, and what was written. */
  resume(onRefused: (error: unknown, words: string) => void): void {
    for (const queue of this.queues.values()) {
      for (const { id } of queue.changes) this.outcomes.set(id, [{ resolve() {}, reject: onRefused }])
      this.world.waits(queue.rid, true)
      void this.run(queue)
    }
  }

  /** Takes back what still waits: the item is to be deleted. */
  forget(peer: UiPeer, rid: string): void {
    const queue = this.queues.get(keyOf(peer, rid))
    if (!queue) return
    this.finish(queue, queue.changes)
    void this.world.show(peer, rid)
  }

  /** Takes one version in the service's order. */
  hear(peer: UiPeer, rid: string, version: Version): void {
    const key = keyOf(peer, rid)
    const queue = this.queues.get(key)
    const { id } = editOf(version.data) ?? {}
    const isForeign = version.by !== null && (!id || this.versions.hasHeard(key, id))
    const isOther = this.versions.hear(key, version)
    if (isForeign && !isOther)
      void this.doAgain(peer, rid, version.date).catch((error) =>
        console.warn('What another program has covered could not be done again', error),
      )
    // An own write that had been given up: it has covered all that was done since, and nobody else puts that back.
    if (this.versions.lost(key).includes(editOf(version.data)?.id ?? ''))
      void this.change(peer, rid, { from: {}, to: {}, isQuiet: true }).catch((error) =>
        console.warn('A late write could not be mended', error),
      )
    if (!isOther || !queue?.write) return
    // The item has another form for this person now, so the own changes are made anew from that.
    queue.write = undefined
    this.save(queue)
  }

  /**
   * Another program writes the whole item as it stood when its editor was opened, and doesn't know what it covers by that. So whoever did
   * that does it again.
   */
  private async doAgain(peer: UiPeer, rid: string, at: number): Promise<void> {
    const key = keyOf(peer, rid)
    if (!this.versions.hasOwn(key)) return
    const rules = await this.world.rulesOf(peer)
    const { dataType } = await this.world.stored(peer, rid)
    const undone = this.versions.current(key, wholeOf(rules[dataType]))?.undoneAt(at) ?? []
    await Promise.all(undone.map(({ from, to, date }) => this.change(peer, rid, { from, to, isQuiet: true, newerThan: date })))
  }

  /** The service has deleted some items, or the whole conversation. */
  forgetVersions = (peer: UiPeer, rids?: readonly string[]): Promise<void> =>
    this.versions.forget((key) => (rids ? rids.some((rid) => key === keyOf(peer, rid)) : key.startsWith(keyOf(peer, ''))))

  /** All items of a conversation are loaded anew. */
  outdate = (peer: UiPeer): void => this.versions.outdate(peer.key)

  /** Takes a loaded item that this person may read now, or no longer, unlike what is known of it. */
  async reload(peer: UiPeer, rid: string, read: () => Version): Promise<void> {
    await this.versions.loaded
    const last = this.versions.last(keyOf(peer, rid))
    const version = last && read()
    if (version && isWithheld(last) !== isWithheld(version)) this.hear(peer, rid, version)
  }

  /** Notes the version before the first one that was heard, so that the two can be compared. */
  recall = (peer: UiPeer, rid: string, data: () => Data): void => this.versions.recall(keyOf(peer, rid), data)

  isWaiting = (rid: string): boolean => [...this.queues.values()].some((queue) => queue.rid === rid)

  /**
   * The item as it will be once everybody's changes are in it, own ones and those that somebody has just covered. What was heard last may
   * still wait to be stored behind older news.
   */
  shown(rules: Rules, peer: UiPeer, rid: string, item: JsonEnvelope): JsonEnvelope {
    return this.withChanges(rules, this.queues.get(keyOf(peer, rid)) ?? { peer, rid, changes: [] }, item)
  }

  /** The item with the own changes on it, or with those before a certain one. */
  private withChanges(rules: Rules, { peer, rid, changes, write }: Queue, item: JsonEnvelope, until?: Waiting): JsonEnvelope {
    const whole = wholeOf(rules[item.dataType])
    const log = this.versions.current(keyOf(peer, rid), whole)
    let data = log?.all() ?? withoutEdit(item.data)
    for (const one of changes.slice(write && log?.has(write.id) ? write.count : 0)) {
      if (one === until) break
      const change = changeOf(whole, one, data)
      if (change) data = whole.apply(data, change)
    }
    return data === item.data ? item : withData(item, data)
  }

  private finish(queue: Queue, done: readonly Waiting[], error?: unknown, words = ''): void {
    queue.changes = queue.changes.filter((one) => !done.includes(one))
    const key = keyOf(queue.peer, queue.rid)
    if (queue.changes.length === 0 && this.queues.get(key) === queue) this.queues.delete(key)
    this.save(queue)
    if (queue.changes.length === 0) this.world.waits(queue.rid, false)
    const outcomes = done.flatMap(({ id }) => {
      const all = this.outcomes.get(id) ?? []
      this.outcomes.delete(id)
      return all
    })
    if (error === undefined) {
      for (const { resolve } of outcomes) resolve(true)
      return
    }
    if (error instanceof Refusal) this.world.refused(error)
    // The item is drawn without the change before its author is told.
    void this.world.show(queue.peer, queue.rid).finally(() => {
      // Where only a text gave way, the rest was done.
      for (const { resolve, reject } of outcomes)
        error instanceof Refusal && error.textId === CHANGED ? resolve(false) : reject(error, words)
    })
  }

  /** Sends all that waits for an item, and tells what became of it. Only one run is under way for each item. */
  private async run(queue: Queue): Promise<void> {
    const key = keyOf(queue.peer, queue.rid)
    if (this.running.has(key)) return
    this.running.add(key)
    await this.versions.loaded
    let most = Number.POSITIVE_INFINITY
    while (queue.changes.length > 0) {
      const batch = queue.changes.slice(0, queue.write?.count ?? most)
      for (const one of batch) this.underWay.add(one)
      try {
        const refusals = await this.writeUntilNothingIsCovered(queue, batch)
        if (queue.changes.length === 0) break // taken back meanwhile
        const refused = batch.filter(({ id }) => refusals.has(id))
        this.finish(
          queue,
          batch.filter((one) => !refused.includes(one)),
        )
        if (refused.length > 0) this.finish(queue, refused, joinRefusals([...refusals.values()]))
      } catch (error) {
        const { write } = queue
        queue.write = undefined
        if (queue.changes.length === 0) break
        if (write && (write.repeated || this.versions.hasHeard(key, write.id))) {
          // The service has them. Only what they had overwritten couldn't be put back.
          console.warn('What somebody else did to an item in the same moment may be lost', error)
          this.finish(queue, batch)
          continue
        }
        // The service has refused several together. Each is tried by itself: perhaps only one is at fault.
        if (batch.length > 1) {
          most = 1
          continue
        }
        const words = await this.wordsIn(queue, batch)
        if (error instanceof Refusal) error.words = words
        this.finish(queue, batch, error, words)
      }
    }
    this.running.delete(key)
    // A new queue for the same item, begun while this one was being ended.
    const next = this.queues.get(key)
    if (next) void this.run(next)
  }

  /** Writes again until a write has covered nothing. When several people write at once, the first of them is done after one round. */
  private async writeUntilNothingIsCovered(queue: Queue, batch: readonly Waiting[]): Promise<Map<string, Refusal>> {
    const { peer, rid } = queue
    const key = keyOf(peer, rid)
    const refusals = new Map(queue.write?.refused?.map(({ id, textId, words }) => [id, new Refusal(textId, words)]))
    let isAnswered = false
    for (let round = 0; round < MOST_ROUNDS; round += isAnswered ? 1 : 0) {
      await this.world.whenReady(peer, rid)
      if (queue.changes.length === 0) return refusals
      const rules = await this.world.rulesOf(peer)
      const owner = await this.ownerOf(rules, queue)
      // No `await` from here until the write: the item must still be the newest version then.
      const item = await this.world.stored(peer, rid)
      if (queue.changes.length === 0) return refusals

      const { dataType } = item
      const own = rules[dataType] ?? {}
      const whole = wholeOf(own)
      const log = this.versions.beforeWrite(key, whole, item.data)
      const judged = (data: Data) => judge(own, batch, withData(item, data), { peer, owner, own: () => log.doneBy(null) }, refusals)
      const write = queue.write && log.has(queue.write.id) ? queue.write : undefined
      if (isAnswered && queue.write && !write) break
      const sent = queue.write ? [queue.write.id, ...(queue.write.repeated ?? [])] : []
      this.versions.lose(
        key,
        sent.filter((one) => !log.has(one)),
      )
      const lost = this.versions.lost(key)
      let next: Data
      if (write) {
        const before = log.beforeCovering(write.id)
        const steps = before && judged(before)
        const isRefused = !!steps && refusals.size > 0
        // Whoever else has covered something puts it back himself.
        if (!log.isCoveredBy([...sent, ...lost]) && (!isRefused || write.repeated)) break
        next = log.all(isRefused ? { id: write.id, steps, repeated: write.repeated ?? [] } : undefined)
      } else {
        const all = log.all()
        next = judged(all).reduce((data, step) => whole.apply(data, step), all)
        // Where the others still count something as missing, even the same content is written again: its `more` tells them that it holds that.
        if (log.lacking.length === 0 && equal(readJsonMessage(buildJsonMessage(dataType, next)).data, log.newest.data)) break
      }

      const id = this.world.createId()
      const refused = [...refusals].map(([id, { textId, words }]) => ({ id, textId, words }))
      queue.write = write ? { ...write, refused, repeated: [...(write.repeated ?? []), id] } : { id, count: batch.length, refused }
      this.save(queue)
      const more = [...log.lacking, ...lost.filter((one) => !log.has(one))]
      const edit = { id, from: log.newest.name, ...(more.length > 0 && { more }) }
      // Nobody is notified of a change that is only done again.
      isAnswered = await this.world.write(peer, rid, withData(item, withEdit(next, edit)), !!write || batch.every((one) => one.isQuiet))
    }
    queue.write = undefined
    return refusals
  }

  private async wordsIn({ peer }: Queue, batch: readonly Waiting[]): Promise<string> {
    // Somebody who was removed from the group can't learn its rules any more.
    const rules = await this.world.rulesOf(peer).catch((): Rules => ({}))
    const readers = [writtenWords, ...Object.values(rules).flatMap(({ words }) => words ?? [])]
    // Which kind the item had is no longer known: the one that finds most is right.
    const longest = ({ to, from }: Waiting) =>
      readers.map((words) => words(to, from ?? {})).reduce((one, other) => (other.length > one.length ? other : one))
    return batch.flatMap((one) => longest(one) || []).join('\n\n')
  }

  /** As it was heard last: that may still wait to be stored behind older news. */
  private async heard(peer: UiPeer, rid: string): Promise<JsonEnvelope> {
    const item = await this.world.stored(peer, rid)
    return withData(item, this.versions.lastHeard(keyOf(peer, rid)) ?? item.data)
  }

  private async ownerOf(rules: Rules, queue: Queue): Promise<JsonEnvelope | undefined> {
    if (!Object.values(rules).some(({ owner }) => owner)) return undefined
    const { dataType, data } = await this.heard(queue.peer, queue.rid)
    const rid = data[rules[dataType]?.owner ?? '']
    return rid ? this.heard(queue.peer, String(rid)).catch(() => undefined) : undefined
  }
}

/** One refusal for all that was refused at once, with everything that was written. */
function joinRefusals(refusals: readonly Refusal[]): Refusal {
  const [first] = refusals as [Refusal]
  first.words = [...new Set(refusals.flatMap(({ words }) => words || []))].join('\n\n')
  return first
}

/**
 * Whether a change begins where another one ended. The two wait as one then. Each change of a list holds the whole list, so a day of ticks
 * without a network would fill the browser's storage otherwise.
 */
function goesOn(last: Waiting, { from, to, isQuiet, knew }: Omit<Waiting, 'id'>): boolean {
  const names = Object.keys(to)
  return (
    names.length === Object.keys(last.to).length &&
    names.every((name) => Object.hasOwn(last.to, name) && (!from || equal(from[name] ?? null, last.to[name] ?? null))) &&
    !!isQuiet === !!last.isQuiet &&
    equal(knew, last.knew)
  )
}
