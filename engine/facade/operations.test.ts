// What the interface relies on beyond the main road: how operations fail, which values cross as text, what bindings promise.

import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import type { JsContact, JsGroup, JsUser, PeerArg } from '../../api'
import { lasting } from '../../api/lasting'
import { type Gateway, startGateway } from '../../gateway'
import { setLogHandler } from '../runtime/log'
import { TestClock } from '../runtime/test-surroundings'
import { zoneName } from './config'
import { thumbSize } from './pictures'
import { TestMessenger } from './test-messenger'

let clock: TestClock
let gateway: Gateway
let sara: TestMessenger
let daniel: TestMessenger
/**
 * What both messengers log, as "tag: text". opened holds the addresses that the host was asked to
 * open.
 */
let lines: string[]
let opened: string[]
/**
 * The first argument of send is dropped, as the tests look at the url alone; listen gives back a
 * function that ends nothing.
 */
const host = { platform: 'linux', listen: () => () => {}, send: (_: string, { url }: { url: string }) => void opened.push(url) }
/**
 * What readPicture answers for a PNG, whatever its bytes are. The numbers come back in the test of
 * files as w, h and previewW.
 */
const picture = { width: 3000, height: 1000, thumb: { w: 90, h: 30, image: Uint8Array.of(1, 2, 3) } }

beforeEach(async () => {
  lines = []
  opened = []
  setLogHandler(null)
  clock = new TestClock()
  // The limit that the test of files runs into: 1000 bytes, so a file of 1001 is refused.
  gateway = await startGateway({ clock, seed: 'small', brand: { max_file_size: 1000 } })
  const logHandler = (tag: string, _level: string, text: string) => void lines.push(`${tag}: ${text}`)
  // Null means that it is no picture, and what was sent as a photo then goes out as a document.
  const readPicture = async (file: File) => (file.type === 'image/png' ? picture : null)
  // Sara alone has a host and can read pictures, so tests of links and photos must act through
  // her.
  sara = await new TestMessenger(gateway, clock, { logHandler, surroundings: { host, readPicture } }).logIn('09121111111')
  daniel = await new TestMessenger(gateway, clock, { logHandler }).logIn('09122222222')
  await clock.pass(1000)
})
afterEach(async () => {
  // The messengers stop while the gateway is still there, so that none is left to notice that its
  // connection went away.
  sara.stop()
  daniel.stop()
  await gateway.close()
  setLogHandler(null)
})

const officeOf = ({ api }: TestMessenger) => api.getGroupsByType('GROUP')[0]!
/**
 * A function, not a constant: both messengers are made anew before each test, and sara must know
 * the peer when it is called.
 */
const toDaniel = (): PeerArg => sara.api.getUserPeer(daniel.api.getUid())

