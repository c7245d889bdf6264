/*
 * Simulates a service and several devices on a clock of its own, and checks that no change to a
 * shared item gets lost. A storm keeps the list of all versions and a queue of timed events; each
 * device runs a real outbox over a played line with delays, breaks and restarts. People's changes
 * go through the outbox of a device to the service and from there to the other devices. When no
 * event is left, the final version and the view of each device are compared with what was said on
 * the way. All chance comes from a seed, so a storm that fails can be played again by its number.
 */
import { expect, test } from 'vitest'
import { type Json, parseJson, writeJson } from '../../api/exact-json'
import type { JsonEnvelope } from '../messages/json'
import { groupPeer } from '../peers/peer'
import { asText, type Data, type Fields, ids, lines, orNone, rows } from './fields'
import type { ItemRules } from './judge'
import { withoutEdit } from './log'
import { Outbox, type Queue } from './outbox'
import type { KeptVersions } from './versions'

// One item, changed by several devices in the same moments over bad lines. Service and lines are only played here, so that a storm of
// many changes takes some milliseconds. What real engines do stands beside it. `STORMS=10000` plays so many of each kind.

const PEER = groupPeer(1)
const RID = '1'

/**
 * One version of the whole item as the service stored it. Its place is its index in `edits` plus
 * 1, so a place also says how many versions there are up to it.
 */
interface Edit {
  data: Data
  by: number
  date: number
}

interface Weather {
  /** Who sits at each device. */
  people: readonly number[]
  /** How many milliseconds each is away from the service. */
  far: readonly number[]
  changes: number
  /** Milliseconds in which all changes are made. */
  within: number
  /** Milliseconds between two cut lines, ended programs or lines that stand still. */
  trouble?: number
  /** Characters that the item holds besides. */
  size?: number
  /** How many different storms. */
  storms?: number
  /**
   * Milliseconds for which another program has its editor open. Then it writes the whole item as it stood, with one change more. What only
   * takes something away can't be told from that, so nobody does it in such storms.
   */
  other?: number
  /** Milliseconds within which it sends the same once more, as after a double tap. */
  again?: number
}

/** What people do to the item: each change says something that has to stand there in the end. */
interface Kind {
  fields: Fields
  words?: ItemRules['words']
  start: Data
  /**
   * What `says` holds must be spelled exactly as `read` returns it later, since the two are
   * compared as strings.
   */
  change(shown: Data, count: number, storm: Storm): { to: Data; says: string }
  read(data: Data): string[]
}

type Step = { title: string; checked: boolean }
const stepsOf = ({ steps }: Data): Step[] => (steps ? JSON.parse(steps as string) : [])
const TAGS = ['a', 'b', 'c', 'd', 'e', 'f']

/**
 * Four kinds of fields that are merged differently. Apart from ticks and removed tags, each change
 * carries its own number, so that each can be found again in the end.
 */
