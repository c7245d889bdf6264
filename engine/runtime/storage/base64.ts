const DATA_ADDRESS = /data:image\/[a-z]+;base64,/

export function base64Encode(bytes: Uint8Array): string {
  let binary = ''
  // As many as a call takes arguments, with room to spare.
  for (let at = 0; at < bytes.length; at += 8192) binary += String.fromCharCode(...bytes.subarray(at, at + 8192))
  return btoa(binary)
}

/** Never throws: a picture's data address loses its prefix, and of a damaged text the readable part remains. */
export function base64Decode(text: string): Uint8Array {
  const prefix = DATA_ADDRESS.exec(text)?.[0]
  const plain = prefix ? text.replaceAll(prefix, '') : text
  let binary: string
  try {
    binary = atob(plain)
  } catch {
    const readable = plain.replace(/[^A-Za-z0-9+/]/g, '')
    binary = atob(readable.length % 4 === 1 ? readable.slice(0, -1) : readable)
  }
  const bytes = new Uint8Array(binary.length)
  for (let at = 0; at < bytes.length; at++) bytes[at] = binary.charCodeAt(at)
  return bytes
}
