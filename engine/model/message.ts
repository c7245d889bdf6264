/*
 * Holds the message model and its ways in and out: records of the service come in through
 * messageFromApi, stored bytes through decodeMessage, and both end in makeMessage, which fills in
 * the defaults. Changes are made as copies, with replaceContent for edits and withExt for
 * settings, because these keep counters and derived flags in step. encodeMessage and messageJson
 * lead out again, to storage and to the interface. Quotes take the same paths with functions of
 * their own, and can also be stored alone.
 */
import { isEndless } from '../../api/limits'
import * as api from '../schema'
import { bool, bytes, decode, encode, i32, i64, list, ms, type Of, of, str, struct } from '../schema/codec'
import type { Content } from './content/content'
import { contentJson } from './content/content-json'
import { contentFromApi, contentFromBytes, contentToBytes } from './content/factory'
import { apiJson, entityJson } from './entity-json'
import { type MessageState, messageStateCodes, messageStateFromCode } from './enums'
import { type Peer, peerFromApi, peerJson, restorePeer, StoredPeer, storePeer } from './peer'

export interface MessageReaction {
  readonly code: string
  readonly users: readonly number[]
}

/** The message that another one answers, or, without content, the place that it was forwarded from. */
export interface MessageQuote {
  /** Absent when the quoted message was removed. */
  readonly peer: Peer | undefined
  readonly rid: bigint
  readonly uid: number
  readonly senderName: string
  readonly content: Content | undefined
  readonly removed: boolean
}

/**
 * One shared value for all removed quotes, so it must not be changed in place. Its rid of 0n
 * stands for no message.
 */
export const removedQuote: MessageQuote = { peer: undefined, rid: 0n, uid: 0, senderName: '', content: undefined, removed: true }
/**
 * A removed quote has no content either, so that flag has to be ruled out first.
 */
export const isForward = (quote: MessageQuote): boolean => !quote.removed && !quote.content

export interface Message {
  /** The key: a random number that its sender chose. */
  readonly rid: bigint
  /**
   * Takes the value of `date` unless it is given, and can then differ from it.
   */
  readonly sortDate: number
  readonly date: number
  readonly senderId: number
  readonly messageState: MessageState
  /**
   * Undefined until seen; messageJson derives its `seen` flag from that alone.
   */
  readonly seenAt: number | undefined
  readonly seenByMeAt: number | undefined
  readonly content: Content
  readonly reactions: readonly MessageReaction[]
  /**
   * forcePublic and receiverUserId are read out of these settings when they come from the service,
   * so change them through withExt.
   */
  readonly ext: api.MapValue | undefined
  /** Counts the edits. */
  readonly contentIndex: number
  readonly quote: MessageQuote | undefined
  /** The message in whose thread it stands. */
  readonly parentId: bigint | undefined
  readonly forcePublic: boolean | undefined
  readonly isOneWay: boolean | undefined
  /** The only user for whom it is meant. */
  readonly receiverUserId: number | undefined
  readonly isEdited: boolean
  readonly archived: boolean
  readonly views: number | undefined
}

/** The service has it, as far as this client knows. */
export const isOnServer = ({ messageState }: Pick<Message, 'messageState'>): boolean =>
  messageState !== 'PENDING' && messageState !== 'ERROR'

/**
 * The fields for which makeMessage has no default.
 */
type Given = 'rid' | 'date' | 'senderId' | 'messageState' | 'content'
export type MessageValues = Pick<Message, Given> & Partial<Message>

/**
 * Names each field one by one, so a message has all its keys, set or undefined, and foreign keys
 * in the values are dropped. Defaults replace only what is absent: a sortDate of 0 stays 0, while
 * without one a date of 1000 gives a sortDate of 1000.
 */
export const makeMessage = (values: MessageValues): Message => ({
  rid: values.rid,
  sortDate: values.sortDate ?? values.date,
  date: values.date,
  senderId: values.senderId,
  messageState: values.messageState,
  seenAt: values.seenAt,
  seenByMeAt: values.seenByMeAt,
  content: values.content,
  reactions: values.reactions ?? [],
  ext: values.ext,
  contentIndex: values.contentIndex ?? 0,
  quote: values.quote,
  parentId: values.parentId,
  forcePublic: values.forcePublic,
  isOneWay: values.isOneWay,
  receiverUserId: values.receiverUserId,
  isEdited: values.isEdited ?? false,
  archived: values.archived ?? false,
  views: values.views,
})

/** An edit. A message whose state or marks change is a plain copy: `{ ...message, messageState }`. */
export const replaceContent = (message: Message, content: Content, isEdited: boolean): Message => ({
  ...message,
  content: { ...content, updatedCounter: message.content.updatedCounter + 1 },
  contentIndex: message.contentIndex + 1,
  isEdited,
})

