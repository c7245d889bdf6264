/*
 * Turns files into contents of five kinds, whether they are still being sent or already with the
 * service. localContent and documentContent work alike: they gather the fields that all kinds
 * share, pick the kind by a tag, and keep their input whole as the container. The create functions
 * for uploaded files build a DocumentMessage and hand it to documentContent, so their contents
 * have the same form as received ones. uploadedContent links both sides, leading a content that
 * was being sent through the create function of its kind.
 */
import * as api from '../../schema'
import type { FileReference } from '../file-reference'
import { type DocumentContent, makeContent, remote, type TextContent } from './content'
import type { LocalDocument } from './local-document'
import { captionContent, captionMessage } from './text'

/** Where the bytes of a document are: still on this device, or with the service. */
export type FileSource = { readonly size: number; readonly fileName: string; readonly fileExtension: string | undefined } & (
  | { readonly kind: 'local'; readonly fileDescriptor: string }
  | { readonly kind: 'remote'; readonly fileReference: FileReference }
)

/** The small picture that shows before the file is there. */
export interface FastThumb {
  readonly w: number
  readonly h: number
  readonly image: Uint8Array
}

/**
 * What all five kinds share. A name without an extension shows in two ways: ext is an empty text,
 * while fileExtension in the source is undefined.
 */
interface File {
  source: FileSource
  mimeType: string
  name: string
  fastThumb: FastThumb | undefined
  caption: TextContent | undefined
  /** What follows the last dot of the name; empty without one. */
  ext: string
}
interface Size {
  w: number
  h: number
}

/**
 * The keys are the kind tags of DocumentContent, so a new one also needs a branch in
 * uploadedContent, whose switch has no default.
 */
export interface DocumentKinds {
  document: File
  photo: Size & File
  /** Seconds. */
  video: { duration: number } & Size & File
  /** Milliseconds, as all programs send them. */
  voice: { duration: number; waveForm: Uint8Array | undefined } & File
  animation: Size & File
}

/**
 * Takes the part after the last dot and keeps its case: "a.tar.GZ" gives "GZ", ".profile" gives
 * "profile", and both "README" and "name." give an empty text.
 */
const extension = (name: string): string => (name.includes('.') ? name.slice(name.lastIndexOf('.') + 1) : '')

/** A file that is still being sent. */
export function localContent(document: LocalDocument): DocumentContent {
  const { fileName, fileDescriptor, fileSize: size, fastThumb } = document
  const file: File = {
    source: { kind: 'local', fileName, fileDescriptor, size, fileExtension: extension(fileName) || undefined },
    mimeType: document.mimeType,
    name: fileName,
    fastThumb: fastThumb && { w: fastThumb.w, h: fastThumb.h, image: fastThumb.image },
    caption: captionContent(document.caption),
    ext: extension(fileName),
  }
  // The document is kept whole because contentToBytes stores the container alone; the fields
  // beside it are worked out again when the bytes are read.
  const container = { kind: 'local', content: document } as const
  // The fields of a kind go before the shared ones, since makeContent keeps this order and the
  // JSON form relies on it.
  switch (document.$) {
    case 'LocalPhoto':
      return makeContent('photo', { w: document.w, h: document.h, ...file }, container)
    case 'LocalVideo':
      return makeContent('video', { duration: document.duration, w: document.w, h: document.h, ...file }, container)
    case 'LocalVoice':
      return makeContent('voice', { duration: document.duration, waveForm: document.waveForm, ...file }, container)
    case 'LocalAnimation':
      return makeContent('animation', { w: document.w, h: document.h, ...file }, container)
    case 'LocalDocument':
      return makeContent('document', file, container)
  }
}

