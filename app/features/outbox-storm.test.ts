import { expect, test } from 'vitest'
import { type Json, parseJson, writeJson } from '../../api/exact-json'
import type { JsonEnvelope } from '../messages/json'
import { groupPeer } from '../peers/peer'
import { asText, type Data, orNone, rows } from './fields'
import { Outbox, type Queue } from './outbox'
import type { KeptVersions } from './versions'

// One item, changed by several devices in the same moments over bad lines. Service and lines are only played here, so that a storm of
// hundreds of changes takes some milliseconds. What real engines do stands beside it.

const RULES = { task: { fields: { steps: orNone(asText(rows('title', {}, true))) } } }
const PEER = groupPeer(1)
const RID = '1'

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
  /** Milliseconds between two changes of one person. */
  pause: number
  /** Milliseconds between two cut lines, ended programs or lines that stand still. */
  trouble?: number
  /** Characters that the item holds besides. */
  size?: number
  /** How many different storms. */
  storms?: number
}

type Step = { title: string; checked: boolean }
const stepsOf = ({ steps }: Data): Step[] => (steps ? JSON.parse(steps as string) : [])

class Storm {
  now = 1000
  readonly edits: Edit[]
  readonly devices: Device[]
  private count = 0
  private readonly events: { at: number; count: number; run: () => void }[] = []

  constructor(
    private chance: number,
    { people, far, size = 0 }: Weather,
  ) {
    this.edits = [{ data: { text: 'x'.repeat(size) }, by: 0, date: 1 }]
    this.devices = people.map((person, index) => new Device(this, person, far[index]!))
  }

  random(below: number): number {
    this.chance = (this.chance * 1103515245 + 12345) % 2147483648
    return Math.floor((this.chance / 2147483648) * below)
  }

  after(ms: number, run: () => void): void {
    this.events.push({ at: this.now + ms, count: this.count++, run })
  }

  /** Until nothing happens any more. */
  async pass(): Promise<void> {
    for (;;) {
      await new Promise((done) => setImmediate(done))
      this.events.sort((a, b) => b.at - a.at || b.count - a.count)
      const next = this.events.pop()
      if (!next) return
      this.now = next.at
      next.run()
    }
  }
}

class Device {
  newest: Data
  private outbox!: Outbox
  private readonly stored = new Map<string, string>()
  private versions = '[]'
  private isOnline = true
  private isReady = true
  private line = 0
  private program = 0
  private heard = 1
  private kept = 1
  private standsUntil = 0
  private waiting: (() => void)[] = []
  private unanswered: (() => void)[] = []
  private readonly last = { up: 0, down: 0 }

  constructor(
    private readonly storm: Storm,
    private readonly person: number,
    private readonly far: number,
  ) {
    this.newest = storm.edits[0]!.data
    this.begin()
  }

  private begin(): void {
    const program = ++this.program
    const isOn = () => program === this.program
    const never = new Promise<never>(() => {})
    this.outbox = new Outbox({
      load: () => [...this.stored.values()].map((queue) => parseJson(queue) as unknown as Queue),
      save: (key, queue) => {
        if (isOn()) this.stored.set(key, writeJson(queue as unknown as Json))
        if (isOn() && queue.changes.length === 0) this.stored.delete(key)
      },
      loadVersions: async () => parseJson(this.versions) as unknown as KeptVersions[],
      saveVersions: async (items) => {
        if (isOn()) this.versions = writeJson(items as unknown as Json)
      },
      rulesOf: async () => RULES,
      whenReady: () => (!isOn() ? never : this.isReady ? Promise.resolve() : new Promise((done) => this.waiting.push(done))),
      newest: async () => ({ dataType: 'task', data: this.newest }) as JsonEnvelope,
      write: (_, __, item) => (isOn() ? this.write(item.data as Data) : never),
      ownId: () => this.person,
      createId: () => String(this.storm.random(1e9)),
      waits: () => {},
      refused: () => {},
      show: async () => {},
    })
    this.outbox.resume(() => {})
  }

  /** Everything on a line arrives in order. What was under way when it broke may have reached the service, but nothing comes back. */
  private send(way: 'up' | 'down', run: () => void): void {
    const { line, storm } = this
    this.last[way] = Math.max(this.last[way], storm.now + this.far + storm.random(3), this.standsUntil + this.far)
    storm.after(this.last[way] - storm.now, () => {
      if (line === this.line || (way === 'up' && !this.isOnline && storm.random(2) === 0)) run()
    })
  }