describe('failures', () => {
  test('arguments that cannot be read throw at once, before there is a promise', () => {
    const { api } = sara
    // Wrapped in functions, so that each runs inside expect. toThrow takes an exception from the
    // call itself; a promise that rejects would not satisfy it.
    const bad: (() => unknown)[] = [
      () => api.editMessage(toDaniel(), 'x', 'text'),
      () => api.sendTextMessage(toDaniel(), 'text', null, '1.5'),
      () => api.loadMoreHistory(toDaniel(), null, false, 'seventeen'),
      () => api.loadPinnedMessage(toDaniel(), '1', undefined as never),
      () => api.deleteMessage(toDaniel(), ['1', 'two']),
      () => api.getGroupsByType('everything' as never),
      () => api.bindEntityProcessor('everything' as never, null, () => {}),
      () => api.bindUser(987654, () => {}),
      () => api.getGroupFromDb(987654),
      () => api.saveGroupPermissions(officeOf(sara).id, { canMembersInvite: true } as never),
      () => api.preferencesPutLong('key', 'many'),
      () => api.transferToBank('1', '1000', '', ''),
    ]
    // String(operation) gives the source of the arrow function, which tells in a failure which of
    // them did not throw.
    for (const operation of bad) expect(operation, String(operation)).toThrow()
    // The message has the name in capitals, however the caller wrote it.
    expect(() => api.getGroupsByType('everything' as never)).toThrow('Enum constant undefined: EVERYTHING')
  })

  test('promises reject in the form that their callers read', async () => {
    const { api } = sara
    const error = { tag: 'INTERNAL_ERROR', message: expect.any(String) }
    // Callers meet several forms: an object with tag and message, a bare string from calls and
    // from the login, undefined for an unknown kind of content, and an Error for an unknown type
    // of group. The last differs from getGroupsByType above, which throws for the same word;
    // createGroup gives a promise that rejects.
    const forms: [() => Promise<unknown> | null, unknown][] = [
      [() => api.loadAndGetGroup(987654), error],
      [() => api.joinGroupViaToken('nowhere'), { tag: expect.stringMatching(/^[A-Z_]+$/), message: expect.any(String) }],
      [() => api.addContact(987654), error],
      [() => api.pinMessage(toDaniel(), '{}'), { ...error, message: 'peer type is not a group' }],
      [() => api.addGroupExt(officeOf(sara).id, { content: 'number' as never, key: 'a', value: '1' }), undefined],
      [() => api.addGroupExt(officeOf(sara).id, api.createExtLong('a', 'much')), error],
      [() => api.createGroup('A', null, [], 'everything' as never), new Error('Enum constant undefined: EVERYTHING')],
      [() => api.makeCall(daniel.api.getUid()), expect.any(String)],
      [() => api.sendCode('1'), expect.any(String)],
    ]
    for (const [ask, form] of forms) await expect(sara.wait(ask()!), String(ask)).rejects.toEqual(form)
    // Holds because sendCode is the last of the forms; a row added after it could leave another
    // line at the end.
    expect(lines.at(-1)).toMatch(/^Authentication: [A-Z_]+/)
    // Here null comes back in place of a promise, so a caller has nothing to wait for.
    expect(api.addMessageExt(toDaniel(), '', api.createExtBool('a', 'true'))).toBeNull()
  })

  test('readiness is given up after half a minute without the sessions', async () => {
    const fresh = new TestMessenger(gateway, clock)
    // The rejection carries undefined, so the variable starts with a word of its own. Otherwise a
    // promise still pending would look like one that was given up.
    let reason: unknown = 'none'
    fresh.api.onAppReady().catch((failure) => (reason = failure))
    // Still pending after 29 seconds, given up by 31: the limit lies between the two.
    await clock.pass(29_000)
    expect(reason).toBe('none')
    await clock.pass(2000)
    expect(reason).toBeUndefined()
    fresh.stop()
  })
})

