/*
 * Turns the records that the engine stores into the plain objects that a message shows. The header
 * of a record picks one converter, and items pass through a second choice by the data type in
 * their JSON. Fields arrive untyped, so the converters take nearly all of them through the small
 * readers for text, numbers, lists and records. People, groups and file addresses come from the
 * lookup handed in, while service lines also depend on the sender, the reader's own uid and the
 * current language. Names and sentences are put in as finished text, so a later change of them
 * shows only after converting again.
 */
import type {
  JsContactContent,
  JsFileReference,
  JsJsonContent,
  JsLocationContent,
  JsLongPostImage,
  JsServiceContent,
  JsUnsupportedContent,
  JsUserContent,
} from '../../api'
import { Api } from '../../api'
import { apart } from '../../api/direction'
import { ContentHeader, DocumentHeader, ServiceHeader } from '../../api/headers'
import { LOCK } from '../../api/items'
import { list, number, textOrNull as optional, record, text, wordsIn } from '../../api/read'
import { formatFileSize, formatText, getMessages, groupKind } from '../texts'
import { readJsonMessage } from './json'
import type { Lookup } from './lookup'
import { ownFileUrl } from './own-files'
import { unpackText } from './packed'

/** A 64-bit value in the engine's records: a number where that holds it, else decimal text. */
export type Long = number | string

/** A message's content as the engine keeps it. The fields depend on the header. */
export interface EngineContent {
  /** 1 text, 2 service, 3 document, 4 item, 5 unsupported, 6 sticker; 7 to 9 are never shown. */
  header: number
  /**
   * Unknown on purpose of the type: a converter has to read or cast a field before it can use it.
   */
  [field: string]: unknown
}

interface FileFields {
  /**
   * Keeps the name exactly as it was sent, while `fileName` has lost its direction marks.
   */
  fileReference: JsFileReference
  fileName: string
  /** Without the dot; null when the name has none. */
  fileExtension: string | null
  fileSizeText: string
  /** Empty until the address is known; the message is then changed. */
  fileUrl: string
  /**
   * While this is true the lookup isn't asked for an address; only a file known from this device
   * can fill `fileUrl`.
   */
  isUploading: boolean
  caption: UiText | null
}

interface Picture {
  w: number
  h: number
  /** A data address of a small preview, or the empty text. */
  preview: string
  /**
   * The size of the preview, from the thumb's record; `w` and `h` come from the document's ext.
   */
  previewW: number
  previewH: number
}

/** A picture inside a long post. */
export type PostImage = Omit<JsLongPostImage, 'content'> & { size: number }

export interface UiText {
  content: 'text'
  text: string
  mentions?: readonly number[]
  ext?: unknown
}

/**
 * What a message shows; `content` names the kind. Made from the engine's record, which is what the device stores, so some kinds know
 * more than the engine's own plain form of them.
 */
export type UiContent =
  | UiText
  | JsServiceContent
  /** A change of an item, with its text before and after. */
  | { content: 'servicegroupact'; text: string; before: string | null; after: string | null; who: number; where: Long }
  | ({ content: 'photo' | 'animation' } & FileFields & Picture)
  | ({ content: 'video'; duration: number } & FileFields & Picture)
  | ({ content: 'voice'; duration: number } & FileFields)
  | ({ content: 'document' } & FileFields)
  | {
      content: 'sticker'
      image: JsFileReference
      fileUrl: string
      w: number
      h: number
      preview: string | null
      isUploading: false
      packId: number | null
      packAccessHash: string | null
      fileName: 'sticker'
      fileExtension: 'webp'
      /**
       * The size as text; the same size stands as a number in `image`.
       */
      fileSize: string
    }
  | JsUserContent
  | JsContactContent
  | JsLocationContent
  | {
      content: 'longpost'
      title: string | null
      /** HTML written by others. */
      body: string | null
      source: string | null
      sourceLink: string | null
      summary: string | null
      imageMap: Record<string, PostImage> | null
    }
  | JsJsonContent
  | JsUnsupportedContent

export type UiContentKind = UiContent['content']

/** Who said it and where: service lines name both. */
export interface SendingInfo {
  /**
   * Without a group here, the service line is built with no group type.
   */
  peer: { type: string; id: number } | null
  /**
   * Compared with the reader's own uid to choose between the wording for "you" and the one with a
   * name.
   */
  senderId: number
}

const texts = (value: unknown): string[] => list(value).map(text)

/** Throws for a content that can't be read. */
export function toUiContent(content: EngineContent, look: Lookup, sending?: SendingInfo): UiContent {
  switch (content.header) {
    case ContentHeader.TEXT:
      return toText(content)
    case ContentHeader.SERVICE:
      // The wording depends on who sent it, so there is no sensible line without that. The other
      // kinds ignore `sending`.
      if (!sending) throw new Error('Cannot convert service message without accessing sending info')
      return toService(content, look, sending)
    case ContentHeader.DOCUMENT:
      return toDocument(content, look)
    case ContentHeader.JSON:
      // A compressed item has its JSON packed in `rawBytes`, any other has it readable in
      // `rawJson`.
      return toItem(content.compress ? unpackText(text(content.rawBytes)) : text(content.rawJson))
    case ContentHeader.STICKER:
      return toSticker(content, look)
    // Headers without a converter end here and don't throw, so one such message can't stop a list
    // from being converted.
    default:
      return { content: 'unsupported' }
  }
}

