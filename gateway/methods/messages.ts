import { SAID } from '../../api/items'
import { isEndless } from '../../api/limits'
import { MessageExtResponse, ReactionsResponse, Seq, SeqDate } from '../../engine/schema/answers'
import type { Of } from '../../engine/schema/codec'
import * as rpc from '../../engine/schema/messages'
import {
  BoolValue,
  type JsonMessage,
  LongValue,
  type MapValue,
  MapValueItem,
  type MessageContentUnion,
  type MessageOutReference,
  type OutPeer,
  ServiceExAct,
  ServiceMessage,
  type TextMessage,
} from '../../engine/schema/structs'
import * as update from '../../engine/schema/updates'
import { keepFilesOfAdmins } from '../answer-files'
import { positionOf, tellMe } from '../changes'
import { type Chat, isUnwanted, namedChat, openDialog, ownChat, peerSeenBy, peopleIn, VISIBLE, viewOf } from '../chats'
import { isHiddenFrom, tellNewReaders } from '../confidential'
import { itemIn, jsonOf, readContent, saysNothingElse, summaryOf, withFields, writeContent, writtenField } from '../contents'
import { deletionOf, goingWith, markDeleted, tellCounts, tellDeleted } from '../deletion'
import { type GroupRow, groupNamed, isConfidential, isHeard, isHeardByAll, type MemberRow, memberOf, membersSeenBy } from '../groups'
import { on, once } from '../handlers'
import {
  answersFor,
  audienceOf,
  byAudience,
  contentFor,
  EVERYBODY,
  findMessage,
  isPersonal,
  type MessageRow,
  messageUpdate,
  ONLY_RECEIVER,
  ownIn,
  post,
  quoteIn,
  quoteOf,
  reactionsOf,
  readSize,
  storeMessage,
  tellIn,
  tellUnread,
  WITH_ADMINS,
} from '../messages'
import { isKnownTo, readMap, withEntry, writeMap } from '../people'
import { admitChange, admitNew, isAmongAdmins, isAnswer, isOnRecord, isWork, mayChange, mayPublish, mayRemove, type Place } from '../rights'
import { type Context, refuse } from '../service'
import { noteSigners, withSigners } from '../signatures'
import { listed } from '../store'

/** Kinds of items that are numbered within their group. */
const NUMBERED = new Set(['task', 'wg_form'])
const MOST_AT_ONCE = 500
const LONGEST_REACTION = 32
/** Of one person to one message. Every change of them tells of all again. */
const MOST_REACTIONS = 60
const LONGEST_CONTENT = 900_000
const LONGEST_EXT = 10_000

type Inside = Chat & { member?: MemberRow }

// ---- Sending --------------------------------------------------------------------------------------------------------

const sendMessage = on(rpc.SendMessage, (context, request) =>
  once(context, rpc.SendMessage, request.rid, () => {
    const { service, me } = context
    const chat = ownChat(context, request.peer)
    checkContent(context, request.message)
    checkExt(request.ext)
    if (chat.other?.is_deleted) refuse('USER_NOT_FOUND')
    if (isUnwanted(context, chat)) refuse('USER_IS_BLOCKED')
    if (findMessage(service, chat.key, request.rid)) refuse('RANDOM_ID_TAKEN')

    const place = placeIn(chat)
    const said = withoutStrangers(context, chat, request.message)
    const content = place
      ? numbered(context, place.group, admitNew(service, place, said, request.parentId || undefined, request.ext))
      : said
    const row = storeMessage(service, chat.key, {
      rid: request.rid,
      sender: me,
      content,
      parent: request.parentId || undefined,
      quote: quoted(context, request.quotedMessageReference, request.message),
      ...meantFor(chat, request),
    })
    if (!chat.group) for (const side of [me, chat.other!.id]) openDialog(service, side, chat.key)
    keepFilesOfAdmins(service, row)
    const people = audienceOf(service, row)
    const position = ownIn(context, chat.key, people, (reader) => messageUpdate(service, row, reader), row.date, isPersonal(service, row))

    // The writer's device holds what it sent; what the gateway added follows as changes of their own.
    const named = (reader: number) => ({ peer: peerSeenBy(chat.key, reader), rid: request.rid })
    if (content !== request.message) tellMe(context, update.MessageContentChanged({ ...named(me), message: content }), row.date)
    const ext = readMap(row.ext)
    if (ext) tellIn(service, chat.key, people, (reader) => update.MessageExtChanged({ ...named(reader), ext }), row.date)
    noteSigners(service, [row])
    return SeqDate({ ...position, date: row.date })
  }),
)

