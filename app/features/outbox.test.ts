/*
 * Several devices, each with a real `Outbox` over a test engine, change one item through one
 * gateway, and the tests check that nobody's part gets lost. `openItem` logs the engines in, sends
 * the item to a new group and wraps each engine in a `Device`. A change goes from `Device.change`
 * through the outbox to the engine. The gateway's update comes back through `hear` and `recall`
 * and then becomes the stored item. The tests move a shared clock, cut lines or restart devices,
 * let things settle and compare `newest`. One test drives an outbox alone, with a handmade world
 * and real timers.
 */
import { expect, test, vi } from 'vitest'
import { type Json, parseJson, writeJson } from '../../api/exact-json'
import { TestMessenger } from '../../engine/facade/test-messenger'
import { setLogHandler } from '../../engine/runtime/log'
import { TestClock } from '../../engine/runtime/test-surroundings'
import { UpdateMessage } from '../../engine/schema/messages'
import { startGateway } from '../../gateway'
import type { EngineContent } from '../messages/content'
import { itemOf } from '../messages/item'
import { buildJsonMessage, type JsonEnvelope } from '../messages/json'
import { groupPeer, type UiPeer } from '../peers/peer'
import { answer, asText, type Data, ids, lines, orNone, rows } from './fields'
import { Refusal, type Rules } from './judge'
import { withoutEdit } from './log'
import { Outbox, type Queue } from './outbox'
import type { KeptVersions } from './versions'

const SARA = '09121111111'
const DANIEL = '09122222222'
const RULES: Rules = { note: { fields: { tags: ids, steps: rows('title', {}, true), story: lines } } }
type Gateway = Awaited<ReturnType<typeof startGateway>>

/** One item on one device, and the outbox over its engine. Both can be ended and started again. */
class Device {
  /** As it is stored, with the names of its versions. */
  item!: JsonEnvelope
  outbox!: Outbox
  /**
   * Counts calls of `write` over all runs, those without an answer and repetitions included.
   */
  writes = 0
  /**
   * Holds errors of changes that an earlier run left behind, as `resume` reports them. A change
   * made in the present run rejects its own promise instead.
   */
  refused: unknown[] = []
  /**
   * Queues are kept as text, so a new outbox shares no object with the one before it. This map,
   * `versions` and `item` outlive a restart.
   */
  private readonly stored = new Map<string, string>()
  private versions: string | undefined
  private peer!: UiPeer
  private rid = ''
  /**
   * The number of the present run. Callbacks of an older run compare theirs with it and so notice
   * that they are over.
   */
  private runs = 0

  constructor(
    private readonly engine: TestMessenger,
    private readonly rules: Rules,
  ) {}

  async open(peer: UiPeer, rid: string, first: JsonEnvelope) {
    this.peer = peer
    this.rid = rid
    this.item = first
    this.start()
  }

