import { CodecException, MAX_VALUE_BYTES } from '../../schema/binary'

/** What a frame carries. One message of the socket is one frame. */
export const FrameKind = { data: 0, ping: 1, pong: 2, drop: 3, ack: 6, handshakeAnswer: 254, handshake: 255 } as const

export interface Frame {
  /** Counts the frames of its side from 0, on every connection anew. */
  index: number
  kind: number
  body: Uint8Array
}

/** Protocol, API major and API minor, as both sides of the handshake name them. */
export const VERSIONS = [3, 1, 6] as const

const HEAD = 9
const AROUND = HEAD + 4

const crcTable = Uint32Array.from({ length: 256 }, (_, byte) => {
  let value = byte
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? (value >>> 1) ^ 0xedb88320 : value >>> 1
  return value
})

export function crc32(bytes: Uint8Array): number {
  let value = -1
  for (let i = 0; i < bytes.length; i++) value = crcTable[(value ^ bytes[i]!) & 255]! ^ (value >>> 8)
  return ~value
}

export function encodeFrame(index: number, kind: number, body: Uint8Array): Uint8Array {
  if (body.length > MAX_VALUE_BYTES) throw new CodecException('Unable to write more than 2 MB')
  const bytes = new Uint8Array(body.length + AROUND)
  const view = new DataView(bytes.buffer)
  view.setInt32(0, index)
  view.setUint8(4, kind)
  view.setInt32(5, body.length)
  bytes.set(body, HEAD)
  view.setInt32(HEAD + body.length, crc32(body))
  return bytes
}

export function decodeFrame(bytes: Uint8Array): Frame {
  if (bytes.length < AROUND) throw new CodecException('The frame ends early')
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  const length = view.getInt32(5)
  if (length < 0 || length > bytes.length - AROUND) throw new CodecException('The frame ends early')
  const body = bytes.subarray(HEAD, HEAD + length)
  if (view.getInt32(HEAD + length) !== crc32(body)) throw new CodecException('Incorrect CRC32')
  return { index: view.getInt32(0), kind: view.getUint8(4), body }
}
