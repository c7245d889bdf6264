/*
 * Records the updates that one logged-in engine gets while five accounts act on a test gateway,
 * then plays that record to new engines, once in order and five times with boxes late, doubled or
 * lost. The set-up fills `morning` and `day` once; the replays only read them. Each replay runs on
 * its own clock with a copy of `morning`, and its mocked requests serve missed boxes out of `day`.
 * What the engines hold at the end is compared with the result of the orderly run.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Account, type Gateway, startGateway } from '../../gateway/gateway'
import { setLogHandler } from '../runtime/log'
import type { ApiUpdateBox } from '../runtime/net/broker'
import { MemoryStorage, TestClock, testSurroundings } from '../runtime/test-surroundings'
import * as api from '../schema'
import type { Call } from '../schema/codec'
import { ApiModule } from './container/api-module'
import { TestEngine } from './test-engine'

/**
 * Only boxes with a `seq` are of use here: the replay compares that number to find out what an
 * engine has missed.
 */
type Box = Extract<ApiUpdateBox, { seq: number; date: number }>

const SARA = '09121111111'
const EVERY_MS = 200
const LATEST_MS = 3000
const PAGE = 40

let gateway: Gateway
/** What the engine had stored before the day, and what came in the course of it. */
let morning: MemoryStorage
const day: Box[] = []

/** Seeded, so that a failure comes again. */
function dice(seed: number): <T>(of: readonly T[]) => T {
  const { random } = testSurroundings({ seed })
  // Four random bytes are read as a number and reduced by the length: 13 with ten entries gives
  // the one at index 3. The list must not be empty, as a remainder by 0 is NaN and the result
  // would be undefined.
  return (of) => of[new DataView(random(4).buffer).getUint32(0) % of.length]!
}

beforeAll(async () => {
  setLogHandler(() => {})
  const clock = new TestClock()
  gateway = await startGateway({ clock, seed: 'small' })
  const engine = await new TestEngine(gateway, { clock }).logIn(SARA)
  await clock.pass(5000)
  // A copy, because this engine goes on writing to its own storage while the day is recorded.
  morning = copy(engine.storage)
  const { updates } = engine.modules
  // Bound before the spy is set. Taken afterwards it would be the mock itself, which would then
  // call itself without end.
  const take = updates.onUpdateReceived.bind(updates)
  vi.spyOn(updates, 'onUpdateReceived').mockImplementation((box) => {
    if (box.$ === 'SeqUpdate' || box.$ === 'FatSeqUpdate') day.push(box)
    take(box)
  })
  // Sara herself is at work too, on another device.
  const people = [SARA, '09122222222', '09123333333', '09361111111', '09362222222'].map((phone) => gateway.account(phone))
  await live(people, clock)
  engine.stop()
  await gateway.close()
})

afterAll(() => {
  vi.restoreAllMocks()
  setLogHandler(null)
})

async function live(people: readonly Account[], clock: TestClock): Promise<void> {
  const pick = dice(7)
  const [sara] = people as [Account]
  const groups: number[] = []
  const act = (who: Account, other: Account, n: number) => {
    const group = () => who.group(pick(groups)).groupPeer
    const user = other.userPeer
    const more = { rid: BigInt(n + 1000), optimizations: [] }
    // Functions, not finished calls, so that `group()` throws the dice only for the act that is
    // chosen.
    const acts: (() => Call<unknown>)[] = [
      () => api.EditName({ name: `Name ${n}` }),
      () => api.EditNickName({ nickname: `nick_${n}` }),
      () => api.EditAbout({ about: `About ${n}` }),
      () => api.EditGroupTitle({ groupPeer: group(), title: `Title ${n}`, ...more }),
      () => api.EditGroupAbout({ groupPeer: group(), about: `About ${n}`, ...more }),
      () => api.InviteUser({ groupPeer: group(), user, ...more }),
      () => api.KickUser({ groupPeer: group(), user, ...more }),
      () => api.AddUserRole({ groupPeer: group(), userPeer: user, isAdmin: true, isGuest: false, isModerator: false }),
      () => api.AddContact({ uid: other.id, accessHash: user.accessHash }),
      () => api.RemoveContact({ uid: other.id, accessHash: user.accessHash }),
      () => api.EditUserLocalName({ uid: other.id, accessHash: user.accessHash, name: `Mine ${n}` }),
    ]
    // Until five groups exist each round tries to create one, so `group()` never picks from an
    // empty list. Sara is named as a member of each, as it is her engine that records.
    if (groups.length < 5) {
      const created = who.call(api.CreateGroup({ title: `Group ${n}`, users: [sara.userPeer], groupType: 'GROUP', ...more }))
      groups.push(created.group!.id)
    } else who.call(pick(acts)())
  }
  for (let n = 0; n < 600; n++) {
    try {
      act(pick(people), pick(people), n)
    } catch {
      // Not everybody may do everything.
    }
    // The clock moves after rounds 0, 10, 20 and so on: 60 steps of one second for the 600 rounds.
    if (n % 10 === 0) await clock.pass(1000)
  }
  await clock.pass(5000)
}

