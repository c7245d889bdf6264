import type * as api from '../../schema'
import type { DocumentKinds } from './document'
import type { JsonKinds } from './json-kinds'
import type { LocalDocument } from './local-document'
import type { ServiceKinds } from './service'
import type { StickerKinds } from './sticker'
import type { TextKinds } from './text'

/** What a content was made from, and all that is stored of it: a file still to be sent, or a message of the service. */
export type ContentContainer =
  { readonly kind: 'local'; readonly content: LocalDocument } | { readonly kind: 'remote'; readonly message: api.MessageContentUnion }

/** The kinds of content and what each one says. */
export interface Kinds extends DocumentKinds, StickerKinds, TextKinds, ServiceKinds, JsonKinds {
  /** Stands for a message that this version can't read. */
  unsupported: unknown
}
export type ContentKind = keyof Kinds

interface Made {
  /** Counts how often the content of its message was replaced. */
  readonly updatedCounter: number
  readonly contentContainer: ContentContainer
}
export type ContentOf<K extends ContentKind> = { [P in K]: { readonly kind: P } & Readonly<Kinds[P]> & Made }[K]
export type Content = ContentOf<ContentKind>
export type TextContent = ContentOf<'text'>
export type DocumentContent = ContentOf<keyof DocumentKinds>

/** The fields stand in the order of the content's JSON form. */
export const makeContent = <K extends ContentKind>(kind: K, fields: Kinds[K], contentContainer: ContentContainer): ContentOf<K> =>
  // The compiler doesn't join a tag and the fields that belong to it.
  ({ kind, ...(fields as object), updatedCounter: 0, contentContainer }) as ContentOf<K>

export const remote = (message: api.MessageContentUnion): ContentContainer => ({ kind: 'remote', message })