  /**
   * Builds an outbox from what is stored, binds the engine's two handlers to it, and resumes last,
   * when the new outbox can already hear updates and the connection state.
   */
  private start() {
    const { api } = this.engine
    const run = ++this.runs
    const isOn = () => run === this.runs
    // Once a newer run has begun, the promise never settles, so the old outbox stays at its
    // `await`. If run 1 gets an answer while `runs` is 2, its loop goes no further and can't write
    // beside run 2.
    const whenOn = <Value>(value: Value) => (isOn() ? Promise.resolve(value) : new Promise<never>(() => {}))
    let state = 'connecting'
    const waiting: (() => void)[] = []
    this.outbox = new Outbox({
      load: () => [...this.stored.values()].map((queue) => parseJson(queue) as unknown as Queue),
      // An ended run must not overwrite what its successor has stored. An empty queue is removed
      // instead of stored, which `isIdle` relies on.
      save: (key, queue) => {
        if (!isOn()) return
        if (queue.changes.length > 0) this.stored.set(key, writeJson(queue))
        else this.stored.delete(key)
      },
      loadVersions: async () => (this.versions ? (parseJson(this.versions) as unknown as KeptVersions[]) : []),
      saveVersions: async (items) => {
        if (isOn()) this.versions = writeJson(items as unknown as Json)
      },
      rulesOf: () => whenOn(this.rules),
      // While the line is down, the resolver waits in `waiting` until the connect handler hears
      // 'online'.
      whenReady: () => (state === 'online' ? whenOn(undefined) : new Promise((resolve) => waiting.push(resolve))),
      stored: () => whenOn(this.item),
      // The call is counted before it is sent. The run is checked after the answer, because the
      // program may have ended in between.
      write: async (peer, rid, { dataType, data }, isQuiet) => {
        this.writes++
        return whenOn(await api.writeItem(peer, rid, buildJsonMessage(dataType, data), isQuiet))
      },
      ownId: () => api.getUid(),
      createId: () => api.createRandomId(),
      waits: () => {},
      show: async () => {},
      // Nothing is noted here: the tests see a refusal through the promise of `change`, or through
      // the callback given to `resume`.
      refused: () => {},
    })
    const { outbox } = this
    api.bindUpdateProcessor((json) => {
      const { headerKey, rid, message, modifierUserId, updateDate } = parseJson(json) as Record<string, never>
      // The item's id is kept as text, so the parsed one is turned into text before the two are
      // compared.
      if (headerKey !== 162 || String(rid) !== this.rid) return
      const { data } = itemOf(message as unknown as EngineContent)!
      // The order matters: `recall` reads `this.item` for the version before this one, so the item
      // is replaced last. A missing author becomes null, which the outbox doesn't count as
      // foreign.
      outbox.hear(this.peer, this.rid, { data, by: modifierUserId ?? null, date: Number(updateDate) })
      outbox.recall(this.peer, this.rid, () => this.item.data)
      this.item = { ...this.item, data }
    })
    api.bindConnectState((next) => {
      state = next
      // `splice(0)` empties the list before anyone is resolved, so a waiter is released once, and
      // whoever waits after a later cut starts in a clean list.
      if (next === 'online') for (const resolve of waiting.splice(0)) resolve()
    })
    outbox.resume((error) => this.refused.push(error))
  }

  /** The program ends at once, whatever it is doing, and begins again. */
  restart() {
    // The fields of the device play the disk and stay. The outbox, the connection state and the
    // waiters are made anew. A promise that `change` gave before this may never settle.
    this.engine.stop().start()
    this.start()
  }

  /**
   * What was heard last, without the edit stamp that differs from write to write. Own changes that
   * still wait are not in it, so a device may build its next change on a state that lacks its
   * previous one.
   */
  get newest(): JsonEnvelope {
    return { ...this.item, data: withoutEdit(this.item.data) as JsonEnvelope['data'] }
  }

  /**
   * All that the outbox has stored, as one text to search. The item itself is not part of it.
   */
  get onDisk(): string {
    return [this.versions, ...this.stored.values()].join()
  }

  get isIdle(): boolean {
    return this.stored.size === 0
  }

  /**
   * Without `from`, the outbox fills in the earlier values itself, from the item with the own
   * earlier changes on it.
   */
  change(to: Data, from: Data | null = null) {
    return this.outbox.change(this.peer, this.rid, { to, from })
  }
}

/** A socket whose other end is so many milliseconds away. */
const distant =
  (gateway: Gateway, clock: TestClock, ms: number): Gateway['openSocket'] =>
  (address, client) => {
    // Each direction is delayed by the same time, so a question and its answer take at least twice
    // that: 122 ms for a distance of 61.
    const later = (run: () => void) => void clock.after(ms, run)
    const socket = gateway.openSocket(address, {
      opened: () => later(() => client.opened()),
      received: (bytes) => later(() => client.received(bytes)),
      closed: () => later(() => client.closed()),
    })
    return { send: (bytes) => later(() => socket.send(bytes)), close: () => later(() => socket.close()) }
  }

/**
 * The people may repeat: each entry is a device of its own, and equal entries share an account.
 * The first one creates the group and sends the item, whose kind is the first key of `rules`.
 */
