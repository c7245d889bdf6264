/*
 * Reads a chat back: pages of history, counts, views and two kinds of search. Each method first
 * resolves the chat for the caller, and the SQL here restricts messages through `VISIBLE`, whose
 * values come from `viewOf` and take the first four placeholders. Rows then become what this
 * reader may see, and `fitting` cuts the result to size. History and message search also send the
 * users and groups that the messages name, so that clients can show them.
 */
import { Int, MessageSearchResponse } from '../../engine/schema/answers'
import { encode } from '../../engine/schema/codec'
import * as rpc from '../../engine/schema/messages'
import { MessageSearch, SearchInDialog } from '../../engine/schema/search'
import {
  MessageContainer,
  type MessageContentUnion,
  MessageSearchItem,
  MessageSearchResult,
  MessageViewsModel,
  type OutPeer,
  type SearchConditionUnion,
  SearchItem,
} from '../../engine/schema/structs'
import { namedIn } from '../changes'
import { type Chat, namedChat, peerSeenBy, VISIBLE, viewOf } from '../chats'
import { isHiddenFrom, mayHideFrom } from '../confidential'
import { hiddenSize, jsonOf } from '../contents'
import { groupsThatFit } from '../groups'
import { on } from '../handlers'
import {
  containersOf,
  contentFor,
  countHistory,
  deletedWithin,
  type Filter,
  loadHistory,
  type MessageRow,
  type Page,
  sizeOf,
} from '../messages'
import { usersSeenBy } from '../people'
import { type Context, fitting, refuse } from '../service'
import { listed, type Value } from '../store'

const LONGEST_PAGE = 500
const MOST_FOUND = 200

const historyOf = on(rpc.LoadHistory, (context, request) => {
  const { service, me } = context
  const chat = namedChat(context, request.peer)
  // Held between 1 and 500: a limit of 0 becomes 1, and 9000 becomes 500.
  const limit = Math.min(Math.max(request.limit, 1), LONGEST_PAGE)
  const page = pageAround(context, chat, request, request.loadMode ?? 'BACKWARD', request.date, limit)
  // What stands beside a message, such as reactions, needs room as well.
  const sizes = new Map<MessageContainer, number>()
  const shown = fitting(containersOf(service, me, chat.key, page.rows), (one) => {
    const size = encode(MessageContainer, one).length
    sizes.set(one, size)
    return size + hiddenSize(one.message) + hiddenSize(one.quotedMessage?.quotedMessageContent)
  })
  // Relies on the containers standing in the order of the rows and being cut from the end. If 7 of
  // 10 fit, the first 7 rows stay, and `hasMore` is true even when the database had nothing
  // further.
  const rows = page.rows.slice(0, shown.length)
  // Deleted messages are looked up only for the rows that were kept, so none are reported for the
  // part that was cut off. They follow the shown ones and aren't sorted in among them.
  const history = [...shown, ...(request.justArchive ? [] : containersOf(service, me, chat.key, deletedWithin(service, chat, rows)))]
  const named = namedIn({ history })
  // The other person of the chat is sent even if no message on the page names them.
  if (chat.other) named.users.add(chat.other.id)
  // Reuses the sizes measured above instead of encoding again, and lets `groupsThatFit` take into
  // account what the messages already use.
  const bytes = shown.reduce((sum, one) => sum + sizes.get(one)!, 0)
  const known = groupsThatFit(service, me, named.groups, bytes)
  return rpc.LoadHistory.answer({
    history,
    hasMore: page.more || rows.length < page.rows.length,
    users: usersSeenBy(service, me, named.users),
    groups: known.groups,
    groupPeers: known.named,
  })
})

/**
 * Any mode but FORWARD and BACKWARD gives a page around the date. With a limit of 5, that is up to
 * 3 rows from the older side, the message itself included, and up to 2 newer ones.
 */
function pageAround(context: Context, chat: Chat, filter: Filter, mode: string, date: bigint, limit: number): Page {
  const load = (way: 'older' | 'newer', from: bigint, count: number) =>
    loadHistory(context.service, context.me, chat, filter, way, from, count)
  if (mode === 'FORWARD') return load('newer', date, limit)
  if (mode === 'BACKWARD') return load('older', date, limit)
  // Around a message: itself and the older half, then the newer half.
  const half = Math.ceil(limit / 2)
  // One is added so that the message dated exactly `date` falls on the older side. The newer side
  // starts from `date` itself and doesn't repeat it.
  const older = load('older', date + 1n, half)
  const newer = load('newer', date, limit - half)
  // The newer rows come nearest first, so they are reversed to make the whole page run from newest
  // to oldest.
  return { rows: [...newer.rows.reverse(), ...older.rows], more: older.more || newer.more }
}

