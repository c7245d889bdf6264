/*
 * Starts a gateway before each test, lets a few accounts speak to it in wire calls, and checks
 * what comes back. Small builders make a call, an account sends it, and the result is read three
 * ways: from the answer, from the history of whoever should or should not see it, and from the
 * updates pushed to each account. Refusals are compared by their error tag. The tests share the
 * clock value, the accounts and a counter of message ids. Pushed updates pile up on an account
 * until a test empties them, so what is checked depends on when that was last done.
 */
import { randomBytes } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { gunzipSync, gzipSync } from 'node:zlib'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { MessageSearchResponse } from '../engine/schema/answers'
import { DeleteAccount, DeleteAccountSendCode } from '../engine/schema/auth'
import { decode, encode } from '../engine/schema/codec'
import { CommitFileUpload, GetFileUploadUrl } from '../engine/schema/files'
import * as groups from '../engine/schema/groups'
import * as rpc from '../engine/schema/messages'
import { MessageSearch, SearchInDialog } from '../engine/schema/search'
import { EditParameter } from '../engine/schema/settings'
import {
  DocumentMessage,
  JsonMessage,
  MapValue,
  MapValueItem,
  type MessageContentUnion,
  MessageOutReference,
  SearchAndCondition,
  SearchPeerCondition,
  SearchPieceText,
  ServiceMessage,
  StringValue,
  TextMessage,
  type WireGroupType,
} from '../engine/schema/structs'
import { GetDifference, GetState } from '../engine/schema/sync'
import * as people from '../engine/schema/users'
import { jsonOf } from './contents'
import { type Account, type Gateway, startGateway } from './gateway'
import { Store } from './store'

/**
 * Filled anew before each test. The test that restarts on a data folder puts its own gateway and
 * account in here too, so that the helpers and the closing step work on the running one.
 */
let gateway: Gateway
let ali: Account
let sara: Account
let omid: Account
/**
 * Milliseconds, moved by hand. A test that leaves it alone sends its messages in one and the same
 * millisecond.
 */
let now: number

beforeEach(async () => {
  now = 1_700_000_000_000
  // The function reads the variable at each call, so a later change to `now` moves the clock of
  // the running gateway.
  gateway = await startGateway({ clock: { now: () => now } })
  // The three numbers are spelled in different ways on purpose. A later test opens Sara's second
  // device with the leading-zero spelling and has to land on the same account.
  ali = gateway.account('0912 000 0001', 'Ali')
  sara = gateway.account('+98 912 000 0002', 'Sara')
  omid = gateway.account('+980912 000 0003', 'Omid')
})
afterEach(() => gateway.close())

type Peer = Account['peer']
/**
 * Not reset between tests, so each built message gets an id of its own. Small fixed ids such as
 * 77n lie below the start and can stand for messages that nobody has sent.
 */
let lastRid = 5000n
/**
 * Builds the call without sending it, so a test can keep its rid for later or send the same call
 * twice. `more` is spread last and lands beside the message, not in it.
 */
const text = (peer: Peer, words: string, more: object = {}) =>
  rpc.SendMessage({ peer, rid: ++lastRid, message: TextMessage({ text: words }), ...more })
/**
 * The kind and the data travel as one JSON text, which is why tests that need a number too large
 * for JavaScript have to write that text themselves.
 */
const item = (peer: Peer, dataType: string, data: object, more: object = {}) =>
  rpc.SendMessage({ peer, rid: ++lastRid, message: JsonMessage({ rawJson: JSON.stringify({ dataType, data }) }), ...more })
/**
 * The bound is the largest signed 64-bit number, so paging backward from it begins at the newest
 * message. Entry 0 is therefore the latest one wherever a test takes `history[0]`, unless `more`
 * changes the mode.
 */
const page = (who: Account, peer: Peer, more: object = {}) =>
  who.call(rpc.LoadHistory({ peer, date: 2n ** 63n - 1n, loadMode: 'BACKWARD', limit: 20, ...more }))
/** The texts that somebody finds in a chat, newest first. */
const texts = (who: Account, peer: Peer, more: object = {}) =>
  page(who, peer, more).history.flatMap(({ message }) =>
    message.$ === 'TextMessage' ? [message.text] : message.$ === 'JsonMessage' ? [jsonOf(message)] : [],
  )
/**
 * Members join at creation, so they get updates from it. Tests that look at pushes empty the lists
 * after this. The returned handle is the owner's, and its `peer` is used by the other members and
 * by outsiders too.
 */
const makeGroup = (owner: Account, members: Account[], groupType: WireGroupType = 'GROUP') => {
  const call = groups.CreateGroup({ rid: ++lastRid, title: 'Office', users: members.map((one) => one.userPeer), groupType })
  return owner.group(owner.call(call).group!.id)
}
/**
 * Takes the updates out while reading them, so a second call tells just what has come since the
 * first.
 */
const kinds = (who: Account) => who.updates.splice(0).map((update) => update.$)
/**
 * Turns a call into a plain word that can be compared: 'done' if it went through, else the tag of
 * the error. It works for calls that throw at once; a promise that fails later would still count
 * as 'done'.
 */
const refusal = (call: () => unknown) => {
  try {
    call()
    return 'done'
  } catch (error) {
    // An error without a tag gives undefined, which equals neither 'done' nor an expected tag, so
    // an unforeseen crash still fails the test.
    return (error as { tag?: string }).tag
  }
}

