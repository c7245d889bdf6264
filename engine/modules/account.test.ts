/*
 * Runs whole engines against a gateway in the same process and checks accounts, contacts, groups,
 * presence and typing from the side of each person involved. Every test starts with a fresh clock
 * and gateway, which its engines share, so what one engine does reaches another by way of the
 * gateway. The tests move the clock themselves: `wait` sees a call through to its result, and a
 * `clock.pass` after it gives the others time to hear of the change. Where no second engine is
 * needed, `gateway.account(...).call` acts for a person directly at the service.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { type Gateway, startGateway } from '../../gateway/gateway'
import { groupPeer, userPeer } from '../model/peer'
import { displayName } from '../model/user'
import { setLogHandler } from '../runtime/log'
import { TestClock } from '../runtime/test-surroundings'
import {
  AddUserRole,
  CreateGroup,
  DismissUserRole,
  EditAbout,
  EditGroupAbout,
  EditNickName,
  LoadFullGroups,
  LoadFullUsers,
  LoadMembers,
} from '../schema'
import type { Configuration } from './container/configuration'
import { mentionsIn } from './messages/mentions'
import { TestEngine } from './test-engine'

let clock: TestClock
let gateway: Gateway
const engines: TestEngine[] = []

beforeEach(async () => {
  // The engines' log is dropped unless ENGINE_LOG is set in the environment; then it goes to
  // standard output.
  setLogHandler(process.env.ENGINE_LOG ? (tag, level, text) => process.stdout.write(`[${level}] ${tag}: ${text}\n`) : () => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  clock = new TestClock()
  gateway = await startGateway({ clock, seed: 'small' })
})

afterEach(async () => {
  // splice(0) hands over the engines and empties the list in one step, so the next test doesn't
  // stop them again. They stop before the gateway that they talk to closes.
  for (const engine of engines.splice(0)) engine.stop()
  await gateway.close()
  setLogHandler(null)
  vi.restoreAllMocks()
})

/**
 * Engines have to be made here rather than with the constructor: being in the list is what gets
 * them stopped after the test.
 */
function newEngine(configuration: Partial<Configuration> = {}): TestEngine {
  const engine = new TestEngine(gateway, { clock, configuration })
  engines.push(engine)
  return engine
}

const [SARA, DANIEL] = ['09121111111', '09122222222'] as const

describe('signing in', () => {
  test('somebody new signs up, and is still signed in after a restart', async () => {
    const engine = newEngine()
    const { auth } = engine.modules
    expect(await engine.wait(auth.startPhoneAuth(989350000000n))).toBe('CODE_VALIDATION_PHONE')
    // A wrong code rejects the call but doesn't end the sign-in: the right code is accepted next
    // without asking for a new one.
    await expect(engine.wait(auth.validateCode('00000'))).rejects.toMatchObject({ tag: 'PHONE_CODE_INVALID' })
    expect(await engine.wait(auth.validateCode(gateway.loginCode))).toBe('SIGN_UP')
    expect(await engine.wait(auth.signUp('نیلوفر', 'راد'))).toBe('LOGGED_IN')
    const uid = auth.myUid
    expect(uid).toBeGreaterThan(0)

    engine.restart()
    // The modules are taken from the engine anew after the restart, not from the `auth` of before
    // it.
    expect(engine.modules.auth.isLoggedIn).toBe(true)
    expect(engine.modules.auth.myUid).toBe(uid)
    expect(engine.modules.users.get(uid)).toMatchObject({ name: 'نیلوفر', surname: 'راد' })
    // The checks above could pass on stored data alone. This call needs the service to accept the
    // session as well.
    await engine.wait(engine.modules.users.editMyAbout('درباره'))
  })

  test('a new key of the service that comes in beside the old one signs nobody out once the old one is gone', async () => {
    const configuration = { trustedKeys: [gateway.publicKey] }
    const sara = await newEngine(configuration).logIn(SARA)
    // First the new key stands beside the old one, then it stands alone, with a restart after each
    // step. Trusting the new key alone from the start would skip the overlap that the test is
    // about.
    for (const trustedKeys of [[gateway.publicKey, 'ab'.repeat(32)], ['ab'.repeat(32)]]) {
      // Changes the very object that the engine was given, so that the restart below can find the
      // new keys in it.
      Object.assign(configuration, { trustedKeys })
      sara.restart()
      await clock.settle()
    }
    // The two restarts made by the test itself don't count here; 0 means that the engine had no
    // others.
    expect(sara.restarts).toBe(0)
    expect(sara.modules.auth.isLoggedIn).toBe(true)
  })
})