const KINDS: Record<string, Kind> = {
  fields: {
    fields: {},
    start: Object.fromEntries(Array.from({ length: 40 }, (_, at) => [`f${at}`, '0'])),
    // Change number 7 sets field f7 to 1 or 2, so no two changes of a storm meet in one field. The
    // 40 fields suffice for the weathers below, which have at most 40 changes.
    change(_, count, storm) {
      const value = String(1 + storm.random(2))
      return { to: { [`f${count}`]: value }, says: `f${count} ${value}` }
    },
    // A value of 0 means that nobody has touched the field. The pattern also leaves out the filler
    // text and the name of the version.
    read: (data) => Object.entries(data).flatMap(([name, value]) => (/^f\d/.test(name) && value !== '0' ? `${name} ${value}` : [])),
  },
  steps: {
    fields: { steps: orNone(asText(rows('title', {}, true))) },
    start: {},
    change(shown, count, storm) {
      const steps = stepsOf(shown)
      const open = steps.find(({ checked }) => !checked)
      // Without an open step there is nothing to tick, so one is added. Otherwise three of four
      // changes add a step and one ticks the first open one.
      if (!open || storm.random(4) > 0)
        return { to: { steps: JSON.stringify([...steps, { title: `${count}`, checked: false }]) }, says: `${count}` }
      return {
        to: { steps: JSON.stringify(steps.map((one) => (one === open ? { ...one, checked: true } : one))) },
        says: `${open.title} ticked`,
      }
    },
    // A ticked step counts twice, as its title and as its tick, because both were said by
    // somebody. Step 3, ticked, gives "3" and "3 ticked".
    read: (data) => stepsOf(data).flatMap(({ title, checked }) => (checked ? [title, `${title} ticked`] : title)),
  },
  lines: {
    fields: { description: lines },
    start: { description: 'Once' },
    change: ({ description }, count) => ({ to: { description: `${description}\n${count}` }, says: `${count}` }),
    // Leaves out the first line, which everybody starts with. "Once\n0\n2" gives 0 and 2. Should
    // the start be lost, a real line falls out in its place and is reported missing.
    read: ({ description }) => String(description).split('\n').slice(1),
  },
  tags: {
    fields: { tags: ids },
    start: { tags: TAGS },
    change({ tags }, count, storm) {
      const all = (tags ?? []) as string[]
      // Takes away only letters from the start, never a number that somebody added, as otherwise a
      // wanted number could rightly be missing in the end.
      const old = all.find((tag) => TAGS.includes(tag))
      return old && storm.random(4) === 0
        ? { to: { tags: all.filter((tag) => tag !== old) }, says: `without ${old}` }
        : { to: { tags: [...all, `${count}`] }, says: `${count}` }
    },
    read({ tags }) {
      const all = (tags ?? []) as string[]
      // With b, c, d, e, f and 7 this gives "7" and "without a": a removed tag can be checked only
      // by its absence.
      return [...all.filter((tag) => !TAGS.includes(tag)), ...TAGS.flatMap((tag) => (all.includes(tag) ? [] : `without ${tag}`))]
    },
  },
}

/**
 * The service together with the clock. Time moves only from one event to the next, so hours can
 * pass in milliseconds.
 */
class Storm {
  now = 1000
  /**
   * Shared by all devices and kept over their restarts, so no two ids are the same within a storm.
   */
  ids = 0
  readonly edits: Edit[]
  readonly devices: Device[]
  private count = 0
  private readonly events: { at: number; count: number; run: () => void }[] = []

  constructor(
    readonly kind: Kind,
    private chance: number,
    { people, far, size = 0 }: Weather,
  ) {
    this.edits = [{ data: { ...kind.start, text: 'x'.repeat(size) }, by: 0, date: 1 }]
    this.devices = people.map((person, index) => new Device(this, person, far[index]!))
  }

  /**
   * Gives a whole number from 0 to `below` - 1, and the same row of numbers for the same seed. The
   * mask keeps the state between 0 and 0x7fffffff, so the quotient stays below 1. One more call
   * anywhere changes the rest of the storm.
   */
  random(below: number): number {
    this.chance = (Math.imul(this.chance, 1103515245) + 12345) & 0x7fffffff
    return Math.floor((this.chance / 0x80000000) * below)
  }

  after(ms: number, run: () => void): void {
    // `count` decides between events of the same millisecond: what was entered first runs first.
    this.events.push({ at: this.now + ms, count: this.count++, run })
  }

  /** A write of another program. Some of them carry along what they don't know. */
  takeFrom(by: number, data: Data): void {
    const edit = { data, by, date: this.now }
    // `push` returns the new length, which is the place of this version.
    const place = this.edits.push(edit)
    for (const one of this.devices) one.tell(place, edit)
  }

  /** Until nothing happens any more. */
  async pass(): Promise<void> {
    for (;;) {
      // Lets all promises that are ready run to their end before the clock moves on. Without this
      // an outbox would fall behind the events.
      await new Promise((done) => setImmediate(done))
      // Sorted backwards, so `pop` takes the earliest event. The sort is repeated because each
      // event can add others.
      this.events.sort((a, b) => b.at - a.at || b.count - a.count)
      const next = this.events.pop()
      if (!next) return
      this.now = next.at
      next.run()
    }
  }
}

/**
 * One device of one person. The two maps are its disk and outlive a restart, while the outbox is
 * made anew.
 */
