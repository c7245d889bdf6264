import { LARGEST_KEPT_FILE } from '../api/limits'
import { isIos } from './host'
import { tell, untell } from './notices'

// Browsers only lend the files that somebody picks. Once one is saved again by its own program, Chromium and Safari read it no more, and
// Firefox sends half of what it was and half of what it is. So whatever is picked, dropped or pasted is copied in that moment.

/** Milliseconds, after which somebody would pick them once more. */
const PATIENCE = 700
const READING = 'file.reading'

const originals = new WeakMap<Blob, File>()

/** The file on the device that was picked: the desktop program knows it by its path. */
export const originalOf = (file: Blob): Blob => originals.get(file) ?? file

/**
 * What a browser may hold in memory is copied up to a certain size; a larger file isn't sent once it has changed. Firefox writes copies to
 * the disk, and an iPhone hands out copies from the start.
 */
const isCopied = ({ size }: File): boolean => !isIos() && (size <= LARGEST_KEPT_FILE || navigator.userAgent.includes('Firefox'))

async function copyOf(file: File): Promise<File> {
  if (!isCopied(file)) return file
  try {
    // As a stream, so that only a piece of it is read at a time.
    const bytes = await new Response(file.stream()).blob()
    const copy = new File([bytes], file.name, { type: file.type, lastModified: file.lastModified })
    originals.set(copy, file)
    return copy
  } catch (error) {
    // Whoever wants to send it will say so.
    console.warn('A file that was picked can not be copied', error)
    return file
  }
}

/** How many are picked at the moment that aren't there yet. */
let taken = 0

/** Picked files as they are now, whatever happens to them from here on. */
export async function takeFiles(files: Iterable<File>): Promise<File[]> {
  const picked = [...files]
  const timer = setTimeout(() => tell(READING), PATIENCE)
  taken++
  const copies: File[] = []
  // One after the other: many large ones at a time would fill a phone's memory.
  for (const file of picked) copies.push(await copyOf(file))
  clearTimeout(timer)
  if (--taken === 0) untell(READING)
  return copies
}
