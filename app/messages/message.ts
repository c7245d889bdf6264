import { Api, type PlaceholderColor } from '../../api'
import { ValueHeader } from '../../api/headers'
import { type EnginePeer, toUiPeer, type UiPeer, userPeer } from '../peers/peer'
import { clockDigits } from '../texts'
import { type EngineContent, type Long, toUiContent, type UiContent } from './content'
import { type Lookup, lookup } from './lookup'

export type MessageState = 'pending' | 'sent' | 'received' | 'read' | 'error' | 'unknown'

/** A message as the conversation's database keeps it: its content, quote, reactions and settings in the engine's own forms. */
export interface MessageRow {
  rid: string
  peer: EnginePeer
  senderUid: number
  /** Epoch milliseconds. */
  date: number
  /** Epoch milliseconds of the edit; of a message that came edited already, its own date, since the engine keeps no other. */
  updateDate?: number | null
  /** Who made that edit, where this device heard of it when it was made. */
  updatedBy?: number | null
  message: EngineContent
  quotedMessage?: EngineQuote | null
  /** The item in whose discussion the message stands. */
  parentId?: string | null
  isSeen: boolean
  isSeenByMe: boolean
  reactions: readonly EngineReaction[]
  ext?: EngineExt | null
  state: MessageState
  isArchived: boolean
  views: number
}

export interface EngineQuote {
  messageId: string
  peer: EnginePeer | null
  senderUserId: number
  senderName: string
  quotedMessageContent: EngineContent | null
  isRemoved: boolean
}

export interface EngineReaction {
  code: string
  users: readonly number[] | null
}

export interface EngineExt {
  items: readonly { key: string; value: { header: number; [field: string]: unknown } }[]
}

export interface UiSender {
  peer: UiPeer
  title: string
  userName: string | null
  avatar: string | null
  placeholder: PlaceholderColor
  verifiedInfo: string | null
  isVerified: boolean
  isDeleted: boolean
}

export interface UiQuote {
  content: UiContent | null
  /** Where a message was forwarded from, rather than answered. */
  isForward: boolean
  isRemoved: boolean
  peer: UiPeer | null
  rid: string
  sender: UiSender | null
  senderName: string
}

export interface UiReaction {
  reaction: string
  uids: readonly number[]
  isOwnSet: boolean
}

export type UiExt = { [key: string]: string | UiExt | null }

export interface UiMessage {
  rid: string
  content: UiContent
  sender: UiSender
  /** The own user sent it. */
  isOut: boolean
  fullDate: Date
  /** Its place in the list: seconds with a fraction, as the read and receive dates of a conversation. */
  sortDate: number
  /** Epoch milliseconds as decimal text. */
  sortKey: string
  /** The time of day, ready to show. */
  date: string
  updateDate: number | null
  updatedBy: number | null
  parentId: string | null
  quote: UiQuote | null
  state: MessageState
  isSeen: boolean
  isSeenByMe: boolean
  isArchived: boolean
  reactions: readonly UiReaction[]
  /** Settings of the message; flags are the texts "true" and "false". */
  ext: UiExt | null
  views: number
}

/** Takes the place of a quote whose message was deleted. */
export const REMOVED_QUOTE: EngineQuote = {
  quotedMessageContent: null,
  peer: { type: '', id: 0 },
  senderUserId: 0,
  senderName: '',
  messageId: '',
  isRemoved: true,
}

const PLACEHOLDERS: readonly PlaceholderColor[] = ['lblue', 'blue', 'purple', 'red', 'orange', 'yellow', 'green']

/** The sender; without a name while the engine doesn't know the user. */
export function toUiSender(uid: number, look: Lookup = lookup()): UiSender {
  const user = look.user(uid)
  return {
    peer: userPeer(uid),
    title: user?.completeName ?? '',
    userName: user?.nick ?? null,
    avatar: user?.avatar ?? null,
    placeholder: user?.placeholder ?? PLACEHOLDERS[Math.abs(uid) % PLACEHOLDERS.length]!,
    verifiedInfo: user?.verifiedInfo ?? null,
    isVerified: user?.isVerified ?? false,
    isDeleted: user?.isDeleted ?? false,
  }
}

/** Never throws: a message that can't be read is shown as "not supported", and the others as ever. */
export function toUiMessage(row: MessageRow, look: Lookup = lookup()): UiMessage {
  return {
    rid: row.rid,
    content: readable(row, 'content', () => toUiContent(row.message, look, { peer: row.peer, senderId: row.senderUid })) ?? {
      content: 'unsupported',
    },
    sender: toUiSender(row.senderUid, look),
    isOut: row.senderUid === Api.getUid(),
    ...messageDateFields(row),
    updateDate: row.updateDate ?? null,
    updatedBy: row.updatedBy ?? null,
    parentId: row.parentId ?? null,
    quote: readable(row, 'quote', () => toUiQuote(row.quotedMessage, look)),
    state: row.state,
    isSeen: row.isSeen,
    isSeenByMe: row.isSeenByMe,
    isArchived: row.isArchived,
    reactions: readable(row, 'reactions', () => toUiReactions(row.reactions)) ?? [],
    ext: readable(row, 'settings', () => decodeExt(row.ext)),
    views: row.views,
  }
}

