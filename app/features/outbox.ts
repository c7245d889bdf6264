import { buildJsonMessage, type JsonEnvelope, readJsonMessage } from '../messages/json'
import type { UiPeer } from '../peers/peer'
import { equal } from '../state/equal'
import { deedsOf, type Version } from './deeds'
import { type Data, type Field, type Fields, members } from './fields'
import { CHANGED, changeOf, type Done, judge, Refusal, type Rules, type Waiting, withData, writtenWords } from './judge'
import { isToldAgain, isWithheld, latest, VERSIONS, type VersionStore, Versions, versionsBefore } from './versions'

/** A whole item that was sent to the service. Whether it arrived may be unknown. */
interface Write {
  /** The versions known before it. It was made from the last of them. */
  earlier: Version[]
  data: Data
  /** The own changes. In a repeated write also what others did before and after them, in the service's order. */
  steps: Data[]
  /** How many of the waiting changes it is about. */
  count: number
  /** Versions that the service told of since it was sent, own ones without a name. */
  heard: Version[]
  /** An earlier write has brought the own changes. This one puts back what that has overwritten. */
  isRepeated: boolean
  /** Which of the changes it leaves out, or takes back. Their author is told once it is done. */
  refused?: { id: string; textId: string; words: string }[]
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
  newest(peer: UiPeer, rid: string): Promise<JsonEnvelope>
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

/** So many versions are remembered that arrive while an own write is under way. */
const MOST_HEARD = 2 * VERSIONS
/** Two programs that overwrite each other without end stop after so many writes. */
const MOST_ROUNDS = 30

const keyOf = (peer: UiPeer, rid: string): string => `${peer.key} ${rid}`

/**
 * Sends changes of items to the service, and lets none get lost when several people change one item in the same moment.
 *
 * The service only takes whole items, so a write can overwrite what somebody else wrote just before. Every edit is one of the account's
 * numbered updates, though, and these arrive in order: when the own write is answered, all versions before it are known. If it has
 * overwritten any, their changes are done again on the newest version, followed by the own one, and that is written.
 */
export class Outbox {
  private readonly queues = new Map<string, Queue>()
  private readonly running = new Set<string>()
  /** Changes that are being written. What a person does meanwhile is a change of its own. */
  private readonly underWay = new WeakSet<Waiting>()
  private readonly outcomes = new Map<string, { resolve(): void; reject(error: unknown, words: string): void }[]>()
  private readonly versions: Versions

  constructor(private readonly world: World) {
    for (const queue of world.load()) {
      this.queues.set(keyOf(queue.peer, queue.rid), queue)
      for (const one of queue.changes) this.underWay.add(one)
    }
    this.versions = new Versions(
      world,
      (key) => this.queues.has(key),
      // Here and not at each version: a backlog may bring a thousand at once. After a sudden end the service tells the last ones again.
      (keys) => {
        for (const queue of keys.map((key) => this.queues.get(key))) if (queue?.write) this.save(queue)
      },
    )
  }

  private save(queue: Queue): void {
    const { write } = queue
    this.world.save(keyOf(queue.peer, queue.rid), write ? { ...queue, write: { ...write, earlier: latest(write.earlier) } } : queue)
  }

  /** Resolves once all that was heard until now would be known after a restart. */
  whenSaved = (): Promise<void> => this.versions.whenSaved()

  /** Resolves once the service has taken the change, and rejects when that or the kind of the item refuses it. */
  change(peer: UiPeer, rid: string, given: Omit<Waiting, 'id'>): Promise<void> {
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
    const outcome = new Promise<void>((resolve, reject) => outcomes.push({ resolve, reject }))
    void this.begin(queue, change)
    return outcome
  }

