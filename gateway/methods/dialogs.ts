/*
 * Serves a user's list of chats and keeps what the user did with each: read, received, seen,
 * favoured, archived, cleared or deleted. A dialogs row belongs to one user and one chat, while
 * messages are shared, so emptying a chat changes only one's own row. For a page, listDialogs
 * picks the rows, dialogRecord adds the newest message and the unread count, and withNames cuts
 * the page to size and adds the users and groups it mentions. Reading, receiving and seeing are
 * also told to those who wrote the messages.
 */
import { DialogsOrder, Int, Seq } from '../../engine/schema/answers'
import { encode } from '../../engine/schema/codec'
import * as rpc from '../../engine/schema/messages'
import { Dialog, DialogGroup, DialogShort, type OutPeer, TextMessage } from '../../engine/schema/structs'
import * as update from '../../engine/schema/updates'
import { namedIn, own, positionOf, tell, tellMyOthers } from '../changes'
import { chatOfKey, type DialogRow, dialogOf, groupKey, namedChat, openDialog, pairKey, peerSeenBy, VISIBLE, viewOf } from '../chats'
import { hiddenSize } from '../contents'
import { groupsSeenBy } from '../groups'
import { on } from '../handlers'
import { LEFT, openChildren } from '../membership'
import { contentFor, lastMessage, othersMarks, stateOfMessage, unreadOf } from '../messages'
import { usersSeenBy } from '../people'
import { type Context, fitting } from '../service'
import { listed } from '../store'

/**
 * The most rows of one page, whatever the client asks for.
 */
const LONGEST_PAGE = 100
/** Groups stand above all numbers of people. */
const GROUPS_FROM = 2 ** 32

// Whoever left a group hears nothing more of it, though its dialog may still stand here.
const inList = `user = ?1 AND is_gone = 0 AND is_archived = ?2
  AND (is_group = 0 OR EXISTS (SELECT 1 FROM members WHERE grp = dialogs.peer AND members.user = ?1))`

// ---- The list -------------------------------------------------------------------------------------------------------

function listDialogs(context: Context, isArchived: boolean, skip: readonly bigint[], offset: number, limit: number): DialogRow[] {
  // People and groups may have the same number, so skip tells them apart by an offset: person 5 is
  // 5, group 5 is 4294967296 + 5 = 4294967301. Chats are sorted by their newest message, then by
  // key, so that equal dates keep a fixed order between pages. The limit is held within 0 and 100,
  // as SQLite takes a negative one for no limit at all.
  return context.store.all<DialogRow>(
    `SELECT * FROM dialogs WHERE ${inList} AND peer + is_group * ${GROUPS_FROM} NOT IN (SELECT value FROM json_each(?3))
     ORDER BY (SELECT max(date) FROM messages WHERE messages.chat = dialogs.chat) DESC, chat LIMIT ?4 OFFSET ?5`,
    context.me,
    isArchived,
    listed(skip),
    Math.min(Math.max(limit, 0), LONGEST_PAGE),
    offset,
  )
}

function dialogRecord({ service, me }: Context, row: DialogRow): Dialog {
  const chat = chatOfKey(service, row.chat, me)
  // May be missing, for instance after clearing. The record then has an empty text, sender 0 and
  // the date of clearing, so the dialog keeps its place in time.
  const last = lastMessage(service, me, chat)
  // Counted from the user's own read mark.
  const unread = unreadOf(service, me, chat, row.read)
  return Dialog({
    peer: peerSeenBy(row.chat, me),
    unreadCount: unread.count,
    sortDate: lastMessage(service, me, chat, LEFT)?.date ?? row.cleared,
    senderUid: last?.sender ?? 0,
    rid: BigInt(last?.rid ?? 0),
    date: last?.date ?? row.cleared,
    message: last ? contentFor(service, last, me) : TextMessage({ text: '' }),
    state: last && stateOfMessage(last, me, othersMarks(service, row.chat, me)),
    firstUnreadDate: unread.first,
    unseenCount: 0,
    lastReadAt: row.read || undefined,
  })
}

/** As many of these dialogs as fit into an answer with their newest messages, and whom they name. */
function withNames(context: Context, rows: DialogRow[]) {
  const all = rows.map((row) => dialogRecord(context, row))
  // Measured by the encoded size plus what hiddenSize reports for the message, so fewer dialogs
  // than rows may come out. Names are collected only afterwards, from those that stay.
  const dialogs = fitting(all, (dialog) => encode(Dialog, dialog).length + hiddenSize(dialog.message))
  const named = namedIn({ dialogs })
  // What lies open under a network is shown to its members before they join.
  for (const child of openChildren(context.service, named.groups)) named.groups.add(child)
  return {
    dialogs,
    users: usersSeenBy(context.service, context.me, named.users),
    groups: groupsSeenBy(context.service, context.me, named.groups),
  }
}

