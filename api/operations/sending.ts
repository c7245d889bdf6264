import type {
  AcceptanceCode,
  ContentArg,
  ExtListArg,
  FileArg,
  FlagArg,
  LongArg,
  LongPostImageArg,
  MessageArg,
  OptionalLong,
  PeerArg,
  QuoteArg,
  StickerArg,
  UploadCallback,
  VideoThumb,
} from '../types'

type SendPicture = (
  peer: PeerArg,
  file: FileArg,
  caption?: string | null,
  parentId?: OptionalLong,
  quote?: QuoteArg | null,
  ext?: ExtListArg,
  forcePublic?: FlagArg,
  receiverUserId?: OptionalLong,
) => AcceptanceCode

/**
 * A send returns at once; what becomes of it arrives as entity events under the message's rid. Messages leave in
 * the order of the calls. The order of the last arguments differs from send to send. An id that is no number throws.
 */
export interface SendingOperations {
  sendTextMessage: (
    peer: PeerArg,
    text: string,
    quote?: QuoteArg | null,
    parentId?: OptionalLong,
    ext?: ExtListArg,
    forcePublic?: FlagArg,
    receiverUserId?: OptionalLong,
  ) => void
  /** `json` is the envelope of an item: `{"dataType": …, "data": {…}}`. The item gets exactly this `rid`. */
  sendJsonMessage: (
    peer: PeerArg,
    json: string,
    parentId?: OptionalLong,
    rid?: OptionalLong,
    ext?: ExtListArg,
    forcePublic?: FlagArg,
    receiverUserId?: OptionalLong,
  ) => void
  forwardMessage: (peer: PeerArg, content: ContentArg, quote: QuoteArg | null) => void
  sendFileMessage: (
    peer: PeerArg,
    file: FileArg,
    caption?: string | null,
    parentId?: OptionalLong,
    ext?: ExtListArg,
    onProgress?: UploadCallback | null,
    forcePublic?: FlagArg,
    rid?: OptionalLong,
    quote?: QuoteArg | null,
    receiverUserId?: OptionalLong,
  ) => AcceptanceCode
  /** Sent as a document when it cannot be read as a picture. */
  sendPhotoMessage: (
    peer: PeerArg,
    file: FileArg,
    caption?: string | null,
    parentId?: OptionalLong,
    quote?: QuoteArg | null,
    forcePublic?: FlagArg,
    receiverUserId?: OptionalLong,
    ext?: ExtListArg,
  ) => AcceptanceCode
  sendAnimationMessage: SendPicture
  sendClipboardPhotoMessage: SendPicture
  /** `duration` in milliseconds; that of a video is in seconds. */
  sendVoiceMessage: (
    peer: PeerArg,
    duration: number,
    recording: FileArg,
    caption?: string | null,
    parentId?: OptionalLong,
    quote?: QuoteArg | null,
    ext?: ExtListArg,
    forcePublic?: FlagArg,
    receiverUserId?: OptionalLong,
  ) => AcceptanceCode
  sendVideoMessage: (
    peer: PeerArg,
    duration: number,
    file: FileArg,
    caption?: string | null,
    parentId?: OptionalLong,
    ext?: ExtListArg,
    onProgress?: UploadCallback | null,
    thumb?: VideoThumb | null,
    quote?: QuoteArg | null,
    forcePublic?: FlagArg,
    receiverUserId?: OptionalLong,
    width?: number,
    height?: number,
  ) => AcceptanceCode
  /** `photo` in Base64. */
  sendUser: (
    peer: PeerArg,
    uid: number,
    completeName: string,
    photo?: string | null,
    parentId?: OptionalLong,
    ext?: ExtListArg,
    forcePublic?: FlagArg,
    receiverUserId?: OptionalLong,
    quote?: QuoteArg | null,
  ) => void
  sendContact: (
    peer: PeerArg,
    name: string,
    phones: readonly string[],
    emails: readonly string[],
    photo?: string | null,
    parentId?: OptionalLong,
    forcePublic?: FlagArg,
    quote?: QuoteArg | null,
  ) => void
  sendSticker: (
    peer: PeerArg,
    sticker: StickerArg,
    parentId?: OptionalLong,
    ext?: ExtListArg,
    forcePublic?: FlagArg,
    receiverUserId?: OptionalLong,
    quote?: QuoteArg | null,
  ) => void
  /** `body` is HTML. */
  sendLongPost: (
    peer: PeerArg | null,
    title: string | null,
    body: string | null,
    source: string | null,
    sourceLink: string | null,
    summary: string | null,
    images: readonly LongPostImageArg[] | null,
    parentId?: OptionalLong,
    ext?: ExtListArg,
    forcePublic?: FlagArg,
    receiverUserId?: OptionalLong,
    quote?: QuoteArg | null,
  ) => void
  /** Edits reject with a `JsError`. */
  editMessage: (peer: PeerArg, rid: LongArg, text: string) => Promise<void>
  /** Gives a photo, video, voice note or document another caption. */
  editDocumentMessage: (peer: PeerArg, message: Pick<MessageArg, 'rid' | 'content'>, caption: string | null) => Promise<void>
  /** Replaces the whole envelope; `parentId` only counts together with `setParentId`. */
  editJsonMessage: (
    peer: PeerArg,
    rid: LongArg,
    json: string,
    unused?: unknown,
    setParentId?: FlagArg,
    parentId?: OptionalLong,
  ) => Promise<void>
  /**
   * The same for an item that was made from its newest version; `isQuiet` where it is no news to anybody, as the order of cards. Gives
   * false when the connection broke before the answer: others may change the item until there is another one, so it isn't sent again.
   * The updates show whether it has arrived.
   */
  writeItem: (peer: PeerArg, rid: LongArg, json: string, isQuiet: boolean) => Promise<boolean>

  // ---- For other programs: no screen calls these.

  /** Without both coordinates nothing is sent. */
  sendLocation: (
    peer: PeerArg,
    latitude: number | null,
    longitude: number | null,
    street?: string | null,
    place?: string | null,
    parentId?: OptionalLong,
    ext?: ExtListArg,
    forcePublic?: FlagArg,
    receiverUserId?: OptionalLong,
    quote?: QuoteArg | null,
  ) => void
  /** With `detect` the mentions found in the text take the place of the given ones. */
  sendMessageWithMentionsDetect: (
    peer: PeerArg,
    text: string,
    unused: unknown,
    mentions: readonly number[],
    detect: boolean,
    quote?: QuoteArg | null,
    parentId?: OptionalLong,
    ext?: ExtListArg,
  ) => void
}
