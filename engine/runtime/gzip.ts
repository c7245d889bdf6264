import { Gunzip } from 'fflate'
import { CodecException } from '../schema/binary'
import { decode, type RecordType } from '../schema/codec'

/** Compressed data comes from others: a few kilobytes must not unpack into all of the memory. */
export const MAX_EXPANDED_BYTES = 32 * 1024 * 1024
// One piece unpacks to about a thousand times its length at most.
const PIECE_BYTES = 8192

/** Throws when the data is damaged or unpacks to more than anybody sends. */
export function gunzip(data: Uint8Array): Uint8Array {
  const parts: Uint8Array[] = []
  let length = 0
  let ended = false
  const stream = new Gunzip((part, final) => {
    parts.push(part)
    length += part.length
    ended = final
    if (length > MAX_EXPANDED_BYTES) throw new CodecException('Compressed data is too large')
  })
  for (let at = 0; at < data.length; at += PIECE_BYTES) stream.push(data.subarray(at, at + PIECE_BYTES), at + PIECE_BYTES >= data.length)
  if (!ended) throw new CodecException('Compressed data is cut')
  const whole = new Uint8Array(length)
  let at = 0
  for (const part of parts) {
    whole.set(part, at)
    at += part.length
  }
  return whole
}

/** Long answers may carry themselves in compressed form. Throws when that cannot be read: an empty page would look like the last one. */
export function unzipAnswer<A extends { readonly zippedBody?: Uint8Array | undefined }>(type: RecordType<A, never>, answer: A): A {
  return answer.zippedBody?.length ? decode(type, gunzip(answer.zippedBody)) : answer
}