const viewsOf = on(rpc.LoadViews, (context, request) => {
  const { store, me, service } = context
  const chat = namedChat(context, request.peer)
  const view = viewOf(service, me, chat)
  const views = request.viewsQuery.slice(0, LONGEST_PAGE).flatMap(({ rid }) => {
    // The chat's view fills the first four placeholders and the rid is the fifth. A message that
    // the reader can't see is skipped, and no view is recorded for it.
    const row = store.get<MessageRow>(`SELECT * FROM messages WHERE ${VISIBLE} AND rid = ?5`, ...view, rid)
    if (!row) return []
    // Senders don't count as viewers of their own messages, and a repeated view by the same user
    // is ignored. Recording comes before counting, so the answer includes the view being made now.
    if (row.sender !== me) store.run('INSERT OR IGNORE INTO views (chat, rid, user) VALUES (?, ?, ?)', chat.key, rid, me)
    const { count } = store.get<{ count: number }>('SELECT count(*) AS count FROM views WHERE chat = ? AND rid = ?', chat.key, rid)!
    return [MessageViewsModel({ rid, date: row.date, views: count })]
  })
  return rpc.LoadViews.answer({ views })
})

// ---- Search ---------------------------------------------------------------------------------------------------------

const LONGEST_PHRASE = 1000

/** Each message of a chat is compared with it, and nobody else is answered meanwhile. */
function phraseIn(typed: string): string {
  const phrase = typed.trim()
  // Measured after trimming, so spaces around the phrase don't count; exactly 1000 characters
  // still pass.
  return phrase.length <= LONGEST_PHRASE ? phrase : refuse('TEXT_TOO_LONG')
}

/** What a search may not find, since it is hidden from the reader. */
const hiddenAmong = ({ service, me, store }: Context, chat: Chat, matching: string, values: readonly Value[]): string =>
  mayHideFrom(service, chat.key, me)
    ? listed(
        store
          .all<MessageRow>(`SELECT * FROM messages WHERE ${matching}`, ...values)
          .filter((row) => isHiddenFrom(service, row, me))
          .map((row) => row.rid),
      )
    : '[]'

/**
 * What a search asks for, gathered from its conditions. A field left undefined puts no restriction
 * on the search, except that `search` refuses one without a peer.
 */
interface Wanted {
  peer?: OutPeer
  text?: string
  sender?: number
  contentType?: string
}

/** The conditions that clients send stand side by side and must all hold. */
function read(condition: SearchConditionUnion, wanted: Wanted = {}): Wanted {
  // Nested conditions write into the same object, so a peer, a text and a sender in one AND end up
  // as three fields of one `Wanted`.
  if (condition.$ === 'SearchAndCondition') for (const part of condition.andQuery) read(part, wanted)
  else if (condition.$ === 'SearchPeerCondition') wanted.peer = condition.peer
  else if (condition.$ === 'SearchPieceText') wanted.text = condition.query
  else if (condition.$ === 'SearchSenderIdConfition') wanted.sender = condition.senderId
  else if (condition.$ === 'SearchPeerContentType') wanted.contentType = condition.contentType
  else refuse('SEARCH_NOT_SUPPORTED')
  return wanted
}

/**
 * These pieces are joined into the statement as text, so they must remain fixed SQL. A search
 * without a content type uses 'true' instead.
 */
const KINDS: Record<string, string> = {
  TEXT: "kind = 'text'",
  LINKS: 'has_link = 1',
  DOCUMENTS: "kind IN ('document', 'video', 'voice', 'animation')",
  PHOTOS: "kind = 'photo'",
}