describe('sending', () => {
  test('a message sent twice is one message, with the same answer', () => {
    // Kept in a variable because the second sending must carry the same rid: by that a repeat is
    // told from a new message with equal words.
    const message = text(sara.peer, 'سلام')
    const first = ali.call(message)
    // Ten seconds pass in between, so an answer made afresh would carry another date and differ
    // from the first.
    now += 10_000
    expect(ali.call(message)).toEqual(first)
    // An array given to toMatchObject must also match in length, so this fails if the repeat was
    // pushed a second time. The chat is named as Sara sees it, by its other side.
    expect(sara.updates).toMatchObject([{ $: 'Message', peer: { type: 'PRIVATE', id: ali.id }, senderUid: ali.id }])
    expect(texts(sara, ali.peer)).toEqual(['سلام'])
  })

  test('dates rise strictly even when the clock stands or goes back', () => {
    // The clock stands twice, falls back five seconds and then gains 3 ms, which still leaves it
    // far behind the dates already given.
    const dates = [0, 0, -5000, 3].map((step) => {
      now += step
      return ali.call(text(sara.peer, 'x')).date
    })
    // The set drops repeats and the sort puts the rest in order, so the list equals itself only if
    // it rose without a tie: [7, 7] would become [7] and fail.
    expect(dates).toEqual([...new Set(dates)].sort((a, b) => a - b))
  })

  test('a reply carries the quoted content, a forward does not and keeps a foreign chat to itself', () => {
    // The rid is the same for both sides of a private chat, while the peer differs: Ali names
    // Sara's chat, and she later finds the same message under his.
    const source = text(sara.peer, 'original')
    ali.call(source)
    const quote = (isForward: boolean) => ({ quotedMessageReference: MessageOutReference({ peer: sara.peer, rid: source.rid, isForward }) })
    ali.call(text(sara.peer, 'reply', quote(false)))
    ali.call(text(omid.peer, 'original', quote(true)))
    const [reply] = page(sara, ali.peer).history
    expect(reply?.quotedMessage).toMatchObject({ messageId: source.rid, peer: { id: ali.id }, quotedMessageContent: { text: 'original' } })
    const forward = page(omid, ali.peer).history[0]?.quotedMessage
    expect(forward).toMatchObject({ messageId: source.rid, peer: { type: 'PRIVATE', id: ali.id }, senderName: 'Ali' })
    // A forward has the words in its own text, so its reference holds just the origin. A reply
    // needs the quoted content to be shown at all.
    expect(forward?.quotedMessageContent).toBeUndefined()
    // Sent on once more, they are still Ali's words.
    omid.call(
      text(sara.peer, 'original', { quotedMessageReference: MessageOutReference({ peer: ali.peer, rid: source.rid, isForward: true }) }),
    )
    // The origin goes back to the first writer through the chain and not to Omid, who passed it on
    // last.
    expect(page(sara, omid.peer).history[0]?.quotedMessage).toMatchObject({ senderUserId: ali.id, senderName: 'Ali' })

    // Nobody puts words of his own into her mouth.
    sara.call(
      text(omid.peer, 'I quit', { quotedMessageReference: MessageOutReference({ peer: ali.peer, rid: source.rid, isForward: true }) }),
    )
    // 'I quit' is not what the referenced message says, so the reference is dropped instead of
    // giving Ali as the writer of it.
    expect(page(omid, sara.peer).history[0]?.quotedMessage).toBeUndefined()

    // As the message is by now, and nothing of it for whoever has deleted it.
    ali.call(rpc.UpdateMessage({ peer: sara.peer, rid: source.rid, updatedMessage: TextMessage({ text: 'better' }) }))
    // The reply was sent before the edit and was not touched since, yet it shows the new words.
    expect(page(sara, ali.peer).history[0]?.quotedMessage).toMatchObject({ quotedMessageContent: { text: 'better' } })
    // Without `revoke` this takes the message from her side alone. Her reply loses its quotation
    // for her, while Ali, who still has the message, keeps it.
    sara.call(rpc.DeleteMessage({ peer: ali.peer, rids: [source.rid] }))
    expect(page(sara, ali.peer).history[0]?.quotedMessage?.messageId).toBeUndefined()
    expect(page(ali, sara.peer).history[0]?.quotedMessage).toMatchObject({ messageId: source.rid })
    // With `revoke` the writer takes it from both sides, so his own view of the reply loses the
    // reference too.
    ali.call(rpc.DeleteMessage({ peer: sara.peer, rids: [source.rid], revoke: true }))
    expect(page(ali, sara.peer).history[0]?.quotedMessage?.messageId).toBeUndefined()

    const { peer, groupPeer } = makeGroup(ali, [sara])
    const inside = text(peer, 'x')
    ali.call(inside)
    ali.call(text(omid.peer, 'x', { quotedMessageReference: MessageOutReference({ peer, rid: inside.rid, isForward: true }) }))
    // Reads the origin of the newest message in a chat, so each check must come before anything
    // else is sent there.
    const origin = (who: Account, chat: Peer) => page(who, chat).history[0]?.quotedMessage?.peer
    // The group has no short name yet. Omid is not in it, so he is given the writer's private chat
    // in place of the group.
    expect(origin(omid, ali.peer)).toMatchObject({ type: 'PRIVATE', id: ali.id })
    ali.call(text(peer, 'reply', { quotedMessageReference: MessageOutReference({ peer, rid: inside.rid, isForward: false }) }))
    // Inside the group nothing needs hiding: a member sees the group itself as the place of the
    // quoted message.
    expect(origin(sara, peer)).toMatchObject({ type: 'GROUP', id: peer.id })
    ali.call(groups.EditGroupShortName({ groupPeer, shortName: 'the_office' }))
    // The forward sent earlier now names the group, without being sent again. The place shown thus
    // depends on the group's present state and not on that at the time of forwarding.
    expect(origin(omid, ali.peer)).toMatchObject({ type: 'GROUP', id: peer.id })
    // What its sender can't see it doesn't carry, and arrives all the same.
    ali.call(text(omid.peer, 'words', { quotedMessageReference: MessageOutReference({ peer: sara.peer, rid: 77n, isForward: true }) }))
    expect(page(omid, ali.peer).history[0]).toMatchObject({ message: { text: 'words' }, quotedMessage: undefined })
  })

  test('a post of a channel is sent on in its name, which is all that outsiders get to know', () => {
    const eve = gateway.account('0912 000 0009', 'Eve')
    const { peer, groupPeer } = makeGroup(ali, [sara, omid], 'CHANNEL')
    const post = text(peer, 'Sofas for half the price')
    ali.call(post)
    // The reference is given as the sender sees it. It may point to the channel's post or to a
    // copy that was itself sent on.
    const sendOn = (from: Account, to: Account, seen: { peer: Peer; rid: bigint }) =>
      from.call(text(to.peer, 'Sofas for half the price', { quotedMessageReference: MessageOutReference({ ...seen, isForward: true }) }))
    const origin = (who: Account, from: Account) => page(who, from.peer).history[0]?.quotedMessage
    for (const to of [omid, eve]) sendOn(sara, to, { peer, rid: post.rid })
    // User id 0 together with the channel's title: the post is attributed to the channel, and its
    // writer is not given away.
    const shop = { senderUserId: 0, senderName: 'Office' }
    expect(origin(omid, sara)).toMatchObject({ ...shop, peer: { type: 'GROUP', id: peer.id } })
    // Eve is outside the channel, so she gets the title but the id 0 where Omid, a member, gets
    // the real one.
    expect(origin(eve, sara)).toMatchObject({ ...shop, peer: { id: 0 } })
    // Eve names the message that she has got.
    sendOn(eve, omid, { peer: sara.peer, rid: page(eve, sara.peer).history[0]!.rid })
    // What Eve could not see was not lost on the way through her: the same origin shows its id
    // again to a reader who is in the channel.
    expect(origin(omid, eve)).toMatchObject({ ...shop, peer: { type: 'GROUP', id: peer.id } })
    // Whoever has left it still has the post, and sends it on without an origin.
    ali.call(groups.KickUser({ groupPeer, rid: ++lastRid, user: sara.userPeer }))
    sendOn(sara, eve, { peer, rid: post.rid })
    expect(page(eve, sara.peer).history[0]).toMatchObject({ message: { text: 'Sofas for half the price' }, quotedMessage: undefined })
  })

  test('a deleted account has no name left in what was sent on', () => {
    const source = text(sara.peer, 'hello')
    ali.call(source)
    sara.call(
      text(omid.peer, 'hello', { quotedMessageReference: MessageOutReference({ peer: ali.peer, rid: source.rid, isForward: true }) }),
    )
    // The request for a code comes first; the deletion is then confirmed with the code that the
    // gateway holds.
    ali.call(DeleteAccountSendCode({}))
    ali.call(DeleteAccount({ code: gateway.loginCode }))
    // The id stays, so the forward keeps its shape, but the name is emptied even in a message sent
    // before the deletion.
    expect(page(omid, sara.peer).history[0]?.quotedMessage).toMatchObject({ senderUserId: ali.id, senderName: '' })
  })

  test('a corrected long post sends its readers no word that was taken back; deleted, it takes along the notes that once did', async () => {
    // Both are set inside `seed`, which runs while the gateway starts, and are read after the
    // start was awaited.
    let rid = 0n
    let id = 0
    const write = (body: string) => JsonMessage({ rawJson: JSON.stringify({ dataType: 'longpost', data: { title: 'The bridge', body } }) })
    // A gateway of its own, since the seed has to put an old-style note under the post before
    // anybody signs in.
    const news = await startGateway({
      seed({ scene, sara, daniel }) {
        const channel = scene.group('CHANNEL', 'News', [sara, daniel])
        const parent = scene.send(channel, sara, write('Mr Naderi took a bribe'))
        scene.send(channel, sara, ServiceMessage({ text: 'Changed' }), { parent })
        rid = BigInt(parent.rid)
        id = channel.id
      },
    })
    const [editor, reader] = news.demo.phones.map((phone) => news.account(phone)) as [Account, Account]
    const { peer } = editor.group(id)
    // `withoutAct: false` asks for a note about the change. For a task such a note holds the
    // former content; here it would hand the reader the words that were just taken back.
    editor.call(rpc.UpdateMessage({ peer, rid, updatedMessage: write('It is late'), withoutAct: false }))
    // One update and no 'Message' beside it: the reader hears of the new content and gets no note
    // about the old.
    expect(kinds(reader)).toEqual(['MessageContentChanged'])
    editor.call(rpc.DeleteMessage({ peer, rids: [rid] }))
    expect(page(reader, peer).history.map(({ message }) => message.$)).toEqual(['ServiceMessage'])
    // The step after each test closes just the shared gateway, so this one has to be closed here.
    await news.close()
  })

  test.each<[string, (words: string) => MessageContentUnion]>([
    ['text', (words) => TextMessage({ text: words })],
    ['post', (words) => JsonMessage({ rawJson: JSON.stringify({ dataType: 'longpost', data: { title: 'Budget', body: words } }) })],
  ])('what was taken out of a long %s is gone from the answers to it, however long it is by then', (_, write) => {
    // The telling words stand near the start, where a shortened quotation would still hold them.
    // The filler has 11 characters, so 300 repeats make 3300 and 3000 make 33,000.
    const long = (words: string, times: number) => write(`Notes on the budget. ${words}${'and so on, '.repeat(times)}`)
    const rid = ++lastRid
    ali.call(rpc.SendMessage({ peer: sara.peer, rid, message: long('Negar gets 900. ', 300) }))
    sara.call(text(ali.peer, 'Why?', { quotedMessageReference: MessageOutReference({ peer: ali.peer, rid, isForward: false }) }))
    // Gives a string for either kind of content: the unpacked JSON of a post or the plain text.
    // The same checks then serve both rows.
    const quoted = () => {
      const content = page(ali, sara.peer).history[0]!.quotedMessage!.quotedMessageContent!
      return content.$ === 'JsonMessage' ? jsonOf(content)! : (content as TextMessage).text
    }
    expect(quoted()).toContain('Negar')
    // 299 repeats leave the message about as long as it was; 3000 make it ten times longer. The
    // quotation has to be renewed in both cases, not just when the new text is short.
    for (const times of [299, 3000]) {
      ali.call(rpc.UpdateMessage({ peer: sara.peer, rid, updatedMessage: long('', times) }))
      // The first letter is left out on purpose: the text has 'budget' in its sentence, while a
      // post may be quoted by its title 'Budget'.
      expect(quoted()).toContain('udget')
      expect(quoted()).not.toContain('Negar')
      // With 3000 repeats the source has over 33,000 characters, so this holds only if the
      // quotation is cut.
      expect(quoted().length).toBeLessThan(4000)
    }
  })

  // Each row gives the stored data, the data sent on, and whether the origin survives. A number
  // written as text, an added null and a left-out field count as the same; a changed, added or
  // retyped value does not.
  test.each<[string, object, object, boolean]>([
    ['the same', { title: 'Paint', tags: [1, 2], id: 5 }, { title: 'Paint', tags: [1, 2], id: '5', note: null }, true],
    ['without what a program doesn\u2019t know', { title: 'Paint', tags: [1, 2] }, { title: 'Paint' }, true],
    ['other words', { title: 'Paint' }, { title: 'Steal' }, false],
    ['more words', { title: 'Paint' }, { title: 'Paint', description: 'by night' }, false],
    ['a list for a text', { title: 'Paint' }, { title: ['Paint'] }, false],
  ])('an item that is sent on keeps its origin if it says nothing else: %s', (_, data, sent, isKept) => {
    const source = item(sara.peer, 'note', data)
    ali.call(source)
    const quotedMessageReference = MessageOutReference({ peer: ali.peer, rid: source.rid, isForward: true })
    sara.call(item(omid.peer, 'note', sent, { quotedMessageReference }))
    expect(page(omid, sara.peer).history[0]?.quotedMessage !== undefined).toBe(isKept)
  })

  test('a task of another program whose data are a list can be changed', () => {
    const { peer } = makeGroup(ali, [sara], 'PROJECT')
    // The data are an array where a task normally has an object, so there is no field to read a
    // former title or number from when it is changed.
    const odd = item(peer, 'task', ['x'])
    ali.call(odd)
    ali.call(
      rpc.UpdateMessage({ peer, rid: odd.rid, updatedMessage: JsonMessage({ rawJson: '{"dataType":"task","data":{"_title":"Paint"}}' }) }),
    )
    // Checks for the new title alone, since a task in a project is given a number that the sender
    // did not write.
    expect(texts(sara, peer).at(0)).toContain('Paint')
  })

  test('whoever was taken out of a group reads nothing new there through an answer of his own', () => {
    const { peer, groupPeer } = makeGroup(ali, [sara, omid])
    const source = text(peer, 'salary: soon')
    ali.call(source)
    const reference = { quotedMessageReference: MessageOutReference({ peer, rid: source.rid, isForward: false }) }
    // Each writes the reply into the chat with himself. It lies outside the group, so he still has
    // it after being taken out.
    for (const one of [sara, omid]) one.call(text(one.peer, 'my note', reference))
    // Has to come before the edit: Sara could read the message until now, so its old words are
    // hers to keep, but the next version is not.
    ali.call(groups.KickUser({ groupPeer, rid: ++lastRid, user: sara.userPeer }))
    ali.call(rpc.UpdateMessage({ peer, rid: source.rid, updatedMessage: TextMessage({ text: 'salary: 100' }) }))
    const quoted = (who: Account) => page(who, who.peer).history[0]?.quotedMessage?.quotedMessageContent
    // Her quotation is frozen at what she was allowed to read; Omid, still a member, gets the new
    // amount.
    expect(quoted(sara)).toMatchObject({ text: 'salary: soon' })
    expect(quoted(omid)).toMatchObject({ text: 'salary: 100' })
  })

  test('nor does anybody in what is for the administrators of an open exam, unless he is one or has written it', () => {
    const eve = gateway.account('0912 000 0009', 'Eve')
    const { peer, groupPeer } = makeGroup(ali, [sara, eve], 'EXAM')
    // With a short name the exam can be found by outsiders, which makes Omid's case differ from
    // that in a closed group.
    ali.call(groups.EditGroupShortName({ groupPeer, shortName: 'the_exam' }))
    const source = item(peer, 'submission', { note: 'ill' })
    sara.call(source)
    const quote = { quotedMessageReference: MessageOutReference({ peer, rid: source.rid, isForward: false }) }
    // Ali, an administrator, quotes the submission in four private chats, his own included. The
    // readers thus get it from him without having access to it themselves.
    for (const one of [ali, sara, eve, omid]) ali.call(text(one.peer, 'See', quote))
    ali.call(text(peer, 'See', quote))
    // Only the content is taken from this call. The call itself is not sent, and the edit goes to
    // the rid of the first submission.
    const { message } = item(peer, 'submission', { note: 'pregnant' })
    sara.call(rpc.UpdateMessage({ peer, rid: source.rid, updatedMessage: message }))
    const quoted = (who: Account, chat: Peer) =>
      JSON.parse(jsonOf(page(who, chat).history[0]?.quotedMessage?.quotedMessageContent as JsonMessage)!).data.note
    // In order: the administrator and the writer follow the edit, while the plain member and the
    // outsider keep the version that was quoted to them.
    expect([ali, sara, eve, omid].map((who) => quoted(who, ali.peer))).toEqual(['pregnant', 'pregnant', 'ill', 'ill'])
    // The same holds inside the exam: being a member does not open the newer submission to Eve.
    expect(quoted(eve, peer)).toBe('ill')
  })
})

