import { useQuery } from '@tanstack/react-query'
import { Fragment, type ReactNode, useMemo, useState } from 'react'
import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import { isRtlText } from '../../../api/direction'
import type { PostImage as PostPicture } from '../../../app/messages/content'
import { EntityLink } from '../../conversation/text/EntityLink'
import { cx } from '../../kit/components/cx'
import { EmojiText } from '../../kit/text/EmojiText'
import { LongText } from '../../kit/text/LongText'
import { isText, MARKS, type Mark, type PostBlock, type PostNode, type PostText, parseLongPostHtml, textOf } from './codec'

/** Shared by reader and editor, so that a post looks the same in both. */
export const BLOCK_STYLES: Record<string, string> = {
  p: 'my-2 min-h-[1.75em] leading-7',
  h1: 'mt-5 mb-2 font-bold text-2xl leading-9',
  h2: 'mt-5 mb-2 font-bold text-xl leading-8',
  h3: 'mt-4 mb-2 font-bold text-lg leading-8',
  h4: 'mt-4 mb-1 font-bold text-base leading-7',
  h5: 'mt-3 mb-1 font-bold text-sm leading-6',
  h6: 'mt-3 mb-1 font-bold text-typo-secondary text-sm leading-6',
  blockquote: 'my-3 border-primary border-s-3 ps-4 text-typo-secondary leading-7',
  ul: 'my-2 list-disc ps-6',
  ol: 'my-2 list-decimal ps-6',
  li: 'my-1 leading-7',
}

/** Each block runs as its text does, and an empty one as the page. A list does so as a whole, so that its marks stand in one line. */
export function directionOf(block: PostBlock): 'rtl' | 'ltr' | undefined {
  const text = block.type === 'li' ? '' : textOf(block)
  return text ? (isRtlText(text) ? 'rtl' : 'ltr') : undefined
}

/** A text with its marks around it, the one that was set first innermost. */
export function marked(leaf: PostText, content: ReactNode): ReactNode {
  let drawn = content
  for (const [name, isSet] of Object.entries(leaf)) {
    if (!isSet || !(name in MARKS)) continue
    const Tag = name === 'strike' ? 's' : MARKS[name as Exclude<Mark, 'strike'>]
    drawn = <Tag>{drawn}</Tag>
  }
  return drawn
}

type Pictures = Readonly<Record<string, PostPicture>>

/** A long post as its readers see it. */
export function LongPostBody({ html, imageMap, className }: { html: string; imageMap: Pictures | null; className?: string }) {
  const nodes = useMemo(() => parseLongPostHtml(html), [html])
  return (
    <div className={cx('text-typo-primary [overflow-wrap:anywhere]', className)}>
      {nodes.map((node, index) => draw(node, index, imageMap ?? {}))}
    </div>
  )
}

function draw(node: PostNode, key: number, pictures: Pictures): ReactNode {
  if (isText(node))
    return <Fragment key={key}>{marked(node, <LongText text={node.text}>{(part) => <EmojiText text={part} />}</LongText>)}</Fragment>
  if (node.type === 'img') return <PostImage key={key} id={node.randomId} picture={pictures[node.randomId]} />
  const children = node.children.map((child, index) => draw(child, index, pictures))
  if (node.type === 'a')
    return (
      <EntityLink key={key} address={node.href} words={textOf(node)} className="text-primary underline underline-offset-2">
        {children}
      </EntityLink>
    )
  const Tag = node.type ?? 'div'
  return (
    <Tag key={key} dir={directionOf(node)} className={cx('whitespace-pre-wrap', BLOCK_STYLES[node.type ?? 'p'])}>
      {children}
    </Tag>
  )
}

/** The address of a picture that belongs to a post. */
export const usePostImage = (id: string, hash: string | undefined) =>
  useQuery({
    queryKey: ['longPostImage', id, hash],
    queryFn: () => Api.getFileUrl(id, hash),
    enabled: hash !== undefined && /^-?\d+$/.test(id),
  }).data ?? null

/** The small preview until the picture itself is there. One that the post doesn't know leaves no gap. */
export function PostImage({ id, picture }: { id: string; picture: PostPicture | undefined }) {
  const intl = useIntl()
  const url = usePostImage(id, picture?.hash)
  const [isLoaded, setLoaded] = useState(false)
  if (!picture) return null
  const { width, height, fastThumbData } = picture
  return (
    <span
      className="relative my-2 block max-w-full overflow-hidden rounded-xl bg-background-backgroundLight"
      style={{ width: width || undefined, aspectRatio: width && height ? `${width} / ${height}` : undefined }}
    >
      {fastThumbData && !isLoaded && (
        <img
          src={`data:image/jpeg;base64,${fastThumbData}`}
          alt=""
          draggable={false}
          className="absolute inset-0 size-full scale-105 object-cover blur-[4px]"
        />
      )}
      {url && (
        <img
          src={url}
          alt={intl.formatMessage({ id: 'contentTypes.photo' })}
          draggable={false}
          onLoad={() => setLoaded(true)}
          className="relative size-full object-contain"
        />
      )}
    </span>
  )
}