describe('bindings', () => {
  test('deliver inside the call, after every change, and no longer once unbound', async () => {
    const { api } = sara
    const office = officeOf(sara).id
    const names: string[] = []
    const handle = api.bindGroup(office, ({ name }: JsGroup) => names.push(name))
    // Checked with no await after bindGroup, which proves that the first delivery happens inside
    // the call.
    expect(names).toHaveLength(1)
    // A callback that fails costs nobody else anything.
    const broken = api.bindGroup(office, () => {
      // Thrown at the first delivery already, inside bindGroup. That the call returns a handle at
      // all shows that the error is caught; it ends up in the log, as the last line of this test
      // checks.
      throw new Error('broken')
    })
    await sara.wait(api.editGroupTitle(office, 'Studio'))
    expect(api.getGroup(office)!.name).toBe('Studio')
    // getGroup has the new title as soon as the promise resolves. The bindings are given this turn
    // before they are looked at.
    await clock.settle()
    expect(names.at(-1)).toBe('Studio')
    handle.unbind()
    // A second unbind must do nothing, neither throw nor disturb the other binding of the same
    // group.
    handle.unbind()
    broken.unbind()
    // Compared after another change of the title, since a handle that still delivered would
    // lengthen names.
    const heard = names.length
    await sara.wait(api.editGroupTitle(office, 'Office'))
    await clock.pass(1000)
    expect(names).toHaveLength(heard)
    expect(lines.join('\n')).toContain('Bindings: broken')
  })

  test('the presence of somebody, or of a group, is followed from the moment they are known', async () => {
    const { api } = sara
    const stranger = await new TestMessenger(gateway, clock).logIn('09350000009')
    const uid = stranger.api.getUid()
    const online: unknown[] = []
    // Asked for before sara knows this person. Neither this nor the bindings below are repeated
    // after findUsers, so they have to take hold by themselves once the person is known.
    api.onUserVisible(api.getUserPeer(uid))
    api.bindUserOnline(uid, (value) => online.push(value))
    api.bindGroupOnline(987654, (value) => online.push(value))
    // Somebody unknown gives null here, whereas bindUser throws for an unknown id.
    expect(online).toEqual([null, null])
    // The same number as at the login, with 98 in place of the leading 0. Finding the person is
    // what makes the uid known to sara.
    await sara.wait(api.findUsers('989350000009'))
    stranger.api.onAppVisible()
    await clock.pass(1000)
    expect(online.at(-1)).toEqual({ message: 'online', isOnline: true })
    stranger.stop()
  })

  test('people change under the eyes of those who look at them', async () => {
    const { api } = sara
    const uid = daniel.api.getUid()
    // Each callback overwrites its variable, so these hold the newest value, and the checks below
    // read the state at the end and not the way to it.
    let user: JsUser | null = null
    let online: unknown
    let typing: string | null = null
    let contacts: readonly JsContact[] = []
    api.bindUser(uid, (value) => (user = value))
    api.bindUserOnline(uid, (value) => (online = value))
    api.bindTyping(toDaniel(), (value) => (typing = value.typing))
    api.bindContacts((value) => (contacts = value))
    let members: readonly string[] = []
    api.bindGroup(officeOf(sara).id, (group) => (members = group.members.map(({ peerInfo }) => peerInfo.title)))
    // Opening the group loads its members; until then the binding may have none whose name could
    // change.
    api.onConversationOpen(api.getGroupPeer(officeOf(sara).id))
    api.onUserVisible(toDaniel())
    // Goes away first, so that the online state checked below comes from onAppVisible and is not
    // left over from the login.
    daniel.api.onAppHidden()
    await clock.pass(1000)
    daniel.api.onAppVisible()
    daniel.api.onTyping(daniel.api.getUserPeer(api.getUid()))
    await clock.pass(1000)
    expect(online).toEqual({ message: 'online', isOnline: true })
    expect(typing).toEqual(expect.stringContaining('typing'))
    await daniel.wait(daniel.api.editMyName('Dan', 'Novak'))
    // Nobody says that the typing has stopped. It runs out by itself, here within ten seconds
    // more.
    await clock.pass(10_000)
    expect(typing).toBeNull()
    expect(user).toMatchObject({ completeName: 'Dan Novak', isContact: true })
    expect(contacts.find((contact) => contact.uid === uid)).toMatchObject({ completeName: 'Dan Novak' })
    // The members of a group are people too.
    expect(members).toContain('Dan Novak')
  })

  test("a group that was deleted is nobody's any more", async () => {
    const { id } = await sara.wait(sara.api.createGroup('Old plans', null, [daniel.api.getUid()], 'project', null, null))
    await clock.pass(1000)
    // Asks anew at each call, since the list is compared before and after the deletion.
    const projects = () => daniel.api.getGroupsByType('project').map((group) => group.id)
    expect(projects()).toContain(id)
    await sara.wait(sara.api.deleteGroup(id))
    await clock.pass(1000)
    expect(projects()).not.toContain(id)
    // The group can still be read, for whoever holds its id; it has merely lost its member and
    // left the lists by type.
    expect(daniel.api.getGroup(id)).toMatchObject({ isMember: false })
  })

  test('the list of conversations is made anew for a name, not for a profile that has loaded', async () => {
    const { api } = sara
    let lists = 0
    api.bindDialogs(null, null, false, false, () => lists++)
    const uid = daniel.api.getUid()
    const about = () => api.getUser(uid)?.about
    // The 1 is the delivery inside bindDialogs. about is still null because the full profile has
    // not been asked for yet.
    expect([about(), lists]).toEqual([null, 1])
    api.onUserVisible(toDaniel())
    await clock.pass(1000)
    // onUserVisible has brought the profile, yet the count stands still: a conversation's line
    // shows nothing of about, so rebuilding the list for it would be wasted work.
    expect([about(), lists]).toEqual(['Drawings, models, too much coffee', 1])
    await daniel.wait(daniel.api.editMyName('Dan', 'Novak'))
    await clock.pass(1000)
    // Not an exact number, as one change of name may lead to more than one delivery.
    expect(lists).toBeGreaterThan(1)
  })

  test('what belongs to an account waits for the login', async () => {
    const fresh = new TestMessenger(gateway, clock)
    const { api } = fresh
    const seen: number[] = []
    // Bound before there is an account. It stays silent until the login and then delivers without
    // being bound again.
    api.bindDialogs(null, null, false, false, (dialogs) => seen.push(dialogs.length))
    // Unbound while it still waits, so it must not wake up with the login; -1 in seen would show
    // that it did.
    api.bindContacts(() => seen.push(-1)).unbind()
    expect([seen, api.getUser(1), api.getUid()]).toEqual([[], null, 0])
    await fresh.logIn('09123333333')
    await clock.pass(2000)
    expect(seen.at(-1)).toBeGreaterThan(0)
    expect(seen).not.toContain(-1)
    fresh.stop()
  })
})