function toText(fields: Record<string, unknown>): UiText {
  // The remaining fields, such as mentions and ext, go along unchanged. They are spread first, so
  // that `content` and `text` win over fields of the same name. wordsIn gets the whole record
  // because the words may stand only in ext: an empty text with the markdown "**Hello**" there
  // gives "**Hello**".
  const { header: _, unmappedObjects: __, ...rest } = fields
  return { ...rest, content: 'text', text: wordsIn(fields) }
}

/** An item by its JSON text. */
export function toItem(json: string): UiContent {
  const { dataType, data } = readJsonMessage(json)
  switch (dataType) {
    case 'user': {
      // The photo of a user lies beside the user's record, that of a contact inside the contact's.
      const user = record(data.user)
      return { content: 'user', uid: number(user.uid), completeName: text(user.complete_name), photo64: optional(data.photo) }
    }
    case 'contact': {
      const { name, photo, phones, emails } = record(data.contact)
      return { content: 'contact', name: text(name), photo64: optional(photo), phones: texts(phones), emails: texts(emails) }
    }
    case 'location': {
      const { street, place, ...at } = record(data.location)
      // The limits themselves are allowed: 90 and 180 pass, while 0 and 181 make the item
      // unsupported.
      const [latitude, longitude] = [number(at.latitude), number(at.longitude)]
      // Such a place is on no map.
      if (Math.abs(latitude) > 90 || Math.abs(longitude) > 180) return { content: 'unsupported' }
      return {
        content: 'location',
        latitude,
        longitude,
        street: optional(street),
        place: optional(place),
      }
    }
    case 'longpost':
      return {
        content: 'longpost',
        title: optional(data.title),
        body: optional(data.body),
        source: optional(data.source),
        sourceLink: optional(data.source_link),
        summary: optional(data.summary),
        imageMap: data.imageMap ? toPostImages(record(data.imageMap)) : null,
      }
    default:
      // Type and data are kept as they were read, so that buildJsonMessage can write the item
      // again from them.
      return { content: 'json', dataType, data }
  }
}

const toPostImages = (images: Record<string, unknown>): Record<string, PostImage> =>
  Object.fromEntries(
    Object.entries(images).map(([id, image]) => {
      const { url, hash, name, size, fast_thumb_data: preview, width, height } = record(image)
      // The id is the key in the map, repeated inside the picture; an id within the picture's own
      // record is not read.
      return [
        id,
        {
          url: optional(url),
          id,
          hash: text(hash),
          name: optional(name),
          size: number(size),
          fastThumbData: optional(preview),
          width: number(width),
          height: number(height),
        },
      ]
    }),
  )

/**
 * The last part of a text's key, by event. Several events share a wording, and one that isn't
 * listed gets "unknown". Sharing "act" doesn't make an event a `servicegroupact`: toService
 * decides that by the header alone.
 */
const SERVICE_TEXTS: Record<number, string> = {
  [ServiceHeader.USER_INVITED]: 'userInvited',
  [ServiceHeader.USER_KICKED]: 'userKicked',
  [ServiceHeader.USER_LEFT]: 'userLeft',
  [ServiceHeader.GROUP_CREATED]: 'groupCreated',
  [ServiceHeader.CHANGED_TITLE]: 'changedTitle',
  [ServiceHeader.CHANGED_AVATAR]: 'changedAvatar',
  [ServiceHeader.ACT]: 'act',
  [ServiceHeader.CONTACT_REGISTERED]: 'contactRegistered',
  [ServiceHeader.PHONE_MISSED]: 'missedCall',
  [ServiceHeader.PHONE_CALL]: 'call',
  [ServiceHeader.USER_JOINED]: 'userJoined',
  [ServiceHeader.CHANGED_TOPIC]: 'act',
  [ServiceHeader.CHANGED_ABOUT]: 'changedAbout',
  [ServiceHeader.CHAT_ARCHIVED]: 'act',
  [ServiceHeader.CHAT_RESTORED]: 'act',
  [ServiceHeader.CHANGED_EXT]: 'changedExt',
  [ServiceHeader.MEET_STARTED]: 'startedCall',
  [ServiceHeader.MEET_ENDED]: 'call',
  [ServiceHeader.MEET_REJECTED]: 'missedCall',
}

