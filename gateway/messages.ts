import { writeJson } from '../api/exact-json'
import { answersForAdmins } from '../api/form-answers'
import { decode, encode, type Of, of, str, struct } from '../engine/schema/codec'
import {
  EmptyMessage,
  type MapValue,
  MessageContainer,
  type MessageContentUnion,
  type MessageReaction,
  type Peer,
  QuotedMessage,
  type WireMessageState,
} from '../engine/schema/structs'
import { Message, MessageReadByMe } from '../engine/schema/updates'
import { own, type Position, tell, type Update } from './changes'
import { type Chat, chatOfKey, dialogOf, peerSeenBy, peopleIn, sidesOf, VISIBLE, type View, viewOf } from './chats'
import { isGuarded, isHiddenFrom, mayHideFrom, withheld, withheldQuote } from './confidential'
import {
  beginningOf,
  type Data,
  hiddenSize,
  itemIn,
  readContent,
  record,
  rowsIn,
  summaryOf,
  textOf,
  withFields,
  writeContent,
} from './contents'
import { adminsOf, elementsOf, findGroup, isConversation, isOpenTo, memberOf } from './groups'
import { displayName, findUser, readMap, writeMap } from './people'
import { type Context, fitting, randomLong, type Service } from './service'
import { listed, type Store } from './store'

export interface MessageRow {
  chat: string
  rid: number | bigint
  date: number
  sender: number
  content: Uint8Array
  kind: string
  data_type: string | null
  text: string
  parent: number | bigint | null
  quote: Uint8Array | null
  ext: Uint8Array | null
  audience: number
  receiver: number | null
  edited: number | null
  size: number
  is_archived: number
  is_deleted: number
}

/** The quoted message and the chat it came from. */
const StoredQuote = struct('StoredQuote', { chat: str(1), quote: of(2, QuotedMessage) })
export type StoredQuote = Of<typeof StoredQuote>

/** A filled form. */
const FORM = 'wg_form'

export const EVERYBODY = 0
export const WITH_ADMINS = 1
export const ONLY_RECEIVER = 2

export interface Draft {
  rid?: bigint
  sender: number
  content: MessageContentUnion
  parent?: bigint | undefined
  quote?: StoredQuote | undefined
  ext?: MapValue | undefined
  audience?: number
  receiver?: number | undefined
  /** For the past of the seed; else the present. */
  date?: number
}

// ---- Writing --------------------------------------------------------------------------------------------------------

export const findMessage = (service: Service, key: string, rid: bigint): MessageRow | undefined =>
  service.store.get<MessageRow>('SELECT * FROM messages WHERE chat = ? AND rid = ?', key, rid)

export const quoteIn = (row: MessageRow): StoredQuote | undefined => (row.quote === null ? undefined : decode(StoredQuote, row.quote))

/** Bytes that a client reads with a message once everything in it is unpacked. */
export const readSize = (content: MessageContentUnion, quote: StoredQuote | undefined): number =>
  [content, quote?.quote.quotedMessageContent].reduce((sum, one) => sum + (one ? writeContent(one).length + hiddenSize(one) : 0), 0)

/** Dates rise strictly within a chat, whatever the clock does. */
export function storeMessage(service: Service, key: string, draft: Draft): MessageRow {
  const { store } = service
  const last = store.get<{ date: number }>('SELECT date FROM messages WHERE chat = ? ORDER BY date DESC LIMIT 1', key)?.date ?? 0
  const summary = summaryOf(draft.content)
  const row = store.get<MessageRow>(
    `INSERT INTO messages (chat, rid, date, sender, content, kind, data_type, text, has_link, parent, quote, ext, audience, receiver, size)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?) RETURNING *`,
    key,
    draft.rid ?? randomLong(),
    Math.max(draft.date ?? service.now(), last + 1),
    draft.sender,
    writeContent(draft.content),
    summary.kind,
    summary.dataType,
    summary.text,
    summary.hasLink,
    draft.parent,
    draft.quote && encode(StoredQuote, draft.quote),
    writeMap(draft.ext),
    draft.audience ?? EVERYBODY,
    draft.receiver,
    readSize(draft.content, draft.quote),
  )!
  // Whoever had left the chat aside has it back with the next message.
  store.run('UPDATE dialogs SET is_gone = 0, is_archived = 0 WHERE chat = ? AND (is_gone = 1 OR is_archived = 1)', key)
  return row
}