/** It travels with every page of the history. */
function checkExt(ext: MapValue | undefined): void {
  if (isEndless(ext) || (writeMap(ext)?.length ?? 0) > LONGEST_EXT) refuse('CONTENT_TOO_LONG')
}

function checkContent(context: Context, content: MessageContentUnion): void {
  if (!['TextMessage', 'DocumentMessage', 'JsonMessage', 'StickerMessage'].includes(content.$)) refuse('CONTENT_INVALID')
  if (writeContent(content).length > LONGEST_CONTENT || isEndless(content)) refuse('CONTENT_TOO_LONG')
  if (content.$ === 'JsonMessage' && jsonOf(content) === undefined) refuse('CONTENT_TOO_LONG', 'Too long, or damaged')
  if (content.$ === 'DocumentMessage' && !context.service.files.find(content.fileId, content.accessHash)) refuse('FILE_NOT_FOUND')
}

/**
 * A mention hands out whom it names. So nobody mentions people whom they neither know nor meet in this chat: by trying all numbers
 * they would get to know everybody.
 */
function withoutStrangers(context: Context, chat: Chat, content: MessageContentUnion): MessageContentUnion {
  if (content.$ === 'DocumentMessage' && content.caption) {
    const caption = withoutStrangers(context, chat, content.caption)
    return caption === content.caption ? content : { ...content, caption: caption as TextMessage }
  }
  if (content.$ !== 'TextMessage' || !content.mentions?.length) return content
  const { service, me } = context
  const { key, group } = chat
  const present = new Set(group ? membersSeenBy(service, group, me).map(({ user }) => user) : peopleIn(service, key))
  const isMet = (user: number) => present.has(user) || isKnownTo(service, me, user) || (group && isHeard(service, group, user))
  const mentions = content.mentions.filter(isMet)
  return mentions.length === content.mentions.length ? content : { ...content, mentions }
}

const placeIn = ({ group, member }: Inside): Place | undefined => group && member && { group, member }

/** Only the service counts: two items never have the same number. */
function numbered(context: Context, group: GroupRow, content: MessageContentUnion): MessageContentUnion {
  if (content.$ !== 'JsonMessage') return content
  const { dataType, data } = itemIn(content)
  if (!dataType || !NUMBERED.has(dataType) || !data) return content
  const next = context.store.get<{ counter: number }>('UPDATE groups SET counter = counter + 1 WHERE id = ? RETURNING counter', group.id)!
  return withFields(content, new Map([['num', `${next.counter}`]]))
}

/** In groups of answers and homework a message is between its writer and the administrators, unless it is meant for all. */
function meantFor(
  chat: Inside,
  request: Of<typeof rpc.SendMessage>,
): { ext: MapValue | undefined; receiver: number | undefined; audience: number } {
  const receiver = request.isOnlyForUser || undefined
  // These two say who sees a message, so nobody writes them by hand.
  let ext = request.ext && withEntry(withEntry(request.ext, 'is-public'), 'receiver-id')
  if (request.forcePublic) ext = withEntry(ext, 'is-public', MapValueItem({ key: 'is-public', value: BoolValue({ value: true }) }))
  if (receiver !== undefined)
    ext = withEntry(ext, 'receiver-id', MapValueItem({ key: 'receiver-id', value: LongValue({ value: BigInt(receiver) }) }))
  if (!chat.group || !isConfidential(chat.group)) {
    const isForAll = !chat.group || isWork(chat.group, request.message, request.parentId, ext) || isHeardByAll(chat.group, chat.member)
    return { ext, receiver, audience: receiver !== undefined ? ONLY_RECEIVER : isForAll ? EVERYBODY : WITH_ADMINS }
  }
  if (request.forcePublic && !mayPublish(placeIn(chat)!)) refuse('NO_PERMISSION')
  if (isAmongAdmins(chat.group, request.parentId, ext)) return { ext, receiver: undefined, audience: WITH_ADMINS }
  // Whoever asked the teachers of a lesson something may be one of them by the time it arrives. Outside of items, programs say of pictures
  // that they aren't public and mean nothing by it.
  const isAside = receiver !== undefined || isAnswer(request.message, ext) || (Boolean(request.parentId) && request.forcePublic === false)
  const isForAll = request.forcePublic || (chat.member?.is_admin === 1 && !isAside)
  return { ext, receiver, audience: isForAll ? EVERYBODY : WITH_ADMINS }
}