describe('history', () => {
  test('pages by exclusive bounds in every direction', () => {
    // The clock stands still here, yet the seven messages get different dates, so each date is an
    // exact place to page from.
    const dates = Array.from({ length: 7 }, (_, n) => ali.call(text(sara.peer, `${n}`)).date)
    // Joins the texts in the order received, so '654' shows both which messages came and how they
    // were sorted.
    const load = (loadMode: 'FORWARD' | 'BACKWARD' | 'BOTH', date: number | bigint) => {
      const { history, hasMore } = page(sara, ali.peer, { loadMode, date: BigInt(date), limit: 3 })
      return [history.map(({ message }) => (message as { text: string }).text).join(''), hasMore]
    }
    expect(load('BACKWARD', 2n ** 63n - 1n)).toEqual(['654', true])
    // The bound is the date of message 2, which is itself left out. Just 1 and 0 are older, so the
    // page is not full and nothing more is left.
    expect(load('BACKWARD', dates[2]!)).toEqual(['10', false])
    // Forward from the smallest 64-bit number begins with the oldest, and the page runs upward,
    // against the order of the other two modes.
    expect(load('FORWARD', -(2n ** 63n))).toEqual(['012', true])
    expect(load('FORWARD', dates[4]!)).toEqual(['56', false])
    // Here the message at the bound is included and counts toward the limit of three: one newer,
    // message 3 itself, one older.
    expect(load('BOTH', dates[3]!)).toEqual(['432', true])
  })

  test('threads stay out of a conversation, and belong to the work of a project', () => {
    const said = (type: WireGroupType) => {
      const { peer } = makeGroup(ali, [sara], type)
      const root = text(peer, 'root')
      ali.call(root)
      const child = text(peer, 'child', { parentId: root.rid })
      ali.call(child)
      ali.call(text(peer, 'grandchild', { parentId: child.rid }))
      // No filter, the direct answers to the root, its whole tree, and one message by its id. The
      // last one finds the child in a group too, though the plain history leaves it out there.
      const filters = [{}, { parentIds: [root.rid] }, { parentIds: [root.rid], loadChildren: true }, { randomIds: [child.rid] }]
      // One more than the texts expected below, as the count also takes in an entry that `texts`
      // skips. In a group the two messages of the thread are missing from it.
      expect(ali.call(rpc.HistoryCount({ peer })).value).toBe(type === 'GROUP' ? 2 : 4)
      return filters.map((filter) => texts(sara, peer, filter).join(' '))
    }
    expect(said('GROUP')).toEqual(['root', 'child', 'grandchild child', 'child'])
    expect(said('PROJECT')).toEqual(['grandchild child root', 'child', 'grandchild child', 'child'])
  })

  test('finds items by their kind, and archived ones only when asked', () => {
    const { peer } = makeGroup(ali, [sara], 'PROJECT')
    const [task, list] = [item(peer, 'task', { a: 1 }), item(peer, 'admin_list', { b: 2 })]
    for (const call of [task, list, text(peer, 'words')]) ali.call(call)
    expect(texts(sara, peer, { dataTypes: ['admin_list'] })).toHaveLength(1)
    expect(texts(sara, peer, { notDataType: ['admin_list', 'task'] })).toEqual(['words'])
    // Sending has filled Sara's list, so both are emptied to leave just what archiving causes.
    sara.updates.length = ali.updates.length = 0
    ali.call(rpc.ArchiveMessage({ peer, rids: [task.rid, list.rid] }))
    // Sara had not read the two items, so archiving them changes her unread count and she is told
    // so. Ali wrote them and gets no such update.
    expect([kinds(ali), kinds(sara)]).toEqual([['MessageArchive'], ['MessageArchive', 'MessageReadByMe']])
    expect(texts(sara, peer)).toHaveLength(1)
    // `justArchive` gives the archived ones in place of the others and not in addition: 2, where
    // all together would be 3.
    expect(texts(sara, peer, { justArchive: true })).toHaveLength(2)
  })
})

