/*
 * Runs a whole gateway in memory terms of requests alone: seven accounts in different standings
 * call it, and what they may write or read is compared with tables. One part goes through kinds of
 * items and single fields by adding, editing and deleting, then reading the result as
 * administrator. The other puts a secret word into a group and searches for it in what each person
 * is answered or told. Gateway, accounts, clock and message counter are shared by all tests, so
 * each test makes a group of its own, and the accounts must exist before any request is sent.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { TestClock } from '../engine/runtime/test-surroundings'
import type { Call } from '../engine/schema/codec'
import * as groups from '../engine/schema/groups'
import * as rpc from '../engine/schema/messages'
import { MessageSearch, PeerSearch, SearchInDialog } from '../engine/schema/search'
import { GetData, GetIntegrationToken } from '../engine/schema/settings'
import {
  BoolValue,
  JsonMessage,
  MapValue,
  MapValueItem,
  SearchPeerCondition,
  SearchPieceText,
  StringValue,
  TextMessage,
  type WireGroupType,
} from '../engine/schema/structs'
import { GetDifference, GetReferencedEntitites } from '../engine/schema/sync'
import { EditAbout, SearchContacts } from '../engine/schema/users'
import { type Account, type Gateway, startGateway } from './gateway'
import { methods } from './methods'
import { RIGHTS } from './rights'
import { refuse } from './service'

const clock = new TestClock()
let gateway: Gateway
let people: Record<string, Account>
/**
 * Messages and other requests take their ids from here by counting up first, so the first one is
 * 9001. One counter for all tests keeps an id from being used twice in the shared gateway. It also
 * makes the secret words differ.
 */
let lastRid = 9000n

// The letters are the language of all tables below. Their order here matters: `able` goes through
// the accounts in this order, so a result is spelled "Aom" and not "moA". The index gives each
// account its own number, from 0912 000 0000 for A to 0912 000 0006 for s.
beforeAll(async () => {
  gateway = await startGateway({ clock })
  const names = { A: 'administrator', o: 'another member', m: 'member', g: 'guest', r: 'removed', b: 'banned', s: 'stranger' }
  people = Object.fromEntries(Object.entries(names).map(([key, name], n) => [key, gateway.account(`0912 000 000${n}`, name)]))
})
afterAll(() => gateway.close())

/**
 * Settings travel as a list of typed values, so texts and switches are wrapped differently.
 * Settings that hold JSON have to be given as text already.
 */
const settings = (given: Record<string, string | boolean>) =>
  MapValue({
    items: Object.entries(given).map(([key, value]) =>
      MapValueItem({ key, value: typeof value === 'string' ? StringValue({ text: value }) : BoolValue({ value }) }),
    ),
  })

/** A group of this kind, with one person in every standing. */
function make(groupType: WireGroupType, ext: Record<string, string | boolean> = {}) {
  // Everybody but s is invited when the group is created, then g becomes a guest, r is removed and
  // b is banned. Removed and banned people have therefore been inside once, which a stranger never
  // was. Four remain: A, o, m and g.
  const { A, o, m, g, r, b } = people as Record<string, Account>
  const users = [o, m, g, r, b].map((one) => one!.userPeer)
  const { group } = A!.call(groups.CreateGroup({ rid: ++lastRid, title: 'x', users, groupType, ext: settings(ext) }))
  const { peer, groupPeer } = A!.group(group!.id)
  A!.call(groups.AddUserRole({ groupPeer, userPeer: g!.userPeer, isGuest: true }))
  A!.call(groups.KickUser({ groupPeer, user: r!.userPeer, rid: ++lastRid }))
  A!.call(groups.BlockMember({ groupPeer, user: b!.userPeer }))
  return peer
}
type Peer = ReturnType<typeof make>

/**
 * The kind of an item is named inside the JSON text, next to its data. So an edit can name another
 * kind than the item had, which some tests below try.
 */
const json = (kind: string, data: object) => JsonMessage({ rawJson: JSON.stringify({ dataType: kind, data }) })
/**
 * Throws when the service refuses, so a bare call in a test is also a check that the item is
 * taken. `more` puts further fields into the request itself, such as a parent or `forcePublic`,
 * and not into the item.
 */
const add = (who: string, peer: Peer, kind: string, data: object, more: object = {}) => {
  const rid = ++lastRid
  people[who]!.call(rpc.SendMessage({ peer, rid, message: json(kind, data), ...more }))
  return rid
}
/**
 * Sends the whole data anew and not only what differs. Like `add` it throws on a refusal.
 */
const edit = (who: string, peer: Peer, rid: bigint, kind: string, data: object) =>
  people[who]!.call(rpc.UpdateMessage({ peer, rid, updatedMessage: json(kind, data) }))
/**
 * Looks with the eyes of an administrator, who also gets the answers that are hidden from members.
 * Gives undefined where the message is gone, which the deletion check relies on.
 */
const dataOf = (peer: Peer, rid: bigint) => {
  const { history } = people.A!.call(rpc.LoadHistory({ peer, date: 2n ** 62n, limit: 5, randomIds: [rid] }))
  return history[0] && JSON.parse((history[0].message as JsonMessage).rawJson).data
}
/**
 * Tells a refusal from a breakdown: only the three tags count as "no". With anything else that is
 * thrown, the `expect` in here fails and the test with it, so a crash in the service can't pass
 * for a denied right.
 */
const isDone = (work: () => unknown) => {
  try {
    work()
    return true
  } catch (error) {
    expect((error as { tag?: string }).tag).toMatch(/^(NO_PERMISSION|GROUP_NOT_FOUND|MESSAGE_NOT_FOUND)$/)
    return false
  }
}
/**
 * Lets every account try in turn and joins the letters of those that got through: if A, o and m
 * succeed, the result is "Aom". The attempts aren't undone, so `work` must be something that the
 * next person can still try.
 */
const able = (work: (who: string) => unknown) =>
  Object.keys(people)
    .filter((who) => isDone(() => work(who)))
    .join('')

/** Who adds an item, who makes one for everybody, and who changes and removes one of another member; of an administrator where only they add. */
const CELLS: Record<string, Record<string, [add: string, publish: string, change: string, remove: string]>> = {
  GROUP: { longpost: ['Aom', 'Aom', 'o', 'Ao'], task: ['Aom', 'Aom', 'o', 'Ao'] },
  CHANNEL: { longpost: ['A', 'A', 'A', 'A'] },
  PROJECT: {
    task: ['Aom', 'Aom', 'Ao', 'Ao'],
    admin_list: ['A', 'A', 'A', 'A'],
    admin_tag: ['A', 'A', 'A', 'A'],
    unheard_of: ['Aom', 'Aom', 'Aom', 'Aom'],
    longpost: ['Aom', 'Aom', 'o', 'Ao'],
  },
  FINANCE: { transaction: ['Aom', 'Aom', 'Ao', 'Ao'], admin_source: ['A', 'A', 'A', 'A'], admin_tag: ['A', 'A', 'A', 'A'] },
  WORKGROUP: {
    task: ['Aom', 'Aom', 'Aom', 'Aom'],
    transaction: ['Aom', 'Aom', 'Ao', 'Ao'],
    time_track: ['Aom', 'Aom', 'Ao', 'Ao'],
    longpost: ['Aom', 'Aom', 'o', 'Ao'],
  },
  MEETING: {
    admin_meeting: ['Aom', 'Aom', 'Ao', 'Ao'],
    // Of no meeting that is known.
    admin_agenda: ['Aom', 'Aom', 'Aom', 'Aom'],
    admin_approval: ['Aom', 'Aom', 'Aom', 'Aom'],
    admin_guest: ['Aom', 'Aom', 'Aom', 'Aom'],
    admin_tag: ['Aom', 'Aom', 'Aom', 'Aom'],
    admin_position: ['A', 'A', 'A', 'A'],
  },
  FORM: { wg_form: ['Aom', 'A', 'A', 'A'], unheard_of: ['Aom', 'A', 'Ao', 'Ao'] },
  EXAM: { submission: ['Aom', 'A', 'Ao', 'A'] },
  SURVEY: { submission: ['Aom', 'A', 'Ao', 'A'] },
  EDUCATION: {
    section: ['A', 'A', 'A', 'A'],
    lesson: ['A', 'A', 'A', 'A'],
    exam: ['A', 'A', 'A', 'A'],
    survey: ['A', 'A', 'A', 'A'],
    form: ['A', 'A', 'A', 'A'],
    profile_info: ['Aom', 'A', 'Ao', 'Ao'],
  },
  FORUM: { section: ['A', 'A', 'A', 'A'], subject: ['A', 'A', 'A', 'A'] },
  SHOWCASE: {
    admin_showcase: ['A', 'A', 'A', 'A'],
    admin_row: ['A', 'A', 'A', 'A'],
    admin_row_item: ['A', 'A', 'A', 'A'],
    unheard_of: ['A', 'A', 'A', 'A'],
  },
  NETWORK: { admin_row_item: ['A', 'A', 'A', 'A'] },
  ORGAN: { unheard_of: ['A', 'A', 'A', 'A'] },
  WEBCHANNEL: { unheard_of: ['A', 'A', 'A', 'A'] },
}

