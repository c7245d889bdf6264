/*
 * Checks how a client catches up with changes it missed, first in the pure condensing of a list of
 * updates, then with a whole engine talking to a gateway in the same process. Engine and gateway
 * share one hand-driven clock, so waits and pauses are measured exactly. A second account renames
 * a group, boxes are dropped or requests refused on the way, and the tests compare the title the
 * engine shows and the sequence position in its preferences. Both must be read only after the
 * clock has passed far enough for the answers to arrive.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { type Gateway, startGateway } from '../../../gateway/gateway'
import { setLogHandler } from '../../runtime/log'
import { TestClock } from '../../runtime/test-surroundings'
import { DialogGroup, DialogShort, EditGroupTitle, GetDifference, GetState, Peer, SeqUpdate, SeqUpdateTooLong } from '../../schema'
import * as updates from '../../schema/updates'
import { TestEngine } from '../test-engine'
import { combineUpdates } from './combine'

const peer = (id: number) => Peer({ type: 'GROUP', id })

test('what was missed is condensed: one mark of a kind and all messages of a conversation together', () => {
  const received = (id: number, startDate: number) => updates.MessageReceived({ peer: peer(id), startDate, receivedDate: 1 })
  const read = (id: number, startDate: number) => updates.MessageRead({ peer: peer(id), startDate, readDate: 1 })
  const mine = (startDate: number, unreadCounter: number) => updates.MessageReadByMe({ peer: peer(1), startDate, unreadCounter })
  const message = (id: number, rid: bigint) =>
    updates.Message({ peer: peer(id), senderUid: 1, date: 1, rid, message: { $: 'Unsupported', header: 99, body: new Uint8Array() } })
  const arrangement = (title: string) => {
    const dialogs = [1, 2].map((id) => DialogShort({ peer: peer(id), counter: 7, date: 1 }))
    return updates.ChatGroupsChanged({ dialogs: [DialogGroup({ title, key: title, dialogs })] })
  }
  // The second argument is the own user's uid. The marks of receipt for conversation 1 (10 and 15)
  // vanish because the reading at 20 covers them, and of 30 and 25 in conversation 2 the later
  // stays. The change of the global counter leaves no step of its own.
  const steps = combineUpdates(
    [
      arrangement('old'),
      received(1, 10),
      message(1, 1n),
      read(1, 20),
      received(1, 15),
      received(2, 30),
      received(2, 25),
      mine(5, 9),
      mine(8, 2),
      mine(6, 4),
      message(2, 2n),
      message(1, 3n),
      updates.CountersChanged({ counters: { $: 'AppCounters', globalCounter: 1 } }),
      arrangement('new'),
      updates.GroupDeleted({ groupId: 5 }),
    ],
    9,
  )
  expect(
    steps.map((step) => {
      // A step is either a batch of messages of one conversation or a single update, so each shape
      // is flattened to what matters here. For the arrangement that is its title and the counters:
      // conversation 1 gets 2, from the latest own reading (8, 2), and conversation 2, which has
      // none, keeps its 7.
      if ('messages' in step) return [step.peer.peerId, ...step.messages.map(({ rid }) => rid)]
      const { update } = step
      if (update.$ === 'ChatGroupsChanged') return [update.dialogs[0]?.title, ...update.dialogs[0]!.dialogs.map(({ counter }) => counter)]
      return 'startDate' in update ? [update.$, update.peer.id, update.startDate] : update.$
    }),
  ).toEqual([
    ['MessageReceived', 2, 30],
    ['MessageRead', 1, 20],
    ['MessageReadByMe', 1, 8],
    [1, 1n, 3n],
    [2, 2n],
    'GroupDeleted',
    ['new', 2, 7],
  ])
})

test('what a reading left unread is counted once, with its mark or with its message', () => {
  const message = (date: number, senderUid = 2) =>
    updates.Message({
      ...{ peer: peer(1), senderUid, date, rid: BigInt(date) },
      message: { $: 'Unsupported', header: 99, body: new Uint8Array() },
    })
  const read = updates.MessageReadByMe({ peer: peer(1), startDate: 2, unreadCounter: 3 })
  // 1 was read, 3 and two from before the absence were not, 4 is the own user's, 5 came later.
  const [mark] = combineUpdates([message(1), message(3), message(4, 9), read, message(5)], 9)
  // The 3 unread include message 3, which is delivered as a message and counts itself, so the mark
  // keeps 3 - 1 = 2.
  expect(mark).toMatchObject({ update: { $: 'MessageReadByMe', unreadCounter: 2 } })
})

describe('with a gateway', () => {
  let clock: TestClock
  let gateway: Gateway
  let engine: TestEngine
  let gid: number
  let title: (text: string) => void

  /** A new title, and the line about it in the conversation. */
  const CHANGES = 2
  const shown = () => engine.modules.groups.get(gid)?.title
  // The default of -1 tells "no position stored" apart from a position of 0.
  const stored = () => engine.modules.preferences.getInt('updates_seq', -1)
  /** Lets boxes through, or not, before they reach the sequence. */
  const onBox = (decide: (n: number) => boolean) => {
    const module = engine.modules.updates
    // Bound before the spy takes the method's place; bound later, it would call the mock again
    // without end.
    const take = module.onUpdateReceived.bind(module)
    let n = 0
    return vi.spyOn(module, 'onUpdateReceived').mockImplementation((box) => {
      // Only a FatSeqUpdate is put to the decision and counted, from 0 on. Boxes of other kinds,
      // such as SeqUpdateTooLong, pass even when everything is to be dropped, and the tests rely
      // on that to announce a gap.
      if (box.$ !== 'FatSeqUpdate' || decide(n++)) take(box)
    })
  }

  beforeEach(async () => {
    setLogHandler(() => {})
    clock = new TestClock()
    gateway = await startGateway({ clock, seed: 'small' })
    engine = await new TestEngine(gateway, { clock }).logIn('09121111111')
    const other = gateway.account('09122222222')
    gid = await engine.wait(engine.modules.groups.createGroup('0', [other.id], 'GROUP'))
    title = (text) => {
      const { groupPeer } = other.group(gid)
      other.call(EditGroupTitle({ groupPeer, rid: BigInt(Math.trunc(clock.now())), title: text, optimizations: [] }))
    }
    await engine.wait(engine.modules.groups.makeAdmin(gid, other.id))
    // Lets the changes from creating the group and naming the admin arrive, so that a position
    // read at the start of a test is a settled baseline.
    await clock.pass(5000)
  })

  afterEach(async () => {
    engine.stop()
    await gateway.close()
    setLogHandler(null)
    vi.restoreAllMocks()
  })

  test('a small hole is given two seconds, then loaded', async () => {
    const before = stored()
    // Each rename sends two boxes, so 0 and 1 belong to title 1, and box 2, the first of title 2,
    // is lost. Boxes 3 to 5 arrive but must wait behind the hole, which holds the position at
    // before + 2.
    onBox((n) => n !== CHANGES)
    for (const text of ['1', '2', '3']) {
      title(text)
      await clock.pass(100)
    }
    expect(shown()).toBe('1')
    expect(stored()).toBe(before + CHANGES)
    // The hole opened about 100 ms into the loop, which took 300 ms. After this second its age is
    // some 1200 ms, still within the two seconds; after the next it is 2200 ms.
    await clock.pass(1000)
    expect(shown()).toBe('1')
    await clock.pass(1000)
    expect(shown()).toBe('3')
    expect(stored()).toBe(before + 3 * CHANGES)
  })

  test('a wide hole is loaded at once', async () => {
    // Of the 26 boxes only number 12 arrives, with twelve missing before it. The 100 ms below
    // leave no room for the two seconds that a small hole gets.
    onBox((n) => n === 12)
    for (let n = 1; n <= 13; n++) title(`${n}`)
    await clock.pass(100)
    expect(shown()).toBe('13')
  })

  test('a wide hole that the service can not close is asked for with pauses', async () => {
    const request = vi.spyOn(engine.modules.api, 'request')
    const nothing = new Uint8Array()
    // Claims a position 100 ahead that the gateway never reached, so no answer can close the gap.
    const box = SeqUpdate({ seq: stored() + 100, state: nothing, updateHeader: 0, update: nothing, date: 0 })
    engine.modules.updates.onUpdateReceived(box)
    await clock.pass(1500)
    // The spy counts requests of every kind, so this also demands that nothing else is asked in
    // that time.
    expect(request).toHaveBeenCalledOnce()
  })

  test('all that was missed is loaded, however many answers it takes', async () => {
    engine.stop()
    for (let n = 1; n <= 600; n++) title(`${n}`)
    engine.restart()
    await clock.pass(5000)
    expect(shown()).toBe('600')
  })

  test.each([
    ['the line was cut', () => engine.modules.events.post({ type: 'connecting_state_changed', connecting: false })],
    ['the service says that there is more', () => engine.modules.updates.onUpdateReceived(SeqUpdateTooLong({}))],
  ])('what happens while an answer is applied is loaded after it, also when meanwhile %s', async (_, happen) => {
    engine.stop()
    for (let n = 1; n <= 400; n++) title(`${n}`)
    engine.restart()
    const { groups } = engine.modules
    const apply = groups.applyUpdate.bind(groups)
    // The first answer ends with this one.
    vi.spyOn(groups, 'applyUpdate').mockImplementation(async (update) => {
      if (update.$ === 'GroupTitleChanged' && update.title === '250') {
        await new Promise<void>((resolve) => void clock.after(500, resolve))
        // Nobody here hears of it.
        const deaf = onBox(() => false)
        // This rename happens after the answer was made and its boxes are dropped, so only what
        // `happen` sets off can lead the engine to it.
        title('401')
        happen()
        // The engine stays deaf until the boxes of the rename have had time to arrive and be lost.
        await new Promise<void>((resolve) => void clock.after(500, resolve))
        deaf.mockRestore()
      }
      return apply(update)
    })
    await clock.pass(5000)
    expect(shown()).toBe('401')
  })

  test('a change that fails is loaded again; one that always fails is passed over, and no other with it', async () => {
    const { groups } = engine.modules
    const apply = groups.applyUpdate.bind(groups)
    // How many more times applying each title fails. Infinity less one is still Infinity, so the
    // last never succeeds.
    const failing = new Map([
      ['once', 1],
      ['missed', 1],
      ['always', Number.POSITIVE_INFINITY],
    ])
    vi.spyOn(groups, 'applyUpdate').mockImplementation((update) => {
      const left = update.$ === 'GroupTitleChanged' ? (failing.get(update.title) ?? 0) : 0
      if (update.$ === 'GroupTitleChanged') failing.set(update.title, left - 1)
      return left > 0 ? Promise.reject(new Error('Not now')) : apply(update)
    })
    const before = stored()
    title('once')
    await clock.pass(5000)
    expect(shown()).toBe('once')
    const line = onBox(() => false)
    title('missed')
    line.mockRestore()
    engine.modules.updates.onUpdateReceived(SeqUpdateTooLong({}))
    await clock.pass(5000)
    expect(shown()).toBe('missed')
    title('always')
    title('after')
    await clock.pass(5000)
    expect(shown()).toBe('after')
    // Four renames of two changes each move the position by 8: the change that was given up counts
    // as passed, or the position would stick before it.
    expect(stored()).toBe(before + 4 * CHANGES)
  })

  test('a difference that cannot be loaded is tried again, and whoever waits gets on', async () => {
    const { globalState, updates: module } = engine.modules
    const passed = vi.fn()
    // Waits for a position that only the rename below can reach, so it shows that waiting callers
    // are released after the failures too.
    void module.waitForSeq(stored() + 1).then(passed)
    gateway.failNext('BUSY', GetDifference.header)
    gateway.failNext('BUSY', GetDifference.header)
    // With the boxes dropped, the title can come only through GetDifference, whose first requests
    // are refused.
    onBox(() => false)
    title('1')
    module.onUpdateReceived(SeqUpdateTooLong({}))
    await clock.pass(500)
    expect(globalState.isSyncing.get()).toBe(true)
    expect(passed).not.toHaveBeenCalled()
    await clock.pass(5000)
    expect(shown()).toBe('1')
    expect(passed).toHaveBeenCalled()
    expect(globalState.isSyncing.get()).toBe(false)
  })

  test('a difference that has more but gives nothing new is asked for again with pauses', async () => {
    const { api } = engine.modules
    const request = api.request.bind(api)
    let times = 0
    vi.spyOn(api, 'request').mockImplementation(async (call, ...rest) => {
      const answer = await request(call, ...rest)
      // The first four answers claim that there is more but bring no updates; from the fifth on
      // they are left as the gateway gave them. Asking without a pause would use up all four at
      // once, while only two are expected within 1500 ms.
      if (call.$ === 'GetDifference' && ++times < 5) Object.assign(answer as object, { needMore: true, updates: [] })
      return answer
    })
    engine.modules.updates.onUpdateReceived(SeqUpdateTooLong({}))
    await clock.pass(1500)
    expect(times).toBe(2)
    title('1')
    await clock.pass(60_000)
    expect(shown()).toBe('1')
  })

  test('what a full storage refused is asked for again at the next start', async () => {
    const before = stored()
    // From here the title changes in memory alone, which is why it is still shown below.
    engine.storage.full = true
    title('1')
    await clock.pass(100)
    expect(shown()).toBe('1')
    engine.stop()
    engine.storage.full = false
    engine.restart()
    // The position must not run ahead of the data it stands for. Had it been stored without the
    // title, the restarted engine would not ask for that change again.
    expect(stored()).toBe(before)
    await clock.pass(5000)
    expect(shown()).toBe('1')
    expect(stored()).toBe(before + CHANGES)
  })

  test('a position the service no longer knows: the storage is emptied and the login kept', async () => {
    gateway.failNext('SEQUENCE_EXPIRED', GetDifference.header)
    engine.modules.updates.onUpdateReceived(SeqUpdateTooLong({}))
    await clock.pass(5000)
    expect(engine.restarts).toBe(1)
    expect(engine.modules.auth.isLoggedIn).toBe(true)
    // The position went with the emptied storage, so a positive one here was fetched anew.
    expect(stored()).toBeGreaterThan(0)
  })

  test('a fresh start asks until it is told where the account stands', async () => {
    gateway.failNext('BUSY', GetState.header)
    const second = await new TestEngine(gateway, { clock }).logIn('09123333333')
    await clock.pass(5000)
    expect(second.modules.preferences.getInt('updates_seq', -1)).toBeGreaterThanOrEqual(0)
    // The shared cleanup stops only `engine`, so this one has to be stopped here.
    second.stop()
  })
})
