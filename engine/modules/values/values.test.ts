/*
 * Checks the watchable values and the two state holders built on them, using real preferences and
 * a real event bus on test surroundings. Order and timing matter most here: listeners run in a
 * microtask after the change, and bus events wait until the clock settles. Therefore several
 * checks look once before the wait and once after it.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import { setLogHandler } from '../../runtime/log'
import { JsStorageProvider } from '../../runtime/storage/provider'
import { testSurroundings } from '../../runtime/test-surroundings'
import { type CoreEvent, CoreEventBus } from '../container/core-event-bus'
import { AppStateVM } from './app-state'
import { samePhones } from './contact-values'
import { GlobalStateVM } from './global-state'
import { ValueModel } from './value-model'

let lines: string[]
beforeEach(() => {
  lines = []
  // Keeps the tag and the first line of each message, so that a check can compare a whole entry
  // without a stack trace.
  setLogHandler((tag, _, text) => lines.push(`${tag}: ${text.split('\n')[0]}`))
})
afterEach(() => setLogHandler(null))

it('a value tells its listeners after the change, and only what is new', async () => {
  const model = new ValueModel<number | null>(null)
  const seen: (number | null)[] = []
  const listener = (value: number | null) => void seen.push(value)
  // Subscribed first, so it throws before the next listener has its turn; that one must still get
  // every value.
  model.subscribe(() => {
    throw new Error('broken')
  })
  model.subscribe(listener, true)
  // The second subscription of the same listener does nothing, not even the immediate call, so
  // seen holds a single null before the wait.
  model.subscribe(listener, true)
  // From null to null counts as a change, since only two present values are compared. The second 1
  // equals the first and is dropped.
  expect([model.change(null), model.change(1), model.change(1)]).toEqual([true, true, false])
  expect(seen).toEqual([null])
  // One turn is enough: both deliveries were queued before this continuation. Each carries the
  // value of its own change, hence null and then 1.
  await Promise.resolve()
  expect(seen).toEqual([null, null, 1])

  const phones = new ValueModel([{ number: 98n, title: 'a' }], samePhones)
  expect(phones.change([{ number: 98n, title: 'b' }])).toBe(false)
  expect(phones.change([])).toBe(true)
})

it('the start is complete with all four loads, and stays so', () => {
  const surroundings = testSurroundings()
  const { preferences } = new JsStorageProvider(surroundings)
  const state = new AppStateVM(preferences)
  for (const load of ['dialogs', 'contacts', 'phoneBook'] as const) state.markLoaded(load)
  // A new object over the same preferences stands for a later start; three loads don't complete
  // it.
  expect(new AppStateVM(preferences).appLoaded.get()).toBe(false)
  state.markLoaded('settings')
  expect([state.appLoaded.get(), new AppStateVM(preferences).appLoaded.get()]).toEqual([true, true])

  state.setContactsEmpty(true)
  expect(state.appEmpty.get()).toBe(true)
  state.setContactsEmpty(false)
  state.setContactsEmpty(true)
  expect([state.appEmpty.get(), preferences.getBool('app.empty', true), preferences.getBool('app.contacts.empty', false)]).toEqual([
    false,
    false,
    true,
  ])
})

it('events come later, kept ones also to those who subscribe after them', async () => {
  const { clock } = testSurroundings()
  const bus = new CoreEventBus(clock)
  const state = new GlobalStateVM(bus)
  const seen: CoreEvent[] = []
  bus.subscribe(null, (event) => seen.push(event))
  const peer = { peerType: 'PRIVATE', peerId: 5 } as const
  // Counted while the app is invisible, so tempGlobalCounter becomes 3 as well; the visibility
  // event then resets it to 0.
  state.setGlobalCounter(3)
  bus.postSticky({ type: 'app_visible_changed', visible: true })
  bus.post({ type: 'peer_chat_opened', peer })
  expect(seen).toEqual([])
  await clock.settle()
  expect(seen.map((event) => event.type)).toEqual(['app_visible_changed', 'peer_chat_opened'])
  expect(lines).toContain('EventBus: Event: peer_chat_opened {PRIVATE_5}')
  expect([state.isAppVisible.get(), state.tempGlobalCounter.get()]).toEqual([true, 0])
  state.setGlobalCounter(4)
  expect([state.globalCounter.get(), state.tempGlobalCounter.get()]).toEqual([4, 0])

  // Both events are already delivered. Only the sticky one reaches a new subscriber, and it does
  // so inside subscribe, without another settle.
  const late: boolean[] = []
  bus.subscribe('app_visible_changed', ({ visible }) => late.push(visible))
  bus.subscribe('peer_chat_opened', () => late.push(false))
  expect(late).toEqual([true])
})