class Device {
  newest: Data
  private outbox!: Outbox
  private readonly stored = new Map<string, string>()
  private versions = new Map<string, string>()
  private isOnline = true
  private isReady = true
  private line = 0
  private program = 0
  /**
   * The highest place heard so far. It begins at 1 because the start of the item is known.
   */
  heard = 1
  /**
   * The place up to which everything is surely stored. It can lag behind `heard`, and a restarted
   * program goes on from here.
   */
  private kept = 1
  private standsUntil = 0
  private waiting: (() => void)[] = []
  private unanswered: (() => void)[] = []
  private readonly last = { up: 0, down: 0 }
  /** What its owner was told of his own changes. */
  readonly told: string[] = []

  constructor(
    private readonly storm: Storm,
    readonly person: number,
    private readonly far: number,
  ) {
    this.newest = storm.edits[0]!.data
    this.begin()
  }

  private get rules() {
    const { fields, words } = this.storm.kind
    return { task: { fields, ...(words && { words }) } }
  }

  private begin(): void {
    const program = ++this.program
    // The outbox of an ended program still exists and may go on working. This check keeps it from
    // storing or sending anything over the head of the new one.
    const isOn = () => program === this.program
    // What an ended program waits for must never come, neither as a success nor as an error.
    const never = new Promise<never>(() => {})
    this.outbox = new Outbox({
      // Read back from text, so a new program gets only what was really stored, and no object that
      // the old one still holds.
      load: () => [...this.stored.values()].map((queue) => parseJson(queue) as unknown as Queue),
      save: (key, queue) => {
        if (isOn()) this.stored.set(key, writeJson(queue as unknown as Json))
        // An empty queue leaves the disk, and `isIdle` relies on that.
        if (isOn() && queue.changes.length === 0) this.stored.delete(key)
      },
      loadVersions: async () => [...this.versions.values()].map((kept) => parseJson(kept) as unknown as KeptVersions),
      saveVersions: async (items) => {
        if (isOn()) for (const one of items) this.versions.set(one.key, writeJson(one as unknown as Json))
      },
      rulesOf: async () => this.rules,
      whenReady: () => (!isOn() ? never : this.isReady ? Promise.resolve() : new Promise((done) => this.waiting.push(done))),
      stored: async () => ({ dataType: 'task', data: this.newest }) as JsonEnvelope,
      write: (_, __, item) => (isOn() ? this.write(item.data as Data) : never),
      ownId: () => this.person,
      createId: () => `${++this.storm.ids}`,
      waits: () => {},
      refused: ({ words }) => void this.told.push(words),
      show: async () => {},
    })
    this.outbox.resume(() => {})
  }

  /** Everything on a line arrives in order. What was under way when it broke may have reached the service, but nothing comes back. */
  private send(way: 'up' | 'down', run: () => void): void {
    const { line, storm } = this
    // The arrival is never earlier than that of the thing sent before. With `far` 20, something
    // sent at 1000 with a delay of 2 arrives at 1022; the next, sent at 1001 without delay, would
    // come at 1021 and is held until 1022.
    this.last[way] = Math.max(this.last[way], storm.now + this.far + storm.random(3), this.standsUntil + this.far)
    storm.after(this.last[way] - storm.now, () => {
      // On a line that has broken, nothing gets down any more. Upwards, half of it still arrives
      // while the device is offline.
      if (line === this.line || (way === 'up' && !this.isOnline && storm.random(2) === 0)) run()
      // Some requests lie somewhere for a while.
      else if (way === 'up' && storm.random(3) === 0) storm.after(storm.random(10_000), run)
    })
  }

  private write(data: Data): Promise<boolean> {
    return new Promise((resolve) => {
      // Stays in the list even after the write was confirmed. That does no harm, as a promise that
      // is settled ignores a second `resolve`.
      this.unanswered.push(() => resolve(false))
      const { line } = this
      this.send('up', () => {
        const { edits, devices, now } = this.storm
        // Copied through text, as on a real line, so that no device shares objects with the
        // service.
        const edit = { data: parseJson(writeJson(data)) as unknown as Data, by: this.person, date: now }
        const place = edits.push(edit)
        const isLate = line !== this.line
        // Devices that are offline are passed over, and fetch the edit when they connect. The
        // writer itself hears of it this way only if it was late, since otherwise it gets an
        // answer.
        for (const one of devices) if ((one !== this || isLate) && one.isOnline) one.send('down', () => one.hear(place, edit))
        if (isLate) return
        this.send('down', () => {
          // The own edit is heard before the write is confirmed, with `null` instead of a person.
          // Both come in one event, so nothing can get between them.
          this.hear(place, edit, null)
          resolve(true)
        })
      })
    })
  }

