/*
 * Runs the gateway through client calls and checks both what each account is answered and what it
 * hears unasked. Before every test a new gateway is started with three accounts, and the tests act
 * through their `call` and read what arrives in their `updates` arrays. `make` builds groups,
 * `kinds` empties an account's updates into a list of names, `refusal` turns a thrown error into
 * its tag, and `rights` reads permission bits as letters. The updates pile up until they are
 * cleared, so most checks depend on what was drained before them. The clock and the counter for
 * message ids are shared by the whole module and only ever rise.
 */
import { createHash } from 'node:crypto'
import { gunzipSync } from 'node:zlib'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { SignOut } from '../engine/schema/auth'
import * as calls from '../engine/schema/calls'
import { decode, encode } from '../engine/schema/codec'
import { CommitFileUpload, GetFileUploadUrl } from '../engine/schema/files'
import * as rpc from '../engine/schema/groups'
import * as messages from '../engine/schema/messages'
import { PeerSearch } from '../engine/schema/search'
import {
  AdminSettings,
  DocumentMessage,
  JsonMessage,
  MapValue,
  MapValueItem,
  type MessageContentUnion,
  SearchPieceText,
  StringValue,
  TextMessage,
  type WireGroupType,
} from '../engine/schema/structs'
import { GetDifference, GetReferencedEntitites } from '../engine/schema/sync'
import * as people from '../engine/schema/users'
import { type Account, type Gateway, startGateway } from './gateway'
import { defaultSettings } from './groups'

/**
 * These are assigned anew before each test, so no group, name or block made in one test is there
 * in the next. That is why two tests can both claim the short name 'the_office'.
 */
let gateway: Gateway
let ali: Account
let sara: Account
let omid: Account
/**
 * In milliseconds, and not set back between tests: what one test adds stays for the following
 * ones. Compare with `now` itself, therefore, and not with the number written here.
 */
let now = 1_700_000_000_000

// The gateway gets a function and not a number, so raising `now` in the middle of a test changes
// the time it sees at its next look. The page address is the one that followed invite links must
// lead to.
beforeEach(async () => {
  gateway = await startGateway({ clock: { now: () => now }, page: 'https://page.test/' })
  ali = gateway.account('0912 000 0001', 'Ali')
  sara = gateway.account('0912 000 0002', 'Sara')
  omid = gateway.account('0912 000 0003', 'امید')
})
// The result of `close` is returned, so the runner waits for it if it is a promise, before the
// next gateway starts.
afterEach(() => gateway.close())

/** So programs mark a file that is an answer in an item. */
const asAnswer = { ext: MapValue({ items: [MapValueItem({ key: 'attachment', value: StringValue({ text: 'file' }) })] }) }

/**
 * Raised before use, so the first id handed out is 5001n. The small ids written by hand in some
 * tests, such as 1n or 9n, stay clear of this range.
 */
let lastRid = 5000n
/**
 * `members` leaves out the owner, who belongs to the group by creating it. The peers that come
 * back are those the owner's account gives, and the tests hand them to the other accounts as well.
 * If the creation is refused, the error passes through, so a call to `make` can itself stand
 * inside `refusal`.
 */
const make = (owner: Account, members: Account[], groupType: WireGroupType = 'GROUP', parentId?: number) => {
  const answer = owner.call(
    rpc.CreateGroup({ rid: ++lastRid, title: 'Office', users: members.map((one) => one.userPeer), groupType, parentId }),
  )
  return { id: answer.group!.id, ...owner.group(answer.group!.id) }
}
/**
 * Taking the updates out with `splice(0)` means that a second call sees only what came since the
 * first. A message is named by the kind of its `ext`, so a service message shows what happened; a
 * message without one yields undefined, yet still counts in the length of the list.
 */
const kinds = (who: Account) =>
  who.updates
    .splice(0)
    .map((update) => (update.$ === 'Message' ? (update as unknown as { message: { ext?: { $: string } } }).message.ext?.$ : update.$))
/**
 * The call is really carried out, so whatever it changes stays when the answer is 'done'. An error
 * without a tag gives undefined, which equals neither 'done' nor an expected tag, so an unforeseen
 * failure isn't taken for a refusal.
 */
const refusal = (call: () => unknown) => {
  try {
    call()
    return 'done'
  } catch (error) {
    return (error as { tag?: string }).tag
  }
}
/** What somebody may do, as clients read it: s(end), f(iles), d(elete), e(dit), a(dministrators). */
const rights = (who: Account, group: ReturnType<typeof make>) => {
  // The rights are spread over two answers, and the same bit means different things in them: bit 0
  // is s in the short one and e in the full one. Keep the two apart when adding a letter.
  const [short] = who.call(GetReferencedEntitites({ groups: [{ ...group.groupPeer, accessHash: 0n }] })).groups
  const [full] = who.call(rpc.LoadFullGroups({ groups: [group.groupPeer] })).groups
  // Moves the wanted bit to the lowest place and cuts off the rest: 65n has bits 0 and 6 set, so
  // `at` 6 gives 1n and `at` 3 gives 0n. A group that is absent from the answer counts as having
  // no rights.
  const bit = (value: bigint | undefined, at: number) => ((value ?? 0n) >> BigInt(at)) & 1n
  const flags = {
    s: bit(short?.permissions, 0),
    f: bit(short?.permissions, 6),
    d: bit(short?.permissions, 3),
    e: bit(full?.permissions, 0),
    a: bit(full?.permissions, 7),
  }
  // 0n is falsy and 1n truthy, so only the set letters remain, in the order in which `flags` is
  // written. The expected strings must keep that order: 'sf' matches, 'fs' would not.
  return Object.entries(flags)
    .flatMap(([name, isSet]) => (isSet ? [name] : []))
    .join('')
}