describe('who may write which item', () => {
  // Asks in one direction only. Each type and kind in `RIGHTS` must have a row here, or a new rule
  // would go untested. Rows beyond that are welcome, such as `unheard_of`, which tries what holds
  // for kinds without a rule of their own.
  test('every cell of the table stands here', () => {
    for (const [type, kinds] of Object.entries(RIGHTS))
      expect(Object.keys(CELLS[type]!)).toEqual(expect.arrayContaining(Object.keys(kinds)))
  })

  // One group serves all kinds of a type. The author is o where members may add, else A. In the
  // last two columns "o" therefore means the author and "m" a member who isn't: "Ao" for removing
  // lets the author and administrators do it, but not m.
  test.each(Object.keys(CELLS))('%s', (type) => {
    const peer = make(type as WireGroupType)
    for (const [kind, expected] of Object.entries(CELLS[type]!)) {
      const author = expected[0].includes('o') ? 'o' : 'A'
      const forAll = { forcePublic: true }
      const item = () => add(author, peer, kind, { title: 1 })
      // One item is edited by all seven in turn, so it is made once and outlives the attempts. For
      // deleting, `item` is called anew for each person, since the first success would leave
      // nothing for the next.
      const changed = item()
      // Grows with every attempt, so the first person sends 2 and the seventh 8. An edit that
      // repeats what is stored can be taken from somebody who may change nothing, and would then
      // count as a right.
      let n = 1
      // The four attempts stand in the order of the table's columns: add, publish, change, remove.
      const found = [
        able((who) => add(who, peer, kind, { title: 1 })),
        able((who) => add(who, peer, kind, { title: 1 }, forAll)),
        able((who) => edit(who, peer, changed, kind, { title: 1, _sort_key: ++n })),
        able((who) => {
          // A deletion that was answered without an error proves nothing yet. If the administrator
          // still finds the item afterwards, this is turned into a refusal with a tag that
          // `isDone` knows, and the letter stays out of the result.
          const rid = item()
          people[who]!.call(rpc.DeleteMessage({ peer, rids: [rid] }))
          // Ids that one can't see are passed over.
          if (dataOf(peer, rid)) refuse('MESSAGE_NOT_FOUND')
        }),
      ]
      // The kind is compared along with the letters only so that a failure names the row it comes
      // from.
      expect([kind, ...found]).toEqual([kind, ...expected])
    }
  })
})