function quoted(context: Context, reference: MessageOutReference | undefined, content: MessageContentUnion) {
  if (!reference) return undefined
  const { peer } = reference
  // Whoever has left a group still sends on what he had read there, without saying where it is from.
  if (peer.type === 'GROUP' && !groupNamed(context, { $: 'GroupOutPeer', groupId: peer.id, accessHash: peer.accessHash })) return undefined
  const chat = namedChat(context, peer)
  const row = findMessage(context.service, chat.key, reference.rid)
  // Deleted meanwhile: the answer to it is still worth sending, and says so.
  const source = row?.is_deleted
    ? row
    : (visible(context, chat, reference.rid) ?? (reference.isForward ? sentOn(context, chat, reference.rid) : undefined))
  // Nobody puts words of his own into somebody else's mouth.
  if (source && reference.isForward && !saysNothingElse(content, contentFor(context.service, source, context.me))) return undefined
  const origin = source && reference.isForward ? quoteIn(source) : undefined
  // What was sent on before keeps its first origin.
  if (origin && !origin.quote.quotedMessageContent) return origin
  return source && quoteOf(context.service, source, reference.isForward)
}

/** A message that somebody else has sent on to the asking user. Where it was written he may not know, so he names its writer. */
const sentOn = ({ store }: Context, { other }: Chat, rid: bigint): MessageRow | undefined =>
  store.get<MessageRow>(
    'SELECT messages.* FROM dialogs JOIN messages ON messages.chat = dialogs.chat AND rid = ?2 WHERE user = ?1 AND sender = ?1',
    other?.id ?? 0,
    rid,
  )

/** A message that the asking user can see. Cards are moved also by those who don't read them. */
function visible({ service, store, me }: Context, chat: Chat, rid: bigint): MessageRow | undefined {
  const row = store.get<MessageRow>(`SELECT * FROM messages WHERE ${VISIBLE} AND rid = ?5`, ...viewOf(service, me, chat), rid)
  return row && row.data_type !== 'task' && isHiddenFrom(service, row, me) ? undefined : row
}

const visibles = (context: Context, chat: Chat, rids: readonly bigint[]): MessageRow[] => {
  if (rids.length > MOST_AT_ONCE) refuse('TOO_MANY')
  return rids.flatMap((rid) => visible(context, chat, rid) ?? [])
}

// ---- Changing -------------------------------------------------------------------------------------------------------