describe('members', () => {
  test('everybody hears who comes and goes, and the newcomer gets the group and its rights', () => {
    const group = make(ali, [sara])
    // Reading the updates here also empties them, so the lists below begin with the invitation.
    expect([kinds(ali), kinds(sara)]).toEqual([['ServiceExGroupCreated'], ['ServiceExGroupCreated']])
    sara.call(rpc.InviteUser({ groupPeer: group.groupPeer, rid: 1n, user: omid.userPeer }))
    expect(kinds(ali)).toEqual(['GroupMemberDiff', 'ServiceExUserInvited'])
    expect(kinds(omid)).toEqual([
      'GroupMemberChanged',
      'GroupPermissionsChanged',
      'GroupFullPermissionsChanged',
      'GroupMemberDiff',
      'ServiceExUserInvited',
    ])
    // Whoever brought somebody in may take them out, unless they lead the group now; the owner stays.
    const lead = (isAdmin: boolean) => ali.call(rpc.AddUserRole({ groupPeer: group.groupPeer, userPeer: omid.userPeer, isAdmin }))
    // Sara invited Omid, so being an administrator is all that protects him from her at this
    // point. Once `lead(false)` has run, the same request with a new rid goes through.
    lead(true)
    expect(refusal(() => sara.call(rpc.KickUser({ groupPeer: group.groupPeer, rid: 9n, user: omid.userPeer })))).toBe('NO_PERMISSION')
    expect(refusal(() => omid.call(rpc.KickUser({ groupPeer: group.groupPeer, rid: 8n, user: ali.userPeer })))).toBe('NO_PERMISSION')
    lead(false)
    // The result is dropped on purpose: this only throws away what Omid heard about his changing
    // role, so that the list after the kick holds nothing else.
    kinds(omid)
    expect(refusal(() => sara.call(rpc.KickUser({ groupPeer: group.groupPeer, rid: 2n, user: ali.userPeer })))).toBe('NO_PERMISSION')
    sara.call(rpc.KickUser({ groupPeer: group.groupPeer, rid: 3n, user: omid.userPeer }))
    expect(kinds(omid)).toEqual(['GroupMemberChanged', 'MessageReadByMe', 'GroupPermissionsChanged', 'GroupFullPermissionsChanged'])
    // A removed member is told that the group isn't found, not that he lacks permission.
    expect(refusal(() => omid.call(messages.HistoryCount({ peer: group.peer })))).toBe('GROUP_NOT_FOUND')
    // What is said without them doesn't reach their list either.
    ali.call(messages.SendMessage({ peer: group.peer, rid: ++lastRid, message: TextMessage({ text: 'between us' }) }))
    expect(omid.call(messages.LoadDialogs({ minDate: -1, limit: 10 })).dialogs).toEqual([])
    expect(omid.call(messages.DialogsCount({})).value).toBe(0)
    // Puts a full second between the words said in Omid's absence and his second invitation.
    now += 1000
    sara.call(rpc.InviteUser({ groupPeer: group.groupPeer, rid: ++lastRid, user: omid.userPeer }))
    const [dialog] = omid.call(messages.LoadDialogs({ minDate: -1, limit: 10 })).dialogs
    // Two messages are newer than his removal, 'between us' and the invitation, but only the
    // invitation counts as unread.
    expect([dialog?.unreadCount, dialog?.message.$]).toEqual([1, 'ServiceMessage'])
    // Nor is any single message new that was there before them.
    ali.call(messages.SendMessage({ peer: group.peer, rid: ++lastRid, message: TextMessage({ text: 'with you' }) }))
    // The date is the largest signed 64-bit number, so loading backward from it starts at the
    // newest message.
    const { history } = omid.call(messages.LoadHistory({ peer: group.peer, date: 2n ** 63n - 1n, loadMode: 'BACKWARD', limit: 10 }))
    // Service messages turn into empty arrays and vanish in the flattening. The pairs become an
    // object afterwards, so the check doesn't depend on the order of the history.
    const texts = history.flatMap(({ message, seenByMeAt }) =>
      message.$ === 'TextMessage' ? [[message.text, seenByMeAt !== undefined]] : [],
    )
    expect(Object.fromEntries(texts)).toEqual({ 'between us': true, 'with you': false })
  })

  test('no name is so long that it holds up those who see it, or can not be seen', () => {
    const long = 'x'.repeat(256)
    // The two short names consist of characters that draw nothing. A check for length or for
    // ordinary blanks alone would let them pass.
    for (const name of [long, '\u200b\u2060', '\u3164']) expect(refusal(() => ali.call(people.EditName({ name })))).toBe('NAME_INVALID')
    expect(refusal(() => ali.call(rpc.CreateGroup({ rid: ++lastRid, title: long })))).toBe('TITLE_INVALID')
  })

  test('nobody fills the answers of others with what goes out beside a name', () => {
    // The key is the length written out, so items of different lengths never share a key.
    const ext = (letters: number) => MapValueItem({ key: `${letters}`, value: StringValue({ text: 'x'.repeat(letters) }) })
    expect(refusal(() => ali.call(people.AddMyExt({ ext: ext(900_000) })))).toBe('SETTINGS_TOO_LONG')
    expect(refusal(() => ali.call(people.EditAbout({ about: 'x'.repeat(900_000) })))).toBe('TEXT_TOO_LONG')
    // Lengths that differ by one keep the keys distinct, so neither item replaces the other.
    // Together they carry 1,200,001 letters, and it is the creation of a group that must refuse
    // them here, not a change to a profile.
    const items = [ext(600_000), ext(600_001)]
    expect(refusal(() => ali.call(rpc.CreateGroup({ rid: ++lastRid, title: 'x', ext: MapValue({ items }) })))).toBe('SETTINGS_TOO_LONG')
  })

  test('nobody writes what the organisation says of him', () => {
    // The value is the same for both keys tried below, so it can only be the key that decides.
    const ext = (key: string) => MapValueItem({ key, value: StringValue({ text: '[{"key":"Position","value":"Director"}]' }) })
    expect(refusal(() => ali.call(people.AddMyExt({ ext: ext('admin_data') })))).toBe('NO_PERMISSION')
    const keys = ali.call(people.AddMyExt({ ext: ext('colour') })).ext!.items.map(({ key }) => key)
    // The answer holds one entry more than was sent: 'admin_subsystems' is added by the gateway,
    // after the account's own.
    expect(keys).toEqual(['colour', 'admin_subsystems'])
  })

  test("notes are nobody else's", () => {
    expect(refusal(() => make(ali, [sara], 'NOTE'))).toBe('NO_PERMISSION')
    const { groupPeer } = make(ali, [], 'NOTE')
    expect(refusal(() => ali.call(rpc.InviteUser({ groupPeer, user: sara.userPeer, rid: ++lastRid })))).toBe('NO_PERMISSION')
    // The owner does get a link for a note. The refusal comes when somebody else tries to use it.
    const token = ali.call(rpc.GetGroupInviteUrl({ groupPeer })).url.split('/').at(-1)!
    expect(refusal(() => sara.call(rpc.JoinGroup({ token })))).toBe('NO_PERMISSION')
  })

  test('a group outlives its owner, and ends with its last member', () => {
    const group = make(ali, [sara, omid])
    // Setting the length empties the same array in place, so the account goes on filling the one
    // that the test reads.
    sara.updates.length = 0
    ali.call(rpc.LeaveAndDelete({ groupPeer: group.groupPeer }))
    expect(ali.updates.at(-1)?.$).toBe('ChatDelete')
    // With two members left, the group passes to Sara and not to Omid. The diff of members and
    // other updates may arrive around it, so only the presence of this one is checked.
    expect(sara.updates).toContainEqual(expect.objectContaining({ $: 'GroupOwnerChanged', userId: sara.id }))
    // It doesn't move up in anybody's list, on a new device either.
    const [dialog] = sara.call(messages.LoadDialogs({ minDate: -1, limit: 1 })).dialogs
    expect(dialog!.sortDate).toBeLessThan(dialog!.date)
    // The interface sends these together; they must all come to an end.
    omid.call(rpc.LeaveAndDelete({ groupPeer: group.groupPeer }))
    // Omid has already left when this is called. It stands outside `refusal`, so an error here
    // would fail the test.
    omid.call(messages.DeleteChat({ peer: group.peer }))
    sara.call(rpc.LeaveAndDelete({ groupPeer: group.groupPeer }))
    // Sara is the last one in, so her leaving ends the group, and she still hears of it herself.
    expect(sara.updates.map((update) => update.$)).toContain('GroupDeleted')
    expect(sara.call(messages.DialogsCount({})).value).toBe(0)
  })

  test('links and public names let people in, once, and not those who were banned', async () => {
    const group = make(ali, [])
    const { url } = ali.call(rpc.GetGroupInviteUrl({ groupPeer: group.groupPeer }))
    const token = url.split('/v1/join/')[1]!
    expect(token.length).toBeGreaterThanOrEqual(32)
    // Without `redirect: 'manual'`, fetch would go on to the page's address, and neither the 302
    // nor its location could be looked at.
    const followed = await fetch(url, { redirect: 'manual' })
    expect([followed.status, followed.headers.get('location')]).toEqual([302, `https://page.test/#/join/${token}`])
    // The count of 2 is the owner and Sara, so the answer already describes the group after she
    // joined.
    expect(sara.call(rpc.JoinGroup({ token })).group).toMatchObject({ id: group.id, isMember: true, membersCount: 2 })
    expect(refusal(() => sara.call(rpc.JoinGroup({ token })))).toBe('USER_ALREADY_JOINED')
    ali.call(rpc.RevokeInviteUrl({ groupPeer: group.groupPeer }))
    // Revoking ends the old token for those who haven't used it yet; Sara, who came in by it,
    // isn't touched.
    expect(refusal(() => omid.call(rpc.JoinGroup({ token })))).toBe('INVALID_INVITE_TOKEN')
    ali.call(rpc.EditGroupShortName({ groupPeer: group.groupPeer, shortName: 'the_office' }))
    // People and groups draw their public names from one stock, and capitals make no difference:
    // 'The_Office' collides with the group's 'the_office'.
    expect(refusal(() => ali.call(people.EditNickName({ nickname: 'The_Office' })))).toBe('NICKNAME_BUSY')
    // Omid isn't a member yet. The public name alone lets him read, which the removed member in
    // the next test is denied.
    expect(refusal(() => omid.call(messages.HistoryCount({ peer: group.peer })))).toBe('done')
    // The short name goes in the same field as a token from a link, so joining must understand
    // both.
    omid.call(rpc.JoinGroup({ token: 'the_office' }))
    ali.call(rpc.BlockMember({ groupPeer: group.groupPeer, user: omid.userPeer }))
    expect(refusal(() => omid.call(rpc.JoinGroup({ token: 'the_office' })))).toBe('USER_IS_BANNED')
    // The query is spelled with the Arabic yeh, the account's name with the Persian one. The
    // search has to treat the two letters as equal to find him.
    expect(ali.call(rpc.LoadBlockMembers({ group: group.groupPeer, query: 'اميد' })).users).toEqual([omid.userPeer])
  })

  test('whoever was removed sees what a group is called, and nothing that stands in it', () => {
    const group = make(ali, [sara, omid])
    ali.call(
      rpc.AddGroupExt({
        groupPeer: group.groupPeer,
        rid: ++lastRid,
        ext: MapValueItem({ key: 'x', value: StringValue({ text: 'salaries' }) }),
      }),
    )
    ali.call(rpc.EditGroupShortName({ groupPeer: group.groupPeer, shortName: 'the_office' }))
    ali.call(calls.StartMeet({ peer: group.peer }))
    // Subscribing must come before the removal, since the end of the test checks that this
    // subscription no longer delivers anything.
    sara.call(people.SubscribeToGroupOnline({ groups: [group.groupPeer] }))
    const seen = () => sara.call(GetReferencedEntitites({ groups: [group.groupPeer] })).groups[0]
    // Shows that Sara did see all of this as a member. Without it, the missing fields below could
    // just as well never have been set.
    expect(seen()).toMatchObject({ title: 'Office', ext: { items: [{ key: 'x' }] }, meetData: expect.any(String) })
    ali.call(rpc.BlockMember({ groupPeer: group.groupPeer, user: sara.userPeer }))
    const { title, ext, meetData, shortName } = seen()!
    // `toEqual` passes over properties that are undefined, so this demands that the title is there
    // and the other three are not.
    expect({ title, ext, meetData, shortName }).toEqual({ title: 'Office' })
    expect(sara.updates).toContainEqual(expect.objectContaining({ $: 'MessageReadByMe', unreadCounter: 0 }))
    // Public, but not for them.
    expect(refusal(() => sara.call(messages.LoadHistory({ peer: group.peer, date: 2n ** 62n, limit: 5 })))).toBe('GROUP_NOT_FOUND')
    sara.updates.length = 0
    // Omid is still in the group Sara subscribed to, so his coming online is just what she would
    // have heard of before.
    omid.call(people.SetOnline({ isOnline: true, timeout: 5000n }))
    expect(sara.updates).toEqual([])
  })

  test('whoever may change what a group is called may not change its rules', () => {
    const { groupPeer } = make(ali, [sara], 'EXAM')
    // The spread keeps the other defaults, so this one setting is all that gives Sara more than a
    // member usually has.
    ali.call(rpc.SaveAdminSettings({ groupPeer, settings: { ...defaultSettings, canMembersEditGroupInfo: true } }))
    const set = (key: string) =>
      refusal(() =>
        sara.call(rpc.AddGroupExt({ groupPeer, rid: ++lastRid, ext: MapValueItem({ key, value: StringValue({ text: 'x' }) }) })),
      )
    expect(refusal(() => sara.call(rpc.EditGroupTitle({ groupPeer, rid: ++lastRid, title: 'Exam' })))).toBe('done')
    // Sara, the key's value and the group are the same each time; only the first key counts as
    // part of what a group is called and looks like.
    expect(['meta-network-color', 'meta-schema', 'admin__user_roles'].map(set)).toEqual(['done', 'NO_PERMISSION', 'NO_PERMISSION'])
    // Her attempt to set 'meta-schema' was refused, so there is nothing under that key. The
    // refusal comes all the same, and doesn't tell her whether the key exists.
    expect(refusal(() => sara.call(rpc.RemoveGroupExt({ groupPeer, rid: ++lastRid, key: 'meta-schema' })))).toBe('NO_PERMISSION')
    // Nor who reads what is in it.
    const openings = [
      rpc.EditGroupIsNotificationTextHidden({ groupPeer, isNotificationTextHidden: false }),
      rpc.EditGroupAccessInParent({ groupPeer, rid: ++lastRid, accessInParent: true }),
      rpc.EditGroupShortName({ groupPeer, shortName: 'the_exam' }),
    ]
    // Comparing whole lists shows which of the openings went through if one does. The type
    // argument is needed because the calls have answers of different types.
    expect(openings.map((call) => refusal(() => sara.call<unknown>(call)))).toEqual(openings.map(() => 'NO_PERMISSION'))
  })

  test('readers of a channel make nobody ring', () => {
    const channel = make(ali, [sara], 'CHANNEL')
    ali.updates.length = 0
    expect(refusal(() => sara.call(calls.DoCall({ peer: channel.peer })))).toBe('NO_PERMISSION')
    expect(refusal(() => sara.call(calls.StartMeet({ peer: channel.peer })))).toBe('NO_PERMISSION')
    ali.call(calls.StartMeet({ peer: channel.peer }))
    // Starting the meeting may have left updates with Ali. They are cleared so that the empty list
    // below speaks of Sara's attempt alone.
    ali.updates.length = 0
    expect(refusal(() => sara.call(calls.RejectMeet({ peer: channel.peer })))).toBe('NO_PERMISSION')
    expect(ali.updates).toEqual([])
  })

  test('readers of a channel know who leads it, not each other, and hear of new names accordingly', () => {
    const { groupPeer } = make(ali, [sara, omid], 'CHANNEL')
    const { members } = sara.call(rpc.LoadMembers({ group: groupPeer, limit: 9 }))
    // Three people are in the channel, but Sara is shown only its owner and herself; Omid is
    // missing from her list.
    expect(members.map(({ uid, isAdmin }) => [uid, isAdmin])).toEqual([
      [ali.id, true],
      [sara.id, false],
    ])
    // Everybody's updates are cleared first, so each round counts only its own renaming. The name
    // contains the writer's id and thus differs between the rounds.
    const whoHears = (writer: Account) => {
      for (const one of [ali, sara, omid]) one.updates.length = 0
      writer.call(people.EditName({ name: `New ${writer.id}` }))
      return [ali, sara, omid].filter((one) => kinds(one).includes('UserNameChanged'))
    }
    // A reader's new name goes to the owner alone, the owner's to both readers. The writer isn't
    // among those who hear in either case.
    expect([sara, ali].map(whoHears)).toEqual([[ali], [sara, omid]])
  })

  test('are loaded in pages, by name and by id', () => {
    const others = Array.from({ length: 12 }, (_, n) => gateway.account(`0913 000 00${10 + n}`, `Member ${n}`))
    const group = make(ali, [sara, ...others])
    const pages: number[] = []
    let next: Uint8Array | undefined
    // The first request carries no `next`. The loop ends when an answer brings none, so a last
    // page that still offered one would lead to a further request.
    do {
      const page = ali.call(rpc.LoadMembers({ group: group.groupPeer, limit: 5, next }))
      pages.push(page.members.length)
      next = page.next
    } while (next)
    // Ali, Sara and twelve others are 14 members, in pages of 5: 5 + 5 + 4.
    expect(pages).toEqual([5, 5, 4])
    const found = (more: object) => ali.call(rpc.LoadMembers({ group: group.groupPeer, limit: 5, ...more })).members.map((one) => one.uid)
    // The small letter finds 'Member 11', and 'Member 1' isn't taken for a match.
    expect(found({ query: 'member 11' })).toEqual([others[11]!.id])
    // Omid has an account but isn't in the group, so his id drops out without an error.
    expect(found({ userIds: [sara.id, omid.id] })).toEqual([sara.id])
  })
})