/** Where a message from history says for whom it is and whether all may see it. */
function flagsOf(ext: api.MapValue | undefined): Pick<Message, 'forcePublic' | 'receiverUserId'> {
  let forcePublic: boolean | undefined
  let receiverUserId: number | undefined
  // When a key comes twice, the last entry with the right type of value wins, even if it resets
  // the flag to undefined.
  for (const { key, value } of ext?.items ?? []) {
    // The 64-bit value is cut to its low 32 bits, read as signed: 12n gives 12, and 2^32 + 5 gives
    // 5. A result of 0 means no receiver and becomes undefined.
    if (key === 'receiver-id' && value.$ === 'LongValue') receiverUserId = Number(BigInt.asIntN(32, value.value)) || undefined
    // False becomes undefined, so the flag is either true or not set.
    if (key === 'is-public' && value.$ === 'BoolValue') forcePublic = value.value || undefined
  }
  return { forcePublic, receiverUserId }
}

/** The settings as they came, and what follows from them. */
function settingsOf(given: api.MapValue | undefined): Pick<Message, 'ext' | 'forcePublic' | 'receiverUserId'> {
  // Settings that isEndless reports are dropped as a whole. The flags are read from what is kept,
  // so they are then undefined too.
  const ext = isEndless(given) ? undefined : given
  return { ext, ...flagsOf(ext) }
}

/**
 * settingsOf names all three keys even when they are undefined, so flags that followed from the
 * old settings are cleared and don't linger.
 */
export const withExt = (message: Message, ext: api.MapValue | undefined): Message => ({ ...message, ...settingsOf(ext) })

/** Whatever the service says about an own message's way, the ticks come from the conversation's dates. */
const stateFromApi = (state: api.WireMessageState | undefined): MessageState =>
  state === undefined || state === 'UNSUPPORTED_VALUE' ? 'UNKNOWN' : 'SENT'

/**
 * The order of the checks decides. Without a message id the quoted message counts as removed,
 * whether or not a peer is given. With an id but no peer there is no quote at all. With both,
 * missing content makes it a forward, as isForward tells.
 */
export function quoteFromApi(quoted: api.QuotedMessage | undefined): MessageQuote | undefined {
  if (!quoted) return undefined
  if (quoted.messageId === undefined) return removedQuote
  if (!quoted.peer) return undefined
  return {
    peer: peerFromApi(quoted.peer),
    rid: quoted.messageId,
    uid: quoted.senderUserId,
    senderName: quoted.senderName,
    content: quoted.quotedMessageContent && contentFromApi(quoted.quotedMessageContent),
    removed: false,
  }
}

/**
 * An absent parentId becomes 0n here, while makeMessage would leave it undefined. A message counts
 * as edited only if it was changed strictly after its date: with date 1000, a modifyDate of 1000
 * is no edit and 1001 is one. The message starts with a contentIndex of 0, whatever edits it had
 * before.
 */
export const messageFromApi = (record: api.MessageContainer, archived: boolean): Message =>
  makeMessage({
    rid: record.rid,
    date: record.date,
    senderId: record.senderUid,
    messageState: stateFromApi(record.state),
    seenAt: record.seenAt,
    seenByMeAt: record.seenByMeAt,
    content: contentFromApi(record.message),
    reactions: record.reactions.map(({ code, users }) => ({ code, users })),
    quote: quoteFromApi(record.quotedMessage),
    parentId: record.parentId ?? 0n,
    isEdited: record.modifyDate !== undefined && record.modifyDate > record.date,
    archived,
    views: record.views,
    ...settingsOf(record.ext),
  })

/** Names the item of a feature that the engine only passes on. */
export const jsonType = ({ content }: Message): string | undefined => (content.kind === 'json' ? content.contentType : undefined)

// ---- Stored form --------------------------------------------------------------------------------------------------

const StoredReaction = struct('MessageReaction', { code: str(1), users: list(i32(2)) })

/**
 * All fields are optional because a removed quote is written with none of them. The numbers are
 * the stored format and have to keep their meaning.
 */
export const StoredQuote = struct('MessageQuote', {
  peer: of(1, StoredPeer).opt,
  rid: i64(2).opt,
  uid: i32(3).opt,
  senderName: str(4).opt,
  content: bytes(5).opt,
})
type StoredQuote = Of<typeof StoredQuote>

/**
 * No field stands for `removed`; on reading, the presence of the peer decides. A quote that isn't
 * removed therefore needs its peer, or it would come back as removedQuote.
 */
const storeQuote = (quote: MessageQuote): StoredQuote =>
  quote.removed
    ? StoredQuote({})
    : StoredQuote({ ...quote, peer: quote.peer && storePeer(quote.peer), content: quote.content && contentToBytes(quote.content) })