describe('files', () => {
  // Without a type, readPicture gives null for it; with 'image/png' it gives the picture above.
  // The bytes are zeros and are not looked at.
  const file = (size: number, type = '') => new File([new Uint8Array(size)], 'plan', { type })

  test('one that is too large is refused with a code, one that is no picture goes as a document', async () => {
    const { api } = sara
    const to = toDaniel()
    // The refusal is a plain number, given at once and without a promise: 1 for too large, 0 for
    // accepted.
    expect([api.uploadFile(null, file(1001), null), api.sendPhotoMessage(to, file(1001)), api.changeMyAvatar(file(1001))]).toEqual([
      1, 1, 1,
    ])
    // A picture takes its time; its place is the one in which it was sent.
    expect([
      api.sendPhotoMessage(to, file(10, 'image/png'), 'first'),
      api.sendPhotoMessage(to, file(20), 'second'),
      api.sendFileMessage(to, file(30), 'third'),
      api.sendVoiceMessage(to, 2, file(40), 'fourth'),
    ]).toEqual([0, 0, 0, 0])
    await clock.settle()
    // The photo waits for readPicture, so the events may come in another order than the calls. The
    // date is taken at the call, and sorting by it gives back the order in which they were sent.
    // The three refused files must not appear, as toMatchObject also compares the length.
    const sent = sara.heard('messagesend').toSorted((a, b) => Number(a.date) - Number(b.date))
    expect(sent.map(({ message }) => message)).toMatchObject([
      { content: 'photo', w: 3000, h: 1000, previewW: 90, caption: { text: 'first' } },
      { content: 'document', fileName: 'plan', caption: { text: 'second' } },
      { content: 'document', caption: { text: 'third' } },
      { content: 'voice', caption: { text: 'fourth' } },
    ])
  })
})