/** To be raised when `summaryOf` or `searchText` makes other words: what is stored already is read anew once. */
const SUMMARIES = '2'
const AT_ONCE = 500

export function summarizeAnew(store: Store): void {
  if (store.get("SELECT 1 FROM meta WHERE key = 'summaries' AND value = ?", SUMMARIES)) return
  store.transaction(() => {
    for (let last = 0; ; ) {
      const rows = store.all<{ id: number; content: Uint8Array }>(
        'SELECT rowid AS id, content FROM messages WHERE rowid > ? AND is_deleted = 0 ORDER BY rowid LIMIT ?',
        ...[last, AT_ONCE],
      )
      for (const { id, content } of rows) {
        const { text, hasLink } = summaryOf(readContent(content))
        store.run('UPDATE messages SET text = ?, has_link = ? WHERE rowid = ?', text, hasLink, id)
      }
      if (rows.length < AT_ONCE) break
      last = rows.at(-1)!.id
    }
    store.run("INSERT OR REPLACE INTO meta (key, value) VALUES ('summaries', ?)", SUMMARIES)
  })
}

/** Those who get to see a message. */
export function audienceOf(service: Service, row: MessageRow): number[] {
  if (row.audience === EVERYBODY) return peopleIn(service, row.chat)
  const some = new Set([row.sender, ...(row.receiver === null ? [] : [row.receiver])])
  if (row.audience === WITH_ADMINS) for (const admin of adminsOf(service, Number(row.chat.slice(1)))) some.add(admin)
  return peopleIn(service, row.chat).filter((user) => some.has(user))
}

/** The messages by those who see them, so that one update tells of many. */
export function byAudience(service: Service, rows: readonly MessageRow[]): Iterable<{ people: number[]; some: MessageRow[] }> {
  const found = new Map<string, { people: number[]; some: MessageRow[] }>()
  for (const row of rows) {
    const people = audienceOf(service, row).filter((user) => row.chat[0] === 'g' || !isGoneFor(service, row, user))
    const entry = found.get(people.join()) ?? { people, some: [] }
    found.set(people.join(), entry)
    entry.some.push(row)
  }
  return found.values()
}

/** Whether somebody may read a message now; cheaper than listing all who may. */
function isReadBy(service: Service, { chat, audience, sender, receiver }: MessageRow, reader: number): boolean {
  if (chat[0] !== 'g') return sidesOf(chat).includes(reader)
  const group = findGroup(service, Number(chat.slice(1)))!
  const member = memberOf(service, group.id, reader)
  if (!member) return audience === EVERYBODY && isOpenTo(service, group, reader)
  return audience === EVERYBODY || sender === reader || receiver === reader || (audience === WITH_ADMINS && member.is_admin === 1)
}

/** Whether all who read an answer read the quoted message, too. */
const isForSameReaders = (row: MessageRow, source: MessageRow): boolean => source.chat === row.chat && source.audience === EVERYBODY

/** Tells all devices of these people of something in a chat, each in the form in which they know it. */
export function tellIn(
  service: Service,
  key: string,
  people: number[],
  make: (reader: number) => Update,
  date?: number,
  isEach = key[0] !== 'g',
): void {
  if (!isEach) tell(service, people, make(0), date)
  else for (const reader of people) tell(service, [reader], make(reader), date)
}

/** The same for something that the asking device applies from its answer. */
export function ownIn(
  context: Context,
  key: string,
  people: number[],
  make: (reader: number) => Update,
  date?: number,
  isEach = key[0] !== 'g',
): Position {
  if (!isEach) return own(context, make(context.me), people, date)
  tellIn(
    context.service,
    key,
    people.filter((user) => user !== context.me),
    make,
    date,
    isEach,
  )
  return own(context, make(context.me), [], date)
}

/** A message of the service itself, such as "joined the group": everybody gets it, the asking device too. */
export function post(service: Service, key: string, draft: Draft): MessageRow {
  const row = storeMessage(service, key, draft)
  tellIn(service, key, audienceOf(service, row), (reader) => messageUpdate(service, row, reader), row.date, isPersonal(service, row))
  return row
}

