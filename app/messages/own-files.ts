// What the own user sends is shown from the file itself, until the service has an address for it.

const MOST = 50
const urls = new Map<string, string>()

// The engine's record of a file on its way holds no more than these two.
const keyOf = (name: string, size: number) => `${size} ${name}`

export function showOwnFile(file: Blob, name: string): void {
  const key = keyOf(name, file.size)
  if (urls.has(key)) return
  urls.set(key, URL.createObjectURL(file))
  const [oldest] = urls
  if (urls.size <= MOST || !oldest) return
  urls.delete(oldest[0])
  URL.revokeObjectURL(oldest[1])
}

export const ownFileUrl = (name: string, size: number): string => urls.get(keyOf(name, size)) ?? ''