describe('two people', () => {
  let sara: TestEngine
  let daniel: TestEngine
  const uidOf = (engine: TestEngine) => engine.modules.auth.myUid

  beforeEach(async () => {
    sara = await newEngine().logIn(SARA)
    daniel = await newEngine().logIn(DANIEL)
    await clock.pass(1000)
  })

  test('contacts come from the service, get a name, leave and come back', async () => {
    const { contacts, users } = sara.modules
    const names = () => contacts.list.ordered.map(({ completeName }) => completeName)
    expect(names()).toEqual(['مریم رستمی', 'Daniel Novak'])
    const uid = uidOf(daniel)
    expect(users.model(uid).isContact.get()).toBe(true)

    await sara.wait(contacts.editContactName(uid, 'دانیال'))
    await clock.pass(1000)
    // The list is ordered by the name that the own user gave. As "Daniel Novak" he came second,
    // after the Persian name; as "دانیال" he comes first, since د precedes م.
    expect(names()).toEqual(['دانیال', 'مریم رستمی'])
    expect(displayName(users.get(uid)!)).toBe('دانیال')

    await sara.wait(contacts.removeContact(uid))
    await clock.pass(1000)
    expect(names()).toEqual(['مریم رستمی'])
    expect(users.model(uid).isContact.get()).toBe(false)

    sara.restart()
    await clock.pass(1000)
    // The removal has to outlast the restart: one contact is left, not the two of the beginning.
    expect(sara.modules.contacts.list.count()).toBe(1)
    await sara.wait(sara.modules.contacts.addContact(uid))
    await clock.pass(1000)
    expect(sara.modules.contacts.isContact(uid)).toBe(true)
    expect((await sara.wait(sara.modules.contacts.findUsers('daniel_novak'))).map((user) => user.uid)).toContain(uid)
  })

  test('somebody is blocked at once, also when nobody has opened the profile', async () => {
    const { users } = sara.modules
    const uid = uidOf(daniel)
    // Nobody has loaded this profile, and without one makeUser reports isBlocked as false and
    // changeFullUser returns the user unchanged. A block noted by changeFullUser alone would
    // therefore get lost here.
    await sara.wait(users.blockUser(uid))
    await clock.pass(1000)
    expect(users.model(uid).isBlocked.get()).toBe(true)
    expect((await sara.wait(users.loadBlockedUsers())).map((user) => user.uid)).toEqual([uid])
    await sara.wait(users.unblockUser(uid))
    expect(users.model(uid).isBlocked.get()).toBe(false)
  })

  test('a group changes for everybody in it', async () => {
    const { groups } = sara.modules
    const changes = vi.fn()
    daniel.modules.listeners.add({ onEvent: (peer, event) => event.kind === 'groupchange' && changes(peer, event.group.title) })

    // 4711 is invited too but must not turn up: the member list checked below holds just Sara and
    // Daniel.
    const gid = await sara.wait(groups.createGroup('بازدید', [uidOf(daniel), 4711], 'GROUP'))
    expect(groups.get(gid)).toMatchObject({ title: 'بازدید', isMember: true })
    await clock.pass(1000)
    // sort() without a comparison orders numbers as text. That is enough here, as both sides are
    // sorted the same way and the order of members doesn't matter.
    expect(
      groups
        .get(gid)
        ?.members.map(({ uid }) => uid)
        .sort(),
    ).toEqual([uidOf(sara), uidOf(daniel)].sort())
    expect(groups.get(gid)?.ownerUid).toBe(uidOf(sara))
    const theirs = () => daniel.modules.groups.get(gid)
    expect(theirs()?.title).toBe('بازدید')

    await sara.wait(groups.editGroupTitle(gid, 'بازدید دوم'))
    expect(groups.model(gid).title.get()).toBe('بازدید دوم')
    await clock.pass(1000)
    expect(changes).toHaveBeenCalledWith(groupPeer(gid), 'بازدید دوم')

    daniel.modules.events.post({ type: 'peer_chat_opened', peer: groupPeer(gid) })
    await clock.pass(1000)
    const role = vi.fn()
    // Subscribed right before the change, so the single call expected below stands for makeAdmin
    // and not for anything that came with the opening of the chat.
    daniel.modules.events.subscribe('group_user_admin_role_hanged', role)
    await sara.wait(groups.makeAdmin(gid, uidOf(daniel)))
    await clock.pass(1000)
    expect(role).toHaveBeenCalledTimes(1)
    expect(theirs()?.members.find(({ uid }) => uid === uidOf(daniel))?.isAdmin).toBe(true)

    await sara.wait(groups.kickMember(gid, uidOf(daniel)))
    await clock.pass(1000)
    // Somebody who was removed keeps the group with isMember false; it doesn't vanish from the
    // store. The same holds below for the newcomer who leaves.
    expect(theirs()?.isMember).toBe(false)
    expect(groups.get(gid)?.membersCount).toBe(1)

    const newcomer = await newEngine().logIn('09350000001', 'New')
    // The token is what follows the last slash of the link, and joinGroupViaLink takes it without
    // the rest.
    const token = (await sara.wait(groups.getInviteLink(gid))).split('/').at(-1)!
    expect(await newcomer.wait(newcomer.modules.groups.joinGroupViaLink(token))).toBe(gid)
    await clock.pass(1000)
    expect(groups.get(gid)?.members.map(({ uid }) => uid)).toContain(uidOf(newcomer))
    await newcomer.wait(newcomer.modules.groups.leaveAndDeleteGroup(gid))
    expect(newcomer.modules.groups.get(gid)?.isMember).toBe(false)
  })

  test('a group is up to date for somebody who comes back to it', async () => {
    const { groups } = sara.modules
    const gid = await sara.wait(groups.createGroup('Old', [uidOf(daniel)], 'GROUP'))
    await clock.pass(1000)
    await daniel.wait(daniel.modules.groups.requestFullGroups([gid]))
    daniel.modules.events.post({ type: 'peer_chat_opened', peer: groupPeer(gid) })
    daniel.modules.events.postSticky({ type: 'app_visible_changed', visible: true })
    const online = () => daniel.modules.groups.model(gid).onlineCount.get()
    await clock.pass(1000)
    // Daniel counts himself. Sara is a member too, but her engine hasn't been told that its app is
    // visible.
    expect(online()).toBe(1)
    await sara.wait(groups.kickMember(gid, uidOf(daniel)))
    // From here to the invitation Daniel is no member. Sara's coming online and the new title and
    // description all fall into that gap, so his copy is stale until he is back.
    sara.modules.events.postSticky({ type: 'app_visible_changed', visible: true })
    await clock.pass(1000)
    await sara.wait(groups.editGroupTitle(gid, 'New'))
    await sara.wait(groups.editGroupAbout(gid, 'What changed'))
    await sara.wait(groups.inviteMember(gid, uidOf(daniel)))
    await clock.pass(1000)
    daniel.modules.events.post({ type: 'peer_chat_opened', peer: groupPeer(gid) })
    await clock.pass(1000)
    expect(daniel.modules.groups.get(gid)).toMatchObject({ title: 'New', about: 'What changed', isMember: true })
    // Daniel and Sara, whose app became visible while he was out.
    expect(online()).toBe(2)
  })

  test('who is there and who is writing shows, and wears off', async () => {
    const model = sara.modules.users.model(uidOf(daniel))
    const look = (engine: TestEngine, visible: boolean) => engine.modules.events.postSticky({ type: 'app_visible_changed', visible })
    sara.modules.events.post({ type: 'peer_chat_opened', peer: userPeer(uidOf(daniel)) })
    look(daniel, true)
    await clock.pass(1000)
    expect(model.presence.get().state).toBe(1)
    await clock.pass(10 * 60_000)
    // Ten minutes without any action of Daniel must not make him look absent while his app stays
    // visible.
    expect(model.presence.get().state).toBe(1)
    look(daniel, false)
    await clock.pass(1000)
    // lastSeen is in whole seconds and the clock in milliseconds. The app was hidden 1000 ms ago,
    // so the expected second is the current one less 1.
    expect(model.presence.get()).toEqual({ state: 2, lastSeen: Math.floor(clock.now() / 1000) - 1 })

    look(daniel, true)
    await clock.pass(1000)
    // This time the engine stops without the app being hidden first. Sara must still see him as
    // gone after 300 seconds.
    daniel.stop()
    await clock.pass(300_000)
    expect(model.presence.get().state).toBe(2)
    daniel.restart()
    await clock.pass(1000)

    const typing = sara.modules.typing.privateTyping(uidOf(daniel))
    daniel.modules.typing.onTyping(userPeer(uidOf(sara)))
    await clock.pass(1000)
    expect(typing.get()).toBe(true)
    // One second has passed already, so a single onTyping has worn off at the latest five seconds
    // after it.
    await clock.pass(4000)
    expect(typing.get()).toBe(false)
    const gid = await sara.wait(sara.modules.groups.createGroup('Writing', [uidOf(daniel)], 'GROUP'))
    await clock.pass(1000)
    daniel.modules.typing.onTyping(groupPeer(gid))
    await clock.pass(1000)
    expect(sara.modules.typing.groupTyping(gid).get()).toEqual([uidOf(daniel)])
    // With his engine stopped Daniel can't report anything further, so the list has to empty by
    // itself.
    daniel.stop()
    await clock.pass(7000)
    expect(sara.modules.typing.groupTyping(gid).get()).toEqual([])
  })

  test('in a group too large to list its members, the own role is known and follows its changes', async () => {
    const omid = gateway.account('09360000000', 'Omid')
    // Adding n to 1_000_000 keeps seven digits, so all 200 phone numbers have the same length and
    // differ from each other.
    const many = Array.from({ length: 200 }, (_, n) => gateway.account(`0937${1_000_000 + n}`, `Member ${n}`).userPeer)
    const users = [gateway.account(DANIEL).userPeer, ...many]
    const { group } = omid.call(CreateGroup({ rid: 5001n, title: 'Everybody', users }))
    const { groupPeer } = omid.group(group!.id)
    // Maps all members that Daniel's engine holds, not just his own entry. A result with one pair
    // thus also shows that none of the others were listed.
    const own = () => daniel.modules.groups.get(group!.id)?.members.map(({ uid, isGuest }) => [uid, isGuest])
    omid.call(AddUserRole({ groupPeer, userPeer: users[0]!, isGuest: true }))
    await clock.pass(1000)
    // One failed LoadMembers leaves the own role unknown. The request for the group still
    // succeeds, with an empty member list, and the role is found after the restart.
    gateway.failNext('BUSY', LoadMembers.header)
    await daniel.wait(daniel.modules.groups.requestFullGroups([group!.id]))
    expect(own()).toEqual([])
    daniel.restart()
    await clock.pass(1000)
    await daniel.wait(daniel.modules.groups.requestFullGroups([group!.id]))
    expect(own()).toEqual([[uidOf(daniel), true]])
    omid.call(DismissUserRole({ groupPeer, userPeer: users[0]! }))
    await clock.pass(1000)
    // Nothing was requested since the dismissal: the change has to arrive by itself and turn the
    // known entry from true to false.
    expect(own()).toEqual([[uidOf(daniel), false]])

    // Somebody who was looked for can be called by name.
    const reza = gateway.account('09371000150')
    // This is Member 150 from above: 1_000_000 + 150 gives 09371000150. Daniel's engine doesn't
    // list him yet, so the nick alone leads to nobody until loadMembers has searched for it.
    reza.call(EditNickName({ nickname: 'reza_k' }))
    const called = () => mentionsIn(daniel.modules, group!.id, 'look, @reza_k')
    expect(called()).toEqual([])
    await daniel.wait(daniel.modules.groups.loadMembers(group!.id, 30, undefined, 'reza_k'))
    expect(called()).toEqual([reza.id])
  })

  test('an answer that was long on its way takes nothing back', async () => {
    const { groups, users } = daniel.modules
    const other = gateway.account(SARA)
    const gid = await sara.wait(sara.modules.groups.createGroup('Slow', [uidOf(daniel)], 'GROUP'))
    await clock.pass(1000)
    gateway.delay = 500
    // Not awaited yet, because the order matters: the requests go out, the texts change 100 ms
    // later, and the answers take 500 ms. An answer with the earlier text must not replace
    // "newer".
    const loads = Promise.all([groups.requestFullGroups([gid]), users.requestFullUser(uidOf(sara), true)])
    await clock.pass(100)
    other.call(EditAbout({ about: 'newer' }))
    other.call(EditGroupAbout({ groupPeer: other.group(gid).groupPeer, rid: 5000n, about: 'newer' }))
    await daniel.wait(loads)
    gateway.delay = 0
    expect([groups.get(gid)?.about, users.get(uidOf(sara))?.about]).toEqual(['newer', 'newer'])
  })

  test('details that did not load are asked for again', async () => {
    const { groups, users, events } = daniel.modules
    const gid = await sara.wait(sara.modules.groups.createGroup('Again', [uidOf(daniel)], 'GROUP'))
    const stranger = gateway.account('09360000000', 'Stranger')
    // Makes the stranger known to Daniel's engine without the whole profile, so that `full` is
    // still undefined when he comes into sight.
    await daniel.wait(daniel.modules.updates.loadMissingPeers([stranger.userPeer], []))
    const open = async () => {
      events.post({ type: 'peer_chat_opened', peer: groupPeer(gid) })
      events.post({ type: 'user_visible', uid: stranger.id })
      await clock.pass(1000)
    }
    // Each failure hits the next request of its kind and no later one. The first open() therefore
    // gets nothing, and the second, with the same events, must ask again instead of taking the
    // details as requested.
    gateway.failNext('BUSY', LoadFullGroups.header)
    gateway.failNext('BUSY', LoadFullUsers.header)
    await open()
    expect([groups.get(gid)?.full, users.get(stranger.id)?.full]).toEqual([undefined, undefined])
    await open()
    expect(groups.get(gid)?.members).toHaveLength(2)
    expect(users.get(stranger.id)?.contactRecords).toBeDefined()
    expect(users.get(stranger.id)?.full).toBeDefined()
  })

  test('the profiles of people who come into sight together are asked for together', async () => {
    const { api, events, updates, users } = daniel.modules
    const people = Array.from({ length: 40 }, (_, n) => gateway.account(`0937${2_000_000 + n}`, `Colleague ${n}`))
    const peers = people.map(({ userPeer }) => userPeer)
    await daniel.wait(updates.loadMissingPeers(peers, []))
    // The spy still calls the real method. It is set after loadMissingPeers, so it sees what the
    // events below cause.
    const request = vi.spyOn(api, 'request')
    // All 40 events are posted before the clock moves, which lets the engine gather them into a
    // single LoadFullUsers.
    for (const { id } of people) events.post({ type: 'user_visible', uid: id })
    await clock.pass(1000)
    expect(people.every(({ id }) => users.get(id)?.full)).toBe(true)
    expect(request.mock.calls.filter(([{ $ }]) => $ === 'LoadFullUsers')).toHaveLength(1)
  })

  test('no group gets the members of another when the service leaves one out', async () => {
    const { groups, api } = daniel.modules
    const create = (title: string) => sara.wait(sara.modules.groups.createGroup(title, [uidOf(daniel)], 'GROUP'))
    const gids = [await create('One'), await create('Two'), await create('Three')]
    await clock.pass(1000)
    // Taken before the spy replaces the method; calling api.request inside the mock would call the
    // mock again without end.
    const request = api.request.bind(api)
    vi.spyOn(api, 'request').mockImplementation(async (call) => {
      const answer = await request(call)
      // The middle one is missing, and the others come the wrong way round.
      if (call.$ === 'LoadFullGroups')
        (answer as { groups: unknown[] }).groups = (answer as { groups: unknown[] }).groups.toReversed().toSpliced(1, 1)
      return answer
    })
    await daniel.wait(groups.requestFullGroups(gids))
    // One, Two, Three are answered as Three, One. Matched by position, One would get the details
    // of Three and Two those of One; matched by id, just Two stays without.
    expect(gids.map((gid) => groups.get(gid)?.full?.id)).toEqual([gids[0], undefined, gids[2]])
  })

  test("whoever comes new joins the brand's groups once something is there to see", async () => {
    const { groups } = sara.modules
    const gid = await sara.wait(groups.createGroup('Welcome', [], 'CHANNEL'))
    const token = (await sara.wait(groups.getInviteLink(gid))).split('/').at(-1)!
    const newcomer = await newEngine({ autoJoin: [token] }).logIn('09350000002', 'New')
    // Calls through to the real method, so the newcomer does join, and counts over both
    // milestones: the second, identical one must not join again.
    const joining = vi.spyOn(newcomer.modules.groups, 'joinGroupViaLink')
    newcomer.modules.startup.milestone({ type: 'Empty', list: 'dialogs', empty: false })
    await clock.pass(1000)
    expect(newcomer.modules.groups.get(gid)?.isMember).toBe(true)
    newcomer.modules.startup.milestone({ type: 'Empty', list: 'dialogs', empty: false })
    await clock.pass(1000)
    expect(joining).toHaveBeenCalledTimes(1)

    newcomer.restart()
    // The spy is set anew on the modules that are there after the restart, before the clock moves,
    // so that a join made while starting would be seen.
    const again = vi.spyOn(newcomer.modules.groups, 'joinGroupViaLink')
    await clock.pass(1000)
    expect(again).not.toHaveBeenCalled()
  })
})
