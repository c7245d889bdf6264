/*
 * Checks what stays on the device when its storage is emptied or its login ends, and who may find
 * it afterwards. `leaveTraces` puts five entries into the storage and `traces` tells which of them
 * are left. The tests then cause a reset in different ways: an older storage version, a refusal by
 * the service, a lost login, or a move of the same storage to another gateway. What the service
 * can give again may go, while unsent work must stay for the same person and must not reach
 * somebody else.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { LOGIN } from '../../../api/login'
import { type Gateway, startGateway } from '../../../gateway/gateway'
import { setLogHandler } from '../../runtime/log'
import { TestClock } from '../../runtime/test-surroundings'
import { TestEngine } from '../test-engine'

let gateway: Gateway
let engine: TestEngine
const clearCache = vi.fn()

beforeEach(async () => {
  setLogHandler(() => {})
  // The mock is shared by all tests. It is cleared before the engine is made, so the login below
  // is part of the count.
  clearCache.mockClear()
  const clock = new TestClock()
  gateway = await startGateway({ clock, seed: 'small' })
  engine = await new TestEngine(gateway, { clock, platform: { clearCache } }).logIn('09121111111')
  await clock.pass(1000)
})

afterEach(async () => {
  engine.stop()
  await gateway.close()
  setLogHandler(null)
})

/** What only this device has, and something that the service can give again. */
function leaveTraces(): void {
  const { preferences, provider } = engine.modules
  preferences.putBytes('sender_pending', Uint8Array.of(1))
  preferences.putString('app.settings.drafts2_42', '{"draft":"نیمه"}')
  preferences.putString('app.settings.account.chat.just_contacts.enabled', 'true')
  // Entries 3 and 1 of the same store are treated differently: `traces` reads the first as
  // `deletions`, which outlives a reset, and the second as `cursor`, which does not.
  provider.keyValue('chat_cursor').put(3, Uint8Array.of(3))
  provider.keyValue('chat_cursor').put(1, Uint8Array.of(1))
}
/**
 * Looks at `engine.modules` at each call, so it also works after a restart or when `engine` has
 * been replaced.
 */
const traces = () => {
  const { preferences, provider } = engine.modules
  const queues = provider.keyValue('chat_cursor')
  return {
    pending: preferences.getBytes('sender_pending') !== null,
    draft: preferences.getString('app.settings.drafts2_42') !== null,
    deletions: queues.get(3) !== null,
    setting: preferences.getString('app.settings.account.chat.just_contacts.enabled') !== null,
    cursor: queues.get(1) !== null,
  }
}

test('a storage of another version is emptied once; the login and what exists nowhere else stay', async () => {
  const uid = engine.modules.auth.myUid
  leaveTraces()
  engine.modules.preferences.putInt('storage_scheme_version', 112)
  engine.restart()
  expect(engine.modules.preferences.getInt('storage_scheme_version', 0)).toBe(113)
  expect(traces()).toEqual({ pending: true, draft: true, deletions: true, setting: false, cursor: false })
  expect(engine.modules.users.get(uid)?.uid).toBe(uid)
  // A request that succeeds without a new login shows that the service still accepts this device
  // after the storage was emptied.
  await engine.wait(engine.modules.users.editMyNick('sara_new'))
  expect(clearCache).toHaveBeenCalledTimes(2) // the first login counts, too

  engine.restart()
  expect(engine.modules.auth.isLoggedIn).toBe(true)
  // The version is now 113, so the second restart empties nothing and the count stays at two.
  expect(clearCache).toHaveBeenCalledTimes(2)
})

test('whoever was logged in with an earlier version stays so, too, when the storage is emptied after a long absence', async () => {
  const uid = engine.modules.auth.myUid
  // It kept the own record among those of all people only.
  engine.storage.removeItem(`prefs_${LOGIN.user}`)
  // This start still finds the record among all people and has to save it from there, before the
  // reset below empties them.
  engine.restart()
  engine.modules.storage.resetAndRestart({ signOut: false })
  engine.restart()
  expect(engine.modules.users.get(uid)?.uid).toBe(uid)
})

test('when the service ends the login, nothing of it is left and somebody else can sign in', async () => {
  leaveTraces()
  // No header is given, so the failure hits whatever request comes next. Both refusals have the
  // code 403; the name of the error decides whether the login ends.
  gateway.failNext('NO_PERMISSION', undefined, 403) // ends no login
  await expect(engine.wait(engine.modules.users.editMyNick('x'))).rejects.toMatchObject({ code: 403 })
  expect(engine.modules.auth.isLoggedIn).toBe(true)
  gateway.failNext('USER_NOT_AUTHORIZED', undefined, 403)
  await expect(engine.wait(engine.modules.users.editMyNick('x'))).rejects.toMatchObject({ code: 403 })
  await engine.clock.pass(1000)
  // Nobody restarts the engine in this test: it does so by itself after the second refusal.
  expect(engine.restarts).toBe(1)
  expect(engine.modules.auth.isLoggedIn).toBe(false)
  expect(Object.values(traces())).toEqual([false, false, false, false, false])
  expect(engine.storage.keys().filter((key) => key.startsWith('kv_users'))).toEqual([])

  await engine.logIn('09122222222')
  expect(engine.modules.users.get(engine.modules.auth.myUid)?.name).toBe('Daniel')
  await engine.clock.pass(10_000)
  // Still one: signing in on the emptied storage must not lead to another reset.
  expect(engine.restarts).toBe(1)
})