const hiddenTags = new WeakMap<readonly Data[], ReadonlySet<string>>()

function hiddenIn(elements: readonly Data[]): ReadonlySet<string> {
  const hidden = hiddenTags.get(elements) ?? answersForAdmins(elements)
  hiddenTags.set(elements, hidden)
  return hidden
}

/** What a reader gets of a message. */
export const contentFor = (service: Service, row: MessageRow, reader: number): MessageContentUnion =>
  isHiddenFrom(service, row, reader) ? withheld(row) : answersFor(service, row, reader)

/** Some answers of a form are for its administrators alone. */
export function answersFor(service: Service, row: MessageRow, reader: number): MessageContentUnion {
  const content = readContent(row.content)
  if (row.data_type !== FORM || row.chat[0] !== 'g' || content.$ !== 'JsonMessage') return content
  const gid = Number(row.chat.slice(1))
  const group = findGroup(service, gid)
  if (!group || memberOf(service, gid, reader)?.is_admin) return content
  const hidden = hiddenIn(elementsOf(group))
  const answers = record(itemIn(content).data?.content)
  const all = rowsIn(answers.fields)
  const fields = all.filter(({ tag }) => !hidden.has(textOf(tag)))
  return fields.length === all.length ? content : withFields(content, new Map([['content', writeJson({ ...answers, fields })]]))
}

/** Whether each reader has a version of their own. */
export function isPersonal(service: Service, row: MessageRow): boolean {
  if (row.chat[0] !== 'g' || row.data_type === FORM || isGuarded(service, row)) return true
  const quoted = sourceOf(service, row)
  return quoted !== undefined && isGuarded(service, quoted)
}

/** The message that this one answers. */
function sourceOf(service: Service, row: MessageRow): MessageRow | undefined {
  const stored = quoteIn(row)
  return stored?.quote.quotedMessageContent && findMessage(service, stored.chat, stored.quote.messageId!)
}

const SHORT_QUOTE = 2000

/** What was edited stands in the answers as it is now. Of what has become long only its beginning: pages are measured by what stood there before. */
function quotedNow(service: Service, source: MessageRow, quote: QuotedMessage): MessageContentUnion | undefined {
  if (source.edited === null) return quote.quotedMessageContent
  const now = answersFor(service, source, 0)
  const before = quote.quotedMessageContent
  return readSize(now, undefined) <= Math.max(SHORT_QUOTE, before ? readSize(before, undefined) : 0) ? now : beginningOf(now)
}

export const isGoneFor = ({ store }: Service, { is_deleted, chat, rid }: MessageRow, reader: number): boolean =>
  is_deleted === 1 || store.get('SELECT 1 FROM hidden WHERE chat = ? AND rid = ? AND user = ?', chat, rid, reader) !== undefined

// ---- As records ------------------------------------------------------------------------------------------------------

export const messageUpdate = (service: Service, row: MessageRow, reader: number): Of<typeof Message> =>
  Message({
    peer: peerSeenBy(row.chat, reader),
    senderUid: row.sender,
    date: row.date,
    rid: BigInt(row.rid),
    message: contentFor(service, row, reader),
    attributes: row.audience === ONLY_RECEIVER ? { $: 'MessageAttributes', isOnlyForYou: true } : undefined,
    quotedMessage: quoteSeenBy(service, row, reader),
    parentId: row.parent === null ? undefined : BigInt(row.parent),
  })

/** A reply carries the quoted content, a forward does not: that is how clients tell them apart. */
export function quoteOf(service: Service, source: MessageRow, isForward: boolean): StoredQuote {
  const sender = findUser(service, source.sender)
  return StoredQuote({
    chat: source.chat,
    quote: QuotedMessage({
      messageId: BigInt(source.rid),
      senderUserId: source.sender,
      senderName: sender ? displayName(sender) : '',
      messageDate: source.date,
      // What is hidden from some is left out when they read it.
      quotedMessageContent: isForward ? undefined : answersFor(service, source, 0),
    }),
  })
}

