/*
 * Tries the smaller modules of the engine against a test gateway: users, settings, stickers,
 * search, sessions, push and pictures. Each test gets a new clock and gateway and logs in one or
 * more engines, often two with the same number to act as two devices of one account. A change is
 * made on one of them, the shared clock is moved on so that requests and updates get through, and
 * the result is read on the other. Restarts show what was kept on the device, and refused calls
 * show what is tried again.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { type Gateway, startGateway } from '../../gateway'
import { groupPeer, userPeer } from '../model/peer'
import { setLogHandler } from '../runtime/log'
import { TestClock } from '../runtime/test-surroundings'
import { EditParameter, GetParameters, RegisterGooglePush, User } from '../schema'
import type { Configuration } from './container/configuration'
import { TestEngine } from './test-engine'

const [SARA, DANIEL] = ['09121111111', '09122222222'] as const

let clock: TestClock
let gateway: Gateway
let engines: TestEngine[]

beforeEach(async () => {
  setLogHandler(process.env.ENGINE_LOG ? (tag, level, text) => process.stdout.write(`[${level}] ${tag}: ${text}\n`) : () => {})
  clock = new TestClock()
  gateway = await startGateway({ clock, seed: 'small' })
  engines = []
})
afterEach(async () => {
  for (const engine of engines) engine.stop()
  await gateway.close()
  setLogHandler(null)
})

async function login(phone: string, configuration: Partial<Configuration> = {}): Promise<TestEngine> {
  const engine = new TestEngine(gateway, { clock, configuration })
  // Noted before the login, so that `afterEach` stops the engine even if logging in fails.
  engines.push(engine)
  await engine.logIn(phone)
  await clock.pass(1000)
  return engine
}

test('of thousands of people, those who have nothing to do with one leave the storage', async () => {
  const engine = await login(SARA)
  const { users, contacts } = engine.modules
  const known = users.store.ids().length
  // Ids run from 100000 to 104499, which makes 4500 people on top of those already known.
  const strangers = Array.from({ length: 4500 }, (_, n) => User({ id: 100_000 + n, accessHash: 1n, createdDate: 0, name: `Person ${n}` }))
  users.storeUsers(strangers)
  await clock.pass(600_000)
  expect(users.store.ids().length).toBe(2000)
  // The running engine still answers for the first stranger although the store is down to 2000
  // ids; only after the restart is he gone.
  expect(users.get(100_000)?.name).toBe('Person 0')
  engine.restart()
  expect(engine.modules.users.get(100_000)).toBeNull()
  expect(engine.modules.users.get(104_499)?.name).toBe('Person 4499')
  // Every contact must still have a user record, so the clearing has to spare contacts however
  // many strangers there are.
  expect(contacts.list.ordered.filter(({ uid }) => !engine.modules.users.get(uid))).toEqual([])
  expect(known).toBeGreaterThan(1)
})

describe('settings', () => {
  test('follow the account to its other devices; drafts stay', async () => {
    const [here, there] = [await login(SARA), await login(SARA)]
    const changed = vi.fn()
    here.modules.events.subscribe('settings_changed', changed)
    const chat = groupPeer(5)
    here.modules.settings.changeNotificationsEnabled(chat, false)
    here.modules.settings.changeNotificationsEnabled(chat, false)
    here.modules.settings.changeSetting('drafts2_5', 'Half a sentence')
    await clock.pass(1000)
    // Three calls but two events. An echo of the own changes coming back from the service would
    // raise the count as well.
    expect(changed).toHaveBeenCalledTimes(2)
    expect(there.modules.settings.isNotificationsEnabled(chat)).toBe(false)
    // A person with the same number 5 as the group: the kind of peer has to be part of what the
    // setting is stored under.
    expect(there.modules.settings.isNotificationsEnabled(userPeer(5))).toBe(true)
    expect(there.modules.settings.getString('drafts2_5')).toBeNull()
    // A third device starts with an empty storage, so it can have this value only from the
    // service.
    expect((await login(SARA)).modules.settings.isNotificationsEnabled(chat)).toBe(false)
  })

  test('of changes in a row the last one counts, also after failures and a restart', async () => {
    const [here, there] = [await login(SARA), await login(SARA)]
    const change = (value: boolean) => here.modules.settings.changeJustContactEnabled(value)
    const seen: boolean[] = []
    here.modules.events.subscribe('settings_changed', () => seen.push(here.modules.settings.isJustContactEnabled()))
    for (const value of [true, false, true]) change(value)
    await clock.pass(1000)
    expect(there.modules.settings.isJustContactEnabled()).toBe(true)
    // A set, as the number of events does not matter. What does is that no listener ever reads the
    // `false` from the middle, and that at least one event came.
    expect(new Set(seen)).toEqual(new Set([true]))

    // The service refuses the next edit, so the change to `false` stays on this device. The other
    // one keeps `true` until the restart sends the change again.
    gateway.failNext('INTERNAL_ERROR', EditParameter.header, 400)
    change(false)
    await clock.pass(1000)
    expect(there.modules.settings.isJustContactEnabled()).toBe(true)
    here.restart()
    await clock.pass(1000)
    expect(there.modules.settings.isJustContactEnabled()).toBe(false)

    // What was set elsewhere since is newer than a change that never got through.
    gateway.failNext('INTERNAL_ERROR', EditParameter.header, 400)
    here.modules.settings.changeIsOnlyMentionNotifications(true)
    await clock.pass(1000)
    there.modules.settings.changeIsOnlyMentionNotifications(true)
    await clock.pass(1000)
    there.modules.settings.changeIsOnlyMentionNotifications(false)
    await clock.pass(1000)
    here.restart()
    await clock.pass(1000)
    // The `true` that was refused here is older than the `false` set on the other device. Sent
    // again after the restart, it would turn both to `true`.
    expect([here, there].map(({ modules }) => modules.settings.isOnlyMentionNotifications())).toEqual([false, false])
  })

  test('load later when they fail to load', async () => {
    // Only the first attempt is refused. The login goes through all the same, and the later
    // attempt has to come within the 15 seconds below.
    gateway.failNext('INTERNAL_ERROR', GetParameters.header, 500)
    const engine = await login(SARA)
    const isLoaded = () => engine.modules.startup.appState.isLoaded('settings')
    expect(isLoaded()).toBe(false)
    await clock.pass(15_000)
    expect(isLoaded()).toBe(true)
  })

  // Both the storage key and the value before any change depend on the platform. In the first row
  // the setting starts as `true` and is then stored as the text 'false' under the desktop key.
  test.each([
    ['LINUX', 'DESKTOP', 'app.linuxdesktop.send_by_enter', true],
    ['IOS', 'UNKNOWN', 'app.iosgeneric.send_by_enter', false],
  ] as const)('on %s, %s: the key and the first value', async (appCategory, deviceCategory, key, first) => {
    const { settings } = (await login(SARA, { appCategory, deviceCategory })).modules
    expect(settings.isSendByEnterEnabled()).toBe(first)
    settings.changeSendByEnter(!first)
    expect(settings.getString(key)).toBe(String(!first))
  })
})

test('own sticker packs are loaded once and follow changes made elsewhere', async () => {
  // This test needs the other seed, so the gateway from `beforeEach` is closed and replaced;
  // `afterEach` closes the new one through the same variable.
  await gateway.close()
  gateway = await startGateway({ clock, seed: true })
  const [here, there] = [await login(SARA), await login(SARA)]
  const names = () => here.modules.stickers.packs.get().map(({ name }) => name)
  const [pack, ...others] = here.modules.stickers.packs.get()
  expect(pack?.stickers.length).toBeGreaterThan(0)
  await there.wait(there.modules.stickers.removePack(pack!.id, pack!.accessHash))
  await clock.pass(1000)
  expect(names()).toEqual(others.map(({ name }) => name))
  await there.wait(there.modules.stickers.addPack(pack!.id, pack!.accessHash))
  await clock.pass(1000)
  // Only the presence of the pack is checked, not its place in the list.
  expect(names()).toContain(pack!.name)
  const before = names()
  here.restart()
  // Read straight after the restart without moving the clock, so the packs come from the storage
  // and not from a new request.
  expect(names()).toEqual(before)
})

test('finds people, groups and messages', async () => {
  // `wait` is bound because it is taken off its engine here and would otherwise lose its `this`.
  const { modules, wait } = await login(SARA).then((engine) => ({ modules: engine.modules, wait: engine.wait.bind(engine) }))
  const { search, users } = modules
  const peers = await wait(search.findPeers('Daniel'))
  expect(peers.map(({ peerId }) => users.get(peerId)?.name)).toContain('Daniel')
  const daniel = await login(DANIEL)
  const peer = userPeer(daniel.modules.auth.myUid)
  const hits = await wait(search.findAllText(peer, 'a'))
  expect(hits.length).toBeGreaterThan(0)
  expect(hits[0]).toMatchObject({ peer, content: { kind: 'text' } })
  await expect(search.findAllText(userPeer(999_999), 'a')).rejects.toThrow('not known')
  // Contacts are found without the service.
  expect([...search.list.all.values()].map(({ title }) => title)).toContain('Daniel Novak')
})

test('other logins are listed, and ended', async () => {
  const [here, there] = [await login(SARA), await login(SARA)]
  const { security } = here.modules
  expect(await here.wait(security.loadSessions())).toHaveLength(2)
  await here.wait(security.terminateAllSessions())
  await clock.pass(1000)
  expect(await here.wait(security.loadSessions())).toHaveLength(1)
  expect(there.modules.auth.isLoggedIn).toBe(false)
})

test('a push token is registered once, and again at the next start until that succeeds', async () => {
  const engine = await login(SARA)
  // Goes through `engine.modules` at each call, so that after the restart it asks the modules then
  // in place.
  const isRegistered = () => engine.modules.preferences.getBool('push.google.registered', false)
  const request = vi.spyOn(engine.modules.api, 'request')
  gateway.failNext('INTERNAL_ERROR', RegisterGooglePush.header, 400)
  for (let time = 0; time < 2; time++) engine.modules.push.registerGooglePush(7n, 'token')
  await clock.pass(1000)
  expect(request).toHaveBeenCalledTimes(1)
  expect(isRegistered()).toBe(false)
  // The token is not handed in again, so the engine must have kept it to register it now.
  engine.restart()
  await clock.pass(1000)
  expect(isRegistered()).toBe(true)
})

test('pictures of the own user and of groups change everywhere, and go', async () => {
  const [sara, daniel] = [await login(SARA), await login(DANIEL)]
  const { profile, files, groups, auth } = sara.modules
  const picture = (text: string) => files.local.register(new File([text], 'me.png'))
  const seen = () => daniel.modules.users.get(auth.myUid)?.avatar

  // The first one is called off by the second.
  const changing: boolean[] = []
  profile.isChanging(null).subscribe((isChanging) => void changing.push(isChanging))
  const first = profile.changeMyAvatar(picture('first'))
  await profile.changeMyAvatar(picture('the second picture'))
  await clock.pass(1000)
  // The size tells the pictures apart: 'the second picture' has 18 bytes, 'first' has 5.
  expect(sara.modules.users.get(auth.myUid)?.avatar?.smallImage?.fileReference.fileSize).toBe(18)
  expect(seen()?.smallImage?.fileReference.fileSize).toBe(18)
  await sara.wait(profile.removeMyAvatar())
  await clock.pass(1000)
  expect(seen()).toBeUndefined()
  void first
  // One pair for each of the two uploads: the first ends when the second calls it off. Removing
  // the picture has added nothing.
  expect(changing).toEqual([true, false, true, false])

  const gid = await sara.wait(groups.createGroup('تیم', [daniel.modules.auth.myUid], 'GROUP'))
  await profile.changeGroupAvatar(gid, picture('group'))
  await clock.pass(1000)
  for (const { modules } of [sara, daniel]) expect(modules.groups.get(gid)?.avatar?.smallImage?.fileReference.fileSize).toBe(5)
  await sara.wait(profile.removeGroupAvatar(gid))
  expect(groups.get(gid)?.avatar).toBeUndefined()
})