async function openItem(
  gateway: Gateway,
  clock: TestClock,
  people: readonly string[],
  data: Data,
  rules = RULES,
  distances: readonly number[] = [],
) {
  const engines: TestMessenger[] = []
  for (const [index, person] of people.entries()) {
    const ms = distances[index]
    // The device stores more slowly than it hears, so after a sudden end it is told the last changes again.
    const whenStored = () => new Promise<void>((done) => clock.after(50, done))
    // Distances belong to people by position. A device without one gets neither the delayed socket
    // nor the slow storing.
    const far = ms === undefined ? {} : { whenStored, surroundings: { openSocket: distant(gateway, clock, ms) } }
    engines.push(await new TestMessenger(gateway, clock, far).logIn(person))
  }
  const [one] = engines as [TestMessenger]
  // Accounts are counted once and the creator is left out: of Sara, Daniel and Sara again, only
  // Daniel's id remains.
  const members = [...new Set(engines.map(({ api }) => api.getUid()))].slice(1)
  if (members.length > 0) await one.wait(one.api.findUsers(`98${DANIEL.slice(1)}`))
  const group = await one.wait(one.api.createGroup('Notes', null, members, 'project'))
  await clock.pass(1000)
  const rid = one.api.createRandomId()
  const first = { dataType: Object.keys(rules)[0], data } as JsonEnvelope
  one.api.sendJsonMessage(groupPeer(group.id), JSON.stringify(first), null, rid)
  await clock.pass(1000)
  const devices = engines.map((engine) => new Device(engine, rules))
  // Each device begins with `first` as its item and doesn't read it from the message, so they all
  // start from the same state.
  for (const device of devices) await device.open(groupPeer(group.id), rid, first)
  await clock.pass(1000)
  return { devices, engines, group }
}

/**
 * The gateway gets the clock that the engines will use too, so `clock.pass` moves both sides
 * together.
 */
const start = async () => {
  setLogHandler(() => {})
  const clock = new TestClock()
  return { clock, gateway: await startGateway({ clock, seed: 'small' }) }
}

// The third value is the disturbance: 'calm' has none, 'rough' has cuts and restarts at fixed
// rounds, and a number seeds a repeatable sequence of them. The fourth holds the distances.
test.each([
  ['one account', [SARA, SARA, SARA], 'calm'],
  ['two accounts', [SARA, DANIEL, SARA], 'calm'],
  ['two accounts, with cut lines and programs that end', [SARA, DANIEL, SARA], 'rough'],
  ['two accounts, with cuts and ends every few changes', [SARA, DANIEL, SARA], 8],
  ['two accounts far from each other, with cuts and ends every few changes', [SARA, DANIEL, SARA], 2, [7, 23, 61]],
])('what three devices of %s do at the same moments all stays', async (_, people, weather, distances = []) => {
  const { clock, gateway } = await start()
  const data = { text: 'x', steps: [{ title: 'all', checked: false }], story: 'Once upon a time' }
  const { devices, engines } = await openItem(gateway, clock, people, data, RULES, distances)
  let count = 0
  // For 'calm' and 'rough' this is NaN, which does no harm because `strikes` is asked only when
  // the weather is a number.
  let chance = Number(weather) * 7919
  // Gives a whole number from 0 to `of` - 1, the same sequence for the same seed. Each call moves
  // the sequence on, so one more draw anywhere changes all later cuts and restarts.
  const strikes = (of: number) => {
    chance = (chance * 1103515245 + 12345) % 2147483648
    return Math.floor((chance / 2147483648) * of)
  }
  for (let round = 0; round < 28; round++) {
    for (const [index, device] of devices.entries()) {
      // One device in four sits out, in turn: in round 0 it is device 0, in round 2 device 2 (14 +
      // 6 = 20). Over 28 rounds, 63 of the 84 turns remain.
      if ((round * 7 + index * 3) % 4 === 0) continue
      count++
      const { tags = [], steps = [], story = '' } = device.newest.data as { tags?: string[]; steps?: Json[]; story?: string }
      const name = `${index}-${round}`
      // Nobody waits for it: a program that ends takes its promises with it.
      void device.change(
        { [`f${name}`]: round, tags: [...tags, name], steps: [...steps, { title: name, checked: true }], story: `${story}\n${name}` },
        { tags, steps, story },
      )
      // All press the same switch and the same tag.
      const isOn = tags.includes('all')
      // `from` is the list as read above, without the name just added. So this change means the
      // tag 'all' alone and must not take the new name out again.
      void device.change({ isOn: !isOn, tags: isOn ? tags.filter((tag) => tag !== 'all') : [...tags, 'all'] }, { isOn, tags })
    }
    // Time passes after every third round, so the changes between pile up in one moment. Round 3
    // gives 15 % 6 = 3 and waits 20 ms, round 6 gives 0 and waits 0 ms.
    if (round % 3 === 0) await clock.pass([0, 1, 5, 20, 50, 400][(round * 5) % 6]!)
    if (weather === 'rough' && round % 10 === 4) gateway.cut()
    // Rounds 7, 17 and 27 restart devices 1, 2 and 0, so each of them ends once.
    if (weather === 'rough' && round % 10 === 7) devices[round % 3]!.restart()
    if (typeof weather === 'number' && strikes(4) === 0) gateway.cut()
    if (typeof weather === 'number' && strikes(4) === 0) devices[strikes(3)]!.restart()
  }
  await clock.pass(120_000)
  const [first] = devices as [Device]
  for (const device of devices) {
    expect(device.newest).toEqual(first.newest)
    expect([device.isIdle, device.refused]).toEqual([true, []])
  }
  const { tags, steps, story, ...fields } = first.newest.data as unknown as { tags: string[]; steps: { title: string }[]; story: string }
  expect(Object.keys(fields).filter((name) => /^f\d/.test(name))).toHaveLength(count)
  // Whether 'all' is in the list at the end depends on the order of the presses, so it isn't
  // counted. The names are unique and must all be there.
  expect(tags.filter((tag) => tag !== 'all')).toHaveLength(count)
  // One more than the changes, for the row that the item began with. The same holds for the first
  // line of the story.
  expect(steps).toHaveLength(count + 1)
  expect(story.split('\n')).toHaveLength(count + 1)
  for (const engine of engines) engine.stop()
  await gateway.close()
})