  tell(place: number, edit: Edit): void {
    if (this.isOnline) this.send('down', () => this.hear(place, edit))
  }

  private hear(place: number, { data, date, by }: Edit, name: number | null = by): void {
    // An edit can be told twice, for instance live and again after a connection. Only the first
    // time counts.
    if (place <= this.heard) return
    this.heard = place
    // `newest` is taken before it is replaced below, so that `recall` gets the version before this
    // one.
    const { newest, program } = this
    this.outbox.hear(PEER, RID, { data, date, by: name })
    this.outbox.recall(PEER, RID, () => newest)
    this.newest = data
    // The device stores more slowly than it hears, so after a sudden end it is told the last edits again.
    this.storm.after(20, async () => {
      await this.outbox.whenSaved()
      // Counts only for the program that heard it, and only once its versions are saved. If the
      // program ended earlier, the new one must be told this edit again.
      if (program === this.program) this.kept = Math.max(this.kept, place)
    })
  }

  private connect(): void {
    const { line } = this
    this.send('up', () => {
      if (line !== this.line || this.isOnline) return
      // With `heard` 3 the device knows places 1 to 3. The slice begins at index 3, which is place
      // 4.
      const missed = this.storm.edits.slice(this.heard)
      const from = this.heard + 1
      // Set while the service answers, not when the answer arrives. Edits from now on are sent
      // down behind the missed ones, so there is no gap and they stay in order.
      this.isOnline = true
      this.send('down', () => {
        for (const [index, edit] of missed.entries()) this.hear(from + index, edit)
        this.isReady = true
        // Released only after all that was missed has been heard. An outbox whose write is
        // answered with false here can thus already know whether it arrived.
        for (const go of [...this.waiting.splice(0), ...this.unanswered.splice(0)]) go()
      })
    })
  }

  trouble(kind: number, ms: number): void {
    if (kind === 0) this.standsUntil = Math.max(this.standsUntil, this.storm.now + ms)
    // Kind 0 only delays what is on the line. A device that is still connecting can't break down
    // again.
    if (kind === 0 || !this.isReady) return
    this.line++
    // Must come before `begin`, so that the new outbox waits for the connection instead of writing
    // at once.
    this.isOnline = this.isReady = false
    if (kind === 2) {
      // Back to what was stored, so `connect` fetches the later edits once more. The waiting
      // callbacks belong to the ended program and are dropped.
      this.heard = this.kept
      this.waiting = []
      this.unanswered = []
      this.begin()
    }
    this.storm.after(ms, () => this.connect())
  }

  /** What the person sees. */
  get shown(): Data {
    return this.outbox.shown(this.rules, PEER, RID, { dataType: 'task', data: this.newest } as JsonEnvelope).data as Data
  }

  change(to: Data): void {
    const { shown } = this
    // Names only the fields that change, with the values the person saw. A field that wasn't there
    // counts as null.
    void this.outbox.change(PEER, RID, { to, from: Object.fromEntries(Object.keys(to).map((name) => [name, shown[name] ?? null])) })
  }

  get isIdle(): boolean {
    return this.stored.size === 0
  }
}

let mostWrites = 0

