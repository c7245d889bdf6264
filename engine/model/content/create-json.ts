// JSON contents that the engine itself writes. What isn't given is left out of the text.
import { writeJson } from '../../../api/exact-json'
import { contentFromBytes } from './factory'
import { type JsonContent, jsonContent, type LongPostImage } from './json-kinds'
import { compressLongText, gzipSize } from './long-text'

/**
 * Compared with the gzipped size of the text, and itself already too much: 51,199 bytes pass,
 * 51,200 throw.
 */
const LARGEST_POST_BYTES = 51_200

/** A content from the JSON text of an item. Throws when it isn't what its dataType promises. */
export const contentFromJson = (text: string): JsonContent => jsonContent(compressLongText(text), contentFromBytes)

/**
 * Writes the item and reads it straight back through jsonContent, so what is created here passes
 * the same checks as what is received, and a value that its reader refuses throws before there is
 * a content.
 */
const create = (dataType: string, data: object): JsonContent => contentFromJson(writeJson({ dataType, data }))
/**
 * Drops null and undefined alone; an empty text isn't nullish and stays in the JSON.
 */
const given = <V>(value: V | null | undefined): V | undefined => value ?? undefined

export const createContactContent = (
  name: string,
  phones: readonly string[],
  emails: readonly string[],
  photo?: string | null,
): JsonContent => create('contact', { contact: { name, photo: given(photo), emails, phones } })

export const createUserCardContent = (uid: number, completeName: string, photo?: string | null): JsonContent =>
  create('user', { user: { uid, complete_name: completeName, photo: given(photo) } })

export function createLocationContent(place: {
  longitude: number
  latitude: number
  street?: string | null | undefined
  place?: string | null | undefined
}): JsonContent {
  const { latitude, longitude } = place
  // JSON has no form for NaN or Infinity, so they are stopped before the text is written.
  for (const value of [latitude, longitude]) if (!Number.isFinite(value)) throw new Error(`Forbidden numeric value: ${value}`)
  return create('location', { location: { latitude, longitude, street: given(place.street), place: given(place.place) } })
}

export interface LongPost {
  title?: string | null | undefined
  /** HTML. */
  body?: string | null | undefined
  source?: string | null | undefined
  sourceLink?: string | null | undefined
  summary?: string | null | undefined
  images?: readonly (Partial<LongPostImage> & { id: bigint })[] | undefined
}

/** Throws "too big" when even the compressed text is more than the service takes. */
export function createLongPostContent(post: LongPost): JsonContent {
  // Each id is written twice, as key and as member, because longPostImage sees only the member. Of
  // two images with the same id, Object.fromEntries keeps the later one.
  const images = post.images?.map(({ id, fastThumbData, url, hash, name, size, width, height }) => [
    id.toString(),
    { url, id, hash, name, size, fast_thumb_data: fastThumbData, width, height },
  ])
  const text = writeJson({
    dataType: 'longpost',
    data: {
      title: given(post.title),
      body: given(post.body),
      source: given(post.source),
      source_link: given(post.sourceLink),
      summary: given(post.summary),
      imageMap: images?.length ? Object.fromEntries(images) : undefined,
    },
  })
  // Reading back comes before measuring, so an image that its reader refuses reports its own
  // error, even in a post that is also too big.
  const content = contentFromJson(text)
  if (gzipSize(text) >= LARGEST_POST_BYTES) throw new Error('too big')
  return content
}
