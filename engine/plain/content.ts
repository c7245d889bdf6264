/*
 * Converts the content of a message from the engine's model into plain objects for the interface.
 * toContent chooses by kind: files share one builder, JSON-based kinds are read from their raw
 * JSON, and whatever has no case of its own becomes a service text. Values that depend on more
 * than the content, such as file addresses, sizes in words and service texts, come from the
 * context. Most absent optional fields are turned into null, an empty text or 0.
 */
import { longText } from '../../api/exact-json'
import type {
  JsColor,
  JsContent,
  JsFileReference,
  JsLongPostImage,
  JsModernTextContent,
  JsParagraphStyle,
  JsStickerContent,
  JsTextContent,
} from '../../api/types'
import type { Content, ContentOf, DocumentContent, TextContent } from '../model/content/content'
import type { FastThumb } from '../model/content/document'
import { contentToBytes } from '../model/content/factory'
import { type JsonContent, type LongPostImage, rawJson } from '../model/content/json-kinds'
import type { FileReference } from '../model/file-reference'
import type { Peer } from '../model/peer'
import type * as api from '../schema'
import { base64Encode } from '../schema/binary'
import { groupTypeOf, type PlainContext } from './context'
import { itemToInterface } from './message-data'

/** What a message says, ready for the interface. Sender and peer are named by the texts of service messages. */
export function toContent(context: PlainContext, content: Content | undefined, senderId: number, peer: Peer | undefined): JsContent | null {
  if (!content) return null
  switch (content.kind) {
    case 'text':
      // Modern text takes precedence: its own text and attachments are shown, and the plain text
      // and mentions of the content are left out.
      return content.textMessageEx?.$ === 'TextModernMessage' ? modernText(content.textMessageEx) : text(content)
    case 'serviceAct':
      // Unlike other service contents this one keeps its parts as separate fields, so the
      // interface can word it itself.
      return {
        content: 'servicegroupact',
        who: content.who,
        before: content.before ?? null,
        after: content.after ?? null,
        where: longText(content.where),
      }
    case 'photo':
    case 'animation':
    case 'video':
    case 'voice':
    case 'document':
      return document(context, content)
    case 'sticker':
      return sticker(context, content)
    case 'contact':
      return { content: 'contact', name: content.name, photo64: content.photo64 ?? null, phones: content.phones, emails: content.emails }
    case 'user':
      return { content: 'user', uid: content.uid, completeName: content.completeName, photo64: content.photo64 ?? null }
    case 'location': {
      const { longitude, latitude, street, place } = content
      return { content: 'location', longitude, latitude, street, place }
    }
    case 'longpost': {
      const { title, body, source, sourceLink, summary, imageMap } = content
      // Only the images are passed on, in the map's order; its keys are dropped, and a missing map
      // gives an empty list.
      const images = [...(imageMap?.values() ?? [])].map(longPostImage)
      return { content: 'longpost', title, body, source, sourceLink, summary, imageMap: images, rawJson: rawJson(content) }
    }
    case 'unsupported':
      return { content: 'unsupported' }
    case 'json':
    case 'task':
    case 'transaction':
    case 'wg_form':
    case 'forwarded_form':
    case 'voucher':
    case 'admin_tag':
    case 'admin_list':
    case 'admin_source':
    case 'present':
    case 'time_track':
      // All these kinds arrive as 'json' content. What still tells them apart is the dataType that
      // itemToInterface finds in their raw JSON.
      return item(content)
    default:
      // The formatter takes service content only, so a new kind that isn't one needs a case above.
      // When it has no words for a content, the text is empty, but the message still has a
      // content.
      return { content: 'service', text: context.texts.formatServiceMessage(senderId, content, groupTypeOf(context, peer)) ?? '' }
  }
}

/**
 * Also makes the captions of files, which therefore carry their mentions too.
 */
const text = ({ text, mentions }: TextContent): JsTextContent => ({ content: 'text', text, mentions })

/**
 * A field that doesn't say whether it is short counts as short. Styles are always present as
 * objects, even when the message has none; their colours are null then.
 */
const modernText = (message: api.TextModernMessage): JsModernTextContent => ({
  content: 'text_modern',
  text: message.text ?? '',
  paragraphStyle: paragraphStyle(message.style),
  attaches: message.attaches.map((attach) => ({
    title: attach.title ?? null,
    titleUrl: attach.titleUrl ?? null,
    text: attach.text ?? null,
    paragraphStyle: paragraphStyle(attach.style),
    fields: attach.fields.map(({ title, value, isShort }) => ({ title, value, isShort: isShort ?? true })),
  })),
})