const updateMessage = on(rpc.UpdateMessage, (context, request) => {
  const { service, store, me } = context
  const { rid } = request
  const chat = ownChat(context, request.peer)
  const row = visible(context, chat, rid) ?? refuse('MESSAGE_NOT_FOUND')
  const before = readContent(row.content)
  checkContent(context, request.updatedMessage)
  const place = placeIn(chat)
  if (before.$ !== request.updatedMessage.$ || !(place || row.sender === me)) refuse('NO_PERMISSION')

  const written = keepNumber(before, withoutStrangers(context, chat, request.updatedMessage))
  const message = place ? withSigners(service, row, admitChange(service, place, row, written)) : written
  const { kind, dataType, text, hasLink } = summaryOf(message)
  const date = service.now()
  const parent = request.setParentId ? request.parentId || null : row.parent
  // Whoever moves a message must be allowed to write it there.
  if (place && BigInt(parent ?? 0) !== BigInt(row.parent ?? 0))
    admitNew(service, place, message, parent === null ? undefined : BigInt(parent), readMap(row.ext))
  store.run(
    'UPDATE messages SET content = ?3, kind = ?4, data_type = ?5, text = ?6, has_link = ?7, edited = ?8, parent = ?9, size = ?10 WHERE chat = ?1 AND rid = ?2',
    ...[chat.key, rid, writeContent(message), kind, dataType, text, hasLink, Math.max(date, row.date + 1), parent],
    readSize(message, quoteIn(row)),
  )
  const people = audienceOf(service, row)
  const stored = findMessage(service, chat.key, rid)!
  const changed = (reader: number) =>
    update.MessageContentChanged({
      ...{ peer: peerSeenBy(chat.key, reader), rid, modifierUserId: me },
      message: contentFor(service, stored, reader),
    })
  const position = ownIn(context, chat.key, people, changed, date, isPersonal(service, stored))
  if (message !== request.updatedMessage) tellMe(context, changed(me), date)
  tellNewReaders(service, row, stored, people)
  keepFilesOfAdmins(service, stored)
  noteSigners(service, [row, stored])
  if (request.setParentId) {
    tellIn(
      service,
      chat.key,
      people,
      (reader) => update.MessageParentIdChanged({ peer: peerSeenBy(chat.key, reader), rid, parentId: request.parentId }),
      date,
    )
  }
  // Under an item of a group stands who changed what. What somebody has said he takes back whole.
  const isNoted = !SAID.has(row.data_type ?? '') && (request.withoutAct === false || isOnRecord(row, me, before, message))
  if (isNoted && chat.group && before.$ === 'JsonMessage' && message.$ === 'JsonMessage') {
    const { audience, receiver } = row
    // All readers get the same texts, so these hold the answers of administrators only where nobody else reads them.
    const isForAdmins = audience === WITH_ADMINS && (receiver === null || memberOf(service, chat.group.id, receiver)?.is_admin === 1)
    const reader = isForAdmins ? me : 0
    const [was, is] = [answersFor(service, row, reader), answersFor(service, stored, reader)] as JsonMessage[]
    const texts = { before: jsonOf(was!), after: jsonOf(is!) }
    const isShort = (texts.before?.length ?? 0) + (texts.after?.length ?? 0) < LONGEST_CONTENT / 3
    const ext = ServiceExAct({ who: me, where: rid, ...(isShort && texts) })
    post(service, chat.key, {
      sender: me,
      content: ServiceMessage({ text: 'Changed', ext }),
      parent: rid,
      audience,
      receiver: receiver ?? undefined,
    })
  }
  return SeqDate({ ...position, date })
})

/** Editors send an item without its number, or with a wrong one. */
function keepNumber(before: MessageContentUnion, after: MessageContentUnion): MessageContentUnion {
  if (before.$ !== 'JsonMessage' || after.$ !== 'JsonMessage') return after
  const { dataType, data } = itemIn(after)
  if (!dataType || !NUMBERED.has(dataType) || !data || data.num === itemIn(before).data?.num) return after
  return withFields(after, new Map([['num', writtenField(before, 'num')]]))
}

const deleteMessage = on(rpc.DeleteMessage, (context, request) => {
  const { service, store, me } = context
  const chat: Inside = request.peer.type === 'GROUP' ? ownChat(context, request.peer) : namedChat(context, request.peer)
  // Ids that aren't there are fine: a client also asks so for what it never sent.
  const named = visibles(context, chat, request.rids)
  if (named.length === 0) return Seq(positionOf(service, me))
  const place = placeIn(chat)
  const going = chat.group ? goingWith(service, chat.group, named) : []
  const goesAnyway = new Set(going.map(({ rid }) => rid))
  if (place && !named.every((row) => goesAnyway.has(row.rid) || mayRemove(service, place, row))) refuse('NO_PERMISSION')

  const isForAll = (row: MessageRow) => chat.group !== undefined || (row.sender === me && request.revoke === true)
  const known = new Set(named.map(({ rid }) => rid))
  const below = going.filter(({ rid }) => !known.has(rid))
  const rows = [...named, ...below]
  for (const row of rows) {
    if (isForAll(row)) markDeleted(service, row)
    else store.run('INSERT INTO hidden (chat, rid, user) VALUES (?, ?, ?)', chat.key, row.rid, me)
  }
  const position = ownIn(context, chat.key, [], deletionOf(chat.key, named))
  // Whoever couldn't see a message hears nothing of its end. The asking device knows only what it has named itself.
  tellDeleted(service, chat.key, named.filter(isForAll), me)
  tellDeleted(service, chat.key, below)
  tellCounts(service, chat.key, rows, [me])
  noteSigners(service, named)
  return Seq(position)
})

// ---- Archive, reactions, extensions -------------------------------------------------------------------------------------