test('whatever is left where a login was lost, the next person finds nothing of it', async () => {
  leaveTraces()
  // Takes away only the login and leaves the traces, as if the storage had been damaged in part.
  engine.storage.removeItem('prefs_auth_yes')
  engine.restart()
  await engine.logIn('09122222222')
  expect(Object.values(traces())).toEqual([false, false, false, false, false])
})

/** Older data were put back at a service with these keys. */
const keySeed = new Uint8Array(32).fill(7)

test('nobody waits at the login page for a service that has forgotten the key', async () => {
  const { clock } = engine
  const before = await startGateway({ clock, seed: 'small', keySeed })
  // Both gateways are made from the same seed for their keys but share no data, so what the engine
  // agreed with the first is unknown to the second.
  const restored = await startGateway({ clock, seed: 'small', keySeed })
  engine.stop()
  engine = new TestEngine(before, { clock })
  // Time enough to agree on a key with the first gateway, without logging in there.
  await clock.pass(1000)
  engine.stop()
  engine = new TestEngine(restored, { clock, storage: engine.storage })
  await engine.logIn('09121111111')
  expect(engine.modules.auth.isLoggedIn).toBe(true)
  await before.close()
  await restored.close()
})

test.each([
  ['09121111111', [true, true, true]],
  ['09122222222', [false, false, false]],
])('a service that was put back to older data has forgotten the login; who logs in there as %s finds: %s', async (phone, kept) => {
  const { clock } = engine
  const before = await startGateway({ clock, seed: 'small', keySeed })
  const restored = await startGateway({ clock, seed: 'small', keySeed })
  engine.stop()
  engine = await new TestEngine(before, { clock }).logIn('09121111111')
  leaveTraces()
  engine.stop()
  engine = new TestEngine(restored, { clock, storage: engine.storage })
  await clock.pass(60_000)
  const { preferences, globalState, auth } = engine.modules
  // A forgotten login is only reported. After a minute the engine still counts as logged in and
  // has deleted nothing; the decision is left to the person.
  expect([globalState.isLoginForgotten.get(), auth.isLoggedIn, traces().pending]).toEqual([true, true, true])

  // As the interface does when the person asks for it.
  preferences.putBool(LOGIN.isForgotten, true)
  preferences.putBool(LOGIN.isLoggedIn, false)
  engine.restart()
  await clock.pass(1000)
  // BigInt drops the leading zero: '09121111111' becomes 9121111111n.
  await engine.wait(engine.modules.auth.startPhoneAuth(BigInt(phone)))
  void engine.modules.auth.validateCode(restored.loginCode)
  await clock.pass(1000)
  expect([engine.restarts, engine.modules.auth.isLoggedIn]).toEqual([1, true])
  expect(engine.modules.users.get(engine.modules.auth.myUid)?.name).toBe(kept[0] ? 'سارا' : 'Daniel')
  const { pending, draft, deletions } = traces()
  // The same number finds all three entries again, another number finds none of them.
  expect([pending, draft, deletions]).toEqual(kept)
  await before.close()
  await restored.close()
})

test('who joined after the copy that a service was put back to joins once more, and finds what was never sent', async () => {
  const { clock } = engine
  const before = await startGateway({ clock, seed: 'small', keySeed })
  const restored = await startGateway({ clock, seed: 'small', keySeed })
  // Others have joined since.
  restored.account('0935 000 0001')
  engine.stop()
  engine = await new TestEngine(before, { clock }).logIn('09350000009')
  const uid = engine.modules.auth.myUid
  leaveTraces()
  engine.stop()
  engine = new TestEngine(restored, { clock, storage: engine.storage })
  engine.modules.preferences.putBool(LOGIN.isForgotten, true)
  engine.modules.preferences.putBool(LOGIN.isLoggedIn, false)
  engine.restart()
  await clock.pass(1000)
  await engine.wait(engine.modules.auth.startPhoneAuth(9_350_000_009n))
  // This number is not known at the second gateway, so the code alone does not finish the login
  // and `signUp` follows.
  await engine.wait(engine.modules.auth.validateCode(restored.loginCode))
  void engine.modules.auth.signUp('Reza')
  await clock.pass(1000)
  // The id has changed and the entries are kept all the same, so the id alone cannot be what tells
  // that it is the same person.
  expect(engine.modules.auth.myUid).not.toBe(uid)
  expect(traces()).toMatchObject({ pending: true, draft: true, deletions: true })
  await before.close()
  await restored.close()
})

test('a login at another service is given up, not kept waiting for ever', async () => {
  // Made without `keySeed`, unlike the gateways above. Here the engine gives up the login by
  // itself instead of leaving the choice to the person.
  const other = await startGateway({ clock: engine.clock, seed: 'small' })
  engine.stop()
  const moved = new TestEngine(other, { clock: engine.clock, storage: engine.storage })
  await moved.clock.settle()
  expect([moved.restarts, moved.modules.auth.isLoggedIn]).toEqual([1, false])
  await moved.logIn('09350000009')
  expect(moved.modules.auth.isLoggedIn).toBe(true)
  // `moved` is not assigned to `engine`, so `afterEach` does not know it and it has to be stopped
  // here.
  moved.stop()
  await other.close()
})
