// What the interface hands back: contents to send or forward, quotes, whole messages. They come in two forms, as the engine
// made them and as the interface keeps them itself, so the readers take the members of either.
import { type Json, parseJson, parseLong, writeJson } from '../../api/exact-json'
import type { ContentArg, LongArg, LongPostImageArg, MessageArg, PeerArg, QuoteArg, StickerArg } from '../../api/types'
import type { Content, TextContent } from '../model/content/content'
import {
  createContactContent,
  createLocationContent,
  createLongPostContent,
  createUserCardContent,
  type LongPost,
} from '../model/content/create-json'
import {
  createAnimationContent,
  createDocumentContent,
  createPhotoContent,
  createVideoContent,
  createVoiceContent,
  type FastThumb,
} from '../model/content/document'
import { contentFromApi, contentFromBytes, unsupportedContent } from '../model/content/factory'
import { asInteger, asList, asObject, asText, type JsonObject, need } from '../model/content/json-values'
import { compressLongText } from '../model/content/long-text'
import { createServiceContent } from '../model/content/service'
import { stickerFromPicture } from '../model/content/sticker'
import { createTextContent } from '../model/content/text'
import type { MessageState } from '../model/enums'
import { type FileReference, fileReference } from '../model/file-reference'
import { type Message, type MessageQuote, type MessageReaction, makeMessage, removedQuote } from '../model/message'
import { groupPeer, type Peer, userPeer } from '../model/peer'
import { decodeSticker, type Sticker } from '../model/sticker'
import { logError } from '../runtime/log'
import { fromBase64 } from '../schema/binary'
import { dataFromInterface } from './message-data'

/** A 64-bit number from the interface. Throws for what is none. */
export function long(value: LongArg | null | undefined): bigint {
  // parseLong answers null for a text that is no decimal number, such as "0x10". Throwing here
  // keeps a wrong id from travelling on as some other number.
  const read = parseLong(value)
  if (read === null) throw new Error(`Not a number: ${value}`)
  return read
}
/**
 * Null, undefined and the empty text all mean that there is no number. Any other text still goes
 * through long and may throw, and "0" gives 0n, which is a value and not a missing one.
 */
export const optionalLong = (value: LongArg | null | undefined): bigint | undefined =>
  value === null || value === undefined || value === '' ? undefined : long(value)

/**
 * Everything but "user" becomes a group, so a type that isn't known here doesn't throw.
 */
export const fromJsPeer = ({ type, id }: PeerArg): Peer => (type === 'user' ? userPeer(id) : groupPeer(id))

/**
 * Both ids go through long, so a text that is no number throws before a reference is made.
 */
export const fileFromPlain = (file: { fileId: LongArg; accessHash: LongArg; fileName: string; fileSize: number }): FileReference =>
  fileReference(long(file.fileId), long(file.accessHash), file.fileName, file.fileSize)

export const stickerFromPlain = ({ content, packId, packAccessHash }: StickerArg): Sticker =>
  decodeSticker(fromBase64(content), packId, long(packAccessHash))

// ---- Contents -----------------------------------------------------------------------------------------------------