describe('single fields', () => {
  // Taken while the tests are collected, before the gateway starts. A second in the past, so a
  // sheet in the table has been begun before anybody edits it.
  const now = clock.now() - 1000
  // A sheet that was begun and not handed in: it has neither an end nor a status above 0.
  const sheet = { start_time: now, status: 0 }
  // One answer with both its halves: `q_id` and `text` come from the participant, the two `admin_`
  // fields from an examiner. The rows below check that each half survives when the other side
  // writes.
  const marks = { q_id: 'q1', text: 'x', admin_score: 1, admin_comment: 'weak' }
  // The same sheet after it was handed in and marked: it has an end, five milliseconds after its
  // start, the status 2 and a verdict. For o nearly everything in it is fixed from then on.
  const corrected = { ...sheet, answers: JSON.stringify([marks]), end_time: now + 5, status: 2, admin_passed: true }

  // Settings for the rows that end with `strict`; other rows run in a group without any. Members
  // may move cards but not set a status, the field `pay` is for administrators, and answers to a
  // form can't be edited. Each group type is given all four, whichever of them concerns it.
  const strict = {
    'meta-project-member-can-reorder-task': true,
    'meta-project-member-can-change-status': false,
    'meta-custom-fields': '[{"tag":"pay","readOnlyForNonAdmins":true}]',
    'meta-settings': '{"editable_by_users":false}',
  }
  // Custom fields are stored as JSON text within the item, so a change of `pay` from 1 to 9 looks
  // like a change of one string until the service reads it.
  const pay = (value: number) => ({ _custom_fields: `[{"tag":"pay","value":${value}}]` })

  /** What somebody makes of an item, beginning with what it held. `refused` where nothing of it counts. */
  test.each<
    [
      what: string,
      type: WireGroupType,
      kind: string,
      before: object,
      who: string,
      after: object,
      stored: object | 'refused',
      typeof strict?,
    ]
  >([
    ['a sheet begins without marks', 'EXAM', 'submission', {}, 'new', { ...sheet, admin_passed: true }, sheet],
    [
      'answers come with the end',
      'EXAM',
      'submission',
      sheet,
      'o',
      { ...sheet, answers: '[]', end_time: now + 9, status: 1 },
      { ...sheet, answers: '[]', end_time: now + 9, status: 1 },
    ],
    [
      'a participant gives no marks',
      'EXAM',
      'submission',
      sheet,
      'o',
      { ...sheet, status: 2, start_time: now + 9, answers: JSON.stringify([{ ...marks, admin_score: 10 }]) },
      { ...sheet, answers: JSON.stringify([{ q_id: 'q1', text: 'x' }]) },
    ],
    ['nor in another spelling', 'EXAM', 'submission', sheet, 'o', { ...sheet, status: '02' }, 'refused'],
    [
      'answers stand as soon as a sheet counts as handed in',
      'EXAM',
      'submission',
      { ...sheet, answers: '[]', status: 1 },
      'o',
      { ...sheet, answers: '[1]', status: 0 },
      'refused',
    ],
    [
      'also where another program says only when',
      'EXAM',
      'submission',
      { ...sheet, answers: '[]', end_time: now + 5 },
      'o',
      { ...sheet, answers: '[1]', end_time: now + 5 },
      'refused',
    ],
    [
      'marks that are given on the way stay with their answers',
      'EXAM',
      'submission',
      { ...sheet, answers: JSON.stringify([marks, { q_id: 'q2', text: 'y' }]) },
      'o',
      { ...sheet, answers: '[{"q_id":"q2","text":"z"},{"q_id":"q1","text":"w"}]' },
      {
        ...sheet,
        answers: JSON.stringify([
          { q_id: 'q2', text: 'z' },
          { ...marks, text: 'w' },
        ]),
      },
    ],
    [
      'also where an answer is taken back',
      'EXAM',
      'submission',
      { ...sheet, answers: JSON.stringify([marks]) },
      'o',
      { ...sheet, answers: '[{"q_id":"q2"}]' },
      { ...sheet, answers: JSON.stringify([{ q_id: 'q2' }, marks]) },
    ],
    ['marks alone are refused', 'EXAM', 'submission', corrected, 'o', { ...corrected, admin_passed: false }, 'refused'],
    [
      'also with another name of the version',
      'EXAM',
      'submission',
      corrected,
      'o',
      { ...corrected, admin_passed: false, _edit: { id: 'b', from: 'a' } },
      'refused',
    ],
    [
      'a name alone is taken',
      'EXAM',
      'submission',
      corrected,
      'o',
      { ...corrected, _edit: { id: 'b', from: 'a', more: ['c'] } },
      { ...corrected, _edit: { id: 'b', from: 'a', more: ['c'] } },
    ],
    [
      'who may not write all that he puts back is not said to have done so',
      'PROJECT',
      'task',
      { _title: 'x', member_user_ids: ['m'] },
      'm',
      { _title: 'y', _progress: 5, member_user_ids: ['m'], _edit: { id: 'b', from: 'a', more: ['c'] } },
      { _title: 'x', _progress: 5, member_user_ids: ['m'], _edit: { id: 'b', from: 'a' } },
    ],
    ['late answers are refused', 'EXAM', 'submission', corrected, 'o', { ...corrected, answers: '[]' }, 'refused'],
    ['the end stays', 'EXAM', 'submission', corrected, 'o', { ...sheet, end_time: null }, 'refused'],
    ['what changes nothing is taken', 'EXAM', 'submission', corrected, 'o', corrected, corrected],
    ['the sign-up may come last', 'EXAM', 'submission', corrected, 'o', { ...sheet, info: '[]' }, { ...corrected, info: '[]' }],
    [
      'an examiner marks',
      'EXAM',
      'submission',
      corrected,
      'A',
      { ...corrected, admin_passed: false },
      { ...corrected, admin_passed: false },
    ],
    ['only a leader accepts a task', 'PROJECT', 'task', { _title: 'x' }, 'o', { _title: 'x', admin_accepted: true }, 'refused'],
    ['also by the name of an earlier form', 'PROJECT', 'task', { _title: 'x' }, 'o', { _title: 'x', _status: 'ACCEPTED' }, 'refused'],
    [
      'whoever was given a task tells how far it is, not what it is',
      'PROJECT',
      'task',
      { _title: 'x', member_user_ids: ['m'] },
      'm',
      { _title: 'y', member_user_ids: [], _status: 'DONE' },
      { _title: 'x', member_user_ids: ['m'], _status: 'DONE' },
    ],
    [
      'minutes that are closed stay',
      'MEETING',
      'admin_meeting',
      { note: 'x', isFinalized: true },
      'o',
      { note: 'y', isFinalized: true },
      'refused',
    ],
    [
      'a secretary keeps the minutes',
      'MEETING',
      'admin_meeting',
      { note: 'x', user_info: [{ id: 'm', roles: 'SECRETARY' }] },
      'm',
      { note: 'y', user_info: [{ id: 'm', roles: 'SECRETARY' }] },
      { note: 'y', user_info: [{ id: 'm', roles: 'SECRETARY' }] },
    ],
    [
      'a secretary makes nobody manager, and dismisses none',
      'MEETING',
      'admin_meeting',
      { user_info: [{ id: 'm', roles: 'SECRETARY' }] },
      'm',
      {
        note: 'y',
        user_info: [
          { id: 'm', roles: 'ADMIN' },
          { id: 'o', roles: 'GUEST' },
          { id: 'g', roles: 'SECRETARY' },
        ],
      },
      {
        note: 'y',
        user_info: [
          { id: 'g', roles: 'SECRETARY' },
          { id: 'm', roles: 'SECRETARY' },
        ],
      },
    ],
    [
      'nor by standing there twice',
      'MEETING',
      'admin_meeting',
      { user_info: [{ id: 'm', roles: 'SECRETARY' }] },
      'm',
      {
        user_info: [
          { id: 'm', roles: 'SECRETARY' },
          { id: 'm', roles: 'ADMIN' },
        ],
      },
      'refused',
    ],
    ['who may move all cards does no more', 'PROJECT', 'task', {}, 'm', { _sort_key: 2, _progress: 9 }, { _sort_key: 2 }, strict],
    ['who may not say that a task is done', 'PROJECT', 'task', { _status: 'TODO' }, 'o', { _status: 'DONE' }, 'refused', strict],
    ['nor what it pays', 'PROJECT', 'task', pay(1), 'o', pay(9), 'refused', strict],
    ['a new task begins in any state', 'PROJECT', 'task', {}, 'new', { _status: 'DONE' }, { _status: 'DONE' }, strict],
    ['a copy of what was hidden is an item of its own', 'PROJECT', 'task', {}, 'new', { _title: 'x', is_withheld: true }, { _title: 'x' }],
    ['what was handed in for good', 'FORM', 'wg_form', { x: 1 }, 'o', { x: 2 }, 'refused', strict],
  ])('%s', (_, type, kind, before, who, after, stored, ext) => {
    // A row with "new" has o add the item as given in `after`, and `before` isn't used. In the
    // others o adds an empty one, A brings it to `before`, and only the third step, by `who`, is
    // what the row is about. So o is the author in every row.
    const peer = make(type, ext)
    // People stand in the table by their letter.
    const real = (data: object) => JSON.parse(JSON.stringify(data).replace(/"([mog])"/g, (_, letter) => `${people[letter]!.id}`))
    // Only a whole string of one letter is replaced, with its quotes: `["m"]` turns into a list
    // with the number of m's account. A title "x" stays, as does any longer text. `before`,
    // `after` and `stored` all pass through this, so they can be compared.
    const rid = add('o', peer, kind, real(who === 'new' ? after : {}))
    // An administrator may write anything, and so prepares it.
    if (who !== 'new') {
      edit('A', peer, rid, kind, real(before))
      // A row that isn't "refused" may still lose part of what was sent: the call succeeds and the
      // fields that `who` may not write keep their former values. That is why the stored data is
      // compared below as well as the outcome.
      expect(isDone(() => edit(who, peer, rid, kind, real(after)))).toBe(stored !== 'refused')
    }
    // The number is given by the service and not by the row, so it is taken off before comparing.
    // After a refusal the item must equal `before` exactly, which shows that no part of the edit
    // slipped in.
    const { num: _num, ...data } = dataOf(peer, rid)
    expect(data).toEqual(real(stored === 'refused' ? before : stored))
  })

  // The text names a kind and has no `data` at all. If that were read as an item without fields, a
  // participant could wipe a sheet's start this way. `toMatchObject` allows for fields that the
  // service adds itself.
  test('nobody empties an item by leaving out its fields', () => {
    const peer = make('EXAM')
    const rid = add('o', peer, 'submission', sheet)
    const updatedMessage = JsonMessage({ rawJson: '{"dataType":"submission"}' })
    expect(isDone(() => people.o!.call(rpc.UpdateMessage({ peer, rid, updatedMessage })))).toBe(false)
    expect(dataOf(peer, rid)).toMatchObject(sheet)
  })

  // Both sides handle 20,000 people per round: twenty edits of 1,000, or one of 20,000. Work that
  // grows with the number of people gives a ratio near 1. Comparing everybody with everybody would
  // give about 20, as 20,000² is twenty times 20 · 1,000².
  test('one meeting of twenty thousand people costs no more than twenty of a thousand', () => {
    const peer = make('MEETING')
    // Hides the outer `people` within this test. The ids start at a million and each is used once,
    // so that no person stands in a list twice, which is refused for a secretary.
    const people = (count: number, roles: string) => Array.from({ length: count }, (_, n) => ({ id: `${1e6 + n}`, roles }))
    // The cost begins at infinity so that the first measured round replaces it whatever it is.
    const meetings = [1000, 20_000].map((count) => ({
      count,
      rid: add('m', peer, 'admin_meeting', { user_info: people(count, 'GUEST') }),
      cost: Number.POSITIVE_INFINITY,
    }))
    // In turns, and in the processor's time: whoever else is at work on this machine slows down both alike.
    for (const roles of ['SECRETARY', 'GUEST', 'SECRETARY'])
      for (const meeting of meetings) {
        // Building the list lies within the measured span too. It grows evenly with the number of
        // people, so it adds alike to both sides.
        const start = process.cpuUsage()
        for (let done = 0; done < 20_000; done += meeting.count)
          expect(isDone(() => edit('m', peer, meeting.rid, 'admin_meeting', { user_info: people(meeting.count, roles) }))).toBe(true)
        const { user, system } = process.cpuUsage(start)
        // Only the cheapest of three rounds counts, so a single round that was held up, say by
        // warming up or collecting garbage, doesn't decide the test.
        meeting.cost = Math.min(meeting.cost, user + system)
      }
    // The bound of 4 lies between the 1 of even growth and the 20 of quadratic growth, with room
    // for fixed costs and noise.
    expect(meetings[1]!.cost / meetings[0]!.cost).toBeLessThan(4)
  })

  // An item can belong to a meeting in three ways: by `meeting_id`, by its parent, or through an
  // `agenda_id` whose point belongs to one. Checking only one of them would leave the others open,
  // so the attempts combine m's own meeting in one place with the closed one in another.
  test('nobody puts anything into a meeting that is closed or belongs to others', () => {
    const peer = make('MEETING')
    // The meeting of A gets closed in the next step, that of m stays open for now. Both are
    // needed: m must be able to write into one, or the refusals below would show nothing about the
    // other.
    const [closed, own] = ['A', 'm'].map((who) => add(who, peer, 'admin_meeting', { title: 'x' })) as [bigint, bigint]
    edit('A', peer, closed, 'admin_meeting', { title: 'x', isFinalized: true })
    // Comes after the closing, which shows that an administrator may still add to closed minutes.
    // Members then try to reach that meeting through this point.
    const point = add('A', peer, 'admin_agenda', { meeting_id: `${closed}` })
    const item = add('m', peer, 'admin_approval', { title: 'x', meeting_id: `${own}` })
    const guest = add('m', peer, 'admin_guest', { name: 'x' }, { parentId: own })
    const tries: (() => unknown)[] = [
      () => add('m', peer, 'admin_approval', { meeting_id: `${closed}` }),
      () => add('m', peer, 'admin_approval', { meeting_id: `${own}`, agenda_id: `${point}` }),
      () => add('m', peer, 'admin_guest', { meeting_id: `${own}` }, { parentId: closed }),
      () => edit('m', peer, item, 'admin_approval', { title: 'x', meeting_id: `${closed}` }),
      () => edit('m', peer, item, 'admin_approval', { title: 'x', meeting_id: `${own}`, agenda_id: `${point}` }),
      () =>
        people.m!.call(
          rpc.UpdateMessage({ peer, rid: guest, updatedMessage: json('admin_guest', { name: 'y' }), setParentId: true, parentId: closed }),
        ),
    ]
    // Comparing lists and not single results shows at which position an attempt got through.
    expect(tries.map(isDone)).toEqual(tries.map(() => false))
    // The counterpart to the refusals: m may move the item from one open meeting of hers to
    // another. Without this, a service that forbids every move would pass as well.
    const other = add('m', peer, 'admin_meeting', { title: 'y' })
    edit('m', peer, item, 'admin_approval', { title: 'y', meeting_id: `${other}` })
    expect(dataOf(peer, item)).toEqual({ title: 'y', meeting_id: `${other}` })
    const remove = (who: string) => isDone(() => people[who]!.call(rpc.DeleteMessage({ peer, rids: [own] })))
    // Making o a secretary gives him the minutes to keep but not to delete, as the next line
    // checks. Once A has closed the meeting, even its author m can't delete it any more.
    edit('m', peer, own, 'admin_meeting', { user_info: [{ id: `${people.o!.id}`, roles: 'SECRETARY' }] })
    expect(remove('o')).toBe(false)
    edit('A', peer, own, 'admin_meeting', { isFinalized: true })
    expect(remove('m')).toBe(false)
  })

  // Signing is a 👍 on the meeting. When closed minutes change afterwards, whoever had signed by
  // then goes into `signed_before`. The service works out this list itself: it ignores what the
  // request says, in both directions, names that are claimed and names that are left out.
  test('whoever signed minutes before they were changed stands so, whatever their changer says', () => {
    const peer = make('MEETING')
    const meeting = add('A', peer, 'admin_meeting', { title: 'x', signed_before: [`${people.o!.id}`] })
    const point = add('A', peer, 'admin_approval', { title: 'By 30 Azar', meeting_id: `${meeting}` })
    const closed = { title: 'x', isFinalized: true }
    // A list that was written while the minutes were open says nothing.
    edit('A', peer, meeting, 'admin_meeting', { ...closed, signed_before: [`${people.o!.id}`] })
    // Reads the stored item at each call, since the list changes between the steps.
    const signed = () => dataOf(peer, meeting).signed_before
    // The closing edit claimed that o had signed. Nobody had, so the list starts empty.
    expect(signed()).toEqual([])
    const sign = (who: string) => people[who]!.call(rpc.MessageSetReaction({ peer, rid: meeting, code: '👍' }))
    sign('m')
    // The change is made to an item of the meeting and not to the meeting itself, and still counts
    // as a change of what m signed.
    edit('A', peer, point, 'admin_approval', { title: 'By 30 Dey, 25 million', meeting_id: `${meeting}` })
    expect(signed()).toEqual([`${people.m!.id}`])
    sign('o')
    // Sends an empty list, yet m stays in it and o joins, who signed after the first change.
    // Signatures add up over several changes.
    edit('A', peer, meeting, 'admin_meeting', { ...closed, signed_before: [] })
    expect(signed()).toEqual([`${people.m!.id}`, `${people.o!.id}`])
    sign('A')
    // Deleting a point alters the minutes as much as rewriting it does, so A's signature is noted
    // as well.
    people.A!.call(rpc.DeleteMessage({ peer, rids: [point] }))
    expect(signed()).toContain(`${people.A!.id}`)
  })

  test('what a form asks of administrators stays theirs, its settings bind its members, and the service alone counts', () => {
    // Field `a` is for the person who fills in the form, `b` only for administrators. In this test
    // "approved" is always what m claims for `b`, and "refused" is what A has decided.
    const schema = JSON.stringify([{ tag: 'a' }, { tag: 'b', forAdmin: true }])
    // Members may edit their answers here but not delete them, and each may send two. The steps
    // below try each of these rules once.
    const rules = { editable_by_users: true, deletable_by_users: false, submission_limit: 2 }
    const peer = make('FORM', { 'meta-schema': schema, 'meta-settings': JSON.stringify(rules) })
    const filled = (a: string, b?: string) => ({ content: { fields: [{ tag: 'a', value: a }, ...(b ? [{ tag: 'b', value: b }] : [])] } })
    // The member sends a value for `b` and a number of her own. Both are dropped without an error:
    // `b` isn't stored at all, and the first submission gets number 1 instead of 7.
    const rid = add('m', peer, 'wg_form', { ...filled('1', 'approved'), num: 7 })
    expect(dataOf(peer, rid)).toEqual({ ...filled('1'), num: 1 })
    edit('A', peer, rid, 'wg_form', filled('1', 'refused'))
    // Its writer doesn't get to read it, and leaves it as it is.
    const heard = (name: string, value: unknown) => (name === 'ext' ? undefined : typeof value === 'bigint' ? `${value}` : value)
    // Looks through all updates that were ever sent to these two, so the decision must not have
    // been told to them even in passing.
    expect(JSON.stringify(people.m!.updates, heard)).not.toContain('refused')
    expect(JSON.stringify(people.o!.updates, heard)).not.toContain('refused')
    const own = people.m!.call(rpc.LoadHistory({ peer, date: 2n ** 62n, limit: 5, randomIds: [rid] })).history[0]!.message
    expect(JSON.parse((own as JsonMessage).rawJson).data).toEqual({ ...filled('1'), num: 1 })
    // Three things happen in one edit: `a` takes the new value 2, `b` stays "refused" although
    // "approved" was sent, and the number stays 1.
    edit('m', peer, rid, 'wg_form', { ...filled('2', 'approved'), num: 9 })
    expect(dataOf(peer, rid)).toEqual({ ...filled('2', 'refused'), num: 1 })
    // Leaving `b` out is the ordinary case, as m never got to see it. It must not be read as a
    // wish to delete the field.
    edit('m', peer, rid, 'wg_form', filled('3'))
    expect(dataOf(peer, rid)).toEqual({ ...filled('3', 'refused'), num: 1 })
    expect(isDone(() => people.m!.call(rpc.DeleteMessage({ peer, rids: [rid] })))).toBe(false)
    // Her second submission, which uses up the limit of 2. The next one is refused, while A may
    // still add one in the line after.
    add('m', peer, 'wg_form', filled('3'))
    expect(isDone(() => add('m', peer, 'wg_form', filled('4')))).toBe(false)
    add('A', peer, 'wg_form', filled('5'))
  })

  test('a file that answers administrators alone is withdrawn from whom another program has sent it to', () => {
    const schema = JSON.stringify([{ tag: 'a' }, { tag: 'b', forAdmin: true }])
    const peer = make('FORM', { 'meta-schema': schema, 'meta-settings': '{}' })
    const rid = add('m', peer, 'wg_form', {})
    // Both files are sent to m alone and hang on her submission, so at first nothing tells them
    // apart. `asAnswer` is declared further down in this block, which is fine because a test runs
    // only after the whole block was read.
    const [shared, theirs] = [1, 2].map((n) => {
      const file = {
        peer,
        rid: ++lastRid,
        parentId: rid,
        message: TextMessage({ text: `${n}` }),
        ext: asAnswer,
        isOnlyForUser: people.m!.id,
      }
      people.A!.call(rpc.SendMessage(file))
      return file.rid
    })
    // An answer names its files by the ids of their messages, as JSON text. Only with this edit
    // does it show that the second file belongs to `b`, the field for administrators, so it has to
    // be taken from m after she already had it.
    const fields = Object.entries({ a: shared, b: theirs }).map(([tag, one]) => ({ tag, value: `["${one}"]` }))
    edit('A', peer, rid, 'wg_form', { content: { fields } })
    const held = (who: string) =>
      people[who]!.call(rpc.LoadHistory({ peer, date: 2n ** 62n, loadMode: 'BACKWARD', limit: 9, parentIds: [rid] })).history.map(
        ({ rid }) => rid,
      )
    // History that is read backwards begins with the newest, hence `theirs` before `shared` for A.
    expect([held('m'), held('A')]).toEqual([[shared], [theirs, shared]])
  })

  // Both settings allow members to change and delete, so a refusal can only come from the item
  // being published by somebody else.
  test('members who may edit and delete their answers do neither with those that an administrator has published', () => {
    const peer = make('FORM', { 'meta-settings': '{"editable_by_users":true,"deletable_by_users":true}' })
    const rid = add('A', peer, 'wg_form', { x: 1 }, { forcePublic: true })
    expect(isDone(() => edit('m', peer, rid, 'wg_form', { x: 2 }))).toBe(false)
    expect(isDone(() => people.m!.call(rpc.DeleteMessage({ peer, rids: [rid] })))).toBe(false)
  })

  // The first column is the title of the test and also the secret that A writes into `b`. The last
  // one is a function because `people` is filled only in `beforeAll`, after this table was read.
  test.each([
    ['an administrator publishes', 'A', () => ({ forcePublic: true })],
    ['a member has sent to herself, too', 'm', () => ({ isOnlyForUser: people.m!.id })],
  ])('what changes in a submission that %s is told without the answers of administrators', (secret, who, more) => {
    const peer = make('FORM', { 'meta-schema': JSON.stringify([{ tag: 'a' }, { tag: 'b', forAdmin: true }]) })
    const filled = (a: string, b: string) => ({ content: { fields: Object.entries({ a, b }).map(([tag, value]) => ({ tag, value })) } })
    const rid = add(who, peer, 'wg_form', filled('1', ''), more())
    const before = people.m!.updates.length
    // `withoutAct: false` asks for a note of the change. Such a note tells what changed, and is a
    // second way by which the hidden answer could get out.
    people.A!.call(rpc.UpdateMessage({ peer, rid, updatedMessage: json('wg_form', filled('2', secret)), withoutAct: false }))
    const heard = JSON.stringify(people.m!.updates.slice(before), (_, value) => (typeof value === 'bigint' ? `${value}` : value))
    // The first half makes sure that m was told of a change at all. Without it, a service that
    // sends nothing would pass too.
    expect([heard.includes('Changed'), heard.includes(secret)]).toEqual([true, false])
  })

  // The limit is per person for a form and an exam, but for a survey it covers all answers
  // together. With a limit of 2 and m going first, an exam takes "mmooA", whereas a survey is full
  // after "mm" and o gets nothing in. A is bound by none of these.
  test.each<[WireGroupType, string, string, object, string]>([
    ['FORM', 'wg_form', 'meta-settings', { one_per_user: true }, 'moA'],
    ['EXAM', 'submission', 'meta-schema', { submission_limit: 2 }, 'mmooA'],
    ['SURVEY', 'submission', 'meta-schema', { submission_limit: 2 }, 'mmA'],
  ])('%s: %s with %s %o takes so many answers of each, a survey in all', (type, kind, key, rules, taken) => {
    const peer = make(type, { [key]: JSON.stringify(rules) })
    // Three attempts by m, three by o and one by A, in this order. The order matters for the
    // survey, where whoever comes first uses up the places.
    expect([...'mmmoooA'].filter((who) => isDone(() => add(who, peer, kind, {}))).join('')).toBe(taken)
  })

  test.each(['EXAM', 'SURVEY'] as const)(
    '%s: the service itself notes when a sheet was begun and came back, and takes none that was begun after the end',
    (type) => {
      const now = clock.now()
      const [minute, hour] = [60_000, 3_600_000]
      // Runs from an hour ago until a minute from now, so that one step of the clock by an hour
      // leads past its end.
      const peer = make(type, { 'meta-schema': JSON.stringify({ start_time: now - hour, end_time: now + minute }) })
      const past = { start_time: now - 2 * hour, status: 0 }
      // A start before now is claimed, two hours back and so even before the sheet could be
      // opened. The moment of arrival is stored instead.
      const rid = add('m', peer, 'submission', past)
      expect(dataOf(peer, rid)).toEqual({ ...past, start_time: now })
      // Begun and handed in with one request and without any times: both become the present.
      const whole = add('o', peer, 'submission', { answers: '[]', status: 1 })
      expect(dataOf(peer, whole)).toEqual({ answers: '[]', status: 1, start_time: now, end_time: now })
      expect(dataOf(peer, add('o', peer, 'submission', { start_time: now + hour }))).toEqual({ start_time: now })
      // A start that is already right is kept as it was written, here as text and not as a number.
      const open = add('o', peer, 'submission', { start_time: `${now}` })
      expect(dataOf(peer, open)).toEqual({ start_time: `${now}` })
      // A new one names no time of its own, either.
      const blank = add('o', peer, 'submission', { start_time: now, status: 1, end_time: now - hour })
      expect(dataOf(peer, blank)).toMatchObject({ end_time: now })
      // Kept for the end of the test: its answers arrive in time, but the message that hands it in
      // comes much later.
      const asleep = add('o', peer, 'submission', { start_time: now, answers: '[3]' })
      // Begins and ends at the same moment, which is now. That it takes a sheet shows that both
      // limits belong to the time allowed.
      const moment = make(type, { 'meta-schema': JSON.stringify({ start_time: now, end_time: now }) })
      expect(isDone(() => add('m', moment, 'submission', {}))).toBe(true)

      clock.set(hour)
      const isTaken = (who: string, start_time: number) => isDone(() => add(who, peer, 'submission', { start_time, status: 0 }))
      // Begun 59 minutes after the end: refused for a member, while an administrator may still add
      // one.
      expect([isTaken('m', now + hour), isTaken('A', now + hour)]).toEqual([false, true])
      // Begun in time, without a network.
      expect(isTaken('m', now)).toBe(type === 'EXAM')
      edit('m', peer, rid, 'submission', { ...past, answers: '[1]' })
      // What the next edit must lead to. The request says `now + 1`, but the answers "[2]" reach
      // the service only an hour later, so the end is the hour at which they came.
      const handedIn = { answers: '[2]', status: 1, start_time: now, end_time: now + hour }
      // A device that heard no answer says it again.
      for (let time = 0; time < 2; time++) {
        edit('m', peer, rid, 'submission', { ...past, answers: '[2]', status: 1, end_time: now + 1 })
        expect(dataOf(peer, rid)).toEqual(handedIn)
      }
      // All was answered in time, by a device that slept until now.
      edit('o', peer, asleep, 'submission', { start_time: now, answers: '[3]', status: 1, end_time: now + minute })
      expect(dataOf(peer, asleep)).toMatchObject({ end_time: now + minute })
      clock.set(hour)
      // Something added afterwards doesn't move the end of a sheet that was handed in.
      edit('m', peer, rid, 'submission', { ...handedIn, info: 2 })
      expect(dataOf(peer, rid)).toEqual({ ...handedIn, info: 2 })
      clock.set(-2 * hour)
      // The clock now stands before the start of this one, so members can't begin yet.
      const later = make(type, { 'meta-schema': JSON.stringify({ start_time: now + minute }) })
      expect(isDone(() => add('m', later, 'submission', {}))).toBe(false)
    },
  )

  // The mark by which a file counts as part of an answer. The same message without it is a remark
  // about the submission, and other rules hold for it.
  const asAnswer = MapValue({ items: [MapValueItem({ key: 'attachment', value: StringValue({ text: 'file' }) })] })

  // Files that belong to an answer follow the setting for answers: both attempts succeed or both
  // fail. A remark by m stays hers to change, even where answers are fixed.
  test.each<[string, boolean, MapValue | undefined, boolean]>([
    ['what was sent with an answer', true, asAnswer, true],
    ['what was sent with an answer', false, asAnswer, false],
    ['what is said about an answer', false, undefined, true],
  ])('%s, where members may edit theirs, %s', (_, isEditable, ext, isOn) => {
    const peer = make('FORM', { 'meta-settings': JSON.stringify({ editable_by_users: isEditable }) })
    const parentId = add('m', peer, 'wg_form', {})
    const [rid, message] = [++lastRid, TextMessage({ text: 'Receipt' })]
    people.m!.call(rpc.SendMessage({ peer, rid, parentId, message, ...(ext && { ext }) }))
    // The update comes first, since after a deletion there would be nothing left to change.
    const tries: Call<unknown>[] = [
      rpc.UpdateMessage({ peer, rid, updatedMessage: TextMessage({ text: 'Another' }) }),
      rpc.DeleteMessage({ peer, rids: [rid] }),
    ]
    expect(tries.map((call) => isDone(() => people.m!.call(call)))).toEqual([isOn, isOn])
  })

  // What protects a file is that the sheet names it in `f_id`. Only the second is named when the
  // sheet is handed in. The first was sent with the same mark but is no longer part of the
  // answers, so it may be deleted even after that.
  test('a file among the answers of a sheet that was handed in stays; one that was replaced before may go', () => {
    const peer = make('EXAM')
    const parentId = add('m', peer, 'submission', { status: 0 })
    const [first, second] = ['Draft', 'Essay'].map((text) => {
      const rid = ++lastRid
      people.m!.call(rpc.SendMessage({ peer, rid, parentId, message: TextMessage({ text }), ext: asAnswer }))
      return rid
    })
    edit('m', peer, parentId, 'submission', { status: 1, answers: JSON.stringify([{ q_id: '1', f_id: `${second}` }]) })
    const remove = (rid: bigint) => isDone(() => people.m!.call(rpc.DeleteMessage({ peer, rids: [rid] })))
    const replace = rpc.UpdateMessage({ peer, rid: second!, updatedMessage: TextMessage({ text: 'Better' }) })
    expect([remove(second!), isDone(() => people.m!.call(replace)), remove(first!)]).toEqual([false, false, true])
  })

  test('a form may keep the discussion of its submissions to administrators', () => {
    const peer = make('FORM', { 'meta-settings': JSON.stringify({ can_write_timeline: false }) })
    const parentId = add('m', peer, 'wg_form', {})
    // A plain message and an item, both hanging on the submission, because a rule for only one of
    // them could be passed by using the other.
    const words = [TextMessage({ text: 'Why not?' }), json('longpost', { title: 'Why not?' })]
    const write = (who: string) =>
      words.map((message) => isDone(() => people[who]!.call(rpc.SendMessage({ peer, rid: ++lastRid, parentId, message }))))
    expect([write('m'), write('A')]).toEqual([
      [false, false],
      [true, true],
    ])
  })

  test.each<[WireGroupType, string]>([
    ['FORM', 'wg_form'],
    ['EXAM', 'submission'],
    ['SURVEY', 'submission'],
  ])('%s: what an administrator answers is not for its members', (type, kind) => {
    const peer = make(type)
    add('A', peer, kind, { reason: 'A surgery' })
    const { history } = people.m!.call(rpc.LoadHistory({ peer, date: 2n ** 62n, loadMode: 'BACKWARD', limit: 20 }))
    // The group also has messages of the service itself, so only items are counted, and there must
    // be none.
    expect(history.filter(({ message }) => message.$ === 'JsonMessage')).toEqual([])
  })

  // Three messages differ in how they reach m: a remark to her alone, a file of an answer to her
  // alone, and a public notice. The setting governs only the first.
  test.each([true, false])('what administrators say about a submission is read by its member: %s', (isRead) => {
    const peer = make('FORM', { 'meta-settings': JSON.stringify({ can_read_timeline: isRead }) })
    const before = people.m!.updates.length
    const parentId = add('m', peer, 'wg_form', {})
    const write = (text: string, ext?: MapValue) =>
      people.A!.call(
        rpc.SendMessage({
          ...{ peer, rid: ++lastRid, parentId, message: TextMessage({ text }), isOnlyForUser: people.m!.id },
          ...(ext && { ext }),
        }),
      )
    write('Too many days')
    write('The signed copy', asAnswer)
    people.A!.call(rpc.SendMessage({ peer, rid: ++lastRid, message: TextMessage({ text: 'Open until May' }), forcePublic: true }))
    const read = (who: string) =>
      people[who]!.call(rpc.LoadHistory({ peer, date: 2n ** 62n, loadMode: 'BACKWARD', limit: 20 })).history.flatMap(({ message }) =>
        message.$ === 'TextMessage' ? message.text : [],
      )
    // In alphabetical order, with the remark last. So cutting the list after two takes away just
    // the remark, and `read` has to be sorted to be compared.
    const all = ['Open until May', 'The signed copy', 'Too many days']
    const seen = isRead ? all : all.slice(0, 2)
    expect([read('m').sort(), read('A').sort()]).toEqual([seen, all])
    // History alone wouldn't do: a text that is missing there could still have been sent to her
    // device when it was written.
    const heard = JSON.stringify(people.m!.updates.slice(before), (_, value) => (typeof value === 'bigint' ? `${value}` : value))
    expect(all.filter((text) => heard.includes(text))).toEqual(seen)
  })

  // `disabled` works in opposite ways: a form with `true` takes nothing from members, a survey
  // with `true` does, and with `false` it doesn't. The last row has a bare switch and no JSON,
  // hence the cast.
  test.each<[WireGroupType, string, string, object, boolean]>([
    ['FORM', 'wg_form', 'meta-settings', { disabled: true }, false],
    ['FORM', 'wg_form', 'meta-settings', { disabled: false }, true],
    ['SURVEY', 'submission', 'meta-schema', { disabled: true }, true],
    ['SURVEY', 'submission', 'meta-schema', { disabled: false }, false],
    ['PROJECT', 'task', 'meta-project-member-can-create-task', false as never, false],
  ])('%s: %s of a member with %s %o', (type, kind, key, rules, isTaken) => {
    const peer = make(type, { [key]: typeof rules === 'object' ? JSON.stringify(rules) : rules })
    expect(isDone(() => add('m', peer, kind, { x: 1 }))).toBe(isTaken)
    // Throws if refused, so in each of these groups an administrator can add the item whatever the
    // setting says.
    add('A', peer, kind, { x: 1 })
  })

  test.each<[WireGroupType, string]>([
    ['PROJECT', 'task'],
    ['FINANCE', 'transaction'],
  ])('%s: whoever was given a %s changes and archives it, but does not delete it', (type, kind) => {
    const peer = make(type)
    // Holds the fields of a task and of a transaction together, so one set of data serves both
    // rows.
    const data = { _status: 'DOING', amount: '1', member_user_ids: [people.m!.id] }
    const rid = add('A', peer, kind, data)
    const { m } = people as { m: Account }
    // All on the same item and in this order. o is no part of it and can't even archive it; m, to
    // whom it was given, can do so and undo it, but the last attempt to delete is refused.
    expect([
      isDone(() => edit('m', peer, rid, kind, { ...data, _status: 'DONE', amount: '2' })),
      isDone(() => m.call(rpc.ArchiveMessage({ peer, rids: [rid] }))),
      isDone(() => m.call(rpc.UnarchiveMessage({ peer, rids: [rid] }))),
      isDone(() => people.o!.call(rpc.ArchiveMessage({ peer, rids: [rid] }))),
      isDone(() => m.call(rpc.DeleteMessage({ peer, rids: [rid] }))),
    ]).toEqual([true, true, true, false, false])
    // He had asked for no note of it.
    const { history } = people.A!.call(rpc.LoadHistory({ peer, date: 2n ** 62n, loadMode: 'BACKWARD', limit: 9, parentIds: [rid] }))
    // There has to be exactly one note under the item, with m as its sender, so that others see
    // who changed it.
    const notes = history.map(({ message, senderUid }) => [senderUid, message.$ === 'ServiceMessage' && message.ext?.$])
    expect(notes).toEqual([[m.id, 'ServiceExAct']])
    // Nor can he take it away.
    expect(isDone(() => m.call(rpc.DeleteMessage({ peer, rids: [history[0]!.rid] })))).toBe(false)
  })

  // As a member m may edit her own `profile_info`, but a `lesson` may only be added by
  // administrators. If an edit could change the kind, she would get around that.
  test('a greeting does not turn into a lesson', () => {
    const peer = make('EDUCATION')
    const rid = add('m', peer, 'profile_info', {})
    expect(isDone(() => edit('m', peer, rid, 'lesson', { title: 'Pay here' }))).toBe(false)
  })

  // In a workgroup every member may change a task, and A may change a transaction too. Still
  // neither may make one of the other, since the expense would then stand under the name of o, who
  // never wrote it.
  test.each(['m', 'A'])('a shared task does not turn into an expense of its author by another hand: %s', (who) => {
    const peer = make('WORKGROUP')
    const rid = add('o', peer, 'task', { _title: 'Paint' })
    expect(isDone(() => edit(who, peer, rid, 'transaction', { amount: '900' }))).toBe(false)
    expect(dataOf(peer, rid)).toMatchObject({ _title: 'Paint' })
  })
})