function readable<Value>({ rid }: MessageRow, part: string, read: () => Value): Value | null {
  try {
    return read()
  } catch (error) {
    console.error(`Failed to load message: the ${part} of ${rid}`, error)
    return null
  }
}

export function toUiQuote(quote: EngineQuote | null | undefined, look: Lookup = lookup()): UiQuote | null {
  if (!quote) return null
  const { quotedMessageContent: content, senderUserId, peer } = quote
  return {
    content: content ? toUiContent(content, look, { peer, senderId: senderUserId }) : null,
    isForward: !content && !quote.isRemoved,
    isRemoved: quote.isRemoved,
    peer: peer ? toUiPeer(peer) : null,
    rid: quote.messageId,
    sender: senderUserId ? toUiSender(senderUserId, look) : null,
    senderName: quote.senderName,
  }
}

const YEAR = 365 * 24 * 3600

/** The service gives a message its date when it arrives there. Until then it stands below all that have theirs. */
function messageDateFields({ date, state }: MessageRow): Pick<UiMessage, 'fullDate' | 'sortDate' | 'sortKey' | 'date'> {
  const fullDate = new Date(date)
  return {
    fullDate,
    sortDate: date / 1000 + (state === 'pending' ? YEAR : 0),
    sortKey: String(date),
    date: clockDigits(fullDate.getHours(), fullDate.getMinutes()),
  }
}

/** Programs write one emoji in several ways: a heart with and without the mark behind it. So the first character decides. */
export const isSameReaction = (one: string, other: string): boolean => one.codePointAt(0) === other.codePointAt(0)

/** Each emoji once, written as the own user has given it: only so it can be taken back. */
function toUiReactions(reactions: readonly EngineReaction[] | null | undefined): UiReaction[] {
  const found: UiReaction[] = []
  for (const { code, users } of reactions ?? []) {
    const isOwnSet = !!users?.includes(Api.getUid())
    const at = found.findIndex(({ reaction }) => isSameReaction(reaction, code))
    const before = found[at]
    if (!before) found.push({ isOwnSet, reaction: code, uids: users ?? [] })
    else {
      const uids = [...new Set([...before.uids, ...(users ?? [])])]
      found[at] = { isOwnSet: isOwnSet || before.isOwnSet, reaction: isOwnSet ? code : before.reaction, uids }
    }
  }
  return found
}

/** The reactions once the own user has given one, or taken it back. */
export function withOwnReaction(reactions: readonly UiReaction[], reaction: string, isSet: boolean): UiReaction[] {
  const me = Api.getUid()
  const given = reactions.find((one) => isSameReaction(one.reaction, reaction))?.uids ?? []
  const uids = [...given.filter((uid) => uid !== me), ...(isSet ? [me] : [])]
  const changed = { reaction, uids, isOwnSet: isSet }
  const others =
    given.length > 0 ? reactions.map((one) => (isSameReaction(one.reaction, reaction) ? changed : one)) : [...reactions, changed]
  return others.filter((one) => one.uids.length > 0)
}

/** Its file isn't on the server, so it can't be sent on. */
export const isOnItsWay = ({ content }: UiMessage): boolean => 'isUploading' in content && content.isUploading

/** The same message with other words. */
export function withText(content: UiContent, text: string): UiContent {
  if (content.content === 'text') return { ...content, text }
  return 'caption' in content ? { ...content, caption: text ? { ...content.caption, content: 'text', text } : null } : content
}

/** From entries, which leave prototypes alone: a key of others must not bring settings that the service has refused. */
export const decodeExt = (ext: EngineExt | null | undefined): UiExt | null =>
  ext ? Object.fromEntries((ext.items ?? []).map(({ key, value }) => [key, decodeValue(value)])) : null

function decodeValue(value: { header: number; [field: string]: unknown } | undefined): string | UiExt | null {
  switch (value?.header) {
    case ValueHeader.STRING:
      return String(value.text ?? '')
    case ValueHeader.BOOL:
      return value.value ? 'true' : 'false'
    case ValueHeader.LONG:
      return String((value.value as Long | null) ?? 0)
    case ValueHeader.MAP:
      return decodeExt(value as unknown as EngineExt)
    default:
      return null
  }
}