describe('who sees what', () => {
  // m: the sending member, o: another member, a: the administrator
  test.each<[WireGroupType, string, object, string]>([
    ['GROUP', 'member', {}, 'moa'],
    ['GROUP', 'member', { only: 'o' }, 'mo'],
    ['FORM', 'member', {}, 'ma'],
    ['EXAM', 'member', { only: 'o' }, 'moa'],
    ['SURVEY', 'admin', { forcePublic: true }, 'moa'],
    ['EDUCATION', 'admin', {}, 'moa'],
    ['EDUCATION', 'admin', { only: 'm' }, 'ma'],
    // What a student asked the teachers, who is one of them by now.
    ['EDUCATION', 'admin', { parentId: 5n, forcePublic: false }, 'a'],
    ['EDUCATION', 'admin', { forcePublic: false }, 'moa'],
    ['EDUCATION', 'admin', { parentId: 5n }, 'moa'],
    // Likewise a file that waited longer than its answer.
    [
      'EXAM',
      'admin',
      { parentId: 5n, ext: MapValue({ items: [MapValueItem({ key: 'attachment', value: StringValue({ text: 'file' }) })] }) },
      'a',
    ],
  ])('%s, from %s, %o: %s', (type, from, { only, ...more }: { only?: string }, expected) => {
    // Sara and Omid are both plain members, so a difference between them comes from who sent or
    // who was named.
    const { peer } = makeGroup(ali, [sara, omid], type)
    for (const one of [ali, sara, omid]) one.updates.length = 0
    // The order of the keys matters: the names of those who see the message are joined in it, and
    // the expected strings are written as m, o, a.
    const people = { m: sara, o: omid, a: ali }
    const sender = from === 'admin' ? ali : sara
    // A letter in `only` becomes the id of that person. Where it is missing, spreading undefined
    // adds nothing and the message is for no one in particular.
    sender.call(text(peer, 'x', { ...more, ...(only && { isOnlyForUser: people[only as 'm'].id }) }))
    const sees = Object.entries(people).filter(([, who]) => texts(who, peer).length === 1)
    expect(sees.map(([name]) => name).join('')).toBe(expected)
    // Pushes, the difference and the list of chats keep to the same rule.
    for (const [name, who] of Object.entries(people)) {
      const isTold = who.updates.some((update) => update.$ === 'Message')
      // The sender sees the message but is not pushed a 'Message' on the connection that sent it,
      // so he is left out of this check.
      expect(isTold).toBe(expected.includes(name) && who !== sender)
      const [dialog] = who.call(rpc.LoadDialogs({ minDate: -1, limit: 10 })).dialogs
      // Whoever may not see the text finds the service message before it as the newest one, so the
      // list does not betray that something was written.
      expect(dialog?.message.$).toBe(expected.includes(name) ? 'TextMessage' : 'ServiceMessage')
    }
  })
})