/** A file that the service keeps. The kind follows from the extension of the message, not from its type. */
export function documentContent(message: api.DocumentMessage): DocumentContent {
  const { fileId, accessHash, name, fileSize, thumb, ext } = message
  const fileReference = { fileLocation: api.FileLocation({ fileId, accessHash }), fileName: name, fileSize }
  const file: File = {
    source: { kind: 'remote', fileReference, size: fileSize, fileName: name, fileExtension: extension(name) || undefined },
    mimeType: message.mimeType,
    name,
    fastThumb: thumb && { w: thumb.w, h: thumb.h, image: thumb.thumb },
    caption: captionContent(message.caption),
    ext: extension(name),
  }
  // Only this message is stored, so a change to a field of the content alone would be lost once it
  // is read back from bytes.
  const container = remote(message)
  // A missing or different extension ends in the default: a message with mimeType "image/png" but
  // no ext is a document, not a photo.
  switch (ext?.$) {
    case 'DocumentExPhoto':
      return makeContent('photo', { w: ext.w, h: ext.h, ...file }, container)
    case 'DocumentExVideo':
      return makeContent('video', { duration: ext.duration, w: ext.w, h: ext.h, ...file }, container)
    case 'DocumentExVoice':
      return makeContent('voice', { duration: ext.duration, waveForm: ext.waveform, ...file }, container)
    case 'DocumentExAnimation':
      return makeContent('animation', { w: ext.w, h: ext.h, ...file }, container)
    default:
      return makeContent('document', file, container)
  }
}

// ---- Contents of files that the service has, for a finished upload or one handed back by the interface -------------

interface Uploaded {
  file: FileReference
  fastThumb?: FastThumb | undefined
  caption?: TextContent | undefined
}

/**
 * Undoes the renaming of documentContent, which then does it again: image goes into the message as
 * thumb and comes out as image. Without ext the result is a document.
 */
const create = ({ file, fastThumb, caption }: Uploaded, mimeType: string, ext?: api.DocumentExUnion) =>
  documentContent(
    api.DocumentMessage({
      fileId: file.fileLocation.fileId,
      accessHash: file.fileLocation.accessHash,
      fileSize: file.fileSize,
      name: file.fileName,
      mimeType,
      thumb: fastThumb && api.FastThumb({ w: fastThumb.w, h: fastThumb.h, thumb: fastThumb.image }),
      ext,
      caption: captionMessage(caption),
    }),
  )

/**
 * Uploaded carries no mimeType, so it stays empty here; the other kinds each set a fixed one.
 */
export const createDocumentContent = (from: Uploaded) => create(from, '')
/**
 * Width and height travel in the ext, the only place where documentContent looks for them.
 */
export const createPhotoContent = (from: Uploaded & Size) => create(from, 'image/jpeg', api.DocumentExPhoto({ w: from.w, h: from.h }))
export const createAnimationContent = (from: Uploaded & Size) =>
  create(from, 'image/gif', api.DocumentExAnimation({ w: from.w, h: from.h }))
/**
 * The duration passes through unconverted, so it must come in seconds here and in milliseconds for
 * a voice note.
 */
export const createVideoContent = (from: Uploaded & Size & { duration: number }) =>
  create(from, 'video/mp4', api.DocumentExVideo({ w: from.w, h: from.h, duration: from.duration }))
/** A voice note has no picture. */
export const createVoiceContent = (from: Uploaded & { duration: number; waveForm?: Uint8Array | undefined }) =>
  create({ ...from, fastThumb: undefined }, 'audio/mp3', api.DocumentExVoice({ duration: from.duration, waveform: from.waveForm }))

/** The content of a file that has been uploaded, from the one that was being sent. */
export function uploadedContent(content: DocumentContent, file: FileReference): DocumentContent {
  // The old source, name and mimeType come along in the spread, but create reads only file,
  // fastThumb and caption; name and size thus come from the new reference. The counter starts at 0
  // again.
  const from = { ...content, file }
  switch (from.kind) {
    case 'photo':
      return createPhotoContent(from)
    case 'video':
      return createVideoContent(from)
    case 'voice':
      return createVoiceContent(from)
    case 'animation':
      return createAnimationContent(from)
    case 'document':
      return createDocumentContent(from)
  }
}
