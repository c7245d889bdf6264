// What the own user sends is shown from the file itself, until the service has an address for it.

const MOST = 50
/** They may lie in memory. */
const MOST_BYTES = 200 * 2 ** 20
const shown: { key: string; file: Blob; url: string }[] = []

// The engine's record of a file on its way holds no more than these two.
const keyOf = (name: string, size: number) => `${size} ${name}`

export function showOwnFile(file: Blob, name: string): void {
  if (shown.some((one) => one.file === file)) return
  shown.push({ key: keyOf(name, file.size), file, url: URL.createObjectURL(file) })
  let bytes = shown.reduce((sum, one) => sum + one.file.size, 0)
  while (shown.length > 1 && (shown.length > MOST || bytes > MOST_BYTES)) {
    const oldest = shown.shift()!
    bytes -= oldest.file.size
    URL.revokeObjectURL(oldest.url)
  }
}

/** Scans of one machine may have the same name and size: the last one is on its way. */
export const ownFileUrl = (name: string, size: number): string => {
  const key = keyOf(name, size)
  return shown.findLast((one) => one.key === key)?.url ?? ''
}