/** What is missing in the end, or stands there although nobody wants it. */
async function play(kind: Kind, seed: number, weather: Weather): Promise<string[]> {
  // The factor sets the starting numbers of neighbouring seeds far apart.
  const storm = new Storm(kind, seed * 7919, weather)
  const { changes, within, trouble, other, again } = weather
  const said: string[] = []
  const elsewhere: string[] = []
  let isEditorOpen = false
  for (let count = 0; count < changes; count++) {
    storm.after(storm.random(within), () => {
      const seen = storm.edits.at(-1)!.data
      // Nobody goes on where his own last change is missing.
      const isWhole = () => elsewhere.every((one) => kind.read(seen).includes(one))
      if (other && !isEditorOpen && storm.random(3) === 0 && isWhole()) {
        const { to, says } = kind.change(seen, count, storm)
        said.push(says)
        elsewhere.push(says)
        isEditorOpen = true
        // Writes the item as it was when the editor opened, so it covers whatever others have done
        // since. For odd seeds the name of the version that was read goes along, for even ones it
        // is left out.
        const save = () => storm.takeFrom(9, { ...(seed % 2 ? seen : withoutEdit(seen)), ...to })
        const last = () => {
          isEditorOpen = false
          save()
        }
        return storm.after(storm.random(other), () => {
          // With `again`, the same data is saved twice, and the editor counts as open until the
          // second time.
          if (!again) return last()
          save()
          storm.after(storm.random(again), last)
        })
      }
      const device = storm.devices[storm.random(storm.devices.length)]!
      const { to, says } = kind.change(device.shown, count, storm)
      said.push(says)
      device.change(to)
    })
  }
  // The steps are 1 to twice `trouble` long, so about `trouble` on average. Without `trouble` the
  // loop doesn't run at all.
  for (let at = 0; trouble && at < within; at += 1 + storm.random(trouble * 2))
    storm.after(at, () =>
      storm.devices[storm.random(storm.devices.length)]!.trouble(storm.random(3), [10, 200, 2000, 8000][storm.random(4)]!),
    )
  await storm.pass()
  const found = (data: Data, who: string) => {
    const [is, wanted] = [kind.read(data), new Set(said)]
    return [...wanted]
      .flatMap((one) => (is.includes(one) ? [] : `${who}lacks ${one}`))
      .concat(is.flatMap((one, at) => (wanted.has(one) && is.indexOf(one) === at ? [] : `${who}says ${one}`)))
  }
  const lost = found(storm.edits.at(-1)!.data, '')
  mostWrites = Math.max(mostWrites, storm.edits.length)
  // Devices are looked at only if the service has everything. Each must then show the same and
  // have nothing left in its queue.
  return lost.length > 0
    ? lost
    : storm.devices.flatMap((one, at) => [...found(one.shown, `device ${at} `), ...(one.isIdle ? [] : `device ${at} waits`)])
}

/**
 * Distances of up to four devices. A list may be longer than there are people, as the rest is
 * ignored.
 */
const near = [50, 80, 60, 70]
test.each<[string, Weather]>([
  ['two people, one of them far away', { people: [1, 2], far: [20, 2000], changes: 3, within: 5000 }],
  ['three people within a second', { people: [1, 2, 3], far: near, changes: 6, within: 1000 }],
  ['four people, one of them far away', { people: [1, 2, 3, 4], far: [2000, ...near], changes: 8, within: 5000 }],
  [
    'two people at three devices, over lines that break and stand still, in programs that end',
    { people: [1, 2, 1], far: [5, 25, 200], changes: 40, within: 20_000, trouble: 4000, storms: 10 },
  ],
  [
    'three people in such weather, one of them far away',
    { people: [1, 2, 3], far: [5, 25, 2000], changes: 40, within: 20_000, trouble: 4000, storms: 10 },
  ],
  ['two people, and a third one with another program', { people: [1, 2], far: [50, 200], changes: 12, within: 20_000, other: 5000 }],
  [
    'two people, and a third one whose program saves everything twice',
    { people: [1, 2], far: [50, 200], changes: 12, within: 20_000, other: 5000, again: 15_000 },
  ],
  ['three devices and a large item', { people: [1, 2, 1], far: [0, 25, 200], changes: 40, within: 8000, size: 70_000, storms: 1 }],
])(
  'nothing is lost that several people do to one item: %s',
  async (_, weather) => {
    const storms = Number(process.env.STORMS) || (weather.storms ?? 25)
    const failed: Record<string, string[]> = {}
    const counts: Record<string, number> = {}
    for (const [name, kind] of Object.entries(KINDS)) {
      // Another program writes whole items back, and a tag removed that way looks like one it
      // never knew.
      if (weather.other && !['fields', 'lines'].includes(name)) continue
      for (let seed = 1; seed <= storms; seed++) {
        const lost = await play(kind, seed, weather)
        // Collects all the storms that failed under their names and seeds, so one run shows which
        // of them to play again.
        if (lost.length > 0) failed[`${name}, storm ${seed}`] = lost
        counts[name] = (counts[name] ?? 0) + (lost.length > 0 ? 1 : 0)
      }
    }
    if (process.env.STORMS) console.log(weather, counts, mostWrites)
    expect(failed).toEqual({})
  },
  3600_000,
)