describe('changing', () => {
  test('only those may change a message to whom it belongs', () => {
    // Kind of group, kind of content, and the names of those who may change it, in the order in
    // which they try below.
    const cases: [WireGroupType, string, string][] = [
      ['GROUP', 'TextMessage', 'sara'],
      ['PROJECT', 'JsonMessage', 'sara omid ali'],
      ['FORM', 'JsonMessage', 'sara ali'],
      ['FORUM', 'TextMessage', 'sara'],
    ]
    for (const [type, kind, expected] of cases) {
      // A new group for each row, with Sara as the writer each time and Ali as its administrator.
      const { peer } = makeGroup(ali, [sara, omid], type)
      const sent = kind === 'TextMessage' ? text(peer, 'old') : item(peer, 'note', { old: true })
      sara.call(sent)
      const updatedMessage =
        kind === 'TextMessage' ? TextMessage({ text: 'new' }) : JsonMessage({ rawJson: '{"dataType":"note","data":{}}' })
      const able = { sara, omid, ali }
      // The three try one after the other on the same message. An earlier success changes its
      // content but not whose it is, so it does not spoil the next try.
      const done = Object.entries(able).filter(
        ([, who]) => refusal(() => who.call(rpc.UpdateMessage({ peer, rid: sent.rid, updatedMessage }))) === 'done',
      )
      // The group type is put in front on both sides so that a failure tells which row it was.
      expect(`${type} ${done.map(([name]) => name).join(' ')}`).toBe(`${type} ${expected}`)
    }
  })

  test('nobody changes or takes away what the other one said, nor puts anything beside it', () => {
    const said = text(sara.peer, 'you owe me')
    ali.call(said)
    const [peer, rids] = [ali.peer, [said.rid]]
    const ext = MapValueItem({ key: 'x', value: StringValue({ text: 'paid' }) })
    const tries = [
      rpc.ArchiveMessage({ peer, rids }),
      rpc.UpdateMessage({ peer, rid: said.rid, updatedMessage: TextMessage({ text: 'I owe you' }) }),
      rpc.AddMessageExt({ peer, rid: said.rid, ext }),
    ]
    expect(tries.map((call) => refusal(() => sara.call<unknown>(call)))).toEqual(tries.map(() => 'NO_PERMISSION'))
    // She may ask to revoke what Ali wrote, and the call goes through, but it clears just her own
    // side, as the next line shows.
    sara.call(rpc.DeleteMessage({ peer, rids, revoke: true }))
    expect([texts(ali, sara.peer), texts(sara, peer)]).toEqual([['you owe me'], []])
  })

  test('tasks are numbered within their group; editors need not know, and the change is told under the task', () => {
    const { peer } = makeGroup(ali, [sara], 'PROJECT')
    // JSON.stringify can't write this id from a number without rounding, so it is put in as text.
    // The first "x" with quotes is the id's value.
    const long = JSON.stringify({ dataType: 'task', data: { id: 'x', _title: 'y'.repeat(5000) } }).replace('"x"', '9223372036854775807')
    // Sent packed, with `rawJson` left blank, so the gateway has to unpack the item before it can
    // number it.
    const packed = JsonMessage({ rawJson: '', compress: 'gz', rawBytes: new Uint8Array(gzipSync(long)) })
    ali.call(item(peer, 'task', { _title: 'one' }))
    const second = rpc.SendMessage({ peer, rid: ++lastRid, message: packed })
    sara.call(second)
    // The number goes in right after the opening brace and the rest stays letter for letter, the
    // long id included. Reading and rewriting the JSON would have rounded that id. It is 2 because
    // the first task took 1.
    expect(texts(ali, peer)[0]).toBe(long.replace('"data":{', '"data":{"num":2,'))
    // The writer's own device learns the number too.
    expect(sara.updates.at(-1)).toMatchObject({ $: 'MessageContentChanged', rid: second.rid })

    sara.updates.length = 0
    // Leaves out the number, as an editor that does not know of it would; the stored task must
    // keep its 2 all the same.
    const updatedMessage = JsonMessage({ rawJson: '{"dataType":"task","data":{"_title":"short"}}' })
    ali.call(rpc.UpdateMessage({ peer, rid: second.rid, updatedMessage, withoutAct: false }))
    // Exactly two updates in this order: the changed task, then a note whose parent is the task
    // and which holds the former content.
    expect(sara.updates).toMatchObject([
      { $: 'MessageContentChanged', modifierUserId: ali.id, message: { rawJson: '{"dataType":"task","data":{"num":2,"_title":"short"}}' } },
      {
        $: 'Message',
        parentId: second.rid,
        message: { ext: { $: 'ServiceExAct', who: ali.id, before: expect.stringContaining('"num":2') } },
      },
    ])
    sara.updates.length = 0
    // The same change without `withoutAct`: left out, it means that no note is written.
    ali.call(rpc.UpdateMessage({ peer, rid: second.rid, updatedMessage }))
    expect(kinds(sara)).toEqual(['MessageContentChanged'])
  })

  test('deleting: for oneself, for both, in a group for all; unknown ids are fine', () => {
    const [mine, both] = [text(sara.peer, 'mine'), text(sara.peer, 'both')]
    ali.call(mine)
    ali.call(both)
    sara.updates.length = 0
    // The id 77n belongs to no message. It must neither fail the call nor keep the other id from
    // being deleted.
    ali.call(rpc.DeleteMessage({ peer: sara.peer, rids: [mine.rid, 77n] }))
    expect([texts(ali, sara.peer), texts(sara, ali.peer), kinds(sara)]).toEqual([['both'], ['both', 'mine'], []])
    ali.call(rpc.DeleteMessage({ peer: sara.peer, rids: [both.rid], revoke: true }))
    expect([texts(sara, ali.peer), kinds(sara)]).toEqual([['mine'], ['MessageDelete']])
    // Her device may not have known it any more, nor that it was unread.
    ali.call(text(sara.peer, 'more'))
    sara.updates.length = 0
    // 'mine' and 'more' are both unread for her, so deleting the first brings the count from 2 to
    // 1.
    sara.call(rpc.DeleteMessage({ peer: ali.peer, rids: [mine.rid] }))
    expect(sara.updates).toMatchObject([{ $: 'MessageReadByMe', unreadCounter: 1 }])
    // What is gone for her already counts no second time.
    const last = text(sara.peer, 'last')
    ali.call(last)
    sara.call(rpc.DeleteMessage({ peer: ali.peer, rids: [last.rid] }))
    sara.updates.length = 0
    // Revoking reaches Sara's side too, but she has already deleted this one there, so she gets
    // neither a deletion nor a new count.
    ali.call(rpc.DeleteMessage({ peer: sara.peer, rids: [last.rid], revoke: true }))
    expect(kinds(sara)).toEqual([])

    const { peer } = makeGroup(ali, [sara, omid])
    const said = text(peer, 'said')
    sara.call(said)
    // Omid is neither the writer nor an administrator.
    expect(refusal(() => omid.call(rpc.DeleteMessage({ peer, rids: [said.rid], revoke: true })))).toBe('NO_PERMISSION')
    // A group has one copy for everybody, so `revoke: false` does not limit the deletion to Sara
    // as it would in a private chat.
    sara.call(rpc.DeleteMessage({ peer, rids: [said.rid], revoke: false }))
    expect(texts(omid, peer)).toEqual([])
  })
})

