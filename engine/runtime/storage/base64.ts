import { fromBase64 } from '../../schema/binary'

const DATA_ADDRESS = /data:image\/[a-z]+;base64,/

/** Never throws: a picture's data address loses its prefix, and of a damaged text the readable part remains. */
export function base64Decode(text: string): Uint8Array {
  const prefix = DATA_ADDRESS.exec(text)?.[0]
  const plain = prefix ? text.replaceAll(prefix, '') : text
  try {
    return fromBase64(plain)
  } catch {
    const readable = plain.replace(/[^A-Za-z0-9+/]/g, '')
    return fromBase64(readable.length % 4 === 1 ? readable.slice(0, -1) : readable)
  }
}