const loadArchived = on(rpc.LoadArchived, (context, request) => {
  // The client hands back the offset as text in bytes. Empty or unreadable bytes parse to NaN and
  // become 0, as does a negative number.
  const offset = Math.max(0, Number.parseInt(new TextDecoder().decode(request.nextOffset), 10) || 0)
  const page = withNames(context, listDialogs(context, true, [], offset, request.limit))
  // Counts what was really sent, not the limit: from offset 20 with 50 asked for and 30 fitting,
  // the next page starts at 50.
  const next = offset + page.dialogs.length
  // Looks for one more row to learn whether the list ends here. An empty page ends it too, or the
  // client would ask for the same offset again and again.
  const isLast = page.dialogs.length === 0 || listDialogs(context, true, [], next, 1).length === 0
  return rpc.LoadArchived.answer({ ...page, nextOffset: isLast ? undefined : new TextEncoder().encode(`${next}`) })
})

/** The list in its sections, with what is unread. */
function sections(context: Context): DialogGroup[] {
  // The placeholders of inList are ?1 for the user and ?2 for archived, so the arguments must come
  // in this order. Archived chats are left out.
  const rows = context.store.all<DialogRow>(`SELECT * FROM dialogs WHERE ${inList}`, context.me, false)
  const section = (title: string, key: string, some: DialogRow[]) =>
    DialogGroup({
      title,
      key,
      dialogs: some.map((row) => {
        const { peer, unreadCount, sortDate } = dialogRecord(context, row)
        return DialogShort({ peer, counter: unreadCount, date: sortDate })
      }),
    })
  // Both sections are sent even when empty, and each row falls into exactly one of them.
  return [
    section(
      'Favourites',
      'favourites',
      rows.filter((row) => row.favourite),
    ),
    section(
      'Recents',
      'recents',
      rows.filter((row) => !row.favourite),
    ),
  ]
}

function favour(context: Context, peer: OutPeer, isFavourite: boolean) {
  const { key } = namedChat(context, peer)
  // Comes before the update, which would change nothing if the user had no row for this chat.
  openDialog(context.service, context.me, key)
  context.store.run('UPDATE dialogs SET favourite = ? WHERE user = ? AND chat = ?', isFavourite, context.me, key)
  // Read after the update, so the same new order goes into the answer and into the change.
  const groups = sections(context)
  return DialogsOrder({ ...own(context, update.ChatGroupsChanged({ dialogs: groups })), groups })
}

/** Empties one's own view of a chat. Nobody needs to be inside any more: the interface leaves and deletes in one go. */
function forget(context: Context, peer: OutPeer, isGone: boolean) {
  // Builds the key from the peer alone rather than through namedChat, which lets somebody who has
  // left the group still remove it.
  const key = peer.type === 'GROUP' ? groupKey(peer.id) : pairKey(context.me, peer.id)
  // Nothing to empty: the answer is just the present position, and no change is recorded.
  if (!dialogOf(context.service, context.me, key)) return Seq(positionOf(context.service, context.me))
  // Both marks only ever rise. Clearing a deleted chat doesn't bring it back, and cleared moves up
  // to the newest message, say from 500 to 900. In a chat without messages coalesce supplies 0,
  // because SQLite's max of several values is NULL as soon as one is.
  context.store.run(
    `UPDATE dialogs SET is_gone = max(is_gone, ?3), cleared = max(cleared, coalesce((SELECT max(date) FROM messages WHERE messages.chat = ?2), 0)) WHERE user = ?1 AND chat = ?2`,
    context.me,
    key,
    isGone,
  )
  const change = isGone ? update.ChatDelete : update.ChatClear
  return Seq(own(context, change({ peer: peerSeenBy(key, context.me) })))
}

// ---- Read, received, seen -----------------------------------------------------------------------------------------------