function archive(context: Context, request: { peer: OutPeer; rids: readonly bigint[] }, isArchived: boolean): void {
  const chat = ownChat(context, request.peer)
  const place = placeIn(chat)
  const change = isArchived ? update.MessageArchive : update.MessageUnarchive
  const rows = visibles(context, chat, request.rids)
  const { service, store, me } = context
  // It is out of sight for everybody then.
  if (!rows.every((row) => (place ? mayRemove(service, place, row, true) : row.sender === me))) refuse('NO_PERMISSION')
  for (const { rid } of rows) store.run('UPDATE messages SET is_archived = ? WHERE chat = ? AND rid = ?', isArchived, chat.key, rid)
  for (const { people, some } of byAudience(service, rows)) {
    const rids = some.map(({ rid }) => BigInt(rid))
    // This is the only way in which the flag reaches a client, the asking one too.
    tellIn(service, chat.key, people, (reader) => change({ peer: peerSeenBy(chat.key, reader), rids }))
    // Whoever hasn't loaded the messages can't tell which of them counted as unread.
    for (const reader of people) {
      const dates = some.filter(({ sender }) => sender !== reader).map(({ date }) => date)
      if (dates.length > 0) tellUnread(service, reader, chat.key, Math.max(...dates))
    }
  }
}

function react(context: Context, request: { peer: OutPeer; rid: bigint; code: string }, isSet: boolean) {
  const { service, store, me } = context
  const chat = ownChat(context, request.peer)
  const row = visible(context, chat, request.rid)
  if (!row || isHiddenFrom(service, row, me)) return refuse('MESSAGE_NOT_FOUND')
  if (request.code === '' || request.code.length > LONGEST_REACTION) refuse('REACTION_INVALID')
  if (isSet) {
    store.run('INSERT OR IGNORE INTO reactions (chat, rid, code, user) VALUES (?, ?, ?, ?)', chat.key, row.rid, request.code, me)
    const own = 'SELECT count(*) AS count FROM reactions WHERE chat = ? AND rid = ? AND user = ?'
    if (store.get<{ count: number }>(own, chat.key, row.rid, me)!.count > MOST_REACTIONS) refuse('TOO_MANY')
  } else store.run('DELETE FROM reactions WHERE chat = ? AND rid = ? AND code = ? AND user = ?', chat.key, row.rid, request.code, me)
  const reactions = reactionsOf(service, chat.key, listed([row.rid])).get(row.rid) ?? []
  const changed = (reader: number) => update.ReactionsUpdate({ peer: peerSeenBy(chat.key, reader), rid: request.rid, reactions })
  const readers = audienceOf(service, row).filter((user) => !isHiddenFrom(service, row, user))
  return ReactionsResponse({ ...ownIn(context, chat.key, readers, changed), reactions })
}

function changeExt(context: Context, request: { peer: OutPeer; rid: bigint }, key: string, entry?: MapValueItem) {
  const { service, store, me } = context
  const chat = ownChat(context, request.peer)
  const row = visible(context, chat, request.rid)
  if (!row || isHiddenFrom(service, row, me)) return refuse('MESSAGE_NOT_FOUND')
  const place = placeIn(chat)
  const isAllowed = place ? place.member.is_admin === 1 || mayChange(service, place, row) : row.sender === me
  if (!isAllowed) refuse('NO_PERMISSION')
  // Who may see a message is settled when it is sent.
  if (key === 'is-public' || key === 'receiver-id') refuse('KEY_RESERVED')
  const ext = withEntry(readMap(row.ext), key, entry)
  if (entry) checkExt(ext)
  store.run('UPDATE messages SET ext = ? WHERE chat = ? AND rid = ?', writeMap(ext), chat.key, row.rid)
  const changed = (reader: number) => update.MessageExtChanged({ peer: peerSeenBy(chat.key, reader), rid: request.rid, ext })
  const readers = audienceOf(service, row).filter((user) => !isHiddenFrom(service, row, user))
  return MessageExtResponse({ ...ownIn(context, chat.key, readers, changed), ext })
}

export const messageMethods = [
  sendMessage,
  updateMessage,
  deleteMessage,
  on(rpc.ArchiveMessage, (context, request) => archive(context, request, true)),
  on(rpc.UnarchiveMessage, (context, request) => archive(context, request, false)),
  on(rpc.MessageSetReaction, (context, request) => react(context, request, true)),
  on(rpc.MessageRemoveReaction, (context, request) => react(context, request, false)),
  on(rpc.AddMessageExt, (context, request) => changeExt(context, request, request.ext.key, request.ext)),
  on(rpc.RemoveMessageExt, (context, request) => changeExt(context, request, request.key)),
]