test('dialogs whose newest messages are long come in shorter pages', () => {
  // Random bytes hardly shrink when packed. In base64 each picture has about 667,000 characters,
  // so four dialogs come to some 2.7 million.
  const picture = randomBytes(500_000).toString('base64')
  for (let n = 0; n < 4; n++) ali.call(item(makeGroup(ali, [], 'PROJECT').peer, 'task', { picture }))
  const found = new Set<number>()
  const load = () => {
    // A group is named in this list by its id plus 2^32. What was found so far is skipped, so each
    // call brings further dialogs.
    const skipUIds = [...found].map((id) => BigInt(id) + 2n ** 32n)
    const { dialogs, zippedBody } = ali.call(rpc.LoadDialogs({ minDate: -1, limit: 10, zip: true, skipUIds }))
    // The answer may come packed. It then holds a whole encoded answer of the same type, whose
    // dialogs are read instead of the outer ones.
    return zippedBody ? decode(rpc.LoadDialogs.answer, new Uint8Array(gunzipSync(zippedBody))).dialogs : dialogs
  }
  // Ends at the first empty page, which shows that no dialog was left out for being long. Inside
  // this loop `page` is the list of dialogs and hides the helper of that name.
  for (let page = load(); page.length > 0; page = load()) for (const { peer } of page) found.add(peer.id)
  expect(found.size).toBe(4)
})

test('an item is as long as its unpacked text: pages are measured by it, and nothing over a megabyte is taken', () => {
  const { peer } = makeGroup(ali, [sara], 'PROJECT')
  // Blanks pack into very little, so limits measured on the packed bytes would let these items
  // through. Just the unpacked length can explain the results below.
  const blanks = (length: number) => {
    const rawBytes = new Uint8Array(gzipSync(JSON.stringify({ dataType: 'task', data: { _description: ' '.repeat(length) } })))
    return rpc.SendMessage({ peer, rid: ++lastRid, message: JsonMessage({ rawJson: '', compress: 'gz', rawBytes }) })
  }
  // Taken before anything is sent, so that the difference below has to bring all five items.
  const { seq, state } = sara.call(GetState({}))
  for (let n = 0; n < 5; n++) ali.call(blanks(400_000))
  expect(refusal(() => ali.call(blanks(1_100_000)))).toBe('CONTENT_TOO_LONG')
  // A text of one letter with 1001 mentions: its length is not in the words, so the mentions need
  // a limit of their own.
  const mentions = Array.from({ length: 1001 }, () => sara.id)
  expect(refusal(() => ali.call(rpc.SendMessage({ peer, rid: ++lastRid, message: TextMessage({ text: 'x', mentions }) })))).toBe(
    'CONTENT_TOO_LONG',
  )
  // Two items have about 800,000 characters and a third would make 1,200,000, so the page ends at
  // two although the limit allows 20.
  expect(page(sara, peer)).toMatchObject({ hasMore: true, history: { length: 2 } })
  expect(sara.call(GetDifference({ seq, state }))).toMatchObject({ needMore: true, updates: { length: 2 } })
})

test('a search among long items finds what fits into its answer', () => {
  const { peer } = makeGroup(ali, [], 'PROJECT')
  const picture = randomBytes(500_000).toString('base64')
  for (let n = 0; n < 4; n++) ali.call(item(peer, 'task', { title: `plan ${n}`, picture }))
  // Asked with a capital letter while the titles are written small, so letter case must not
  // matter.
  const andQuery = [SearchPeerCondition({ peer }), SearchPieceText({ query: 'Plan' })]
  const found = ali.call(MessageSearch({ query: SearchAndCondition({ andQuery }) }))
  expect(found.searchResults.length).toBeGreaterThan(0)
  // The four items have about 2.7 million characters together, so the answer can't hold them all
  // and has to stop earlier.
  expect(encode(MessageSearchResponse, found).length).toBeLessThan(2_000_000)
  // The search within one chat still counts all four.
  expect(ali.call(SearchInDialog({ peer, phrase: 'plan', offset: 0, limit: 20 })).count).toBe(4)
})

test('items are found by what they say, also those that an older version has stored', async () => {
  // The shared gateway was started without a folder. This test needs one that outlives a restart,
  // so it closes that gateway and starts its own.
  await gateway.close()
  const data = mkdtempSync(path.join(tmpdir(), 'gateway-'))
  const start = async () => {
    gateway = await startGateway({ data })
    ali = gateway.account('0912 000 0001', 'Ali')
  }
  await start()
  const { peer } = makeGroup(ali, [], 'WORKGROUP')
  // Entities, tags and a link in one text: the words a reader sees should be found, the address
  // inside the tag should not.
  const body = '<p>Parental&nbsp;leave</p><p>R&amp;D <a href="https://secret.example">asks</a></p>'
  ali.call(item(peer, 'task', { _title: 'برچسب زدن', _description: 'sixty boxes' }))
  ali.call(item(peer, 'longpost', { title: 'Rules', body }))
  ali.call(item(peer, 'contact', { contact: { name: 'Carpenter', phones: ['+989123456789'], emails: ['wood@example.org'] } }))
  ali.call(item(peer, 'location', { location: { latitude: 1, longitude: 2, street: 'Riverside Road', place: 'Isfahan' } }))
  ali.call(item(peer, 'transaction', { title: 'Glue', amount: '18400000' }))
  const found = (phrase: string) =>
    ali.call(SearchInDialog({ peer, phrase, offset: 0, limit: 20 })).items.map(({ contentType }) => contentType)
  // Each phrase with the kinds it should find. '#1' is the task's number, '0912 345 6789' must
  // match the number stored with +98, and '18,400,000' the amount stored without commas.
  const expected = {
    ...{ 'برچسب زدن': ['task'], 'sixty boxes': ['task'], '#1': ['task'], 'parental leave': ['longpost'], 'r&d asks': ['longpost'] },
    ...{ 'secret.example': [], carpenter: ['contact'], '0912 345 6789': ['contact'], 'wood@example': ['contact'], riverside: ['location'] },
    ...{ '18,400,000': ['transaction'] },
  }
  const all = () => Object.fromEntries(Object.keys(expected).map((phrase) => [phrase, found(phrase)]))
  expect(all()).toEqual(expected)

  await gateway.close()
  // The gateway is closed first, so nothing else works on the data while they are changed by hand.
  const store = new Store(data)
  store.run("UPDATE messages SET text = 'title'")
  // Makes the folder look as if its summaries had not been written yet. Without this the next
  // start has no reason to build them again, and the texts would stay 'title'.
  store.run("DELETE FROM meta WHERE key = 'summaries'")
  store.close()
  await start()
  // The same phrases find the same items, so the searchable texts were rebuilt from the stored
  // messages themselves.
  expect(all()).toEqual(expected)
  // Closed before its folder is removed. The step after the test closes the same gateway once
  // more.
  await gateway.close()
  rmSync(data, { recursive: true })
})

test('one person gives a message only so many reactions', () => {
  const said = text(sara.peer, 'hello')
  ali.call(said)
  // Both react to one message, but each has to name the chat by its other side.
  const react = (who: Account, code: string) => rpc.MessageSetReaction({ peer: who === ali ? sara.peer : ali.peer, rid: said.rid, code })
  const given = Array.from({ length: 100 }, (_, n) => refusal(() => sara.call(react(sara, `👍${n}`)))).filter((answer) => answer === 'done')
  // A hundred different codes are tried, and those beyond the sixtieth are refused.
  expect(given).toHaveLength(60)
  expect(refusal(() => ali.call(react(ali, '👍1')))).toBe('done')
  // One code is too short and one, with 33 characters, too long.
  for (const code of ['', 'x'.repeat(33)]) expect(refusal(() => ali.call(react(ali, code)))).toBe('REACTION_INVALID')
  // Ali's reaction uses a code that Sara has given already, so it joins that entry and the number
  // stays at 60 instead of 61.
  expect(page(sara, ali.peer).history[0]?.reactions).toHaveLength(60)
})