  private async begin(queue: Queue, change: Waiting): Promise<void> {
    const names = Object.keys(change.to)
    if (!names.every((name) => change.from && name in change.from)) {
      // What isn't in `seen` was changed from the item as it is now.
      const item = await this.newest(queue).catch(() => null)
      if (item) {
        const { data } = withChanges(await this.world.rulesOf(queue.peer), queue, item, change)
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
    if (queue?.write && isWithheld(queue.write.earlier.at(-1)!) !== isWithheld(version)) {
      // The item has another form for this person now, so the own changes are made anew from that.
      queue.write = undefined
      this.save(queue)
    } else if (queue?.write) this.hearAfter(queue.write, version)
    this.versions.hear(key, version)
  }

  /** All items of a conversation are loaded anew. */
  outdate = (peer: UiPeer): void => this.versions.outdate(peer.key)

  /** Takes a loaded item that this person may read now, or no longer, unlike what is known of it. */
  async reload(peer: UiPeer, rid: string, read: () => Version): Promise<void> {
    await this.versions.loaded
    const last = this.versions.of(keyOf(peer, rid)).at(-1)
    const version = last && read()
    if (version && isWithheld(last) !== isWithheld(version)) this.hear(peer, rid, version)
  }

  /** Notes a version that was heard after a write was sent. */
  private hearAfter(write: Write, version: Version): void {
    if (isToldAgain(write.earlier, version)) {
      // So are all that came after it.
      write.heard = []
      return
    }
    // An own edit comes back without a name, or with the own one when its answer was lost. So do those of the person's other devices, and
    // what the service adds to a new item.
    const by = version.by ?? this.world.ownId()
    const isOwn = by === this.world.ownId() && equal(version.data, write.data)
    write.heard = [...versionsBefore(write.heard, version), { ...version, by: isOwn ? null : by }]
    // So many come only after the line was cut. Those before the own write are what it has overwritten: they stay.
    if (write.heard.length > MOST_HEARD) write.heard.splice(write.heard.findIndex((one) => one.by === null) + 1, 1)
  }

  /** Notes the version before the first one that was heard, so that the two can be compared. */
  recall = (peer: UiPeer, rid: string, data: () => Data): void => this.versions.recall(keyOf(peer, rid), data)

  isWaiting = (rid: string): boolean => [...this.queues.values()].some((queue) => queue.rid === rid)

  /**
   * The item as it will be once the service has taken the own changes. What was heard last may still wait to be stored behind older news:
   * without it a change that the service has just taken would be drawn back.
   */
  shown(rules: Rules, peer: UiPeer, rid: string, item: JsonEnvelope): JsonEnvelope {
    const newest = this.withLastHeard(peer, rid, item)
    const queue = this.queues.get(keyOf(peer, rid))
    return queue ? withChanges(rules, queue, newest) : newest
  }

  private withLastHeard(peer: UiPeer, rid: string, item: JsonEnvelope): JsonEnvelope {
    const data = this.versions.lastHeard(keyOf(peer, rid))
    return data ? withData(item, data) : item
  }

  /** What this person did to an item lately, on whatever device. */
  private done(whole: Field<Data>, peer: UiPeer, rid: string): Done[] {
    const versions = this.versions.of(keyOf(peer, rid))
    return versions.flatMap(({ data, by, date }, at) => {
      const isOwn = at > 0 && (by === null || by === this.world.ownId())
      const step = isOwn ? whole.diff(versions[at - 1]!.data, data) : undefined
      return step === undefined ? [] : [{ step: step as Data, date }]
    })
  }

  private newest = async ({ peer, rid }: Pick<Queue, 'peer' | 'rid'>): Promise<JsonEnvelope> =>
    this.withLastHeard(peer, rid, await this.world.newest(peer, rid))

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
      for (const { resolve } of outcomes) resolve()
      return
    }
    if (error instanceof Refusal) this.world.refused(error)
    // The item is drawn without the change before its author is told.
    void this.world.show(queue.peer, queue.rid).finally(() => {
      // Where only a text gave way, the rest was done.
      for (const { resolve, reject } of outcomes) error instanceof Refusal && error.textId === CHANGED ? resolve() : reject(error, words)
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
        if (write && (write.isRepeated || placeOf(write) !== undefined)) {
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

  /** Writes again until a write has overwritten nothing. When several people write at once, the first of them is done after one round. */
  private async writeUntilNothingIsCovered(queue: Queue, batch: readonly Waiting[]): Promise<Map<string, Refusal>> {
    const { peer, rid } = queue
    const refusals = new Map(queue.write?.refused?.map(({ id, textId, words }) => [id, new Refusal(textId, words)]))
    let isAnswered = false
    for (let round = 0; round < MOST_ROUNDS; round += isAnswered ? 1 : 0) {
      await this.world.whenReady(peer, rid)
      if (queue.changes.length === 0) return refusals
      const rules = await this.world.rulesOf(peer)
      const owner = await this.ownerOf(rules, queue)
      // No `await` from here until the write: the item must still be the newest version then.
      const item = await this.newest(queue)
      if (queue.changes.length === 0) return refusals

      const { write } = queue
      const place = write && placeOf(write, isAnswered)
      const hasArrived = place !== undefined
      if (hasArrived && write!.heard.slice(0, place).every(({ by }) => by === null)) break // nothing was overwritten
      const own = rules[item.dataType] ?? {}
      const judged = (data: Data) =>
        judge(own, batch, withData(item, data), { peer, owner, own: () => this.done(members(own.fields), peer, rid) }, refusals)
      const isRepeated = hasArrived || !!write?.isRepeated
      const steps = isRepeated ? repeat(own.fields, write!, place, judged) : judged(item.data)
      // As it will come back: dates and ids in another form would look like somebody else's change.
      const sent = readJsonMessage(buildJsonMessage(item.dataType, applyAll(own.fields, item.data, steps, isRepeated)))
      if (equal(sent.data, item.data)) break

      const known = this.versions.of(keyOf(peer, rid))
      const base = known.findLast((one) => equal(one.data, item.data)) ?? { data: item.data, by: 0, date: 0 }
      const earlier = [...known.filter((one) => one !== base), base]
      const refused = [...refusals].map(([id, { textId, words }]) => ({ id, textId, words }))
      queue.write = { earlier, data: sent.data, steps, count: batch.length, heard: [], isRepeated, refused }
      this.save(queue)
      // Nobody is notified of a change that is only done again.
      isAnswered = await this.world.write(peer, rid, sent, isRepeated || batch.every((one) => one.isQuiet))
    }
    queue.write = undefined
    return refusals
  }

  /** What was written for an item that is gone, and its kind with it. */
  private async wordsIn({ peer }: Queue, batch: readonly Waiting[]): Promise<string> {
    // Somebody who was removed from the group can't learn its rules any more.
    const rules = await this.world.rulesOf(peer).catch((): Rules => ({}))
    const readers = [writtenWords, ...Object.values(rules).flatMap(({ words }) => words ?? [])]
    // Which kind the item had is no longer known: the one that finds most is right.
    const longest = ({ to, from }: Waiting) =>
      readers.map((words) => words(to, from ?? {})).reduce((one, other) => (other.length > one.length ? other : one))
    return batch.flatMap((one) => longest(one) || []).join('\n\n')
  }

  private async ownerOf(rules: Rules, queue: Queue): Promise<JsonEnvelope | undefined> {
    if (!Object.values(rules).some(({ owner }) => owner)) return undefined
    const { dataType, data } = await this.newest(queue)
    const rid = data[rules[dataType]?.owner ?? '']
    return rid ? this.newest({ peer: queue.peer, rid: String(rid) }).catch(() => undefined) : undefined
  }
}

/** The place of an own write among the versions heard since then. None while nobody knows whether it has arrived. */
function placeOf({ heard }: Write, isAnswered = false): number | undefined {
  // The last one: a request whose answer was lost may have been repeated.
  const place = heard.findLastIndex(({ by }) => by === null)
  return place >= 0 ? place : isAnswered ? heard.length : undefined
}

/**
 * What is to be done to the newest version after a write that has overwritten something. Most of it stands there already, where it does
 * no harm. The own changes are judged again the first time, now that it is known what came before them. What is refused is taken back.
 */
function repeat(fields: Fields | undefined, write: Write, place: number | undefined, judged: (data: Data) => Data[]): Data[] {
  // Two who only put back what was overwritten would fight about the order of rows for ever.
  const deeds = deedsOf(fields, write.earlier, write.heard, !write.isRepeated)
  if (write.isRepeated) return [...write.steps, ...deeds.flat()]
  const overwritten = deeds.slice(0, place).flat()
  const before = applyAll(fields, write.earlier.at(-1)!.data, overwritten)
  const own = judged(before)
  const takenBack = members(fields).diff(applyAll(fields, before, write.steps), applyAll(fields, before, own))
  return [...(takenBack ? [takenBack as Data] : []), ...overwritten, ...own, ...deeds.slice(place).flat()]
}

const applyAll = (fields: Fields | undefined, data: Data, steps: readonly Data[], isRepeated = false): Data =>
  steps.reduce((now, step) => members(fields).apply(now, step, isRepeated ? 'again' : undefined), data)

/** One refusal for all that was refused at once, with everything that was written. */
function joinRefusals(refusals: readonly Refusal[]): Refusal {
  const [first] = refusals as [Refusal]
  first.words = [...new Set(refusals.flatMap(({ words }) => words || []))].join('\n\n')
  return first
}

/** The item with the own changes on it, or with those before a certain one. */
function withChanges(rules: Rules, { changes }: Queue, item: JsonEnvelope, until?: Waiting): JsonEnvelope {
  const whole = members(rules[item.dataType]?.fields)
  let data: Data = item.data
  for (const one of changes) {
    if (one === until) break
    const change = changeOf(whole, one, data)
    if (change) data = whole.apply(data, change)
  }
  return withData(item, data)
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