describe('rights', () => {
  // Each row gives a type, the settings that differ from the defaults, and then the rights of
  // owner, member and guest as `rights` writes them. The same strings also foretell which messages
  // are accepted further down, so a wrong letter shows up twice.
  test.each<[WireGroupType, Partial<AdminSettings>, string, string, string]>([
    ['GROUP', {}, 'sfdea', 'sf', ''],
    ['GROUP', { canAdminsEditGroupInfo: false }, 'sfdea', 'sf', ''],
    ['GROUP', { stopMembersSendFile: true, canMembersEditGroupInfo: true }, 'sfdea', 'se', ''],
    ['PROJECT', { stopMembersSendMessage: true }, 'sfdea', '', ''],
    ['CHANNEL', {}, 'sfdea', '', ''],
  ])('in a %s with %o', (type, settings, owner, member, guest) => {
    const group = make(ali, [sara, omid], type)
    // Sara stays an ordinary member and Omid becomes the guest, which fixes the order of owner,
    // member, guest used throughout this test.
    ali.call(rpc.AddUserRole({ groupPeer: group.groupPeer, userPeer: omid.userPeer, isAdmin: false, isGuest: true, isModerator: false }))
    ali.call(rpc.SaveAdminSettings({ groupPeer: group.groupPeer, settings: AdminSettings({ ...defaultSettings, ...settings }) }))
    expect([ali, sara, omid].map((who) => rights(who, group))).toEqual([owner, member, guest])
    // Sends the message as Ali, Sara and Omid in turn and says for each whether it was taken.
    // Every attempt uses up an id, even a refused one, so after a round Sara's message has the id
    // `lastRid - 1n`. The steps below that change her message rely on this.
    const takes = (message: MessageContentUnion, more = {}) =>
      [ali, sara, omid].map(
        (who) => refusal(() => who.call(messages.SendMessage({ peer: group.peer, rid: ++lastRid, message, ...more }))) === 'done',
      )
    const may = (right: string) => [owner, member, guest].map((one) => one.includes(right))
    expect(takes(TextMessage({ text: 'x' }))).toEqual(may('s'))
    // Nor does a picture come inside a post where files don't, be it later.
    const post = (data: object) => JsonMessage({ rawJson: JSON.stringify({ dataType: 'longpost', data }) })
    // One entry in `imageMap` is enough for a post to be measured by the right to send files and
    // not by the right to write.
    const pictures = { imageMap: { 1: { id: 1 } } }
    expect(takes(post(pictures))).toEqual(may('f'))
    expect(takes(post({ text: 'x' }))).toEqual(may('s'))
    if (member.includes('s')) {
      // The last round was the post without pictures. If it ended at 5012n, Omid's attempt had
      // that id and Sara's post has 5011n.
      const rid = lastRid - 1n
      sara.call(messages.UpdateMessage({ peer: group.peer, rid, updatedMessage: post({ text: 'y', ...pictures }) }))
      const { history } = ali.call(messages.LoadHistory({ peer: group.peer, date: 2n ** 62n, limit: 9, randomIds: [rid] }))
      // The change itself isn't refused: the new text arrives either way, and the pictures are
      // left out where she may not send files. Spreading `false` adds nothing, so the expected
      // data is then the text alone.
      expect(JSON.parse((history[0]!.message as JsonMessage).rawJson).data).toEqual({ text: 'y', ...(member.includes('f') && pictures) })
    }
    // The file is uploaded by the owner, who has the right in every row. All three then send the
    // same file, so their answers differ only by their rights in the group.
    const { uploadKey } = ali.call(GetFileUploadUrl({ expectedSize: 0 }))
    const { fileId, accessHash } = ali.call(CommitFileUpload({ uploadKey, fileName: 'x' })).fileLocation
    const file = DocumentMessage({ fileId, accessHash, fileSize: 0, name: 'x', mimeType: '' })
    // Neither the mark as an answer nor a parent is enough alone; each of these still needs the
    // right to send files.
    expect([takes(file, asAnswer), takes(file, { parentId: 7n })]).toEqual([may('f'), may('f')])
    // An answer in an item is more than talk.
    const isShared = type === 'PROJECT'
    // Mark and parent together let the member of a project send a file although his rights are
    // empty. A guest stays shut out.
    expect(takes(file, { ...asAnswer, parentId: 7n })).toEqual(isShared ? [true, true, false] : may('f'))
    // Nor does it come to the others when it is moved out of there.
    const move = () =>
      sara.call(
        messages.UpdateMessage({ peer: group.peer, rid: lastRid - 1n, updatedMessage: file, setParentId: true, parentId: undefined }),
      )
    // Sara's last file exists only if it was accepted, so otherwise there is nothing to move. In
    // the project she could place it inside the item but may not bring it out, since there the
    // plain right to send files counts again.
    if (isShared || member.includes('f')) expect(refusal(move)).toBe(member.includes('f') ? 'done' : 'NO_PERMISSION')
  })

  test.each<WireGroupType>(['GROUP', 'PROJECT', 'WORKGROUP', 'FORUM'])('a %s may keep what its members say from each other', (type) => {
    const group = make(ali, [sara, omid], type)
    const send = (who: Account, message: MessageContentUnion, more = {}) =>
      who.call(messages.SendMessage({ peer: group.peer, rid: ++lastRid, message, ...more }))
    const say = (who: Account, text: string, more = {}) => send(who, TextMessage({ text }), more)
    ali.call(
      rpc.SaveAdminSettings({ groupPeer: group.groupPeer, settings: AdminSettings({ ...defaultSettings, showMessagesToMembers: false }) }),
    )
    // Creating the group and saving its settings left updates behind, which would spoil the counts
    // below.
    for (const who of [sara, omid]) who.updates.length = 0
    // Words are talk, whatever else a program says of them.
    say(sara, 'for the office', asAnswer)
    say(ali, 'for all')
    // A long post is hidden from other members just as words are, so it must not add to what Omid
    // hears.
    send(sara, JsonMessage({ rawJson: '{"dataType":"longpost","data":{}}' }))
    const read = (who: Account) =>
      who
        .call(messages.LoadHistory({ peer: group.peer, date: 2n ** 62n, limit: 9 }))
        .history.flatMap(({ message }) => (message.$ === 'TextMessage' ? message.text : []))
    // The newest comes first. Owner and writer see both texts, while the other member sees only
    // the owner's.
    expect([ali, sara, omid].map(read)).toEqual([['for all', 'for the office'], ['for all', 'for the office'], ['for all']])
    // Of three messages he got one, Ali's. Reading them empties the list, so the next count starts
    // from nothing.
    expect(kinds(omid)).toHaveLength(1)
    // Work stays shared.
    send(sara, JsonMessage({ rawJson: '{"dataType":"work","data":{}}' }))
    // In a plain group even this stays between the writer and the administrators; the other three
    // types pass it on.
    expect(kinds(omid)).toHaveLength(type === 'GROUP' ? 0 : 1)
  })

  test('secrets of a group go to its administrators alone', () => {
    const group = make(ali, [sara, omid])
    ali.call(rpc.AddUserRole({ groupPeer: group.groupPeer, userPeer: sara.userPeer, isAdmin: true }))
    // The three values together are 750,000 letters, all in one group.
    for (const key of ['meta-schema', 'meta-secret-key', 'admin__user_roles']) {
      const ext = MapValueItem({ key, value: StringValue({ text: 'x'.repeat(250_000) }) })
      ali.call(rpc.AddGroupExt({ groupPeer: group.groupPeer, rid: ++lastRid, ext }))
    }
    // Only the last update is read: it carries the whole set of keys and not just the one added
    // last, which is how Sara's copy can show all three.
    const keys = (who: Account) =>
      (who.updates.at(-1) as unknown as { ext: { items: { key: string }[] } }).ext.items.map((item) => item.key)
    expect(keys(sara)).toEqual(['meta-schema', 'meta-secret-key', 'admin__user_roles'])
    // Omid's last update leaves out two keys and says nothing about them, but 'meta-schema' does
    // reach ordinary members.
    expect(keys(omid)).toEqual(['meta-schema'])
    expect(refusal(() => omid.call(rpc.RemoveGroupExt({ groupPeer: group.groupPeer, key: 'meta-schema', rid: 1n })))).toBe('NO_PERMISSION')
  })
})

