import { Gunzip, gzipSync } from 'fflate'
import { JsonMessage } from '../../schema'
import { CodecException, decodeText, encodeText } from '../../schema/binary'

/** Texts above this travel compressed. */
const LONGEST_PLAIN = 4096
/** Compressed texts come from others: a few kilobytes must not unpack into all of the memory. */
export const MAX_EXPANDED_BYTES = 32 * 1024 * 1024
// One piece unpacks to about a thousand times its length at most.
const PIECE_BYTES = 8192

/** The record that carries a JSON text. */
export const compressLongText = (text: string): JsonMessage =>
  text.length > LONGEST_PLAIN
    ? JsonMessage({ rawJson: '', compress: 'gz', rawBytes: gzipSync(encodeText(text)) })
    : JsonMessage({ rawJson: text })

/** The JSON text of a record. Throws when its compressed form is damaged or unpacks to more than anybody writes. */
export const expandLongText = (message: JsonMessage): string =>
  message.compress ? decodeText(gunzip(message.rawBytes ?? new Uint8Array())) : message.rawJson

export const gzipSize = (text: string): number => gzipSync(encodeText(text)).length

function gunzip(data: Uint8Array): Uint8Array {
  const parts: Uint8Array[] = []
  let length = 0
  let ended = false
  const stream = new Gunzip((part, final) => {
    parts.push(part)
    length += part.length
    ended = final
    if (length > MAX_EXPANDED_BYTES) throw new CodecException('Compressed text is too large')
  })
  for (let at = 0; at < data.length; at += PIECE_BYTES) stream.push(data.subarray(at, at + PIECE_BYTES), at + PIECE_BYTES >= data.length)
  if (!ended) throw new CodecException('Compressed text is cut')
  const whole = new Uint8Array(length)
  let at = 0
  for (const part of parts) {
    whole.set(part, at)
    at += part.length
  }
  return whole
}
