import { parseJson } from '../../api/exact-json'
import { ContentHeader, DocumentHeader, ValueHeader } from '../../api/headers'
import type { EnginePeer } from '../peers/peer'
import type { EngineContent, Long } from './content'
import type { EngineExt, EngineReaction, MessageRow, MessageState } from './message'

// The engine tells of messages with its own record of them. This is the one place that reads it.

interface ContentRecord {
  contentContainer?: { message?: EngineContent | null; content?: LocalDocument | null } | null
}

/** A file of the own user that isn't on the server yet. */
interface LocalDocument {
  fileName: string
  fileSize: number
  mimeType: string | null
  fastThumb?: { w: number; h: number; image: string } | null
  caption?: EngineContent | null
  w?: number
  h?: number
  duration?: number
}

interface MessageRecord {
  rid: Long
  date: Long
  senderId: number
  messageState: string
  content: ContentRecord | null
  reactions?: readonly EngineReaction[] | null
  ext?: EngineExt | null
  /** The only other person who sees it. */
  receiverUserId?: number | null
  quote?: {
    peer?: { peerType: string; peerId: number } | null
    rid?: Long | null
    uid: number
    senderName?: string | null
    content?: ContentRecord | null
    removed?: boolean
  } | null
  parentId?: Long | null
  views?: Long | null
  seen?: boolean
  seenByMe?: boolean
  archived?: boolean
  isEdited?: boolean
}

const STATES: readonly string[] = ['pending', 'sent', 'received', 'read', 'error']

const UNSUPPORTED: EngineContent = { header: ContentHeader.UNSUPPORTED }

/** Throws for a text that holds no message. */
export function rowFromRecord(json: string, peer: EnginePeer): MessageRow {
  const record = parseJson(json) as unknown as MessageRecord
  if (!record?.rid) throw new Error('The record holds no message')
  const state = String(record.messageState).toLowerCase()
  return {
    rid: String(record.rid),
    peer,
    senderUid: record.senderId,
    date: Number(record.date),
    updateDate: record.isEdited ? Number(record.date) : null,
    message: contentFromRecord(record.content) ?? UNSUPPORTED,
    quotedMessage: record.quote ? quoteFromRecord(record.quote) : null,
    parentId: record.parentId ? String(record.parentId) : null,
    isSeen: !!record.seen,
    isSeenByMe: !!record.seenByMe,
    reactions: record.reactions ?? [],
    ext: settingsOf(record),
    state: (STATES.includes(state) ? state : 'unknown') as MessageState,
    isArchived: !!record.archived,
    views: Number(record.views ?? 0),
  }
}

/** The service puts the receiver among the settings; until then the own message says it elsewhere. */
function settingsOf({ ext, receiverUserId }: MessageRecord): EngineExt | null {
  const items = ext?.items ?? []
  if (!receiverUserId || items.some(({ key }) => key === 'receiver-id')) return ext ?? null
  return { ...ext, items: [...items, { key: 'receiver-id', value: { header: ValueHeader.LONG, value: String(receiverUserId) } }] }
}

function quoteFromRecord(quote: NonNullable<MessageRecord['quote']>): MessageRow['quotedMessage'] {
  const peer = quote.peer ? { type: quote.peer.peerType, id: quote.peer.peerId } : null
  return {
    messageId: quote.rid ? String(quote.rid) : '',
    peer,
    senderUserId: quote.uid ?? 0,
    senderName: quote.senderName ?? '',
    quotedMessageContent: contentFromRecord(quote.content),
    isRemoved: !!quote.removed,
  }
}

function contentFromRecord(content: ContentRecord | null | undefined): EngineContent | null {
  const container = content?.contentContainer
  if (container?.message) return container.message
  return container?.content ? documentOnItsWay(container.content) : null
}

/** Media types of the files that are shown as more than a file, with the kind that the service names them by. */
const KINDS: Record<string, number> = {
  'image/jpeg': DocumentHeader.PHOTO,
  'video/mp4': DocumentHeader.VIDEO,
  'audio/mp3': DocumentHeader.VOICE,
  'image/gif': DocumentHeader.ANIMATION,
}

/** The same form that the file will have once it is on the server. */
function documentOnItsWay({ fileName, fileSize, mimeType, fastThumb, caption, w, h, duration }: LocalDocument): EngineContent {
  const kind = KINDS[mimeType ?? '']
  return {
    header: ContentHeader.DOCUMENT,
    fileId: '0',
    accessHash: '0',
    fileSize,
    name: fileName,
    mimeType: mimeType ?? '',
    thumb: fastThumb ? { w: fastThumb.w, h: fastThumb.h, thumb: fastThumb.image } : null,
    ext: kind ? { header: kind, w, h, duration } : null,
    caption: caption ?? null,
    isUploading: true,
  }
}
