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
export function readAlbum(data: Record<string, unknown>): Album {
  const before = known.get(data)
  if (before) return before
  const album: Album = {
    items: Object.entries(record(data.album_items))
      .sort(([a], [b]) => Number(a) - Number(b))
      .flatMap(([, stored]) => readMedia(stored)),
    caption: readCaption(data.caption),
  }
  known.set(data, album)
  return album
}

export const isAlbum = (content: UiContent): content is Extract<UiContent, { content: 'json' }> =>
  content.content === 'json' && content.dataType === 'album'

const record = (value: unknown): object => (typeof value === 'object' && value !== null ? value : {})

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
