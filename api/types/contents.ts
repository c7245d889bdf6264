import type { JsFileReference } from './files'
import type { Base64Text, LongArg, LongText } from './values'

/** What a message says; `content` names its kind. */
export type JsContent =
  | JsTextContent
  | JsModernTextContent
  | JsServiceContent
  | JsGroupActContent
  | JsPhotoContent
  | JsAnimationContent
  | JsVideoContent
  | JsVoiceContent
  | JsDocumentContent
  | JsStickerContent
  | JsContactContent
  | JsUserContent
  | JsLocationContent
  | JsLongPostContent
  | JsJsonContent
  | JsUnsupportedContent

export interface JsTextContent {
  content: 'text'
  text: string
  /** Ids of the users who are mentioned. */
  mentions?: readonly number[] | null
}

/** A text with coloured paragraphs and attachments, as bots send it. */
export interface JsModernTextContent {
  content: 'text_modern'
  text: string
  paragraphStyle: JsParagraphStyle
  attaches: readonly JsTextAttachment[]
}

export interface JsTextAttachment {
  title: string | null
  titleUrl: string | null
  text: string | null
  paragraphStyle: JsParagraphStyle
  fields: readonly { title: string; value: string; isShort: boolean }[]
}

export interface JsParagraphStyle {
  showParagraph: boolean
  color: JsColor | null
  bgColor: JsColor | null
}

/** `hex` is "#" and six lower-case digits. */
export type JsColor = { type: 'named'; name: 'red' | 'yellow' | 'green' } | { type: 'hex'; hex: string }

/** Something that happened in the conversation, told in the engine's language. */
export interface JsServiceContent {
  content: 'service'
  text: string
}

/** A change of an item in a group that carries work. */
export interface JsGroupActContent {
  content: 'servicegroupact'
  who: number
  /** The item before and after the change, as JSON envelopes. */
  before: string | null
  after: string | null
  where: LongText
}

interface FileContent {
  /** Null while the own file is still on its way to the server. */
  fileReference: JsFileReference | null
  fileName: string
  /** Without the dot; empty when the name has none. */
  fileExtension: string
  fileSizeText: string
  /** Null until the address is known. */
  fileUrl: string | null
  isUploading: boolean
  caption: JsTextContent | null
}

interface Preview {
  /** A data address; null without a preview, and the sizes are then 0. */
  preview: string | null
  previewW: number
  previewH: number
}

interface Size {
  w: number
  h: number
}

export interface JsPhotoContent extends FileContent, Preview, Size {
  content: 'photo'
}

export interface JsAnimationContent extends FileContent, Preview, Size {
  content: 'animation'
}

export interface JsVideoContent extends FileContent, Preview, Size {
  content: 'video'
  duration: number
}

export interface JsVoiceContent extends FileContent {
  content: 'voice'
  duration: number
}

export interface JsDocumentContent extends FileContent, Preview {
  content: 'document'
}

export interface JsStickerContent extends Size {
  content: 'sticker'
  /** The whole content in its stored form: what sending the sticker on needs. */
  stickerContent: Base64Text
  fileName: string
  fileExtension: string
  preview: string | null
  /** Ready to show, such as "12 KB". */
  fileSize: string
  fileUrl: string | null
  isUploading: boolean
  packId: number | null
  packAccessHash: LongText | null
}

export interface JsContactContent {
  content: 'contact'
  name: string
  photo64: Base64Text | null
  phones: readonly string[]
  emails: readonly string[]
}

export interface JsUserContent {
  content: 'user'
  uid: number
  completeName: string
  photo64: Base64Text | null
}

export interface JsLocationContent {
  content: 'location'
  longitude: number
  latitude: number
  street: string | null
  place: string | null
}

export interface JsLongPostContent {
  content: 'longpost'
  title: string | null
  /** HTML written by others: clean it before it is shown. */
  body: string | null
  source: string | null
  sourceLink: string | null
  summary: string | null
  imageMap: readonly JsLongPostImage[]
  rawJson: string
}

export interface JsLongPostImage {
  content: 'longpostimage'
  url: string | null
  id: LongText
  hash: LongText
  name: string | null
  fastThumbData: Base64Text | null
  width: number
  height: number
}

/** An image of a long post that is about to be sent. */
export interface LongPostImageArg {
  url?: string | null
  id: LongArg
  hash: LongArg
  name?: string | null
  size: LongArg
  fastThumbData?: Base64Text | null
  width: number
  height: number
}

/** An item of a group that carries work. 64-bit members of `data` are decimal texts. */
export interface JsJsonContent {
  content: 'json'
  dataType: string
  data: Record<string, unknown>
}

/** Sent by a newer client. */
export interface JsUnsupportedContent {
  content: 'unsupported'
}
