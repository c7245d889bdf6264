import { Api } from '../../../api'
import type { UiContent } from '../../../app/messages/content'

/** What stands in an album: pictures and videos. */
export type MediaContent = Extract<UiContent, { content: 'photo' | 'animation' | 'video' }>

export interface Album {
  items: readonly MediaContent[]
  caption: string
}

/** The fields of an album's item are the same record as long as its message doesn't change, and a list asks for them often. */
const known = new WeakMap<object, Album>()

/** An album travels as an item whose pictures are stored contents, keyed by their place. What can't be read is left out. */
export function readAlbum(data: Readonly<Record<string, unknown>>): Album {
  const before = known.get(data)
  if (before) return before
  const stored = record(data.album ?? data)
  const album: Album = {
    items: Object.entries(record(stored.album_items))
      .sort(([a], [b]) => Number(a) - Number(b))
      .flatMap(([, stored]) => readMedia(stored)),
    caption: readCaption(stored.caption),
  }
  known.set(data, album)
  return album
}

export const isAlbum = (content: UiContent): content is Extract<UiContent, { content: 'json' }> =>
  content.content === 'json' && content.dataType === 'album'

/** An album of which nothing can be shown is drawn like any other message that can't be read. */
export const hasPictures = (content: UiContent): boolean => isAlbum(content) && readAlbum(content.data).items.length > 0

const record = (value: unknown): Record<string, unknown> =>
  typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {}

function readMedia(stored: unknown): MediaContent[] {
  const content = typeof stored === 'string' ? Api.contentFromBase64(stored) : null
  if (!content || (content.content !== 'photo' && content.content !== 'video') || !content.fileReference) return []
  const { fileReference, fileUrl, preview, fileExtension, ...media } = content
  return [
    { ...media, fileReference, fileUrl: fileUrl ?? '', preview: preview ?? '', fileExtension: fileExtension || null, caption: null },
  ] as MediaContent[]
}

function readCaption(stored: unknown): string {
  const content = typeof stored === 'string' ? Api.contentFromBase64(stored) : null
  return content?.content === 'text' ? content.text : ''
}
