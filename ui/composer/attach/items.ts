import { SEEN_BY_ALL } from '../../../app/chat/picture'
import type { Attachment } from '../../../app/chat/send'
import { BrandConfigsStore } from '../../../app/frame/brand-configs'
import { formatFileSize, formatText } from '../../../app/texts'

/** Something picked to be sent, until it is on its way. */
export interface Item {
  id: number
  kind: Exclude<Attachment['kind'], 'clipboard'>
  file: File
  /** Of a recording, in seconds. */
  duration?: number
  /** Why it could not be sent. */
  failure?: string
}

function kindOf({ type }: File): Item['kind'] {
  if (type === 'image/gif') return 'animation'
  // Any other picture is safer as a file.
  if (type && SEEN_BY_ALL.includes(type)) return 'photo'
  return type.startsWith('video/') ? 'video' : 'document'
}

let lastId = 0

export const toItems = (files: readonly File[]): Item[] => files.map((file) => ({ id: ++lastId, file, kind: kindOf(file) }))
/** Only Ogg plays everywhere as a voice note; any other recording is a file. */
export const toVoiceItem = (file: File, duration: number): Item => ({
  id: ++lastId,
  file,
  kind: file.type === 'audio/ogg' ? 'voice' : 'document',
  duration,
})

/** The kind that all have in common. */
export const commonKind = (items: readonly Item[]): Item['kind'] | null =>
  items.length > 0 && items.every(({ kind }) => kind === items[0]!.kind) ? items[0]!.kind : null

/** Says how large a file may be, where the service told it. */
export function tooLargeText(): string {
  const limit = Number(BrandConfigsStore.getState()?.max_file_size)
  return limit > 0 ? formatText('file.tooLargeLimit', { limit: formatFileSize(limit) }) : formatText('file.tooLarge')
}

/** Files that were dropped, without the folders among them, which can't be read. */
export function droppedFiles({ items, files }: DataTransfer): File[] {
  const folders = [...items].filter(({ kind }) => kind === 'file').map((item) => item.webkitGetAsEntry?.()?.isDirectory)
  return [...files].filter((_, index) => !folders[index])
}

/** A Persian text beyond this holds up the field that it is pasted into, at every key. */
const LONGEST_PASTED = 20_000

/**
 * Files among what is pasted. An office program puts a picture of copied text beside it: there the text is meant. One that would make
 * many messages is a file of its own.
 */
export function pastedFiles(data: DataTransfer): File[] {
  const text = data.getData('text/plain')
  if (text.length > LONGEST_PASTED) return [new File([text], 'text.txt', { type: 'text/plain' })]
  if (text && data.getData('text/html')) return []
  return [...data.items].flatMap((item) => (item.kind === 'file' ? (item.getAsFile() ?? []) : []))
}