/**
 * The rows are JSON text inside JSON text: the value of 'guests' is itself a string holding one
 * list of cells for each name. `names` unpacks both layers and takes the first cell of each row.
 */
const table = (names: readonly string[]) =>
  JSON.stringify([{ tag: 'guests', value: JSON.stringify(names.map((value) => [{ tag: 'name', value }])) }])
const names = (answers: string): string[] => JSON.parse(JSON.parse(answers)[0].value).map(([{ value }]: [{ value: string }]) => value)

test.each([
  ['a line to one text', (names: readonly string[]) => names.join('\n'), (text: string) => text.split('\n')],
  ['a row to one table of a form', table, names],
] as const)('what five devices add at the same moments, each %s, all stays', async (_, write, read) => {
  const { clock, gateway } = await start()
  // The merging rule has to fit the form of the text: lines for the plain one, rows inside the
  // answers for the table.
  const field = write === table ? orNone(asText(rows('tag', { value: answer }))) : lines
  const people = [SARA, DANIEL, SARA, DANIEL, SARA]
  const { devices, engines } = await openItem(gateway, clock, people, { it: write(['first']) }, { note: { fields: { it: field } } })
  for (let round = 0; round < 16; round++) {
    for (const [index, device] of devices.entries()) {
      const it = device.newest.data.it as string
      void device.change({ it: write([...read(it), `${index}-${round}`]) }, { it })
    }
    // Where the pause is 0 or 1 ms, a device may not have heard its own last addition when it
    // makes the next one.
    await clock.pass([0, 0, 1, 3000, 0, 5, 400][round % 7]!)
  }
  await clock.pass(60_000)
  for (const { newest } of devices) expect(read(newest.data.it as string)).toHaveLength(1 + 5 * 16)
  for (const engine of engines) engine.stop()
  await gateway.close()
})