function copy(storage: MemoryStorage): MemoryStorage {
  const made = new MemoryStorage()
  for (const key of storage.keys()) made.setItem(key, storage.getItem(key)!)
  return made
}

/** Lets an engine live through the day. `disorder` 0: as it was; else a seed for late, doubled and lost boxes. */
async function relive(disorder: number) {
  const clock = new TestClock()
  const pick = dice(disorder)
  const start = clock.now()
  const differences = vi.fn()
  const later = (ms: number) => new Promise<void>((done) => clock.after(ms, done))
  const request = async (call: Call<unknown>): Promise<unknown> => {
    if (call.$ === 'GetContacts') return api.GetContacts.answer({ isNotChanged: true })
    // Nothing else is ever answered: what would come depends on the moment, and the days are to be compared.
    if (call.$ !== 'GetDifference') return new Promise(() => {})
    differences()
    const { seq } = call as ReturnType<typeof api.GetDifference>
    // Box n counts as sent n times 200 ms after the start, whether it was delivered or not. After
    // 1000 ms these are boxes 0 to 5.
    const happened = day.filter((_, n) => start + n * EVERY_MS <= clock.now())
    const missed = happened.filter((box) => box.seq > seq).slice(0, PAGE)
    // What was missed is settled before this wait, so the answer can be 2500 ms old when it
    // arrives and be overtaken by boxes delivered meanwhile.
    await later(pick([10, 500, 2500]))
    const last = missed.at(-1)
    // A full page asks for another one: 95 missed boxes come as 40, 40 and 15. If nothing was
    // missed the engine gets its own `seq` back.
    return api.GetDifference.answer({
      seq: last?.seq ?? seq,
      state: last?.state,
      users: missed.flatMap((box) => (box.$ === 'FatSeqUpdate' ? box.users : [])),
      groups: missed.flatMap((box) => (box.$ === 'FatSeqUpdate' ? box.groups : [])),
      updates: missed.map(({ updateHeader, update, date }) => api.UpdateContainer({ updateHeader, update, date })),
      needMore: missed.length === PAGE,
    })
  }
  const answering = vi.spyOn(ApiModule.prototype, 'request').mockImplementation(request as ApiModule['request'])
  const engine = new TestEngine({ ...gateway, openSocket: () => ({ send() {}, close() {} }) }, { clock, storage: copy(morning) })
  day.forEach((box, n) => {
    // On average one box in ten is lost and two in ten come more than once. Every copy draws its
    // own delay; 1000 ms puts it level with the fifth box after it.
    const times = disorder === 0 ? 1 : pick([0, 1, 1, 1, 1, 1, 1, 1, 2, 3])
    for (let time = 0; time < times; time++) {
      const late = disorder === 0 ? 0 : pick([0, 0, 0, 100, 300, 1000, LATEST_MS])
      clock.after(n * EVERY_MS + late, () => engine.modules.updates.onUpdateReceived(box))
    }
  })
  await clock.pass(day.length * EVERY_MS + LATEST_MS)
  // The last ones may be lost as well; the next connection would tell.
  engine.modules.events.post({ type: 'new_session' })
  await clock.pass(20_000)
  const { users, groups, contacts, preferences } = engine.modules
  // Sorted by id, because `toEqual` compares arrays by position and the order of arrival must not
  // count.
  const byId = <T extends { record: { id: number } }>(items: Iterable<T>) => [...items].sort((a, b) => a.record.id - b.record.id)
  const evening = {
    seq: preferences.getInt('updates_seq', -1),
    users: byId(users.store.values()).map(({ record, full }) => ({ record, full })),
    groups: byId(groups.store.values()).map(({ record, full }) => ({ record, full })),
    contacts: contacts.list.ordered.map(({ uid, completeName }) => ({ uid, completeName })),
  }
  engine.stop()
  // The mock sits on the prototype and holds the clock and dice of this run, so it has to go
  // before the next one.
  answering.mockRestore()
  return { evening, differences: differences.mock.calls.length }
}

test('a day of updates leaves the same behind however it arrives', async () => {
  expect(day.length).toBeGreaterThan(200)
  const { evening } = await relive(0)
  expect(evening.seq).toBe(day.at(-1)!.seq)
  for (let seed = 1; seed <= 5; seed++) {
    const shuffled = await relive(seed)
    expect(shuffled.evening, `seed ${seed}`).toEqual(evening)
    // Without this the test could pass although hardly any gap had to be filled.
    expect(shuffled.differences).toBeGreaterThan(5)
  }
})
