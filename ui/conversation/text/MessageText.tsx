import { memo, type ReactNode } from 'react'
import { Api } from '../../../api'
import { cx } from '../../kit/components/cx'
import { hasLinesApart, layoutOf } from '../../kit/text/direction'
import { applyTextFilters, type TextFilterParams } from '../../kit/text/filters'
import { LongText } from '../../kit/text/LongText'
import { withoutMarks } from '../../kit/text/marks'
import { shownAddress } from './address'
import { EntityLink } from './EntityLink'
import { findNamedEntities, type TextEntity } from './entities'
import { type EntityNode, organizeEntities } from './entity-tree'
import { MentionChip } from './MentionChip'

const SEND = 'send:'

/** A block of several lines counts as one: what floats beside it would stand at its first. */
const endsInBlock = (text: string): boolean => text.includes('\n') && text.trimEnd().endsWith('`')

/** How a text is drawn where it isn't simply read. */
export interface TextLook {
  /** What stands out of the text; found in it when not given. */
  entities?: readonly TextEntity[]
  /** Whom it calls. */
  mentions?: readonly number[] | undefined
  /** Marks what a search looked for. */
  highlight?: string
  /** Marks the passage that a quote points at. */
  focusedQuote?: string
  /** Without links, names and the like. */
  isSimple?: boolean
  noLineBreaks?: boolean
}

/** A text as its writer meant it: marks, links, names and emoji drawn, in the direction it is written. */
export function MessageText({
  text,
  onCommand,
  foot,
  className = '',
  ...look
}: TextLook & {
  text: string
  /** Takes what a "send:" link asks to send. Without it such links do nothing. */
  onCommand?: (text: string) => void
  /** Stands at the end of the last line where there is room, else below it. */
  foot?: ReactNode
  className?: string
}) {
  const layout = layoutOf(text)
  return (
    <div
      dir={layout.dir}
      // Letters with hundreds of marks would reach over other messages.
      className={`flow-root overflow-y-clip [overflow-clip-margin:0.4rem] ${look.noLineBreaks ? '' : 'whitespace-pre-wrap'} ${layout.className} [--emoji-height:1.1875rem] [--emoji-width:1.1875rem] [overflow-wrap:anywhere] ${className}`}
    >
      <LongText text={text}>{(part) => <Marked text={part} onCommand={onCommand} {...look} />}</LongText>
      {foot && (
        <span
          className={
            endsInBlock(text)
              ? 'flex justify-end'
              : // Beside a line of the other direction Safari puts it onto the words.
                cx('float-end ms-2.5 translate-y-0.5', hasLinesApart(text) && 'safari:float-none safari:flex safari:justify-end')
          }
        >
          {foot}
        </span>
      )}
    </div>
  )
}

interface How {
  onCommand: ((text: string) => void) | undefined
  marks: TextFilterParams
  isSimple: boolean
}

const Marked = memo(function Marked({
  text,
  onCommand,
  entities,
  mentions,
  highlight,
  focusedQuote,
  isSimple = false,
}: TextLook & { text: string; onCommand: How['onCommand'] }) {
  const marks = { ...(highlight && { highlight }), ...(focusedQuote && { quote: focusedQuote }) }
  const people = mentions?.flatMap((uid) => Api.getUser(uid) ?? []) ?? []
  return draw(text, organizeEntities(entities ?? findNamedEntities(text, people)), 0, text.length, { onCommand, marks, isSimple })
})

function draw(text: string, nodes: readonly EntityNode[], from: number, to: number, how: How): ReactNode[] {
  const parts: ReactNode[] = []
  const plain = (start: number, end: number) => {
    if (end > start)
      parts.push(
        ...applyTextFilters(text.slice(start, end), ['emoji', 'highlight', 'quote', 'grouped_numbers'], how.marks).map((part, index) =>
          keyed(part, `${start} ${index}`),
        ),
      )
  }
  let at = from
  for (const node of nodes) {
    plain(at, node.from)
    at = node.to
    parts.push(<Entity key={node.from} node={node} text={text} how={how} />)
  }
  plain(at, to)
  return parts
}

const keyed = (part: ReactNode, key: string) => (typeof part === 'string' ? part : <span key={key}>{part}</span>)

function Entity({ node, text, how }: { node: EntityNode; text: string; how: How }) {
  const { type, url = '' } = node
  const children = draw(text, node.children, node.start, node.end, how)
  if (how.isSimple) return children
  switch (type) {
    case 'bold':
      return <strong className="font-bold">{children}</strong>
    case 'italic':
      return <em>{children}</em>
    case 'code': {
      // The marks of several lines stand on lines of their own.
      const lines = text.slice(node.start, node.end).replace(/^\n|\n$/g, '')
      return (
        <code
          className={cx(
            'rounded-sm bg-black/6 px-1 py-px font-mono text-[0.9em] [tab-size:8] [unicode-bidi:isolate] dark:bg-white/10',
            lines.includes('\n') && 'inline-block max-w-full',
          )}
          dir="ltr"
        >
          {applyTextFilters(lines, ['emoji'])}
        </code>
      )
    }
    case 'mention':
      return (
        <MentionChip name={text.slice(node.from + 1, node.to)} user={url}>
          {children}
        </MentionChip>
      )
    case 'url':
      return (
        <EntityLink address={withoutMarks(url)}>{applyTextFilters(shownAddress(text.slice(node.start, node.end)), ['emoji'])}</EntityLink>
      )
    case 'email':
      return (
        <a href={`mailto:${text.slice(node.start, node.end)}`} dir="ltr" className="text-(--link) hover:underline">
          {children}
        </a>
      )
    case 'hashtag':
      return <bdi className="text-(--link)">{children}</bdi>
    case 'markdown_link':
      return (
        <button
          type="button"
          data-link={url}
          onClick={(event) => {
            event.stopPropagation()
            if (url.startsWith(SEND)) how.onCommand?.(url.slice(SEND.length))
          }}
          className="select-text text-(--link) underline decoration-1 underline-offset-4 hover:decoration-2"
        >
          {children}
        </button>
      )
    default:
      return children
  }
}