test('long settings of many groups still fit into the answers', () => {
  const ext = MapValueItem({ key: 'meta-schema', value: StringValue({ text: 'x'.repeat(400_000) }) })
  // Nine groups with 400,000 letters each make 3.6 million, more than the 2,000,000 bytes allowed
  // for an answer at the end of this test.
  for (let n = 0; n < 9; n++) ali.call(rpc.AddGroupExt({ groupPeer: make(ali, [sara]).groupPeer, rid: ++lastRid, ext }))
  const { zippedBody } = sara.call(messages.LoadDialogs({ minDate: -1, limit: 10, zip: true }))
  // A single repeated letter packs very well, so the zipped answer can be small and still hold all
  // nine groups, as the next check shows by unpacking it.
  expect(zippedBody!.length).toBeLessThan(100_000)
  const answer = messages.LoadDialogs.answer
  expect(decode(answer, new Uint8Array(gunzipSync(zippedBody!))).groups).toHaveLength(9)
  // Changes come in pages; groups that find no room are named, and loaded by the client.
  const missed = sara.call(GetDifference({ seq: 0, state: new Uint8Array() }))
  // How many groups are sent whole and how many only named is left open; the page must account for
  // three of them either way and say that more follows.
  expect([missed.needMore, missed.groups.length + missed.groupRefs.length]).toEqual([true, 3])
  expect(encode(GetDifference.answer, missed).length).toBeLessThan(2_000_000)
})