test('whoever wants messages from contacts only gets none from others, until she has written to them', () => {
  const wish = (value?: string) => sara.call(EditParameter({ key: 'account.chat.just_contacts.enabled', value }))
  wish('true')
  sara.call(people.AddContact({ uid: omid.id, accessHash: omid.userPeer.accessHash }))
  const write = (who: Account) => refusal(() => who.call(text(sara.peer, 'Hello')))
  // Ali is no contact and is refused, Omid is one, and Sara may write to herself without having
  // herself as a contact.
  expect([write(ali), write(omid), write(sara)]).toEqual(['USER_IS_BLOCKED', 'done', 'done'])
  // Her own message opens the chat for Ali; she does not add him as a contact.
  sara.call(text(ali.peer, 'Hello'))
  expect(write(ali)).toBe('done')
})

test('what stands beside a message fills no page of the history', () => {
  const entry = (letters: number) => MapValueItem({ key: 'x', value: StringValue({ text: 'x'.repeat(letters) }) })
  expect(refusal(() => ali.call(text(sara.peer, 'x', { ext: MapValue({ items: [entry(900_000)] }) })))).toBe('CONTENT_TOO_LONG')
  ali.call(text(sara.peer, 'x'))
  // `lastRid` is still the id of the short message just sent. Adding to it later must meet the
  // same limit as sending the value along.
  expect(refusal(() => ali.call(rpc.AddMessageExt({ peer: sara.peer, rid: lastRid, ext: entry(900_000) })))).toBe('CONTENT_TOO_LONG')
})

test('only its writer and administrators set something beside a message of a group, and nobody who may read it', () => {
  const { peer } = makeGroup(ali, [sara, omid])
  const said = text(peer, 'x')
  sara.call(said)
  const set = (who: Account, key: string) =>
    refusal(() => who.call(rpc.AddMessageExt({ peer, rid: said.rid, ext: MapValueItem({ key, value: StringValue({ text: 'x' }) }) })))
  // Omid can read the message, but he is neither its writer nor an administrator.
  expect([ali, sara, omid].map((who) => set(who, 'x'))).toEqual(['done', 'done', 'NO_PERMISSION'])
  // Tried by Ali, who may set other keys here, so it is the key and not the person that is
  // refused.
  expect(['is-public', 'receiver-id'].map((key) => set(ali, key))).toEqual(['KEY_RESERVED', 'KEY_RESERVED'])
})

test('an endless phrase is not searched for: everybody else would wait', () => {
  // 600,000 characters, given to both ways of searching, since each has to refuse it by itself.
  const phrase = 'hello '.repeat(100_000)
  expect(refusal(() => ali.call(SearchInDialog({ peer: sara.peer, phrase, offset: 0, limit: 5 })))).toBe('TEXT_TOO_LONG')
  const query = SearchAndCondition({ andQuery: [SearchPeerCondition({ peer: sara.peer }), SearchPieceText({ query: phrase })] })
  expect(refusal(() => ali.call(MessageSearch({ query })))).toBe('TEXT_TOO_LONG')
})

test('read marks reach the writer once, clear the count, and never run ahead of the clock', () => {
  ali.call(text(sara.peer, '1'))
  ali.call(text(sara.peer, '2'))
  const dialog = (who: Account) => who.call(rpc.LoadDialogs({ minDate: -1, limit: 10 })).dialogs[0]
  expect(dialog(sara)?.unreadCount).toBe(2)
  // Time moves on so that the marks below lie after both messages.
  now += 100
  sara.call(rpc.MessageReceived({ peer: ali.peer, date: now }))
  expect(dialog(ali)?.state).toBe('RECEIVED')
  // This mark lies far in the future and is cut back to the present. The next one then brings
  // nothing new, which is why Ali hears of one reading and not of two.
  sara.call(rpc.MessageRead({ peer: ali.peer, date: now + 1_000_000 }))
  sara.call(rpc.MessageRead({ peer: ali.peer, date: now }))
  expect(kinds(ali)).toEqual(['MessageReceived', 'MessageRead'])
  expect([dialog(sara)?.unreadCount, dialog(ali)?.state]).toEqual([0, 'READ'])
  now += 100
  ali.call(text(sara.peer, '3'))
  // Had the mark been kept as sent, this later message would have counted as read at once.
  expect(dialog(sara)?.unreadCount).toBe(1)
  // In the same millisecond, so that its date is ahead of the clock.
  const { date } = ali.call(text(sara.peer, '4'))
  // A date handed out by the gateway itself has to work as a mark even though it is ahead of the
  // clock; cutting it to the present would leave the message unread.
  sara.call(rpc.MessageReceived({ peer: ali.peer, date }))
  expect(dialog(ali)?.state).toBe('RECEIVED')
  sara.call(rpc.MessageRead({ peer: ali.peer, date }))
  expect([dialog(sara)?.unreadCount, dialog(ali)?.state]).toEqual([0, 'READ'])
})

test('every device counts all changes of its account without a hole, and the difference brings the same', () => {
  // The same number as Sara's, so this is a second device of her account. It makes no calls until
  // the end and learns of the changes from pushes alone.
  const phone = gateway.account('0912 000 0002')
  const { peer, groupPeer } = makeGroup(sara, [ali, omid], 'PROJECT')
  const task = item(peer, 'task', { a: 1 }, { ext: { $: 'MapValue', items: [] } })
  // The place from which the second device later asks for what it missed; creating the group lies
  // before it.
  const start = sara.call(GetState({}))
  for (const call of [
    task,
    text(ali.peer, 'hi'),
    text(peer, 'public', { forcePublic: true }),
    rpc.UpdateMessage({
      peer,
      rid: task.rid,
      updatedMessage: JsonMessage({ rawJson: '{"dataType":"task","data":{}}' }),
      withoutAct: false,
    }),
    rpc.MessageSetReaction({ peer, rid: task.rid, code: '👍' }),
    rpc.MessageRead({ peer, date: now + 5 }),
    rpc.FavouriteDialog({ peer }),
    groups.EditGroupTitle({ groupPeer, rid: 1n, title: 'New' }),
    groups.KickUser({ groupPeer, rid: 2n, user: omid.userPeer }),
    rpc.ClearChat({ peer: ali.peer }),
    rpc.DeleteMessage({ peer, rids: [task.rid] }),
  ]) {
    // The list mixes calls with different answers, which no single type fits, hence the cast.
    // Their order matters: the task is sent first, used by the later calls, and deleted last.
    sara.call(call as never)
    // Something from another account after each call, so incoming and own changes share one row of
    // numbers.
    ali.call(text(sara.peer, 'between'))
  }
  const { seq } = sara.call(GetState({}))
  const all = Array.from({ length: seq }, (_, n) => n + 1)
  for (const device of [sara, phone]) {
    const heard = new Set(device.seqs)
    // Lists the numbers that a device has not heard, so a failure shows where the hole is. Sara's
    // own calls have to be counted on the calling device as well.
    expect(all.filter((one) => !heard.has(one))).toEqual([])
  }
  const missed = phone.call(GetDifference({ seq: start.seq, state: start.state }))
  // One update for each number since the start. If a change took a number but left no update, the
  // two would differ.
  expect(missed.updates).toHaveLength(seq - start.seq)
  expect([missed.seq, missed.needMore]).toEqual([seq, false])
  // A number ahead of the account can't be answered with a difference, as the gateway knows of no
  // such change.
  expect(refusal(() => phone.call(GetDifference({ seq: seq + 1, state: new Uint8Array() })))).toBe('SEQUENCE_EXPIRED')
})