function mark(context: Context, request: { peer: OutPeer; date: number }, kind: 'read' | 'received'): void {
  const { service, store, me } = context
  const chat = namedChat(context, request.peer)
  const row = dialogOf(service, me, chat.key)
  // A client whose clock is fast must not mark what is yet to come. Where many wrote at once the newest message may be ahead of the clock.
  const newest = store.get<{ date: number | null }>('SELECT max(date) AS date FROM messages WHERE chat = ?', chat.key)?.date ?? 0
  // With the clock at 1000 and the newest message at 1005, a request for 5000 is cut to 1005; with
  // the newest at 900 it is cut to 1000.
  const date = Math.min(request.date, Math.max(service.now(), newest))
  // A mark never goes back. A repeated or late request ends here and tells nobody.
  if (!row || date <= row[kind]) return

  // Finds who wrote between the old mark, exclusive, and the new one, inclusive, with the last
  // date of each. The values of viewOf fill ?1 to ?4, ?2 being the reader, so the two dates have
  // to follow as ?5 and ?6.
  const writers = store.all<{ sender: number; last: number }>(
    `SELECT sender, max(date) AS last FROM messages WHERE ${VISIBLE} AND date > ?5 AND date <= ?6 AND sender != ?2 GROUP BY sender`,
    ...viewOf(service, me, chat),
    row[kind],
    date,
  )
  // A writer hears of it once, when the first reader came so far.
  const news = writers.filter(({ sender, last }) => othersMarks(service, chat.key, sender)[kind] < last)
  // Written only after news was worked out, so that othersMarks still gave the state before this
  // reader. Reading implies receiving: received rises to the read date but isn't lowered if it is
  // further on.
  if (kind === 'read')
    store.run('UPDATE dialogs SET read = ?3, received = max(received, ?3) WHERE user = ?1 AND chat = ?2', me, chat.key, date)
  else store.run('UPDATE dialogs SET received = ?3 WHERE user = ?1 AND chat = ?2', me, chat.key, date)
  for (const { sender } of news) {
    const peer = peerSeenBy(chat.key, sender)
    const told =
      kind === 'read'
        ? update.MessageRead({ peer, startDate: date, readDate: service.now() })
        : update.MessageReceived({ peer, startDate: date, receivedDate: service.now() })
    tell(service, [sender], told)
  }
  // One's other devices hear of reading, not of receiving. The unread count is taken from the new
  // date, as row still holds the old mark.
  if (kind === 'read') {
    tellMyOthers(
      context,
      update.MessageReadByMe({ peer: peerSeenBy(chat.key, me), startDate: date, unreadCounter: unreadOf(service, me, chat, date).count }),
    )
  }
}

const messageSeen = on(rpc.MessageSeen, (context, request) => {
  const { service, store, me } = context
  const chat = namedChat(context, request.peer)
  const view = viewOf(service, me, chat)
  // Collects the newly seen messages by writer, so that each writer gets one update, about their
  // own messages only.
  const bySender = new Map<number, bigint[]>()
  // At most 500 are handled in one request; those beyond are passed over.
  for (const rid of request.rids.slice(0, 500)) {
    // Skips messages that the user can't see, doesn't have or wrote personally.
    const found = store.get<{ sender: number }>(`SELECT sender FROM messages WHERE ${VISIBLE} AND rid = ?5 AND sender != ?2`, ...view, rid)
    if (!found) continue
    const { changes } = store.run(
      'INSERT OR IGNORE INTO seen (chat, rid, user, date) VALUES (?, ?, ?, ?)',
      chat.key,
      rid,
      me,
      service.now(),
    )
    // An ignored insert reports 0 changes, so a message seen before isn't told a second time.
    if (changes > 0) bySender.set(found.sender, [...(bySender.get(found.sender) ?? []), rid])
  }
  for (const [sender, rids] of bySender) tell(service, [sender], update.MessageSeen({ peer: peerSeenBy(chat.key, sender), rids }))
  // All newly seen ones together, whoever wrote them, for the user's other devices.
  const mine = [...bySender.values()].flat()
  if (mine.length > 0) tellMyOthers(context, update.MessageSeenByMe({ peer: peerSeenBy(chat.key, me), rids: mine }))
})

/**
 * The count and LoadDialogs leave archived chats out. LoadDialogs goes on by the chats the client
 * already has, at offset 0, whereas loadArchived goes on by offset.
 */
export const dialogMethods = [
  on(rpc.DialogsCount, ({ store, me }) =>
    Int({ value: store.get<{ count: number }>(`SELECT count(*) AS count FROM dialogs WHERE ${inList}`, me, false)!.count }),
  ),
  on(rpc.LoadDialogs, (context, request) =>
    rpc.LoadDialogs.answer(withNames(context, listDialogs(context, false, request.skipUIds, 0, request.limit))),
  ),
  loadArchived,
  on(rpc.ArchiveChat, (context, request) => {
    const { key } = namedChat(context, request.peer)
    // Changes only the user's own row: the chat moves from the main list and its sections to the
    // archived one.
    context.store.run('UPDATE dialogs SET is_archived = 1 WHERE user = ? AND chat = ?', context.me, key)
  }),
  on(rpc.FavouriteDialog, (context, request) => favour(context, request.peer, true)),
  on(rpc.UnfavouriteDialog, (context, request) => favour(context, request.peer, false)),
  on(rpc.ClearChat, (context, request) => forget(context, request.peer, false)),
  on(rpc.DeleteChat, (context, request) => forget(context, request.peer, true)),
  on(rpc.MessageRead, (context, request) => mark(context, request, 'read')),
  on(rpc.MessageReceived, (context, request) => mark(context, request, 'received')),
  messageSeen,
]