describe('ending', () => {
  test('an emptied cache keeps the login and this device, and nothing else', async () => {
    sara.api.preferencesPutString('dialog-filter', 'x')
    // Declares that this key belongs to the device. That is its difference from 'dialog-filter',
    // which is put in the same way and is gone after clearCache.
    lasting('device', 'language')
    sara.api.preferencesPutString('language', 'tr')
    // Written past the preferences, straight into the storage, to see that the clearing reaches
    // foreign keys as well.
    sara.storage.setItem('dialogs-status-data', 'x')
    const device = sara.storage.getItem('tech_unique_id')
    expect(device).toMatch(/^[a-y]{128}$/)
    await sara.wait(sara.api.clearCache())
    expect([sara.storage.getItem('dialogs-status-data'), sara.storage.getItem('tech_unique_id')]).toEqual([null, device])
    // Starts again from what the storage still holds, so the checks below can't be met by values
    // left in memory.
    sara.start()
    expect(sara.api.isLoggedIn()).toBe(true)
    expect([sara.api.preferencesGetString('dialog-filter'), sara.api.preferencesGetString('language')]).toEqual([null, 'tr'])
    // The groups went with the cache and have to come from the gateway again, which takes this
    // time.
    await clock.pass(2000)
    expect(officeOf(sara).name).toBe('استودیو کاج')
  })

  test('signing out leaves nothing of the account', async () => {
    await sara.wait(sara.api.signOut())
    // Signing out asks once for a restart. The messenger does not go on by itself, hence the
    // start() below.
    expect(sara.restarts).toBe(1)
    // Looks at the two prefixes under which the data of an account lies; other keys may stay.
    expect(sara.storage.keys().filter((key) => /^(kv|list)_/.test(key))).toEqual([])
    sara.start()
    expect([sara.api.isLoggedIn(), sara.api.getUid()]).toEqual([false, 0])
  })
})

test('texts, links and drafts', async () => {
  const { api } = sara
  const to = toDaniel()
  api.saveDraft(to, 'half a', '77')
  // Null leaves the saved draft and its rid untouched, as the next line shows.
  api.saveDraft(to, null)
  expect(api.loadDraft(to)).toEqual({ draft: 'half a', rid: '77', parentId: '' })
  api.saveDraft(to, '')
  expect(api.loadDraft(to).draft).toBe('')

  // The smallest event that handleLinkClick can read: closest() finds a link whatever it is asked
  // for, and that link gives the href. The result tells whether the app took the click from the
  // browser.
  const click = (href: string) => {
    let isPrevented = false
    const target = { closest: () => ({ getAttribute: () => href }) } as unknown as EventTarget
    api.handleLinkClick({
      target,
      preventDefault: () => {
        isPrevented = true
      },
    })
    return isPrevented
  }
  // A web address is taken and handed to the host. A file address is taken too, so that the
  // browser does not follow it, but opened shows that the host did not get it. '#/im' is left to
  // the page, and 'send:' has no conversation to go to yet.
  expect(['https://example.org/', 'file:///etc/passwd', '#/im', 'send:%D8%A2%D8%B1%DB%8C%20%E2%9C%93'].map(click)).toEqual([
    true,
    true,
    false,
    false,
  ])
  expect(opened).toEqual(['https://example.org/'])
  api.onConversationOpen(to)
  // The same link as before, taken now because a conversation is open. The part after 'send:' is
  // percent-encoded UTF-8 and goes out decoded.
  expect(click('send:%D8%A2%D8%B1%DB%8C%20%E2%9C%93')).toBe(true)
  await clock.settle()
  expect(sara.heard('messagesend').at(-1)).toMatchObject({ message: { text: 'آری ✓' } })
  // What is no base64 gives null and does not throw, so callers have to check for it.
  expect(api.contentFromBase64('%%%')).toBeNull()
  const content = { content: 'text', text: 'سلام', mentions: [5] } as const
  expect(api.contentFromBase64(api.contentToBase64(content)!)).toMatchObject(content)
})