/** Undefined for a kind that can't be sent. */
export function contentFromPlain(given: ContentArg | null | undefined): Content | undefined {
  if (!given) return undefined
  // Which members it has depends on who made it, so each is checked where it is read.
  const content = given as unknown as JsonObject
  // For members that can do without a value: what can't be read as an integer counts as 0.
  const number = (name: string) => asInteger(content[name]) ?? 0
  const texts = (name: string) => (asList(content[name]) ?? []).map((one) => need(asText(one), name))
  // These are functions so that they run just in the cases that call them. Reading the file at
  // once would fail for a text or a contact, which have no fileReference.
  const file = () => ({ file: fileOf(content), fastThumb: thumbOf(content), caption: textOf(content.caption) })
  const size = () => ({ w: number('w'), h: number('h') })
  switch (given.content) {
    case 'text':
      // A text has its text and mentions at the top, in the same shape as a caption, so one reader
      // serves both.
      return textOf(content)
    case 'text_modern': {
      // The text is handed over twice, as the plain text and as its markdown: "a" gives text "a"
      // and a TextExMarkdown of "a".
      const text = asText(content.text) ?? ''
      return createTextContent(text, text)
    }
    case 'service':
    case 'servicegroupact':
      // Both kinds end as the same service content, of which the text is all that is read.
      return createServiceContent(asText(content.text) ?? '')
    case 'photo':
      return createPhotoContent({ ...file(), ...size() })
    case 'animation':
      return createAnimationContent({ ...file(), ...size() })
    case 'voice':
      return createVoiceContent({ ...file(), duration: number('duration') })
    case 'video':
      return createVideoContent({ ...file(), ...size(), duration: number('duration') })
    case 'document':
      return createDocumentContent(file())
    case 'sticker': {
      // The stored bytes hold the whole content, so they come first. Without them the sticker is
      // built from its picture: a w of 512 and h of 500 give an image512 of that size.
      const stored = asText(content.stickerContent)
      if (stored) return contentFromBytes(fromBase64(stored))
      // fileOf looks for a member named fileReference, but a sticker keeps its file under image,
      // hence the wrapping. An empty packAccessHash counts as none.
      return stickerFromPicture(
        fileOf({ fileReference: content.image ?? null }),
        size(),
        asInteger(content.packId),
        optionalLong(asText(content.packAccessHash)),
      )
    }
    case 'contact':
      return createContactContent(need(asText(content.name), 'name'), texts('phones'), texts('emails'), asText(content.photo64))
    case 'location': {
      // Degrees have fractions, such as 51.4, so they go through Number and not through the
      // integer reader above.
      const { longitude, latitude, street, place } = content
      return createLocationContent({
        longitude: Number(longitude),
        latitude: Number(latitude),
        street: asText(street),
        place: asText(place),
      })
    }
    case 'user':
      return createUserCardContent(need(asInteger(content.uid), 'uid'), asText(content.completeName) ?? '', asText(content.photo64))
    case 'longpost':
      return createLongPostContent({
        title: asText(content.title),
        body: asText(content.body),
        source: asText(content.source),
        sourceLink: asText(content.sourceLink),
        summary: asText(content.summary),
        images: imagesOf(content.imageMap),
      })
    case 'json':
      // An item that can't be read gives undefined here, just as a kind that can't be sent does.
      return itemOf(content)
    case 'unsupported':
      return unsupportedContent()
    default:
      // Makes the type check fail when ContentArg gains a kind without a case above. At run time a
      // kind from outside the types, such as "poll", still gets here and gives undefined.
      given satisfies never
      return undefined
  }
}

function textOf(given: Json | undefined | JsonObject): TextContent | undefined {
  // Without an object there is no text at all, so a missing caption stays undefined. An object
  // without a text member gives an empty text instead.
  const text = asObject(given as Json)
  const mentions = asList(text?.mentions)?.map((one) => need(asInteger(one), 'mentions'))
  return text && createTextContent(asText(text.text) ?? '', null, mentions)
}

function fileOf(content: JsonObject): FileReference {
  // The file and its two ids are required, for nothing could be found without them. A name or size
  // may be missing and becomes "" or 0.
  const file = need(asObject(content.fileReference), 'fileReference')
  return fileFromPlain({
    fileId: need(asText(file.fileId), 'fileId'),
    accessHash: need(asText(file.accessHash), 'accessHash'),
    fileName: asText(file.fileName) ?? '',
    fileSize: asInteger(file.fileSize) ?? 0,
  })
}

/** Previews are data addresses; the empty text stands for none. */
function thumbOf({ preview, previewW, previewH }: JsonObject): FastThumb | undefined {
  if (typeof preview !== 'string' || preview === '') return undefined
  // Takes what follows the comma: "data:image/jpg;base64,AQID" gives "AQID". Without a comma
  // indexOf gives -1, the slice starts at 0, and the whole text is read as base64.
  return { w: asInteger(previewW) ?? 0, h: asInteger(previewH) ?? 0, image: fromBase64(preview.slice(preview.indexOf(',') + 1)) }
}