  private write(data: Data): Promise<boolean> {
    return new Promise((resolve) => {
      this.unanswered.push(() => resolve(false))
      this.send('up', () => {
        const { edits, devices, now } = this.storm
        const edit = { data: parseJson(writeJson(data)) as unknown as Data, by: this.person, date: now }
        const place = edits.push(edit)
        for (const one of devices) if (one !== this && one.isOnline) one.send('down', () => one.hear(place, edit))
        if (!this.isOnline) return
        this.send('down', () => {
          this.hear(place, edit, null)
          resolve(true)
        })
      })
    })
  }

  private hear(place: number, { data, date, by }: Edit, name: number | null = by): void {
    if (place <= this.heard) return
    this.heard = place
    const { newest, program } = this
    this.outbox.hear(PEER, RID, { data, date, by: name })
    this.outbox.recall(PEER, RID, () => newest)
    this.newest = data
    // The device stores more slowly than it hears, so after a sudden end it is told the last edits again.
    this.storm.after(20, async () => {
      await this.outbox.whenSaved()
      if (program === this.program) this.kept = Math.max(this.kept, place)
    })
  }

  private connect(): void {
    this.send('up', () => {
      const missed = this.storm.edits.slice(this.heard)
      const from = this.heard + 1
      this.isOnline = true
      this.send('down', () => {
        for (const [index, edit] of missed.entries()) this.hear(from + index, edit)
        this.isReady = true
        for (const go of [...this.waiting.splice(0), ...this.unanswered.splice(0)]) go()
      })
    })
  }

  trouble(kind: number, ms: number): void {
    if (kind === 0) this.standsUntil = Math.max(this.standsUntil, this.storm.now + ms)
    if (kind === 0 || !this.isReady) return
    this.line++
    this.isOnline = this.isReady = false
    if (kind === 2) {
      this.heard = this.kept
      this.waiting = []
      this.unanswered = []
      this.begin()
    }
    this.storm.after(ms, () => this.connect())
  }

  /** What the person sees. */
  get shown(): Data {
    return this.outbox.shown(RULES, PEER, RID, { dataType: 'task', data: this.newest } as JsonEnvelope).data as Data
  }

  change(to: Data): void {
    const { shown } = this
    void this.outbox.change(PEER, RID, { to, from: Object.fromEntries(Object.keys(to).map((name) => [name, shown[name] ?? null])) })
  }

  get isIdle(): boolean {
    return this.stored.size === 0
  }
}

test.each<[string, Weather]>([
  ['one after the other', { people: [1, 2, 1], far: [20, 5, 40], pause: 3000 }],
  ['quickly', { people: [1, 2, 1], far: [0, 25, 200], pause: 600 }],
  ['quickly in a large item', { people: [1, 2, 1], far: [0, 25, 200], pause: 600, size: 70_000, storms: 5 }],
  ['over lines that break and stand still, in programs that end', { people: [1, 2, 1], far: [5, 25, 200], pause: 1500, trouble: 4000 }],
])('what three devices add and tick all stays, %s', async (_, weather) => {
  for (let seed = 1; seed <= (weather.storms ?? 50); seed++) {
    const storm = new Storm(seed * 7919, weather)
    const [added, ticked] = [new Set<string>(), new Set<string>()]
    let count = 0
    for (const [index, device] of storm.devices.entries()) {
      const act = () => {
        if (count++ >= 40) return
        const steps = stepsOf(device.shown)
        const open = steps.find(({ checked }) => !checked)
        if (open && storm.random(4) === 0) {
          ticked.add(open.title)
          device.change({ steps: JSON.stringify(steps.map((one) => (one === open ? { ...one, checked: true } : one))) })
        } else {
          const title = `${index}-${count}`
          added.add(title)
          device.change({ steps: JSON.stringify([...steps, { title, checked: false }]) })
        }
        storm.after(storm.random(weather.pause * 2), act)
      }
      storm.after(storm.random(weather.pause * 2), act)
    }
    const { trouble } = weather
    const strike = () => {
      if (count >= 40) return
      storm.devices[storm.random(3)]!.trouble(storm.random(3), [10, 200, 2000, 8000][storm.random(4)]!)
      storm.after(storm.random(trouble! * 2), strike)
    }
    if (trouble) storm.after(0, strike)
    await storm.pass()

    const steps = stepsOf(storm.edits.at(-1)!.data)
    const titles = (some: readonly Step[]) => some.map(({ title }) => title).sort()
    const found = {
      added: titles(steps),
      ticked: titles(steps.filter(({ checked }) => checked)),
      idle: storm.devices.every(({ isIdle }) => isIdle),
    }
    expect(found, `seed ${seed}`).toEqual({ added: [...added].sort(), ticked: [...ticked].sort(), idle: true })
  }
})