function quoteSeenBy(service: Service, row: MessageRow, reader: number): QuotedMessage | undefined {
  const stored = quoteIn(row)
  if (!stored) return undefined
  const { chat, quote } = stored
  // Nobody reads in an answer what was deleted, be it for him alone, or is hidden from him.
  const source = sourceOf(service, row)
  if (source && isGoneFor(service, source, reader)) return QuotedMessage({ senderUserId: 0, senderName: '', messageDate: 0 })
  const isWithheld = source && isHiddenFrom(service, source, reader)
  // Whoever may no longer read it, as after leaving a group, keeps what was quoted then.
  const isCurrent = source && (isForSameReaders(row, source) || isReadBy(service, source, reader))
  const content = isWithheld ? withheldQuote(source) : isCurrent ? quotedNow(service, source, quote) : quote.quotedMessageContent
  const writer = findUser(service, quote.senderUserId)
  // The name that holds now: none once the account is deleted.
  const shown = { ...quote, senderName: writer ? displayName(writer) : quote.senderName, quotedMessageContent: content }
  const channel = chat === row.chat || chat[0] !== 'g' ? undefined : findGroup(service, Number(chat.slice(1)))
  // A channel speaks for itself, as in its own posts.
  if (channel?.type === 'CHANNEL') {
    const isKnown = channel.short_name || memberOf(service, channel.id, reader)
    const peer: Peer = isKnown ? peerSeenBy(chat, reader) : { $: 'Peer', type: 'PRIVATE', id: 0 }
    return { ...shown, senderUserId: 0, senderName: channel.title, peer }
  }
  // A chat that the reader may not know is not named; its writer is.
  const isOpen =
    chat === row.chat ||
    (chat[0] === 'g' ? findGroup(service, Number(chat.slice(1)))?.short_name : row.chat[0] === 'u' && sidesOf(chat).includes(reader))
  return { ...shown, peer: isOpen ? peerSeenBy(chat, reader) : { $: 'Peer', type: 'PRIVATE', id: quote.senderUserId } }
}

/** A page of messages as this reader sees them. */
export function containersOf(service: Service, reader: number, key: string, rows: MessageRow[]): MessageContainer[] {
  if (rows.length === 0) return []
  const rids = listed(rows.map((row) => row.rid))
  const reactions = reactionsOf(service, key, rids)
  const seen = new Map(
    service.store
      .all<{ rid: number | bigint; mine: number | null; others: number | null }>(
        `SELECT rid, max(CASE WHEN user = ?3 THEN date END) AS mine, min(CASE WHEN user != ?3 THEN date END) AS others
         FROM seen WHERE chat = ?1 AND rid IN (SELECT value FROM json_each(?2)) GROUP BY rid`,
        key,
        rids,
        reader,
      )
      .map((row) => [row.rid, row]),
  )
  // Whoever comes into a group with years of comments finds none of them unread.
  const joined = (key[0] === 'g' && memberOf(service, Number(key.slice(1)), reader)?.date) || 0
  const seenBy = (row: MessageRow) => seen.get(row.rid)?.mine ?? (row.date < joined ? joined : undefined)
  const marks = othersMarks(service, key, reader)
  const base = (row: MessageRow) => ({ senderUid: row.sender, rid: BigInt(row.rid), date: row.date })
  return rows.map((row) => {
    // Only its end is told, not what it answered.
    if (row.is_deleted) return MessageContainer({ ...base(row), message: EmptyMessage({}), reactions: [] })
    return MessageContainer({
      ...base(row),
      message: contentFor(service, row, reader),
      state: stateOfMessage(row, reader, marks),
      reactions: (!isHiddenFrom(service, row, reader) && reactions.get(row.rid)) || [],
      ext: isHiddenFrom(service, row, reader) ? undefined : readMap(row.ext),
      quotedMessage: quoteSeenBy(service, row, reader),
      parentId: row.parent === null ? undefined : BigInt(row.parent),
      seenAt: row.sender === reader ? (seen.get(row.rid)?.others ?? undefined) : seenBy(row),
      seenByMeAt: row.sender === reader ? row.date : seenBy(row),
      modifyDate: row.edited ?? undefined,
    })
  })
}

export interface Marks {
  read: number
  received: number
}

/** How far anybody else has read and received. */
export const othersMarks = (service: Service, key: string, user: number): Marks => {
  const row = service.store.get<{ read: number | null; received: number | null }>(
    'SELECT max(read) AS read, max(received) AS received FROM dialogs WHERE chat = ? AND user != ?',
    key,
    user,
  )
  return { read: row?.read ?? 0, received: row?.received ?? 0 }
}