const search = on(MessageSearch, (context, request) => {
  const { service, me, store } = context
  const wanted = read(request.query)
  const chat = namedChat(context, wanted.peer ?? refuse('SEARCH_NOT_SUPPORTED'))
  const text = phraseIn(wanted.text ?? '')
  // A text that was sent but is blank finds nothing. A text that wasn't sent goes on, which allows
  // a search for, say, all photos.
  if (wanted.text !== undefined && text === '') return MessageSearchResponse({})
  const matching = `${VISIBLE} AND kind != 'service' AND (?5 = '' OR holds(text, ?5)) AND (?6 IS NULL OR sender = ?6)
     AND ${KINDS[wanted.contentType ?? ''] ?? 'true'}`
  // The order must match the numbered placeholders: four for the view, then the text as ?5 and the
  // sender as ?6. `hiddenAmong` runs the same condition with the same values, and its list becomes
  // ?7.
  const values = [...viewOf(service, me, chat), text, wanted.sender]
  // Hidden messages are excluded inside the query, before LIMIT applies, so they don't use up
  // places among the 200.
  const found = store.all<MessageRow>(
    `SELECT * FROM messages WHERE ${matching} AND rid NOT IN (SELECT value FROM json_each(?7)) ORDER BY date DESC LIMIT ${MOST_FOUND}`,
    ...values,
    hiddenAmong(context, chat, matching, values),
  )
  const rows = fitting(found, sizeOf)
  const searchResults = rows.map((row) =>
    MessageSearchItem({
      result: MessageSearchResult({
        peer: peerSeenBy(chat.key, me),
        rid: BigInt(row.rid),
        date: row.date,
        senderId: row.sender,
        content: contentFor(service, row, me),
      }),
    }),
  )
  const named = namedIn({ searchResults })
  // Senders are added by hand, beside the users that `namedIn` finds in the results.
  for (const row of rows) named.users.add(row.sender)
  const known = groupsThatFit(service, me, named.groups)
  return MessageSearchResponse({
    searchResults,
    users: usersSeenBy(service, me, named.users),
    groups: known.groups,
    groupOutPeers: known.named,
  })
})

const searchInDialog = on(SearchInDialog, (context, request) => {
  const { service, me, store } = context
  const chat = namedChat(context, request.peer)
  const text = phraseIn(request.phrase)
  if (text === '') return SearchInDialog.answer({ count: 0 })
  const found = `${VISIBLE} AND kind != 'service' AND holds(text, ?5) AND (?6 IS NULL OR parent = ?6)`
  const asked = [...viewOf(service, me, chat), text, request.parentId]
  // Each text is compared once, for the count and the page together.
  const rids = store
    .all<{ rid: number | bigint }>(
      `SELECT rid FROM messages WHERE ${found} AND rid NOT IN (SELECT value FROM json_each(?7)) ORDER BY date DESC`,
      ...[...asked, hiddenAmong(context, chat, found, asked)],
    )
    .map(({ rid }) => rid)
  const from = Math.max(request.offset, 0)
  // Loads full rows for the requested page only: offset 20 and limit 10 take rids 20 to 29 of the
  // matches. The list of rids doesn't order the result, so it is sorted again. The answer's count
  // stays that of all matches, whatever the page.
  const rows = store.all<MessageRow>(
    'SELECT * FROM messages WHERE chat = ? AND rid IN (SELECT value FROM json_each(?)) ORDER BY date DESC',
    ...[chat.key, listed(rids.slice(from, from + Math.min(Math.max(request.limit, 0), MOST_FOUND)))],
  )
  return SearchInDialog.answer({
    items: fitting(
      rows.map((row) => foundItem(row, contentFor(service, row, me))),
      (item) => item.content.length,
    ),
    count: rids.length,
  })
})

const HEADERS: Record<string, number> = { text: 1, json: 4, sticker: 6 }

function foundItem(row: MessageRow, content: MessageContentUnion): SearchItem {
  // The line of text shown for a find. A document "a.pdf" with the caption "Plan" gives both, one
  // below the other. Other media give just their caption, or their name if there is none. Contents
  // of other types give nothing, except JSON that can be read.
  const text =
    content.$ === 'TextMessage'
      ? content.text
      : content.$ === 'DocumentMessage'
        ? [row.kind === 'document' && content.name, content.caption?.text].filter(Boolean).join('\n') || content.name
        : content.$ === 'JsonMessage'
          ? (jsonOf(content) ?? '')
          : ''
  return SearchItem({
    randomId: BigInt(row.rid),
    senderId: row.sender,
    parentId: row.parent === null ? undefined : BigInt(row.parent),
    messageType: HEADERS[row.kind] ?? 3,
    date: row.date,
    content: text,
    contentType: row.data_type ?? row.kind,
  })
}

export const historyMethods = [
  historyOf,
  on(rpc.HistoryCount, (context, request) =>
    Int({ value: countHistory(context.service, context.me, namedChat(context, request.peer), request) }),
  ),
  viewsOf,
  search,
  searchInDialog,
]
