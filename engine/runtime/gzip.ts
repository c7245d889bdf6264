import { Gunzip } from 'fflate'
import { CodecException } from '../schema/binary'
import { decode, type RecordType } from '../schema/codec'

/** For whole answers of the service. */
const LARGEST_ANSWER = 32 * 1024 * 1024
/** What a byte can unpack to. */
const HIGHEST_RATIO = 1032

/** Throws when the data is damaged or unpacks to more: a few kilobytes must not fill all of the memory. */
export function gunzip(data: Uint8Array, largest = LARGEST_ANSWER): Uint8Array {
  const parts: Uint8Array[] = []
  let length = 0
  let ended = false
  const stream = new Gunzip((part, final) => {
    parts.push(part)
    length += part.length
    ended = final
    if (length > largest) throw new CodecException('Compressed data is too large')
  })
  // In pieces that can't unpack to more than the limit each.
  const piece = Math.ceil(largest / HIGHEST_RATIO)
  for (let at = 0; at < data.length; at += piece) stream.push(data.subarray(at, at + piece), at + piece >= data.length)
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