test('a device that has heard other changes under the same number is told that older data were put back', () => {
  now += 5
  sara.call(text(ali.peer, 'one'))
  const { seq, state } = sara.call(GetState({}))
  // The state after 'two', asked about below together with the number from before it.
  const before = sara.call(text(ali.peer, 'two')).state
  const ask = (state: Uint8Array) => sara.call(GetDifference({ seq, state })).updates.length
  // The last three are from an older gateway, and from devices that ended while they stored the two.
  for (const known of [state, state.slice(0, 2), new Uint8Array(), before]) expect(ask(known)).toBe(1)
  // `with` makes a copy with the lowest bit of the last byte turned over. The result has the right
  // length but belongs to no history that this account has had.
  const other = state.with(-1, state.at(-1)! ^ 1)
  expect(() => ask(other)).toThrow('SEQUENCE_EXPIRED: DATA_PUT_BACK')
})

test('a mention gets nobody to know strangers, and knowing somebody is not having their number', () => {
  const eve = gateway.account('0912 000 0009', 'Eve')
  const mentions = [ali.id, sara.id, omid.id]
  const note = rpc.SendMessage({ peer: eve.peer, rid: ++lastRid, message: TextMessage({ text: 'me', mentions }) })
  eve.call(note)
  // Eve has met none of the three, so both the mentions and the people sent along with the history
  // must leave them out. Otherwise a guessed id would be enough to look somebody up.
  expect(page(eve, eve.peer)).toMatchObject({ users: [{ id: eve.id }], history: [{ message: { mentions: [] } }] })
  // The same through an edit, which would else be a way around the check at sending.
  eve.call(rpc.UpdateMessage({ peer: eve.peer, rid: note.rid, updatedMessage: TextMessage({ text: 'me', mentions }) }))
  expect(page(eve, eve.peer).users).toHaveLength(1)

  // Sharing a group is what makes Ali and Sara known to Eve. Omid is not in it and stays out of
  // the mentions below.
  const { peer } = makeGroup(ali, [sara, eve])
  eve.call(rpc.SendMessage({ peer, rid: ++lastRid, message: TextMessage({ text: 'all', mentions }) }))
  expect(page(sara, peer).history[0]!.message).toMatchObject({ mentions: [ali.id, sara.id] })
  // Whom she has met there she may name elsewhere, too: also below a picture, but nobody else.
  const { uploadKey } = eve.call(GetFileUploadUrl({ expectedSize: 0 }))
  // An empty file will do: the test needs a valid file id with its access hash and not the
  // content.
  const { fileId, accessHash } = eve.call(CommitFileUpload({ uploadKey, fileName: 'x' })).fileLocation
  const caption = TextMessage({ text: 'all', mentions })
  const message = DocumentMessage({ fileId, accessHash, fileSize: 0, name: 'x', mimeType: '', caption })
  eve.call(rpc.SendMessage({ peer: eve.peer, rid: ++lastRid, message }))
  expect(page(eve, eve.peer).history[0]!.message).toMatchObject({ caption: { mentions: [ali.id, sara.id] } })
  // Counts the ways of contact that Eve is shown for Sara.
  const numbers = () => eve.call(people.LoadFullUsers({ userPeers: [sara.userPeer] })).fullUsers[0]!.contactInfo.length
  eve.call(people.AddContact({ uid: sara.id, accessHash: sara.peer.accessHash }))
  expect(numbers()).toBe(0)
  // Now Eve gives the number herself, so showing it to her tells her nothing new.
  eve.call(people.AddContact({ uid: sara.id, accessHash: sara.peer.accessHash, phoneNumber: 9120000002n }))
  expect(numbers()).toBe(1)
})

test('a client that asks for what it may not gets an error and changes nothing', () => {
  const { peer, groupPeer } = makeGroup(ali, [sara])
  // Looks like a piece of SQL and has to be stored as plain words; the last check of this test
  // reads it back unchanged.
  const said = text(peer, "'; DROP TABLE messages; --")
  ali.call(said)
  const guessed = { ...sara.peer, accessHash: 5n }
  const before = sara.call(GetState({})).seq
  // Functions and not finished calls, so that each one runs inside `refusal` and its error is
  // caught there.
  const cases: [() => unknown, string][] = [
    [() => omid.call(text(peer, 'x')), 'GROUP_NOT_FOUND'],
    [() => page(omid, peer), 'GROUP_NOT_FOUND'],
    [() => omid.call(groups.LoadMembers({ group: groupPeer, limit: 10 })), 'GROUP_NOT_FOUND'],
    [() => sara.call(text({ ...peer, accessHash: 3n }, 'x')), 'GROUP_NOT_FOUND'],
    [() => omid.call(text(guessed, 'x')), 'USER_NOT_FOUND'],
    [() => omid.call(text({ ...sara.peer, accessHash: 0n }, 'x')), 'USER_NOT_FOUND'],
    [() => sara.call(groups.DeleteGroup({ groupPeer })), 'NO_PERMISSION'],
    [() => sara.call(groups.KickUser({ groupPeer, rid: 1n, user: ali.userPeer })), 'NO_PERMISSION'],
    [() => sara.call(rpc.SendMessage({ peer, rid: said.rid, message: TextMessage({ text: 'x' }) })), 'RANDOM_ID_TAKEN'],
    [() => sara.call(rpc.SendMessage({ peer, rid: ++lastRid, message: { $: 'ServiceMessage', text: 'left' } })), 'CONTENT_INVALID'],
    [() => sara.call(text({ ...peer, type: 'ENCRYPTEDPRIVATE' }, 'x')), 'PEER_INVALID'],
    [() => ali.call(rpc.UpdateMessage({ peer, rid: said.rid, updatedMessage: item(peer, 'note', {}).message })), 'NO_PERMISSION'],
  ]
  for (const [run, tag] of cases) expect(refusal(run)).toBe(tag)
  // None of the refused calls may have used up a number in Sara's row of changes.
  expect(sara.call(GetState({})).seq).toBe(before)
  expect(texts(sara, peer)).toEqual(["'; DROP TABLE messages; --"])
})

test('the longest message with the longest answer to it, in a group with the longest settings, still reaches everybody', () => {
  const { peer, groupPeer } = makeGroup(omid, [ali])
  // With 590,000 letters this stays below the size that is refused beside a message, and it makes
  // the group itself heavy wherever it is sent along.
  const ext = (key: string) => MapValueItem({ key, value: StringValue({ text: 'x'.repeat(590_000) }) })
  omid.call(groups.AddGroupExt({ groupPeer, rid: ++lastRid, ext: ext('a') }))
  let { seq = 0 } = ali.call(GetState({}))
  const words = 'y'.repeat(890_000)
  omid.call(text(peer, words))
  // The reference is worked out before `text` raises the counter, so `lastRid` is still the id of
  // the message above.
  omid.call(text(peer, words, { quotedMessageReference: MessageOutReference({ peer, rid: lastRid, isForward: false }) }))
  const size = (answer: Parameters<typeof encode>[0], value: unknown) => encode(answer, value as never).length
  // The two messages alone have 1,780,000 letters. The quotation and the group's settings come on
  // top, so something has to be shortened or left out to stay below the bound.
  expect(size(rpc.LoadHistory.answer as never, page(ali, peer))).toBeLessThan(2_090_000)
  // Follows the difference to its end. A single part over the bound would fail, and so would a
  // gateway that stopped with nothing sent and `needMore` still set, as the loop would not finish.
  for (let isMore = true; isMore; ) {
    const missed = ali.call(GetDifference({ seq, state: new Uint8Array() }))
    expect(size(GetDifference.answer as never, missed)).toBeLessThan(2_090_000)
    seq = missed.seq!
    isMore = missed.needMore === true
  }
})