/** A list, or a map by id whose members are named as in the item itself. */
function imagesOf(given: Json | undefined): LongPost['images'] {
  // The keys of a map aren't used, since each image carries its own id. If there is neither a list
  // nor a map, the post has no images.
  const images = asList(given) ?? Object.values(asObject(given) ?? {})
  return images.flatMap((one) => {
    const image = asObject(one)
    return image
      ? [imageFromPlain({ ...image, fastThumbData: image.fastThumbData ?? image.fast_thumb_data } as unknown as LongPostImageArg)]
      : []
  })
}

/**
 * The id is required and throws when it is no number, while hash and size may be missing. Null
 * turns into undefined, the engine's sign for a member without a value.
 */
export const imageFromPlain = (image: LongPostImageArg): NonNullable<LongPost['images']>[number] => ({
  url: image.url ?? undefined,
  id: long(image.id),
  hash: optionalLong(image.hash),
  name: image.name ?? undefined,
  size: optionalLong(image.size),
  fastThumbData: image.fastThumbData ?? undefined,
  width: image.width,
  height: image.height,
})

/** An item of a feature. Its data comes as an object or, from a forward, as its JSON text. */
function itemOf({ dataType, data }: JsonObject): Content | undefined {
  try {
    // Data that comes as text is parsed first. Written as it is, '{"text":"a"}' would end up as a
    // quoted string inside the envelope, and dataFromInterface accepts data only as an object.
    return itemFromText(writeJson({ dataType, data: typeof data === 'string' ? parseJson(data) : data }))
  } catch (error) {
    // One unreadable item shouldn't stop the caller: the error is logged, and messageFromPlain
    // shows such a content as unsupported.
    logError('Content', error)
    return undefined
  }
}
/** An item from the text that a feature wrote: ids become the numbers that travel. */
export const itemFromText = (text: string): Content => contentFromApi(compressLongText(dataFromInterface(text)))

// ---- Messages -----------------------------------------------------------------------------------------------------

/** The sender of a removed message is no longer known. */
export function quoteFromJs(quote: (QuoteArg & { isRemoved?: boolean }) | null | undefined): MessageQuote | undefined {
  if (!quote) return undefined
  // Must come before the rid is read. A removed quote may carry the text "null" there, for which
  // long would throw.
  if (quote.isRemoved || !quote.peer) return removedQuote
  return {
    peer: fromJsPeer(quote.peer),
    rid: long(quote.rid),
    uid: quote.sender?.peer.id ?? 0,
    senderName: quote.sender?.title ?? '',
    content: contentFromPlain(quote.content),
    removed: false,
  }
}

/**
 * Null entries are dropped, and a missing list gives an empty one.
 */
export const reactionsFromJs = (reactions: MessageArg['reactions']): readonly MessageReaction[] =>
  (reactions ?? []).flatMap((one) => (one ? [{ code: one.reaction, users: one.uids }] : []))

/**
 * From the interface's names to the engine's states. A name without an entry, such as "delivered",
 * gives undefined here and becomes UNKNOWN in messageFromPlain.
 */
const states: Record<string, MessageState> = { pending: 'PENDING', sent: 'SENT', received: 'RECEIVED', read: 'READ', error: 'ERROR' }

export function messageFromPlain(message: MessageArg): Message {
  // In milliseconds. It also serves as the time of seeing, since the interface hands back flags
  // without a time.
  const date = new Date(message.fullDate).getTime()
  // The ids are strict and the rest is lenient: a rid or sortKey that is no number throws, while
  // an unknown state or content gets a stand-by value and the message is kept.
  return makeMessage({
    rid: long(message.rid),
    sortDate: Number(long(message.sortKey)),
    date,
    senderId: message.sender.peer.id,
    messageState: states[message.state] ?? 'UNKNOWN',
    seenAt: message.isSeen ? date : undefined,
    seenByMeAt: message.isSeenByMe ? date : undefined,
    content: contentFromPlain(message.content) ?? unsupportedContent(),
    reactions: reactionsFromJs(message.reactions),
    quote: quoteFromJs(message.quote),
    parentId: optionalLong(message.parentId),
    views: Number(optionalLong(message.views) ?? 0n),
    archived: message.isArchived,
  })
}