/** Only one's own messages have a state; of others' the client keeps its own account. */
export function stateOfMessage(row: MessageRow, reader: number, marks: Marks): WireMessageState | undefined {
  if (row.sender !== reader) return undefined
  return marks.read >= row.date ? 'READ' : marks.received >= row.date ? 'RECEIVED' : 'SENT'
}

export function reactionsOf(service: Service, key: string, rids: string): Map<number | bigint, MessageReaction[]> {
  const found = new Map<number | bigint, Map<string, number[]>>()
  for (const { rid, code, user } of service.store.all<{ rid: number | bigint; code: string; user: number }>(
    'SELECT rid, code, user FROM reactions WHERE chat = ? AND rid IN (SELECT value FROM json_each(?)) ORDER BY id',
    key,
    rids,
  )) {
    const codes = found.get(rid) ?? new Map<string, number[]>()
    found.set(rid, codes)
    const users = codes.get(code) ?? []
    codes.set(code, users)
    users.push(user)
  }
  return new Map(
    [...found].map(([rid, codes]) => [rid, [...codes].map(([code, users]) => ({ $: 'MessageReaction' as const, code, users }))]),
  )
}

// ---- Reading --------------------------------------------------------------------------------------------------------

export interface Filter {
  readonly parentIds: readonly bigint[]
  readonly dataTypes: readonly string[]
  readonly notDataType: readonly string[]
  readonly randomIds: readonly bigint[]
  readonly justArchive?: boolean | undefined
  readonly loadChildren?: boolean | undefined
}

// ?1 to ?4 are the view, then: ?5 archived, ?6 parents, ?7 also their descendants, ?8 only what has no parent, ?9 types, ?10 types left out, ?11 ids.
const FILTERED = `${VISIBLE} AND is_archived = ?5
  AND (?6 = '[]' OR parent IN (
    WITH RECURSIVE branch (rid) AS (
      SELECT value FROM json_each(?6) UNION SELECT child.rid FROM messages child JOIN branch ON child.parent = branch.rid WHERE ?7 AND child.chat = ?1)
    SELECT rid FROM branch))
  AND (NOT ?8 OR parent IS NULL)
  AND (?9 = '[]' OR data_type IN (SELECT value FROM json_each(?9)))
  AND (?10 = '[]' OR data_type IS NULL OR data_type NOT IN (SELECT value FROM json_each(?10)))
  AND (?11 = '[]' OR rid IN (SELECT value FROM json_each(?11)))`

type Filtered = [...View, boolean, string, boolean, boolean, string, string, string]

function filtered(service: Service, reader: number, chat: Chat, filter: Filter): Filtered {
  // Threads of a conversation open on their own; in the groups that carry work a parent is just a place.
  const isThreaded = chat.group !== undefined && isConversation(chat.group)
  const onlyTop = isThreaded && filter.parentIds.length === 0 && filter.randomIds.length === 0 && !filter.loadChildren
  return [
    ...viewOf(service, reader, chat),
    filter.justArchive === true,
    listed(filter.parentIds),
    filter.loadChildren === true,
    onlyTop,
    listed(filter.dataTypes),
    listed(filter.notDataType),
    listed(filter.randomIds),
  ]
}

export const countHistory = (service: Service, reader: number, chat: Chat, filter: Filter): number =>
  service.store.get<{ count: number }>(
    `SELECT count(*) AS count FROM messages WHERE ${FILTERED}`,
    ...filtered(service, reader, chat, filter),
  )!.count

export interface Page {
  rows: MessageRow[]
  more: boolean
}

/** What a client reads with a message. Those of an older gateway were not measured when they came. */
export const sizeOf = (row: MessageRow): number => row.size || readSize(readContent(row.content), quoteIn(row))