// Weathers 0 and 1 differ only in the pauses. From 2 on the lines are cut as well, and from 3 on
// the programs also restart.
test.each([0, 1, 2, 3, 4, 5])('a task that somebody may read, and then may not, stays whole whatever he writes (%i)', async (weather) => {
  const { clock, gateway } = await start()
  // A repetition of what he may no longer write is refused.
  vi.spyOn(console, 'warn').mockReturnValue()
  const rules: Rules = { task: { fields: { _description: lines, member_user_ids: orNone(ids) } } }
  const task = { _title: 'Dismiss Pooya', _description: 'start', _sort_key: '1', is_confidential: true }
  const { devices, engines, group } = await openItem(gateway, clock, [SARA, DANIEL], task, rules)
  const [sara, daniel] = devices as [Device, Device]
  const [{ api }, { api: his }] = engines as [TestMessenger, TestMessenger]
  await clock.wait(api.editGroupIsNotificationTextHidden(group.id, true))
  await clock.wait(api.addGroupExt(group.id, { content: 'bool', key: 'meta-project-member-can-reorder-task', value: 'true' }))
  await clock.pass(1000)
  // The case needs him to be without the title before the loop begins; otherwise his writes
  // couldn't endanger what he doesn't see.
  expect(daniel.newest.data).not.toHaveProperty('_title')

  const written: string[] = []
  for (let round = 0; round < 40; round++) {
    const { _description, member_user_ids: members } = sara.newest.data as { _description: string; member_user_ids?: string[] }
    written.push(`line ${round}`)
    void sara.change({ _description: `${_description}\nline ${round}` }, { _description })
    // She flips his access by what she last heard: no members at first, so round 0 lets him in.
    if (round % 3 === 0)
      void sara.change({ member_user_ids: members?.length ? null : [his.getUid()] }, { member_user_ids: members ?? null })
    void daniel.change({ _sort_key: `${round}` }).catch(() => {})
    const known = daniel.newest.data._description
    // He adds to the text only while he can see it. Either outcome is fine for him, so a refusal
    // is swallowed.
    if (known) void daniel.change({ _description: `${known}\nhis ${round}` }, { _description: known }).catch(() => {})
    // The weather shifts where the row of pauses begins: weather 2 waits 400 ms in round 0 and, as
    // 7 % 6 = 1, 3 ms in round 1.
    await clock.pass([0, 3, 400, 1, 0, 20][(round * 5 + weather) % 6]!)
    if (weather > 1 && round % 9 === weather) gateway.cut()
    if (weather > 2 && round % 11 === weather) devices[round % 2]!.restart()
  }
  await clock.pass(120_000)
  const mine = sara.newest.data as Record<string, string>
  expect(mine).toMatchObject({ _title: 'Dismiss Pooya', _sort_key: daniel.newest.data._sort_key })
  // Her own lines must all be there. His may be there too, which `arrayContaining` allows.
  expect(mine._description!.split('\n')).toEqual(expect.arrayContaining(['start', ...written]))
  // The mark belongs to the form that he is given without access, and must not get into the whole
  // item through one of his writes.
  expect(mine).not.toHaveProperty('is_withheld')

  const open = () => clock.wait(sara.change({ member_user_ids: [his.getUid()] }))
  const close = () => clock.wait(sara.change({ member_user_ids: null }))
  await open()
  await clock.pass(5000)
  expect(daniel.newest).toEqual(sara.newest)
  await close()
  await clock.pass(5000)
  expect(daniel.newest.data).toMatchObject({ is_withheld: true, _sort_key: mine._sort_key })
  // Losing access must also clear the title and the lines from his stored versions and queues.
  expect(daniel.onDisk).not.toMatch(/Dismiss|line/)
  expect([sara.isIdle, daniel.isIdle, sara.refused]).toEqual([true, true, []])
  for (const engine of engines) engine.stop()
  await gateway.close()
})

test('minutes that were closed in the same moment stay as they were, and whoever wrote in them hears why', async () => {
  const { clock, gateway } = await start()
  // Only the text is locked by closing. Other fields pass, so the tags written in the same moment
  // must survive.
  const admit: NonNullable<Rules[string]['admit']> = ({ data }, change) =>
    data.isClosed && 'text' in change ? new Refusal('closed') : change
  const rules = { note: { ...RULES.note, admit } }
  const { devices, engines } = await openItem(gateway, clock, [SARA, DANIEL], { text: '100 million', tags: ['1'] }, rules)
  const [sara, daniel] = devices as [Device, Device]
  const closed = sara.change({ isClosed: true })
  // The handler is attached at once, because the change is refused while the clock passes, before
  // anything awaits it.
  const written = daniel.change({ text: '900 million' }).catch((error) => error)
  const tagged = daniel.change({ tags: ['1', '2'] })
  await clock.pass(5000)
  await closed
  expect(await written).toMatchObject({ textId: 'closed' })
  await tagged
  const after = { dataType: 'note', data: { text: '100 million', isClosed: true, tags: ['1', '2'] } }
  expect([sara.newest, daniel.newest]).toEqual([after, after])

  expect(await clock.wait(daniel.change({ text: 'later' }).catch((error) => error))).toMatchObject({ textId: 'closed' })
  expect(sara.newest).toEqual(after)
  for (const engine of engines) engine.stop()
  await gateway.close()
})