const paragraphStyle = (style: api.ParagraphStyle | undefined): JsParagraphStyle => ({
  showParagraph: style?.showParagraph ?? false,
  color: color(style?.paragraphColor),
  bgColor: color(style?.bgColor),
})

function color(value: api.ColorUnion | undefined): JsColor | null {
  // The mask drops everything above the lower 24 bits, also the sign, and the padding keeps
  // leading zeros. For example, -16711936 becomes 0x00ff00, which prints as 'ff00' and is padded
  // to '#00ff00'.
  if (value?.$ === 'RgbColor') return { type: 'hex', hex: `#${(value.rgb & 0xffffff).toString(16).padStart(6, '0')}` }
  if (value?.$ !== 'PredefinedColor') return null
  const names = { RED: 'red', YELLOW: 'yellow', GREEN: 'green', UNSUPPORTED_VALUE: null } as const
  const name = names[value.color]
  // A colour this client has no name for gives null, just like a missing one.
  return name && { type: 'named', name }
}

export const toFileReference = ({ fileLocation, fileName, fileSize }: FileReference): JsFileReference => ({
  fileId: longText(fileLocation.fileId),
  accessHash: longText(fileLocation.accessHash),
  fileName,
  fileSize,
})

/**
 * Width and height are those of the thumbnail, not of the picture itself; both are 0 without one.
 */
const preview = (thumb: FastThumb | undefined) =>
  thumb
    ? { preview: `data:image/jpg;base64,${base64Encode(thumb.image)}`, previewW: thumb.w, previewH: thumb.h }
    : { preview: null, previewW: 0, previewH: 0 }

function document(context: PlainContext, content: DocumentContent): JsContent {
  const { source, name, ext, fastThumb, caption } = content
  // Only a remote source has a reference. A local one is still on its way up, but its name and
  // size can be shown already.
  const file = source.kind === 'remote' ? source.fileReference : undefined
  const shared = {
    fileReference: file ? toFileReference(file) : null,
    fileName: name,
    fileExtension: ext,
    fileSizeText: context.texts.formatFileSize(source.size),
  }
  // A null fileUrl has two meanings: the file is still uploading, or its address isn't known yet.
  // isUploading tells them apart. Asking for an unknown address also starts loading it, so
  // converting a message isn't free of effects.
  const rest = { fileUrl: file ? context.fileUrl(file) : null, isUploading: source.kind === 'local' }
  const captioned = { caption: caption ? text(caption) : null }
  switch (content.kind) {
    case 'photo':
    case 'animation':
      return { content: content.kind, ...shared, w: content.w, h: content.h, ...preview(fastThumb), ...rest, ...captioned }
    case 'video': {
      const { w, h, duration } = content
      return { content: 'video', ...shared, w, h, ...preview(fastThumb), ...rest, duration, ...captioned }
    }
    case 'voice':
      // The only one of these kinds without preview fields.
      return { content: 'voice', ...shared, ...rest, duration: content.duration, ...captioned }
    case 'document':
      return { content: 'document', ...shared, ...preview(fastThumb), ...rest, ...captioned }
  }
}

function sticker(context: PlainContext, content: ContentOf<'sticker'>): JsStickerContent {
  // The larger image wins and the smaller one fills in. Name, measures, size and address all come
  // from the one chosen; with neither, they are empty, 0 or null, while stickerContent still
  // carries the whole content as base64.
  const image = content.image512 ?? content.image256
  return {
    content: 'sticker',
    stickerContent: base64Encode(contentToBytes(content)),
    fileName: image?.reference.fileName ?? '',
    fileExtension: '.webp',
    w: image?.width ?? 0,
    h: image?.height ?? 0,
    preview: null,
    fileSize: context.texts.formatFileSize(image?.reference.fileSize ?? 0),
    fileUrl: image ? context.fileUrl(image.reference) : null,
    isUploading: false,
    packId: content.collectionId ?? null,
    packAccessHash: content.collectionAccessHash === undefined ? null : longText(content.collectionAccessHash),
  }
}

const longPostImage = (image: LongPostImage): JsLongPostImage => ({
  content: 'longpostimage',
  url: image.url ?? null,
  id: longText(image.id),
  hash: longText(image.hash),
  name: image.name ?? null,
  fastThumbData: image.fastThumbData ?? null,
  width: image.width ?? 0,
  height: image.height ?? 0,
})

/** Null for an item without data, which nobody could show. */
function item(content: JsonContent): JsContent | null {
  const found = itemToInterface(rawJson(content))
  return found && { content: 'json', dataType: found.dataType, data: found.data }
}
