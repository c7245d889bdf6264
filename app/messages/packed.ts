import { Gunzip } from 'fflate'

// A few kilobytes can unpack to gigabytes; no real message comes near this.
const LARGEST = 16 * 1024 * 1024
const STEP = 4096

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
    if (size > LARGEST) throw new Error('A packed message is too large')
    text += decoder.decode(chunk, { stream: !isLast })
  })
  for (let at = 0; at < packed.length || at === 0; at += STEP) gunzip.push(packed.subarray(at, at + STEP), at + STEP >= packed.length)
  return text
}