test('closing an item is not refused because a write that has to be done again has closed it already', async () => {
  const { clock, gateway } = await start()
  // Here a closed item refuses everything, even the closing itself if it were judged against an
  // item that it has already closed. The outbox therefore judges a repetition against the state
  // before its own write.
  const admit: NonNullable<Rules[string]['admit']> = ({ data }, change) => (data.isClosed ? new Refusal('closed') : change)
  const { devices, engines } = await openItem(gateway, clock, [SARA, DANIEL], { text: 'x' }, { note: { ...RULES.note, admit } })
  const [sara, daniel] = devices as [Device, Device]
  const both = Promise.all([daniel.change({ tags: ['1'] }), sara.change({ isClosed: true })])
  await clock.wait(both)
  await clock.pass(5000)
  // The first write closes the item and covers Daniel's tag, the second puts the tag back.
  expect(sara.writes).toBe(2)
  const after = { dataType: 'note', data: { text: 'x', isClosed: true, tags: ['1'] } }
  expect([sara.newest, daniel.newest]).toEqual([after, after])
  for (const engine of engines) engine.stop()
  await gateway.close()
})

test('of changes that the service refuses together, only what is at fault comes back to its author', async () => {
  const { clock, gateway } = await start()
  const { devices, engines } = await openItem(gateway, clock, [SARA], { text: 'x' })
  const [device] = devices as [Device]
  const write = vi.spyOn(engines[0]!.api, 'writeItem')
  // The first failure meets both changes together, the second meets the title when it is tried
  // alone. The third write carries the text and passes.
  for (let times = 0; times < 2; times++) gateway.failNext('NO_PERMISSION', UpdateMessage.header)
  const outcomes = Promise.allSettled([device.change({ title: 'no' }), device.change({ text: 'yes' })])
  await clock.pass(5000)
  expect((await outcomes).map(({ status }) => status)).toEqual(['rejected', 'fulfilled'])
  expect(device.newest.data).toEqual({ text: 'yes' })
  // Others are told of all three.
  expect(write.mock.calls.map(([, , , isQuiet]) => isQuiet)).toEqual([false, false, false])
  engines[0]!.stop()
  await gateway.close()
})

test('a date that comes back in another form is no change of somebody else: it is written once', async () => {
  const { clock, gateway } = await start()
  const admit: NonNullable<Rules[string]['admit']> = ({ data }, change) => (data.end_time ? new Refusal('ended') : change)
  const { devices, engines } = await openItem(gateway, clock, [SARA], { text: 'x' }, { note: { ...RULES.note, admit } })
  const [sara] = devices as [Device]
  await clock.wait(sara.change({ end_time: Date.UTC(2026, 0, 1) }))
  // The number comes back as text. Taken for somebody else's change, it would lead to a second
  // write.
  expect([sara.writes, sara.newest.data.end_time]).toEqual([1, String(Date.UTC(2026, 0, 1))])
  for (const engine of engines) engine.stop()
  await gateway.close()
})