/** Messages on one side of a date, the nearest first. The bound itself is left out. */
export function loadHistory(
  service: Service,
  reader: number,
  chat: Chat,
  filter: Filter,
  way: 'older' | 'newer',
  date: bigint,
  limit: number,
): Page {
  const order = way === 'older' ? 'date < ?12 ORDER BY date DESC' : 'date > ?12 ORDER BY date'
  const rows = service.store.all<MessageRow>(
    `SELECT * FROM messages WHERE ${FILTERED} AND ${order} LIMIT ?13`,
    ...filtered(service, reader, chat, filter),
    date,
    limit + 1,
  )
  const page = fitting(rows.slice(0, limit), sizeOf)
  return { rows: page, more: rows.length > page.length }
}

/** Deleted messages between those of a page, so that a client that missed their end drops them too. */
export function deletedWithin(service: Service, chat: Chat, rows: MessageRow[]): MessageRow[] {
  if (rows.length === 0) return []
  const dates = rows.map((row) => row.date)
  return service.store.all<MessageRow>(
    'SELECT * FROM messages WHERE chat = ? AND is_deleted = 1 AND audience = 0 AND date BETWEEN ? AND ? LIMIT 200',
    chat.key,
    Math.min(...dates),
    Math.max(...dates),
  )
}

/** The last message that somebody may read. `except` names a content that doesn't count. */
export function lastMessage(service: Service, reader: number, chat: Chat, except?: MessageContentUnion): MessageRow | undefined {
  /** Of all that others have written under one item the same is hidden. */
  const hidden = new Set<MessageRow['parent']>()
  for (let before = Number.MAX_SAFE_INTEGER; ; ) {
    const rows = service.store.all<MessageRow>(
      `SELECT * FROM messages
       WHERE ${VISIBLE} AND is_archived = 0 AND (NOT ?5 OR parent IS NULL) AND content IS NOT ?6 AND date < ?7 ORDER BY date DESC LIMIT ?8`,
      ...viewOf(service, reader, chat),
      chat.group !== undefined && isConversation(chat.group),
      except && writeContent(except),
      before,
      hidden.size === 0 ? 1 : 200,
    )
    for (const row of rows) {
      const item = row.data_type === 'task' ? row.rid : row.parent
      if (row.sender !== reader && hidden.has(item)) continue
      if (!isHiddenFrom(service, row, reader)) return row
      hidden.add(item)
    }
    if (rows.length === 0) return undefined
    before = rows.at(-1)!.date
  }
}

interface Unread {
  count: number
  first: number | undefined
}

const UNREAD = `FROM messages WHERE ${VISIBLE} AND date > ?5 AND sender != ?2 AND is_archived = 0`

/** Unread messages of others, and the date of the first. What is hidden from the reader doesn't count. */
export function unreadOf(service: Service, reader: number, chat: Chat, read: number): Unread {
  const view = [...viewOf(service, reader, chat), read] as const
  if (!mayHideFrom(service, chat.key, reader)) {
    const row = service.store.get<{ count: number; first: number | null }>(
      `SELECT count(*) AS count, min(date) AS first ${UNREAD}`,
      ...view,
    )!
    return { count: row.count, first: row.first ?? undefined }
  }
  // Of all under one item the same is hidden.
  const rows = service.store.all<MessageRow & { count: number; first: number }>(
    `SELECT *, count(*) AS count, min(date) AS first ${UNREAD} GROUP BY CASE data_type WHEN 'task' THEN rid ELSE parent END`,
    ...view,
  )
  const shown = rows.filter((row) => !isHiddenFrom(service, row, reader))
  return {
    count: shown.reduce((sum, { count }) => sum + count, 0),
    first: shown.length > 0 ? Math.min(...shown.map(({ first }) => first)) : undefined,
  }
}

/** Tells a reader how many messages are unread, unless those of this date are read. */
export function tellUnread(service: Service, reader: number, key: string, date: number): void {
  const read = dialogOf(service, reader, key)?.read ?? date
  if (read >= date) return
  const chat = chatOfKey(service, key, reader)
  // A client that never read anything takes what came before the first of these for read, and hears of nothing earlier.
  const { first } = service.store.get<{ first: number | null }>(
    `SELECT min(date) AS first FROM messages WHERE ${VISIBLE} AND date > ?5 AND sender != ?2`,
    ...viewOf(service, reader, chat),
    read,
  )!
  const { count } = unreadOf(service, reader, chat, read)
  tell(service, [reader], MessageReadByMe({ peer: peerSeenBy(key, reader), startDate: (first ?? date) - 1, unreadCounter: count }))
}