test('what lies open in a network is shown to its members, who may join', () => {
  const network = make(ali, [sara], 'NETWORK')
  // Sara belongs to the network but not to this group, so what she sees of it below comes from the
  // network alone.
  const child = make(ali, [], 'GROUP', network.id)
  const look = () => sara.call(GetReferencedEntitites({ groups: [{ ...child.groupPeer, accessHash: 0n }] })).groups
  // The access hash is set to zero, so being a member of the network gives her nothing until the
  // group is opened.
  expect(look()).toEqual([])
  sara.updates.length = 0
  ali.call(rpc.EditGroupAccessInParent({ groupPeer: child.groupPeer, rid: 1n, accessInParent: true }))
  expect(kinds(sara)).toEqual(['GroupParentIdChanged', 'GroupAccessInParentChanged'])
  expect(look()).toMatchObject([{ parentId: network.id, isMember: false }])
  const finds = (who: Account) => who.call(PeerSearch({ query: [SearchPieceText({ query: 'Office' })] })).groups.map(({ id }) => id)
  // `make` gives every group the title 'Office', so Sara's search can bring up the network too and
  // is only asked whether it includes the child. Omid is outside the network and must find
  // nothing.
  expect([finds(sara).includes(child.id), finds(omid)]).toEqual([true, []])
  // Closed or deleted, it is offered no longer.
  const open = (accessInParent: boolean) =>
    ali.call(rpc.EditGroupAccessInParent({ groupPeer: child.groupPeer, rid: ++lastRid, accessInParent }))
  open(false)
  // Closing sends one update, opening sent two: the parent is told only when the group comes into
  // view.
  expect(sara.updates.splice(0)).toMatchObject([{ $: 'GroupAccessInParentChanged', accessInParent: false }])
  expect([look(), finds(sara).includes(child.id)]).toEqual([[], false])
  open(true)
  const short = make(ali, [], 'CHANNEL', network.id)
  ali.call(rpc.EditGroupAccessInParent({ groupPeer: short.groupPeer, rid: ++lastRid, accessInParent: true }))
  sara.updates.length = 0
  ali.call(rpc.DeleteGroup({ groupPeer: short.groupPeer }))
  // Sara never joined this channel. She hears of its end because it lay open to her.
  expect(kinds(sara)).toEqual(['GroupDeleted'])
  expect(refusal(() => sara.call(rpc.JoinGroupByPeer({ groupPeer: short.groupPeer })))).toBe('GROUP_NOT_FOUND')
  sara.call(rpc.JoinGroupByPeer({ groupPeer: child.groupPeer }))
  expect(look()).toMatchObject([{ isMember: true }])
  // Omid gets the same answer as for a deleted group, so he can't tell that this one exists.
  expect(refusal(() => omid.call(rpc.JoinGroupByPeer({ groupPeer: child.groupPeer })))).toBe('GROUP_NOT_FOUND')
})