/** A word that somebody mustn't read. Each test has its own: the list of conversations shows all groups. */
let secret = ''
// The dash at the end keeps one word from being the beginning of another: "POOYA-9001" would also
// be found in "POOYA-90010", but "POOYA-9001-" isn't.
beforeEach(() => {
  secret = `POOYA-${++lastRid}-`
})

/** Every request that tells something of a group. */
const READS: Record<string, (peer: Peer, rid: bigint) => Call<unknown>[]> = {
  // Empty because `readBy` sends this request itself, with the right starting point. The entry
  // stands here for the test that looks for every name. `HistoryCount` further down likewise adds
  // no call.
  GetDifference: () => [],
  GetReferencedEntitites: (peer) => [GetReferencedEntitites({ groups: [groupPeerOf(peer)] })],
  LoadDialogs: () => [rpc.LoadDialogs({ minDate: 0, limit: 100 })],
  LoadArchived: () => [rpc.LoadArchived({ limit: 100 })],
  // Four ways to the same message: the ordinary list, the archive, by its id, and as parent of
  // what hangs on it. Each could leave out a check that the others make.
  LoadHistory: (peer, rid) =>
    [{}, { justArchive: true }, { randomIds: [rid] }, { parentIds: [rid], loadChildren: true }].map((more) =>
      rpc.LoadHistory({ peer, date: 2n ** 62n, limit: 100, ...more }),
    ),
  HistoryCount: () => [],
  LoadViews: (peer, rid) => [rpc.LoadViews({ peer, viewsQuery: [{ $: 'MessageViewsModel', rid, date: 0, views: 0 }] })],
  // Searches once for the word and once for everything in the group, as the word could also come
  // along in a result that was found without it.
  MessageSearch: (peer) =>
    [SearchPieceText({ query: secret }), undefined].map((text) =>
      MessageSearch({
        query: { $: 'SearchAndCondition', andQuery: [SearchPeerCondition({ peer }), ...(text ? [text] : [])] },
      }),
    ),
  SearchInDialog: (peer) => [SearchInDialog({ peer, phrase: secret, limit: 100, offset: 0 })],
  PeerSearch: () => [PeerSearch({ query: [SearchPieceText({ query: secret })] })],
  LoadFullGroups: (peer) => [groups.LoadFullGroups({ groups: [groupPeerOf(peer)] })],
  LoadMembers: (peer) => [groups.LoadMembers({ group: groupPeerOf(peer), limit: 100 })],
  LoadBlockMembers: (peer) => [groups.LoadBlockMembers({ group: groupPeerOf(peer) })],
  LoadAdminSettings: (peer) => [groups.LoadAdminSettings({ groupPeer: groupPeerOf(peer) })],
  GetGroupInviteUrl: (peer) => [groups.GetGroupInviteUrl({ groupPeer: groupPeerOf(peer) })],
  GetIntegrationToken: (peer) => [GetIntegrationToken({ groupPeer: peer })],
  GetData: (peer) => [GetData({ groupPeer: groupPeerOf(peer) })],
}
/** What else is read: about oneself, other people, files, money and calls. */
const OF_NO_GROUP =
  /^(GetAuth|GetState|DialogsCount|LoadFullUsers|GetContacts|SearchContacts|LoadBlockedUsers|GetFile|GetBrand|GetParameters|LoadOwnStickers|LoadStickerCollection|CollectionDataCount|LoadCollectionData|GetCallInfo|GetVoucher|GetInfoByQrCode|GetThirdAccounts|LoadWallet|GetWallet)/

