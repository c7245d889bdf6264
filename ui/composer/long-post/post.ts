import { gzipSync, strToU8 } from 'fflate'
import { Api, type LongPostImageArg } from '../../../api'
import { lasting } from '../../../api/lasting'
import type { ChatTarget } from '../../../app/chat/chat'
import { buildJsonMessage } from '../../../app/messages/json'
import { type PostBlock, parseLongPostHtml, serializeLongPost, summaryOf } from './codec'

export interface PostFields {
  title: string
  body: readonly PostBlock[]
  source: string
  sourceLink: string
}

/** The service takes no post whose packed text is as large as this. */
const TOO_LONG = 51_200

/** The text of a post as it travels. */
export function postJson({ title, body, source, sourceLink }: PostFields, images: readonly LongPostImageArg[]): string {
  const imageMap = images.map(({ id, hash, size, fastThumbData, ...image }) => [
    String(id),
    { ...image, id: BigInt(id), hash: BigInt(hash), size: BigInt(size), fast_thumb_data: fastThumbData },
  ])
  return buildJsonMessage('longpost', {
    title,
    body: serializeLongPost(body),
    source,
    source_link: sourceLink,
    summary: summaryOf(body),
    imageMap: imageMap.length > 0 ? Object.fromEntries(imageMap) : null,
  })
}

export const isTooLong = (json: string): boolean => gzipSync(strToU8(json)).length >= TOO_LONG

/** A post that was sent and is being changed. Its pictures are on the server. */
interface SentPost {
  readonly rid: string
  readonly images: readonly string[]
}

const DRAFT = lasting('account', 'long-post ')
export const postDraftKey = ({ peer, parentId, receiverId }: ChatTarget, sent?: SentPost) =>
  `${DRAFT}${peer.key} ${sent?.rid ?? parentId ?? ''} ${receiverId ?? ''}`

/** A text without the pictures that aren't at hand. */
const withPictures = (html: string, ids: readonly string[]): string =>
  html.replace(/<img [^>]*>/g, (picture) => (ids.some((id) => picture.includes(id)) ? picture : ''))

/**
 * What was written of a post and not sent yet. It stays on this device; new pictures only as long as the dialog is open, which keeps their
 * files. `pictures` names those that are at hand, besides what was sent.
 */
export function loadPostDraft(target: ChatTarget, sent?: SentPost, pictures: readonly string[] = []): PostFields | null {
  const stored = Api.preferencesGetString(postDraftKey(target, sent))
  if (!stored) return null
  try {
    const { title, body, source, sourceLink } = JSON.parse(stored) as Record<keyof PostFields, string>
    return { title, body: parseLongPostHtml(withPictures(body, [...(sent?.images ?? []), ...pictures])), source, sourceLink }
  } catch (error) {
    console.warn('An unfinished post is unreadable', error)
    return null
  }
}

export function keepPostDraft(target: ChatTarget, post: PostFields | null, sent?: SentPost, pictures: readonly string[] = []): void {
  const isEmpty = !post || (!post.title && !post.source && !post.sourceLink && summaryOf(post.body) === '...' && post.body.length < 2)
  const body = post && withPictures(serializeLongPost(post.body), [...(sent?.images ?? []), ...pictures])
  Api.preferencesPutString(postDraftKey(target, sent), isEmpty ? null : JSON.stringify({ ...post, body }))
}