/** A quote without fields is one whose message was removed. */
const restoreQuote = ({ peer, rid = 0n, uid = 0, senderName = '', content }: StoredQuote): MessageQuote =>
  peer ? { peer: restorePeer(peer), rid, uid, senderName, content: content && contentFromBytes(content), removed: false } : removedQuote

/**
 * The same form that stands in field 10 of a stored message, here as bytes of its own.
 */
export const encodeQuote = (quote: MessageQuote): Uint8Array => encode(StoredQuote, storeQuote(quote))
export const decodeQuote = (data: Uint8Array): MessageQuote => restoreQuote(decode(StoredQuote, data))

/**
 * State and content are stored in another shape than in Message: the state as its number from
 * messageStateCodes, the content as bytes that contentToBytes has made. Fields marked optional may
 * be missing from the bytes, and decodeMessage has to cope with that.
 */
const StoredMessage = struct('Message', {
  rid: i64(1),
  sortDate: ms(2),
  date: ms(3),
  senderId: i32(4),
  messageState: i32(5),
  content: bytes(6),
  reactions: list(of(7, StoredReaction)),
  contentIndex: i32(8).opt,
  ext: of(9, api.MapValue).opt,
  quote: of(10, StoredQuote).opt,
  parentId: i64(11).opt,
  seenAt: ms(12).opt,
  seenByMeAt: ms(13).opt,
  forcePublic: bool(14).opt,
  isOneWay: bool(15).opt,
  receiverUserId: i32(16).opt,
  isEdited: bool(17),
  archived: bool(18),
})

/**
 * Spreads the message first, then puts the stored shapes over it, so the order matters. A PENDING
 * state, for example, is written as 1.
 */
export const encodeMessage = (message: Message): Uint8Array =>
  encode(
    StoredMessage,
    StoredMessage({
      ...message,
      messageState: messageStateCodes[message.messageState],
      content: contentToBytes(message.content),
      reactions: message.reactions.map((reaction) => StoredReaction(reaction)),
      quote: message.quote && storeQuote(message.quote),
    }),
  )

/**
 * Undoes encodeMessage field by field. Old codes are mapped on the way: a stored state of 3 or 4
 * comes back as SENT, an unlisted one as UNKNOWN.
 */
export function decodeMessage(data: Uint8Array): Message {
  // The `$` tag belongs to the struct, not to the message, and is left behind.
  const { $: _, ...stored } = decode(StoredMessage, data)
  return makeMessage({
    ...stored,
    messageState: messageStateFromCode(stored.messageState),
    content: contentFromBytes(stored.content),
    reactions: stored.reactions.map(({ code, users }) => ({ code, users })),
    contentIndex: stored.contentIndex ?? 0,
    quote: stored.quote && restoreQuote(stored.quote),
  })
}

// ---- JSON ---------------------------------------------------------------------------------------------------------

export const quoteJson = (quote: MessageQuote): object => ({
  peer: quote.peer && peerJson(quote.peer),
  rid: quote.rid,
  uid: quote.uid,
  senderName: quote.senderName,
  content: quote.content && contentJson(quote.content),
  removed: quote.removed,
  forward: isForward(quote),
  unmappedObjects: null,
})

/** The record as entity events carry it. */
export const messageJson = (message: Message): string => {
  // The flags below follow from it. PENDING gives sent false, pendingOrSent true and onServer
  // false; UNKNOWN gives false, false and true; ERROR gives false for all three.
  const state = message.messageState
  // entityJson writes undefined members as null and bigints with all their digits, so neither
  // needs care here. Parts that are JSON text already, such as `ext`, have to come wrapped by
  // apiJson, or they would be escaped as strings.
  return entityJson({
    rid: message.rid,
    sortDate: message.sortDate,
    date: message.date,
    senderId: message.senderId,
    messageState: state,
    seenAt: message.seenAt,
    seenByMeAt: message.seenByMeAt,
    content: contentJson(message.content),
    reactions: message.reactions.map(({ code, users }) => ({ code, users, unmappedObjects: null })),
    ext: apiJson(api.MapValue, message.ext),
    contentIndex: message.contentIndex,
    quote: message.quote && quoteJson(message.quote),
    quoteId: message.quote?.rid,
    parentId: message.parentId,
    linkPreviewMetadata: null,
    forcePublic: message.forcePublic,
    receiverUserId: message.receiverUserId,
    isEdited: message.isEdited,
    views: message.views,
    sent: state === 'SENT',
    pendingOrSent: state === 'SENT' || state === 'PENDING',
    onServer: isOnServer(message),
    seen: message.seenAt !== undefined,
    seenByMe: message.seenByMeAt !== undefined,
    engineId: message.rid,
    engineSort: message.sortDate,
    engineSearch: null,
    jsonType: jsonType(message),
    archived: message.archived,
    unmappedObjects: null,
  })
}