/**
 * Everybody asks with the `accessHash` that A was given. So people outside aren't turned away
 * merely because they lack it.
 */
const groupPeerOf = ({ id, accessHash }: Peer) => ({ $: 'GroupOutPeer' as const, groupId: id, accessHash })
/**
 * Makes one text of an answer so that a word can be searched for in it. Bytes are read with one
 * character each, so plain letters inside encoded parts are found as well. Bigints become text,
 * since `JSON.stringify` can't write them.
 */
const written = (value: unknown) =>
  JSON.stringify(value, (name, one) =>
    one instanceof Uint8Array ? Buffer.from(one).toString('latin1') : typeof one === 'bigint' ? `${one}` : name === 'loggedAs' ? '' : one,
  )

/** All that somebody gets to know of a group, by asking and since a certain update. */
function readBy(who: string, peer: Peer, rid: bigint, seq: number): string {
  // `seq` should be taken before the thing that is looked for is written; then the difference
  // holds what was told about it.
  const one = people[who]!
  const answers = [GetDifference({ seq, state: new Uint8Array() }), ...Object.values(READS).flatMap((calls) => calls(peer, rid))].map(
    (call) => {
      // A refused request tells nothing and counts as an empty answer, and the rest are still
      // asked. What matters is only whether the word turns up anywhere.
      try {
        return one.call(call)
      } catch {
        return undefined
      }
    },
  )
  return written([answers])
}
/**
 * The last number that this account has received, or 0 if it has none, which asks for everything
 * from the beginning.
 */