test('values that cross as text, and small rules', () => {
  const { api } = sara
  expect(api.getPeerFromUniqueId('4294967301')).toEqual({ type: 'group', id: 5, key: 'g5' })
  expect(api.getUniqueIdFromPeer({ type: 'group', id: 7 })).toBe('4294967303')
  // A missing truth value or number reads as its text default, a missing string as null.
  expect([api.preferencesGetBool('none'), api.preferencesGetLong('none'), api.preferencesGetString('none')]).toEqual(['false', '0', null])
  api.preferencesPutBool('flag', 'TRUE')
  // One more than 2 to the power of 53. As a JavaScript number it would come back ending in 992,
  // so the value has to stay text or bigint all the way.
  api.preferencesPutLong('long', '9007199254740993')
  expect([api.preferencesGetBool('flag'), api.preferencesGetLong('long')]).toEqual(['true', '9007199254740993'])
  expect(BigInt(api.createRandomId())).not.toBe(0n)
  const small = (width: number, height: number) => Object.values(thumbSize(width, height))
  // The longer side shrinks to 90 and the other follows: 3000 by 1000 is scaled by 0.03 to 90 by
  // 30. What is smaller already, like 60 by 40, is not enlarged. 5000 by 10 would come to 0.18 in
  // height and is held at 1.
  expect([small(3000, 1000), small(1000, 3000), small(200, 200), small(60, 40), small(5000, 10)]).toEqual([
    [90, 30],
    [30, 90],
    [90, 90],
    [60, 40],
    [90, 1],
  ])
  // Minutes as getTimezoneOffset counts them, negative east of Greenwich. The Etc names have the
  // same sign, so -210 becomes -3:30, though that zone is ahead of UTC.
  expect([-210, 0, 300].map(zoneName)).toEqual(['Etc/GMT-3:30', 'Etc/GMT', 'Etc/GMT+5'])
})

test('own endpoints hold over a restart, until there are none', async () => {
  const addresses = new Set<string>()
  // Notes the address of each attempt and passes it on to the gateway unchanged.
  const openSocket: typeof gateway.openSocket = (address, events) => {
    addresses.add(address)
    return gateway.openSocket(address, events)
  }
  const omid = await new TestMessenger(gateway, clock, { surroundings: { openSocket } }).logIn('09360000000')
  // Empties the set before the restart, so that the result holds just the addresses tried after
  // it.
  const used = async () => {
    addresses.clear()
    omid.stop().start()
    await clock.pass(5000)
    return [...addresses]
  }
  // The refused list must leave nothing behind; the next line finds the default address in use.
  expect(() => omid.more.setCustomEndpoints(['nonsense'])).toThrow()
  expect(await used()).toEqual(['ws://gateway:80/'])
  omid.more.setCustomEndpoints(['ws://office:8080/'])
  // No restart here: new endpoints are taken up by the running messenger. The set may still hold
  // the default one, hence toContain.
  await clock.pass(5000)
  expect([...addresses]).toContain('ws://office:8080/')
  expect(await used()).toEqual(['ws://office:8080/'])
  // An empty list is the way back to the default address.
  omid.more.setCustomEndpoints([])
  expect(await used()).toEqual(['ws://gateway:80/'])
  omid.stop()
})