function toService({ ext, text: words }: EngineContent, look: Lookup, { peer, senderId }: SendingInfo): UiContent {
  // Answered before ext is read, so the marker comes out unchanged and no sentence is built around
  // it.
  if (words === LOCK) return { content: 'service', text: LOCK }
  const event = record(ext)
  const header = number(event.header)
  const type = peer?.type === 'GROUP' ? look.group(peer.id)?.type : undefined
  const who = senderId === Api.getUid() ? 'you' : 'name'
  // True only if somebody else invited or removed the reader. What the reader did has its own
  // "you" wording, which takes no further ending.
  const isAboutMe = who === 'name' && number(event.invitedUid || event.kickedUid) === Api.getUid()
  // If the reader is uid 1 and uid 2 invites him, this gives
  // "messageContentService.name.userInvitedYou"; if uid 1 removes uid 3, it gives
  // "messageContentService.you.userKicked".
  const id = `messageContentService.${who}.${SERVICE_TEXTS[header] ?? 'unknown'}${isAboutMe ? 'You' : ''}`
  // Each value is fitted to the sentence it will stand in, so the raw text of the same key is
  // needed here before the line is formatted.
  const put = (words: string) => apart(words, getMessages()[id] ?? '')
  // Somebody whom the lookup doesn't know gets an empty name, and the line is still built.
  const nameOf = (uid: unknown) => put(look.user(number(uid))?.completeName ?? '')
  const line = formatText(id, {
    name: nameOf(senderId),
    nameInvited: event.invitedUid ? nameOf(event.invitedUid) : '',
    nameKicked: event.kickedUid ? nameOf(event.kickedUid) : '',
    title: put(text(event.title)),
    about: put(text(event.about)),
    ...groupKind(type),
  })
  if (header !== ServiceHeader.ACT) return { content: 'service', text: line }
  // `where` is a 64-bit value and may be decimal text, so it is passed on without being turned
  // into a number, which could lose digits.
  return {
    content: 'servicegroupact',
    text: line,
    before: optional(event.before),
    after: optional(event.after),
    who: number(event.who),
    where: (event.where as Long) ?? 0,
  }
}

/**
 * Widened to plain numbers, so that `includes` accepts a header just as it was read.
 */
const KNOWN_EXTENSIONS: readonly number[] = Object.values(DocumentHeader)
/** With these in a name, "photo…gpj.exe" reads as "photoexe.jpg". */
const TURNING_MARKS = /[\u202a-\u202e\u2066-\u2069]/g

function toDocument(document: EngineContent, look: Lookup): UiContent {
  const name = text(document.name)
  const fileName = name.replace(TURNING_MARKS, '')
  // Taken from the name without its marks: in "photogpj.exe" the last dot is at 8, which leaves
  // "exe". A name that ends in a dot has an empty extension, not null.
  const dot = fileName.lastIndexOf('.')
  const [fileId, accessHash] = [text(document.fileId), text(document.accessHash)]
  // The reference carries the name as sent. For the address, an empty answer of the lookup falls
  // through to the device's own copy, which is found by that same name and the size.
  const file: FileFields = {
    fileReference: { accessHash, fileId, fileName: name, fileSize: number(document.fileSize) },
    fileName,
    fileExtension: dot < 0 ? null : fileName.slice(dot + 1),
    fileSizeText: formatFileSize(number(document.fileSize)),
    fileUrl: (document.isUploading ? '' : look.fileUrl(fileId, accessHash)) || ownFileUrl(name, number(document.fileSize)),
    isUploading: !!document.isUploading,
    caption: document.caption ? toText(record(document.caption)) : null,
  }
  const ext = record(document.ext)
  // The MIME type counts only along with a known ext, which is where width, height and duration
  // come from. A JPEG without one is shown as a document.
  const kind = KNOWN_EXTENSIONS.includes(number(ext.header)) ? document.mimeType : undefined
  // Decided before the thumb is read, as a voice message has no picture fields.
  if (kind === 'audio/mp3') return { content: 'voice', ...file, duration: number(ext.duration) }

  const thumb = record(document.thumb)
  const picture: Picture = {
    w: number(ext.w),
    h: number(ext.h),
    preview: thumb.thumb ? `data:image/jpg;base64,${text(thumb.thumb)}` : '',
    previewW: number(thumb.w),
    previewH: number(thumb.h),
  }
  if (kind === 'image/jpeg') return { content: 'photo', ...file, ...picture }
  if (kind === 'image/gif') return { content: 'animation', ...file, ...picture }
  if (kind === 'video/mp4') return { content: 'video', ...file, ...picture, duration: number(ext.duration) }
  // Whatever matched none of the exact types above, a PNG for example, stays a file to download.
  return { content: 'document', ...file }
}

function toSticker(sticker: EngineContent, look: Lookup): UiContent {
  // The smaller image is used only when the larger one is null or absent.
  const picture = record(sticker.image512 ?? sticker.image256)
  const location = record(picture.fileLocation)
  const [fileId, accessHash] = [text(location.fileId), text(location.accessHash)]
  // Stickers have no name or type of their own here, so those are fixed. The address comes from
  // the lookup alone, with no own file to fall back on.
  return {
    content: 'sticker',
    image: { fileId, accessHash, fileName: 'sticker', fileSize: number(picture.fileSize) },
    fileUrl: look.fileUrl(fileId, accessHash),
    w: number(picture.width),
    h: number(picture.height),
    preview: optional(sticker.fastPreview),
    isUploading: false,
    packId: (sticker.stickerCollectionId as number | null) ?? null,
    packAccessHash: optional(sticker.stickerCollectionAccessHash),
    fileName: 'sticker',
    fileExtension: 'webp',
    fileSize: text(picture.fileSize),
  }
}