const seqOf = (who: string) => people[who]!.seqs.at(-1) ?? 0

describe('who reads what', () => {
  // Picks requests by name: those that begin with Load or Get, hold Search or History, or end in
  // Count. A new one of these fails here until it is either entered in `READS`, and so tried by
  // all tests below, or listed as telling nothing of a group.
  test('every request that reads stands in the table', () => {
    const reading = methods.map(({ request }) => request.name).filter((name) => /^(Load|Get)|Search|History|Count$/.test(name))
    expect(reading.filter((name) => !Object.hasOwn(READS, name) && !OF_NO_GROUP.test(name))).toEqual([])
  })

  const KINDS = Object.entries(CELLS).flatMap(([type, kinds]) => Object.keys(kinds).map((kind) => [type as WireGroupType, kind] as const))
  test.each(KINDS)('%s, %s: nobody outside, and nobody else where it is between a member and the administrators', (type, kind) => {
    const peer = make(type)
    // The places are noted before the item is written. The author isn't among the readers, nor is
    // A, since both may read it anyway.
    const readers = ['o', 'g', 'r', 'b', 's'].map((who) => [who, seqOf(who)] as const)
    const author = CELLS[type]![kind]![0].includes('m') ? 'm' : 'A'
    // The word stands in three fields, because kinds keep their title in different ones and a
    // filter might know only some of them.
    const rid = add(author, peer, kind, { text: secret, title: secret, _title: secret })
    const found = readers.filter(([who, seq]) => readBy(who, peer, rid, seq).includes(secret)).map(([who]) => who)
    // Where a member is the author in one of the four named types, not even o and g may find the
    // word. If only administrators add the kind, as with a lesson in EDUCATION, it is meant for
    // all inside, and o and g read it.
    expect(found).toEqual(author === 'm' && ['FORM', 'EXAM', 'SURVEY', 'EDUCATION'].includes(type) ? [] : ['o', 'g'])
  })

  test('settings: nobody outside, and those that hold keys only administrators', () => {
    const peer = make('PROJECT', { shown: secret, 'a-secret': `${secret}2`, admin__user_roles: `${secret}2` })
    // Message 1 is none of those made here, which count from 9001. Only the group and its settings
    // are looked at.
    const seen = (word: string) => Object.keys(people).filter((who) => readBy(who, peer, 1n, seqOf(who)).includes(word))
    // The longer word contains the shorter one, so whoever reads the second is also in the first
    // list. A is in both; o, m and g see just the open setting.
    expect([seen(secret), seen(`${secret}2`)]).toEqual([['A', 'o', 'm', 'g'], ['A']])
  })

  test('members who are not shown: nobody but administrators, from the moment of saving, by the list or by a search', () => {
    const { A, m, o } = people as Record<string, Account>
    const peer = make('GROUP')
    const groupPeer = groupPeerOf(peer)
    // Loaded once and sent back whole with each switch, so that only the two named settings
    // change.
    const { settings } = A!.call(groups.LoadAdminSettings({ groupPeer }))
    const show = (isOn: boolean) =>
      A!.call(groups.SaveAdminSettings({ groupPeer, settings: { ...settings, showMembersToMembers: isOn, showJoinLeaveMessages: false } }))
    // The member list that m's device was told last, as account ids. It has to be renewed by an
    // update and not only when m asks for it.
    const listed = () =>
      m!.updates.flatMap((one) => ('members' in one ? [(one.members as { uid: number }[]).map(({ uid }) => uid)] : [])).at(-1)
    show(false)
    // Only the administrator and m herself are left. The count stays at 4 for A, o, m and g: how
    // many there are is told, who they are isn't.
    expect(listed()).toEqual([A!.id, m!.id])
    expect(m!.updates).toContainEqual(expect.objectContaining({ $: 'GroupMembersCountChanged', membersCount: 4 }))

    const start = Object.fromEntries(Object.keys(people).map((who) => [who, seqOf(who)]))
    // The name of the account is the secret word, so any place that shows this person gives it
    // away. The number is filled up with zeros to eleven digits.
    const newcomer = gateway.account(`0913 ${lastRid}`.padEnd(12, '0'), secret)
    A!.call(groups.InviteUser({ groupPeer, user: newcomer.userPeer, rid: ++lastRid }))
    // A changed profile is told to people who share something with its owner, and m then mentions
    // the newcomer by id. Both are ways by which a hidden member could become known.
    newcomer.call(EditAbout({ about: `${secret} again` }))
    people.m!.call(rpc.SendMessage({ peer, rid: ++lastRid, message: TextMessage({ text: 'Hi', mentions: [newcomer.id, o!.id] }) }))
    // Besides the group, this asks for the person directly by id, with an `accessHash` of 0, and
    // searches by name. These two calls aren't caught, so they have to answer without the person
    // and not with an error.
    const finds = (who: string) => [
      ...[readBy(who, peer, 1n, start[who]!)],
      ...[GetReferencedEntitites({ users: [{ ...newcomer.userPeer, accessHash: 0n }] }), SearchContacts({ request: secret })].map((call) =>
        written(people[who]!.call(call as Call<unknown>)),
      ),
    ]
    // Counts the name and the bare id alike, because an id without a name still tells that
    // somebody is there.
    const seen = () =>
      Object.keys(people).filter((who) => finds(who).some((text) => text.includes(secret) || text.includes(`"uid":${newcomer.id},`)))
    expect(seen()).toEqual(['A'])
    show(true)
    expect(listed()).toContain(newcomer.id)
    // Guests aren't shown the members even when the setting is on, so g stays out.
    expect(seen()).toEqual(['A', 'o', 'm'])
    show(false)
    // A removal is an event of its own. With members hidden again, m must not learn from it who
    // was there.
    const before = m!.updates.length
    A!.call(groups.KickUser({ groupPeer, user: newcomer.userPeer, rid: ++lastRid }))
    expect(written(m!.updates.slice(before))).not.toContain(`"uid":${newcomer.id},`)
  })

  test('a confidential task, what is said and was changed in it: only who has a part in it, from the moment that this is so', () => {
    const { A, o, m } = people as Record<string, Account>
    // Lets m move the task on the board although she has no part in it. She needs that to send a
    // blind copy back further down.
    const peer = make('PROJECT', { 'meta-project-member-can-reorder-task': true })
    const groupPeer = groupPeerOf(peer)
    // The words of a confidential task are hidden only while this switch of the group is on and
    // the task itself has `is_confidential`. Both are switched below, each while the other stays.
    const hide = (isOn: boolean) => A!.call(groups.EditGroupIsNotificationTextHidden({ groupPeer, isNotificationTextHidden: isOn }))
    hide(true)
    const start = Object.fromEntries(Object.keys(people).map((who) => [who, seqOf(who)]))
    const _checklist = JSON.stringify([{ title: secret, checked: true }])
    const data = { _title: secret, text: secret, _checklist, _sort_key: '1', is_confidential: true, member_user_ids: [o!.id, A!.id] }
    const task = add('A', peer, 'task', data)
    // Remarks hang on the task by `parentId` and are as confidential as it is. `quoted` lets one
    // remark carry the words of another along.
    const say = (who: string, text: string, quoted?: bigint) => {
      const rid = ++lastRid
      const quotedMessageReference =
        quoted === undefined ? undefined : { $: 'MessageOutReference' as const, peer, rid: quoted, isForward: false }
      people[who]!.call(rpc.SendMessage({ peer, rid, parentId: task, message: TextMessage({ text }), quotedMessageReference }))
      return rid
    }
    const first = say('o', `${secret} knows`)
    // One quote stands inside the task, the next out in the group where all may read. There the
    // sentence "See there" is public, but the quoted words aren't.
    say('A', 'Not yet', first)
    A!.call(
      rpc.SendMessage({
        peer,
        rid: ++lastRid,
        message: TextMessage({ text: 'See there' }),
        quotedMessageReference: { $: 'MessageOutReference', peer, rid: first, isForward: false },
      }),
    )
    // The word goes into an attached note and a reaction too, so these side channels of a message
    // are searched as well.
    const noted = MapValueItem({ key: 'note', value: StringValue({ text: secret }) })
    A!.call(rpc.AddMessageExt({ peer, rid: first, ext: noted }))
    o!.call(rpc.MessageSetReaction({ peer, rid: first, code: secret }))
    // Asks for a note of the change. That note hangs on the task and could repeat its title.
    const change = (data: object) => A!.call(rpc.UpdateMessage({ peer, rid: task, updatedMessage: json('task', data), withoutAct: false }))
    change({ ...data, _sort_key: '2' })

    // Begins at the places noted before the task was made, so everything that was told on the way
    // is included.
    const readers = () => Object.keys(people).filter((who) => readBy(who, peer, task, start[who]!).includes(secret))
    expect(readers()).toEqual(['A', 'o'])

    // What is written back without the words keeps them, whoever wrote it and whatever he has become meanwhile.
    const read = (one: Account) => {
      const { history } = one.call(rpc.LoadHistory({ peer, date: 2n ** 62n, limit: 5, randomIds: [task] }))
      return JSON.parse((history[0]!.message as JsonMessage).rawJson).data
    }
    expect(read(o!)).toMatchObject({ _title: secret })
    // What m gets has the same shape with the words emptied. The ticks of the checklist remain, so
    // that progress can be counted.
    const blind = read(m!)
    // The project is as far for everybody.
    expect(JSON.parse(blind._checklist)).toEqual([{ title: '', checked: true }])
    // Sends back empty words and a status that m may not set. The call is taken for the new
    // position alone. The final comparison shows this: title and text are whole, and there is no
    // `_status`.
    edit('m', peer, task, 'task', { ...blind, _sort_key: '3', _status: 'DONE' })
    // A real title in place of the empty one is an attempt to write, not a copy sent back, and is
    // refused. So are another kind, a reaction and a note.
    expect(isDone(() => edit('m', peer, task, 'task', { _sort_key: '3', _title: 'x' }))).toBe(false)
    expect(isDone(() => edit('m', peer, task, 'longpost', { title: 'x' }))).toBe(false)
    expect(isDone(() => m!.call(rpc.MessageSetReaction({ peer, rid: task, code: '👍' })))).toBe(false)
    expect(isDone(() => m!.call(rpc.AddMessageExt({ peer, rid: task, ext: noted })))).toBe(false)
    // Now m is an administrator and could write every field. Her copy still dates from before, and
    // its empty words must not overwrite the real ones.
    A!.call(groups.AddUserRole({ groupPeer, userPeer: m!.userPeer, isAdmin: true }))
    edit('m', peer, task, 'task', { ...blind, _sort_key: '4' })
    expect(dataOf(peer, task)).toEqual({ ...data, num: 1, _sort_key: '4' })

    // A device has what its person may read: the last update of each message counts.
    const held = (who: string) => {
      // Plays a device: for each message a later update replaces the earlier one. The result is a
      // pair, first the task and then the remark of o.
      const last = new Map<bigint, unknown>()
      for (const one of people[who]!.updates) if ('rid' in one && 'message' in one) last.set(one.rid as bigint, one.message)
      return [task, first].map((rid) => written(last.get(rid)).includes(secret))
    }
    expect([held('m'), held('g')]).toEqual([
      [true, true],
      [false, false],
    ])
    // With the role the words go, too. Both messages have to be sent to m again without them, or
    // her device would keep what it had.
    A!.call(groups.DismissUserRole({ groupPeer, userPeer: m!.userPeer }))
    expect(held('m')).toEqual([false, false])
    // Whoever is given the project reads all of it, and its founder goes on doing so.
    A!.call(groups.TransferOwnership({ groupPeer, newOwner: m!.userPeer }))
    expect([held('m'), held('A')]).toEqual([
      [true, true],
      [true, true],
    ])
    // Puts the roles back as they were at the start, so that m is an ordinary member for the steps
    // below.
    m!.call(groups.TransferOwnership({ groupPeer, newOwner: A!.userPeer }))
    A!.call(groups.DismissUserRole({ groupPeer, userPeer: m!.userPeer }))
    hide(false)
    expect([held('m'), held('g')]).toEqual([
      [true, true],
      [true, true],
    ])
    hide(true)
    expect([held('m'), held('g')]).toEqual([
      [false, false],
      [false, false],
    ])
    // The task passes from o to m. It is taken from o, but the remark stays readable for him, as
    // he wrote it himself.
    change({ ...data, member_user_ids: [m!.id] })
    expect([held('m'), held('o')]).toEqual([
      [true, true],
      [false, true],
    ])
    // Now the switch of the group is on and the task isn't confidential any more, so even the
    // guest gets the words.
    change({ ...data, is_confidential: false })
    expect([held('g'), held('o')]).toEqual([
      [true, true],
      [true, true],
    ])
    // Too much to be told one by one: devices load it again.
    change(data)
    // With 260 remarks, switching would mean an update for each of them.
    for (let n = 0; n < 260; n++) say('o', `${n}`)
    // Empties the list in place, so that only what follows is compared.
    m!.updates.length = 0
    hide(false)
    // No message is sent singly. The device is told to drop what it holds of this conversation,
    // then how far it has read, and last that the switch has changed.
    expect(m!.updates.map(({ $ }) => $)).toEqual(['ChatDropCache', 'MessageReadByMe', 'GroupIsNotificationTextHiddenChanged'])
  })
})