describe('people', () => {
  test('contacts are a list that both sides can compare', () => {
    ali.call(people.AddContact({ uid: sara.id, accessHash: sara.userPeer.accessHash }))
    // The number is Omid's in its international form: the leading 0 of 0912 000 0003 gives way to
    // 98. The import finds his account by it and keeps the name given here as a local one.
    const imported = ali.call(people.ImportContacts({ phones: [{ $: 'PhoneToImport', phoneNumber: 989120000003n, name: 'Omid K.' }] }))
    expect(imported.users).toMatchObject([{ id: omid.id, localName: 'Omid K.' }])
    // Without the comparing function, sort would order the ids as text and put 12 before 3.
    const ids = [sara.id, omid.id].sort((a, b) => a - b)
    // Both sides must build the same text from the ids, rising and joined by commas: 3 and 12
    // become '3,12'. Another order or separator changes the hash, and the whole list would be sent
    // each time.
    const hash = (of: number[]) => createHash('sha256').update(of.join(',')).digest('hex')
    expect(ali.call(people.GetContacts({ contactsHash: hash(ids) }))).toMatchObject({ isNotChanged: true, users: [] })
    // A hash that doesn't fit brings the full list, and in the same rising order that the hash is
    // made from.
    expect(ali.call(people.GetContacts({ contactsHash: hash([]) })).users.map((user) => user.id)).toEqual(ids)
    // A number may be typed with any digits, and the surname first.
    for (const request of ['omid', 'k omid', '۰۹۱۲ ۰۰۰ ۰۰۰۳'])
      expect([request, ali.call(people.SearchContacts({ request })).userPeers]).toEqual([request, [omid.userPeer]])
  })

  test('a new name reaches all who know one, a local name only the own devices', () => {
    // One message is enough for Sara to know Ali, while Omid shares nothing with him and serves as
    // the opposite case.
    ali.call(messages.SendMessage({ peer: sara.peer, rid: ++lastRid, message: TextMessage({ text: 'hi' }) }))
    // The same number gives a second device of Ali's account and not a new person.
    const phone = gateway.account('0912 000 0001')
    for (const one of [ali, sara, omid]) one.updates.length = 0
    ali.call(people.EditName({ name: 'Ali Reza' }))
    // The device that made the change isn't told of it, as it has the answer to its call; the
    // other device is.
    expect([ali, phone, sara, omid].map(kinds)).toEqual([[], ['UserNameChanged'], ['UserNameChanged'], []])
    ali.call(people.EditUserLocalName({ uid: sara.id, accessHash: sara.userPeer.accessHash, name: 'سارا' }))
    // Giving somebody a local name also makes him a contact, and here the calling device is told
    // of both. Sara learns nothing of the name she was given.
    expect([kinds(ali), kinds(sara)]).toEqual([['UserLocalNameChanged', 'ContactsAdded'], []])
  })

  test('whoever is blocked reaches the other in no way', () => {
    // Kept because the calls below try to change, react to and extend this very message, which was
    // written before the block.
    const rid = ++lastRid
    sara.call(messages.SendMessage({ peer: ali.peer, rid, message: TextMessage({ text: 'hello' }) }))
    // This subscription is older than the block, and the block has to silence it too.
    sara.call(people.SubscribeToOnline({ users: [ali.userPeer] }))
    ali.call(people.BlockUser({ peer: sara.userPeer }))
    ali.updates.length = sara.updates.length = 0
    const { peer } = ali
    const updatedMessage = TextMessage({ text: 'You cannot get rid of me' })
    // The name of each call is compared along with its tag, so a failure says which of them got
    // through.
    for (const call of [
      messages.UpdateMessage({ peer, rid, updatedMessage }),
      messages.MessageSetReaction({ peer, rid, code: '👎' }),
      messages.AddMessageExt({ peer, rid, ext: MapValueItem({ key: 'x', value: StringValue({ text: 'x' }) }) }),
      messages.Typing({ peer, typingType: 'TEXT' }),
      calls.StartMeet({ peer }),
      calls.DoCall({ peer }),
    ])
      expect([call.$, refusal(() => sara.call(call as never))]).toEqual([call.$, 'USER_IS_BLOCKED'])
    // Creating a group with somebody who blocked the creator isn't refused; he is left out of it.
    // That is why the last check finds two members, Sara and Omid.
    const { id, groupPeer } = make(sara, [ali, omid])
    expect(refusal(() => sara.call(rpc.InviteUser({ groupPeer, rid: ++lastRid, user: ali.userPeer })))).toBe('USER_IS_BLOCKED')
    ali.call(people.SetOnline({ isOnline: true, timeout: 5000n }))
    sara.call(people.SubscribeToOnline({ users: [ali.userPeer] }))
    // Sara subscribed once before the block and again after Ali came online, and neither way tells
    // her. Ali's list has been empty since the block, so none of the attempts reached him.
    expect([ali.updates, sara.updates.filter((update) => update.$ === 'UserOnline')]).toEqual([[], []])
    expect(omid.call(rpc.LoadMembers({ group: { ...groupPeer, groupId: id }, limit: 9 })).members).toHaveLength(2)
  })

  test('whoever is blocked learns nothing new of the other, and all of it afterwards', () => {
    // Eve knows Ali just as Sara does but isn't blocked, so any difference between the two comes
    // from the block.
    const eve = gateway.account('0912 000 0019', 'Eve')
    for (const one of [sara, eve]) one.call(people.AddContact({ uid: ali.id, accessHash: ali.userPeer.accessHash }))
    const aboutFor = (who: Account) => who.call(people.LoadFullUsers({ userPeers: [ali.userPeer] })).fullUsers[0]
    ali.call(people.BlockUser({ peer: sara.userPeer }))
    for (const one of [sara, eve]) one.updates.length = 0
    ali.call(people.EditAbout({ about: 'In Rome until the 20th' }))
    expect([sara, eve].map(kinds)).toEqual([[], ['UserAboutChanged']])
    // Asking directly gives no more than waiting for updates: the text is missing for Sara,
    // without an error.
    expect([sara, eve].map((who) => aboutFor(who)?.about)).toEqual([undefined, 'In Rome until the 20th'])
    ali.call(people.UnblockUser({ peer: sara.userPeer }))
    // The list was emptied by `kinds` above, so both updates come from the unblocking. They bring
    // her the present state, and the avatar is told as well although it wasn't changed here.
    expect(sara.updates).toMatchObject([{ $: 'UserAboutChanged', about: 'In Rome until the 20th' }, { $: 'UserAvatarChanged' }])
  })

  test('whoever is blocked cannot write, and neither can who blocked', () => {
    ali.call(people.BlockUser({ peer: sara.userPeer }))
    const write = (from: Account, to: Account) =>
      refusal(() => from.call(messages.SendMessage({ peer: to.peer, rid: ++lastRid, message: TextMessage({ text: 'x' }) })))
    // Both directions give the same tag, so it doesn't say who blocked whom.
    expect([write(sara, ali), write(ali, sara)]).toEqual(['USER_IS_BLOCKED', 'USER_IS_BLOCKED'])
    ali.call(people.UnblockUser({ peer: sara.userPeer }))
    expect(write(sara, ali)).toBe('done')
  })

  test('presence is told at every repeat, with rising dates, and ends with silence', () => {
    ali.call(people.SubscribeToOnline({ users: [sara.userPeer] }))
    // The timeout is in milliseconds of the test's clock, so this lasts 90 seconds from the latest
    // call.
    const online = () => sara.call(people.SetOnline({ isOnline: true, timeout: 90_000n }))
    online()
    online()
    // After 89 seconds the presence still holds, so this tick must tell nothing. Another 2 seconds
    // make 91, and the next tick ends it.
    now += 89_000
    gateway.tick()
    now += 2000
    gateway.tick()
    const dates = ali.updates.map((update) => update.updateDate)
    // The set drops repeated dates, so [7, 7, 8] would be held against [7, 8] and fail. Both calls
    // were made while the clock stood still, so the gateway has to give the second update a later
    // date itself.
    expect(dates).toEqual([...new Set(dates)].sort((a, b) => a - b))
    expect(ali.updates.splice(0)).toMatchObject([
      { $: 'UserOnline' },
      { $: 'UserOnline' },
      { $: 'UserLastSeen', date: Math.floor(now / 1000) },
    ])
    omid.call(people.SubscribeToOnline({ users: [sara.userPeer] }))
    // Whoever subscribes is told the present state at once, even if it is that the other has gone.
    expect(kinds(omid)).toEqual(['UserLastSeen'])
  })

  test('how many of a group are online changes with its members', () => {
    // Both come online before the group exists, so the counts that follow move with membership and
    // not with presence, until the sign-out.
    for (const one of [ali, sara]) one.call(people.SetOnline({ isOnline: true, timeout: 90_000n }))
    const group = make(ali, [])
    ali.call(people.SubscribeToGroupOnline({ groups: [group.groupPeer] }))
    ali.call(rpc.InviteUser({ groupPeer: group.groupPeer, rid: ++lastRid, user: sara.userPeer }))
    ali.call(rpc.KickUser({ groupPeer: group.groupPeer, rid: ++lastRid, user: sara.userPeer }))
    ali.call(rpc.InviteUser({ groupPeer: group.groupPeer, rid: ++lastRid, user: sara.userPeer }))
    sara.call(SignOut({}))
    const counts = ali.updates.filter((update) => update.$ === 'GroupOnline')
    // Subscribing gives 1, the invitation 2, the kick 1, the second invitation 2, and signing out
    // 1 again, though Sara is still a member then.
    expect(counts).toMatchObject([1, 2, 1, 2, 1].map((count) => ({ count })))
  })
})
