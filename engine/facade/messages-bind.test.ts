/*
 * Runs real messengers against a local gateway and checks what followers are told. Two accounts
 * are logged in anew before each test, and one shared test clock drives them and the gateway, so a
 * test moves time on with `clock.pass` before it looks at results. `follow` joins what
 * `openMessages` returns to a `JsMessagesBind` and records each delivery. Nothing is recorded
 * until the test calls `initAll`.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Operations } from '../../api'
import { type Gateway, startGateway } from '../../gateway'
import { setLogHandler } from '../runtime/log'
import { TestClock, testConfig, testSurroundings } from '../runtime/test-surroundings'
import { JsMessagesBind, type OnMessages } from './messages-bind'
import { KyrelApp } from './page-class'
import { TestMessenger } from './test-messenger'

let clock: TestClock
let gateway: Gateway
let sara: TestMessenger
let daniel: TestMessenger

beforeEach(async () => {
  clock = new TestClock(Date.UTC(2026, 0, 5, 9))
  gateway = await startGateway({ clock, seed: 'small' })
  sara = await new TestMessenger(gateway, clock, { logHandler: () => {} }).logIn('09121111111')
  daniel = await new TestMessenger(gateway, clock, { logHandler: () => {} }).logIn('09122222222')
  await clock.pass(1000)
})
// The messengers stop before the gateway they talk to closes. The log handler is shared by all
// engines and was set by the logins above, so it is taken back here.
afterEach(async () => {
  sara.stop()
  daniel.stop()
  await gateway.close()
  setLogHandler(null)
})

/** Follows a conversation and keeps the last delivery. */
function follow(who: TestMessenger, open: ReturnType<TestMessenger['more']['openMessages']>, mode: 'NONE' | 'MEDIA' = 'NONE') {
  const told: Parameters<OnMessages>[] = []
  const { list, state, filter, converter, peer } = open
  const bind = new JsMessagesBind((...all) => void told.push(all), list, state, filter({ mode }), converter, peer)
  // Reads the last delivery only, and fails if there was none yet.
  const texts = () => told.at(-1)![0].map(({ content }) => content && 'text' in content && content.text)
  return { who, bind, told, texts }
}

// Covers the whole life of a binding: quiet before `initAll`, one delivery at least after each
// change, quiet again after `unbind`.
test('the messages of a conversation and how far they were read are delivered, and again after each change', async () => {
  const toDaniel = sara.api.getUserPeer(daniel.api.getUid())
  const toSara = daniel.api.getUserPeer(sara.api.getUid())
  const { bind, told, texts } = follow(sara, sara.more.openMessages(toDaniel))
  sara.api.sendTextMessage(toDaniel, 'one')
  await clock.pass(60_000)
  // The message has been in the conversation for a minute, but a binding that wasn't inited keeps
  // silent.
  expect(told).toEqual([])
  bind.initAll()
  expect(() => bind.initAll()).toThrow('Already inited!')
  expect(texts()).toEqual(['one'])
  sara.api.sendTextMessage(toDaniel, 'two')
  // Longer than the 600,000 ms within which a message of the same sender is shown short.
  await clock.pass(700_000)
  sara.api.sendTextMessage(toDaniel, 'three')
  await clock.pass(1000)
  expect(texts()).toEqual(['three', 'two', 'one'])
  // Newest first. "three" comes 700,000 ms after "two", so it isn't short; "two" comes 60,000 ms
  // after "one", so it is. "one" has no message before it and therefore carries the day.
  expect(told.at(-1)![1]!.map((extra) => [extra?.useShort, extra?.dateDivider !== null])).toEqual([
    [false, false],
    [true, false],
    [false, true],
  ])
  daniel.api.readMessages(toSara, String(clock.now()))
  await clock.pass(5000)
  // The holes skip the extras, `isLoaded` and the receive date. Both compared values are in
  // seconds.
  const [[newest], , , , readDate] = told.at(-1)!
  expect(readDate).toBe(newest!.sortDate)
  bind.unbind()
  const times = told.length
  sara.api.sendTextMessage(toDaniel, 'four')
  await clock.pass(1000)
  expect(told.length).toBe(times)
})

// No message with the rid 77 is sent here: the discussion is opened by its id alone. Clearing the
// conversation has to empty the discussion as well.
test('a discussion is a list of its own; pictures and files can be shown alone', async () => {
  const toDaniel = sara.api.getUserPeer(daniel.api.getUid())
  const thread = sara.more.openMessages(toDaniel, '77')
  const { bind, texts } = follow(sara, thread)
  const media = follow(sara, sara.more.openMessages(toDaniel), 'MEDIA')
  bind.initAll()
  media.bind.initAll()
  sara.api.sendTextMessage(toDaniel, 'beside it')
  sara.api.sendTextMessage(toDaniel, 'under it', null, '77')
  await clock.pass(1000)
  expect(texts()).toEqual(['under it'])
  expect(media.texts()).toEqual([])
  await sara.wait(sara.api.clearChat(toDaniel))
  expect(texts()).toEqual([])
  thread.close()
})

test('programs on the page reach every operation through one class', async () => {
  // The operations aren't declared on the class, so the type is widened by hand.
  const app = new KyrelApp() as KyrelApp &
    Operations & { getAuthState(): string; getMyUid(): number; unbindConnectState(callback: unknown): void }
  const surroundings = {
    surroundings: testSurroundings({ clock }),
    openSocket: gateway.openSocket,
    fetchText: () => Promise.reject(new Error('No gateway')),
    fetch,
    restart() {},
  }
  app.init(testConfig(gateway) as never, surroundings)
  expect(app.getAuthState()).toBe('start')
  expect(app.getMyUid()).toBe(0)
  const states: string[] = []
  const listen = (state: string) => void states.push(state)
  app.bindConnectState(listen)
  // Binding the same callback twice must not deliver twice.
  app.bindConnectState(listen)
  expect(states).toHaveLength(1)
  app.unbindConnectState(listen)
  await clock.pass(5000)
  expect(states).toHaveLength(1)
  // This instance was never given to `init`, yet it answers: instances share one messenger.
  expect((new KyrelApp() as typeof app).isLoggedIn()).toBe(false)
  // `afterEach` knows only sara and daniel, so this engine is stopped here.
  KyrelApp.getMessenger()!.stop()
})

test('a search can be followed for people alone', async () => {
  const found: string[][] = []
  const all: string[][] = []
  // Reduces the results to the distinct kinds of peer among them.
  const keys = (results: readonly { peerInfo: { peer: { type: string } } }[]) => [
    ...new Set(results.map(({ peerInfo }) => peerInfo.peer.type)),
  ]
  sara.more.bindSearchedPeople((people) => void found.push(keys(people)))
  sara.api.bindSearch((people) => void all.push(keys(people)))
  expect(found.at(-1)).toEqual(['user'])
  expect(all.at(-1)!.toSorted()).toEqual(['group', 'user'])
})
