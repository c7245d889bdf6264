// Files that a message carries before they have reached the service. The fields of each kind stand in the order of its
// JSON form; the caption came later than the others, and older records lack it.
import * as api from '../../schema'
import { bytes, CodecException, decode, encode, i32, type Of, of, str, struct } from '../../schema/codec'

export const LocalFastThumb = struct('LocalFastThumb', { w: i32(1), h: i32(2), image: bytes(3) })
export type LocalFastThumb = Of<typeof LocalFastThumb>

const file = {
  fileName: str(1),
  /** The key under which the picked file was registered. */
  fileDescriptor: str(2),
  fileSize: i32(3),
  mimeType: str(4),
  fastThumb: of(5, LocalFastThumb).opt,
  caption: of(6, api.TextMessage).opt,
}

export const LocalDocument = struct('LocalDocument', file)
export const LocalPhoto = struct('LocalPhoto', { w: i32(10), h: i32(11), ...file })
export const LocalVideo = struct('LocalVideo', { w: i32(10), h: i32(11), duration: i32(12), ...file })
export const LocalVoice = struct('LocalVoice', { duration: i32(10), waveForm: bytes(11).opt, ...file })
export const LocalAnimation = struct('LocalAnimation', { w: i32(10), h: i32(11), ...file })

export type LocalPhoto = Of<typeof LocalPhoto>
export type LocalVideo = Of<typeof LocalVideo>
export type LocalVoice = Of<typeof LocalVoice>
export type LocalAnimation = Of<typeof LocalAnimation>
export type LocalDocument = Of<typeof LocalDocument> | LocalPhoto | LocalVideo | LocalVoice | LocalAnimation

type Picked = Pick<LocalDocument, 'fileName' | 'fileDescriptor' | 'fileSize' | 'caption'>
type Pictured = Picked & Pick<LocalDocument, 'fastThumb'>

export const localDocument = (from: Pictured): LocalDocument => LocalDocument({ ...from, mimeType: '' })
export const localPhoto = (from: Pictured & { w: number; h: number }): LocalDocument => LocalPhoto({ ...from, mimeType: 'image/jpeg' })
export const localVideo = (from: Pictured & { w: number; h: number; duration: number }): LocalDocument =>
  LocalVideo({ ...from, mimeType: 'video/mp4' })
/** A voice note has no picture. */
export const localVoice = (from: Picked & { duration: number; waveForm?: Uint8Array }): LocalDocument =>
  LocalVoice({ ...from, mimeType: 'audio/mp3' })
export const localAnimation = (from: Pictured & { w: number; h: number }): LocalDocument =>
  LocalAnimation({ ...from, mimeType: 'image/gif' })

const kinds = [LocalDocument, LocalPhoto, LocalVideo, LocalVoice, LocalAnimation]
/** The record of one of the kinds, told by its tag. */
export const localRecord = (document: LocalDocument) => kinds.find((kind) => kind.name === document.$) as typeof LocalDocument

const Typed = struct('TypedDocument', { kind: i32(1), document: bytes(2) })

export function encodeLocalDocument(document: LocalDocument): Uint8Array {
  const record = localRecord(document)
  // The tag chose the record, so the values fit it.
  const values = document as Of<typeof LocalDocument>
  return encode(Typed, Typed({ kind: kinds.indexOf(record), document: encode(record, values) }))
}

export function decodeLocalDocument(data: Uint8Array): LocalDocument {
  const { kind, document } = decode(Typed, data)
  const record = kinds[kind]
  if (!record) throw new CodecException('Unknown type')
  return decode(record as typeof LocalDocument, document)
}