test('an account with a password asks for it at the login, by phone and by e-mail, and before it is deleted', async () => {
  const code = gateway.loginCode
  const phone = '09360000000'
  const omid = await new TestMessenger(gateway, clock).logIn(phone)
  // There is no old password yet, so undefined stands in its place.
  await omid.wait(omid.more.changePassword(undefined, 'secret'))
  expect(await omid.wait(omid.more.changeEmailSendCode('omid@example.com'))).toEqual({ hasPassword: 'true' })
  await expect(omid.wait(omid.more.changeEmail(code))).rejects.toMatchObject({ tag: 'PASSWORD_INVALID' })
  // The same code is accepted after the refusal: a missing password does not use it up.
  await omid.wait(omid.more.changeEmail(code, 'secret'))

  const other = new TestMessenger(gateway, clock)
  const { api } = other
  expect(await other.wait(api.requestSms(phone))).toBe('code_and_password')
  // At the login the reason is a bare string, while changeEmail above and deleteAccount below
  // reject with an object that has a tag.
  await expect(other.wait(api.sendCode(code))).rejects.toBe('PASSWORD_INVALID')
  // Written with a capital letter, unlike the address that was saved, and still found.
  expect(await other.wait(api.requestCodeEmail('Omid@example.com'))).toBe('code_email')
  expect(await other.wait(api.sendCode(code, 'secret'))).toBe('logged_in')
  // Logged in by e-mail, yet it is the account that was opened by phone.
  expect(api.getUid()).toBe(omid.api.getUid())

  await other.wait(other.more.forgetPasswordSendCode())
  // The code replaces the old password here, so 'another' is valid from now on and 'secret' is
  // refused below.
  await other.wait(other.more.changeForgetPassword(code, 'another'))
  await expect(other.wait(api.deleteAccount(code, 'secret'))).rejects.toMatchObject({ tag: 'PASSWORD_INVALID' })
  await other.wait(api.deleteAccount(code, 'another'))
  other.stop()
  omid.stop()
})

test('wallets of other brands are linked with a code, and unlinked', async () => {
  const { api } = sara
  const linked = async () => (await sara.wait(api.getWalletRelationshipBrand())).brands.map(({ code }) => code)
  // Enrolling merely gives a reference. The wallet counts as linked once the code has been
  // verified against it, which the empty list in between shows.
  const reference = await sara.wait(api.enrollOtherWalletToBrand('SRV', 'otp'))
  expect(await linked()).toEqual([])
  await sara.wait(api.verifyEnrollOtherWalletToBrand(reference, gateway.loginCode, null, null))
  expect(await linked()).toEqual(['SRV'])
  await sara.wait(api.removeOtherWalletFromBrand('SRV'))
  expect(await linked()).toEqual([])
})

test('a message to somebody whom nobody knows is given up, and the next one goes out', async () => {
  const omid = await new TestMessenger(gateway, clock).logIn('09360000000')
  // findUsers makes sara known to omid, whose message then makes omid known to sara. Without it
  // her last message would go to a stranger as well.
  const [found] = await omid.wait(omid.api.findUsers('989121111111'))
  omid.api.sendTextMessage(omid.api.getUserPeer(found!.id), 'hello')
  await clock.pass(1000)
  // Sending does not throw for an unknown person. The failure comes later, as a messageerror with
  // the message in it.
  sara.api.sendTextMessage(sara.api.getUserPeer(987654), 'anybody?')
  await clock.pass(5000)
  expect(sara.heard('messageerror')).toMatchObject([{ message: { text: 'anybody?' } }])
  sara.api.sendTextMessage(sara.api.getUserPeer(omid.api.getUid()), 'hello Omid')
  await clock.pass(5000)
  // Still the one error from before: the reply did not fail, nor was the message that was given up
  // tried and reported again.
  expect(sara.heard('messageerror')).toHaveLength(1)
  omid.stop()
})

test('archived conversations come to an end', async () => {
  const { api } = sara
  // The peers are gathered before the first is archived, so that the loop does not depend on how
  // archiving changes the list.
  const all = api.getGroupsByType('GROUP').map(({ id }) => api.getGroupPeer(id))
  for (const peer of all) await sara.wait(api.archiveChat(peer))
  expect(await sara.wait(api.loadArchivedDialogs())).toHaveLength(all.length)
  expect(await sara.wait(api.loadMoreArchivedDialogs())).toEqual([])
  // Asked once more past the end: it stays empty and does not begin again from the first page.
  expect(await sara.wait(api.loadMoreArchivedDialogs())).toEqual([])
  // loadArchivedDialogs starts from the beginning, even after the end was reached.
  expect(await sara.wait(api.loadArchivedDialogs())).toHaveLength(all.length)
})
