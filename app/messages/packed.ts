import { Gunzip } from 'fflate'
import { LARGEST_ITEM_BYTES } from '../../api/limits'

/** A byte unpacks to a thousand at most. */
const STEP = 1024

export function bytesFromBase64(text: string): Uint8Array {
  const binary = atob(text)
  const bytes = new Uint8Array(binary.length)
  for (let index = 0; index < binary.length; index++) bytes[index] = binary.charCodeAt(index)
  return bytes
}

/** The text of a message that was packed for its length. */
export function unpackText(base64: string): string {
  const packed = bytesFromBase64(base64)
  const decoder = new TextDecoder()
  let text = ''
  let size = 0
  const gunzip = new Gunzip((chunk, isLast) => {
    size += chunk.length
    if (size > LARGEST_ITEM_BYTES) throw new Error('A packed message is too large')
    text += decoder.decode(chunk, { stream: !isLast })
  })
  for (let at = 0; at < packed.length || at === 0; at += STEP) gunzip.push(packed.subarray(at, at + STEP), at + STEP >= packed.length)
  return text
}