/** One thing that everybody decides again and again. */
const DECISION: Kind = {
  fields: {},
  // Empty where the decision stays the same, so nobody is told of a change that isn't one.
  words: ({ it }, before) => (it === before.it ? '' : String(it)),
  start: { it: 'start' },
  change: (_, count) => ({ to: { it: `${count}` }, says: `${count}` }),
  read: () => [],
}

/** Plays that. `silent` are the decisions in whose place one stands by somebody who had never heard of them, and whose author wasn't told. */
async function decide(seed: number, weather: Weather) {
  const storm = new Storm(DECISION, seed * 7919, weather)
  const made = new Map<string, { person: number; knew: readonly string[] }>()
  for (let count = 0; count < weather.changes; count++) {
    storm.after(storm.random(weather.within), () => {
      const device = storm.devices[storm.random(storm.devices.length)]!
      // All that the device had heard, and what it showed, which may be an own decision that is
      // still waiting to be written.
      const knew = [...storm.edits.slice(0, device.heard).map(({ data }) => data), device.shown].map(({ it }) => String(it))
      made.set(`${count}`, { person: device.person, knew })
      device.change({ it: `${count}` })
    })
  }
  await storm.pass()
  const { it: last } = storm.edits.at(-1)!.data
  const known = new Set([String(last)])
  // The set grows while it is walked through, and a loop over a `Set` also visits what is added
  // meanwhile. If the last decision is 5, whose author knew 3, and the author of 3 knew 1, then 5,
  // 3 and 1 are all known.
  for (const one of known) for (const other of made.get(one)?.knew ?? []) known.add(other)
  const told = storm.devices.flatMap((one) => one.told.flatMap((words) => words.split('\n')))
  const silent = [...made].filter(([one, { person }], at) => {
    // Whoever decided again later has replaced his earlier decision himself and needn't be told of
    // it.
    const isRevised = [...made.values()].slice(at + 1).some((later) => later.person === person)
    return !known.has(one) && !told.includes(one) && !isRevised
  })
  // A `Map` keeps the order of insertion, so `latest` is the decision made last in time, not the
  // one with the highest number.
  return { last, latest: [...made.keys()].at(-1), told, silent, isSame: storm.devices.every((one) => one.isIdle && one.shown.it === last) }
}

test.each<[string, Weather]>([
  ['on one device', { people: [1], far: [2000], changes: 12, within: 6000 }],
  ['on two', { people: [1, 1], far: [2000, 50], changes: 12, within: 6000 }],
])('who decides the same again and again over a slow line, %s, reads nothing of it', async (_, weather) => {
  for (let seed = 1; seed <= (Number(process.env.STORMS) || 50); seed++) {
    const { last, latest, told, isSame } = await decide(seed, weather)
    // One device must end with its own last decision. With two, either may win, so both sides are
    // just true there. They must still agree, and nothing may be told.
    expect({ told, isSame, last: weather.people.length > 1 || last }, `storm ${seed}`).toEqual({
      told: [],
      isSame: true,
      last: weather.people.length > 1 || latest,
    })
  }
})

test.each([
  ['two people', [1, 2], [20, 2000]],
  ['three people within a second', [1, 2, 3], near],
  ['four people, one of them far away', [1, 2, 3, 4], [2000, ...near]],
])('of what several people decide at once nothing is replaced unsaid: %s', async (_, people, far) => {
  for (let seed = 1; seed <= (Number(process.env.STORMS) || 50); seed++) {
    // Compares the list itself, not its contents, so only the row that passes `near` as it is gets
    // the short second.
    const { silent, isSame } = await decide(seed, { people, far, changes: 6, within: far === near ? 1000 : 5000 })
    expect([silent, isSame], `storm ${seed}`).toEqual([[], true])
  }
})