test('hundreds of changes that others have made while the line was cut do not hold up the page', async () => {
  const peer = groupPeer(1)
  let item = { dataType: 'note', data: { title: 'a', story: 'Once' } } as JsonEnvelope
  let compared = 0
  let stored = 0
  // Both are empty until the world below puts a resolver in them: `cut` ends the first write,
  // `goOn` ends the wait for the connection.
  let cut = (_: boolean) => {}
  let goOn = () => {}
  const diff: typeof lines.diff = (...texts) => {
    compared++
    return lines.diff(...texts)
  }
  const written: JsonEnvelope[] = []
  const outbox: Outbox = new Outbox({
    load: () => [],
    save: () => void stored++,
    loadVersions: async () => [],
    saveVersions: async () => {},
    rulesOf: async () => ({ note: { fields: { story: { ...lines, diff } } } }),
    whenReady: () => (written.length === 1 ? new Promise((resolve) => (goOn = resolve)) : Promise.resolve()),
    stored: async () => item,
    write: async (_peer, _rid, next) => {
      // `push` gives the new length, so 1 means the first write, which hangs until `cut`. Later
      // ones are heard, stored and answered at once.
      if (written.push(next) === 1) return new Promise((resolve) => (cut = resolve))
      outbox.hear(peer, '5', { data: next.data, by: null, date: 1000 })
      item = next
      return true
    },
    ownId: () => 1,
    createId: () => `own ${written.length}`,
    waits: () => {},
    show: async () => {},
    refused: () => {},
  })
  const done = outbox.change(peer, '5', { to: { title: 'mine' }, from: { title: 'a' } })
  await vi.waitFor(() => expect(written).toHaveLength(1))
  // Somebody has changed another field just before the own change arrived, which therefore has to be done again.
  outbox.hear(peer, '5', { data: { ...item.data, place: 'Hall' }, by: 2, date: 1 })
  outbox.hear(peer, '5', { data: written[0]!.data, by: 1, date: 2 })
  // Three hundred versions without an edit stamp, each with one more line and none with the
  // `place` that was set before.
  for (let date = 3; date < 303; date++) {
    item = { ...item, data: { title: 'mine', story: `${item.data.story}\n${date}` } }
    outbox.hear(peer, '5', { data: item.data, by: 2, date })
  }
  cut(false)
  // Lets the outbox get from the unanswered write to `whenReady`. Before that, `goOn` would still
  // be the empty function and the outbox would wait forever.
  await new Promise((resolve) => setTimeout(resolve))
  goOn()
  await done
  expect(item.data).toMatchObject({ title: 'mine', place: 'Hall' })
  // The bound grows with the number of versions, at 909 for 303. Comparing each with each would
  // take over 45,000.
  expect(compared).toBeLessThan(303 * 3)
  // Hearing a version must not store the queue each time, or the 300 alone would pass this limit.
  expect(stored).toBeLessThan(30)
})

test('whoever names no earlier state means the one at that moment', async () => {
  const { clock, gateway } = await start()
  const { devices, engines } = await openItem(gateway, clock, [SARA, DANIEL], { text: 'x' })
  const [sara, daniel] = devices as [Device, Device]
  gateway.cut()
  void sara.change({ tags: ['1'] })
  void daniel.change({ tags: ['2'] })
  await clock.pass(30_000)
  // Both began without tags, so each list counts as an addition. The order depends on whose write
  // came first, hence the sorting.
  expect([...(sara.newest.data.tags as string[])].sort()).toEqual(['1', '2'])
  expect(daniel.newest).toEqual(sara.newest)
  for (const engine of engines) engine.stop()
  await gateway.close()
})

test.each([
  ['together with lines of a text', true, []],
  ['by people far from each other', false, [7, 23, 61]],
])('marks in one list that are set back and forth at the same moments all stay, %s', async (_, hasText, distances) => {
  const { clock, gateway } = await start()
  const rules = { note: { fields: { marks: rows('id'), text: lines } } }
  const first = { marks: ['a', 'b', 'c'].map((id) => ({ id, came: '', role: 'guest' })), text: 'Start' }
  const { devices, engines } = await openItem(gateway, clock, [SARA, DANIEL, SARA], first, rules, distances)
  let chance = 7
  const oneOf = (...values: string[]) => {
    chance = (chance * 1103515245 + 12345) % 2147483648
    return values[Math.floor((chance / 2147483648) * values.length)]!
  }
  for (let round = 0; round < 40; round++) {
    // All devices start from the first one's list, which is sound because the check at the end of
    // each round has shown the three to be equal.
    const { marks, text } = devices[0]!.newest.data as unknown as typeof first
    const wanted = structuredClone(marks)
    for (const [at, device] of devices.entries()) {
      const own = structuredClone(marks)
      // Device 2 sets `came` in row 2 and `role` in row 0. No two devices touch the same field of
      // the same row, so `wanted` has one right answer whatever the order.
      const other = (at + 1) % 3
      own[at]!.came = wanted[at]!.came = oneOf('', 'yes', 'no')
      own[other]!.role = wanted[other]!.role = oneOf('guest', 'secretary')
      // Without text the spread adds nothing to `to`. The text in `from` then has no counterpart
      // and changes nothing.
      void device.change({ marks: own, ...(hasText && { text: `${text}\n${at}-${round}` }) }, { marks, text })
    }
    await clock.pass(3000)
    expect(devices.map(({ newest }) => newest.data.marks)).toEqual([wanted, wanted, wanted])
  }
  // The first line and one from each of 3 devices in 40 rounds make 121.
  expect(String(devices[0]!.newest.data.text).split('\n')).toHaveLength(hasText ? 1 + 40 * 3 : 1)
  for (const engine of engines) engine.stop()
  await gateway.close()
})
