import { createElement, Fragment, isValidElement, type ReactElement, type ReactNode } from 'react'
import { EmojiRegex } from '../../../emoji-data/regex'
import { EmojiPicture } from '../emoji/EmojiPicture'
import { emojiPath, isEmojiSupported } from '../emoji/pictures'
import { findAddresses } from './addresses'
import { BOLD, ITALIC } from './marked'

type Item = string | ReactElement

export interface TextFilterParams {
  /** Text that a search looked for. */
  highlight?: string
  /** Text that a quote points at. */
  quote?: string
}

/** `rest` runs the later filters over what stands inside an element. */
type Filter = (text: string, params: TextFilterParams, rest: (text: string) => readonly Item[]) => readonly Item[]

export type TextFilterName = keyof typeof FILTERS

/**
 * Runs named filters over a text, one after the other. Each changes plain texts only and passes finished
 * elements on; the result can be drawn as it is.
 */
export function applyTextFilters(
  input: ReactNode,
  filters: readonly (TextFilterName | (string & {}))[] = ['emoji'],
  params: TextFilterParams = {},
): ReactNode[] {
  if (typeof input !== 'string') return [input]
  const run = (text: string, at: number): Item[] => {
    if (at === filters.length) return text ? [text] : []
    const name = filters[at]!
    const filter: Filter = Object.hasOwn(FILTERS, name) ? FILTERS[name as TextFilterName] : (whole) => [whole]
    const rest = (part: string) => run(part, at + 1)
    return filter(text, params, rest).flatMap((item) => (typeof item === 'string' ? rest(item) : [item]))
  }
  return run(input, 0).map((item, index) => (isValidElement(item) ? <Fragment key={index}>{item}</Fragment> : item))
}

/** Cuts a text at every match; what `replace` gives takes the match's place. */
function cut(text: string, pattern: RegExp, replace: (match: RegExpMatchArray) => Item | readonly Item[]): Item[] {
  const items: Item[] = []
  let end = 0
  for (const match of text.matchAll(pattern)) {
    items.push(text.slice(end, match.index), ...[replace(match)].flat())
    end = match.index + match[0].length
  }
  items.push(text.slice(end))
  return items
}

/** Sequences that some keyboards write without their selectors; the pictures are named after the full ones. */
const REPAIRS: readonly [RegExp, string][] = [
  [/\u{1F3F3}\u200D\u{1F308}/gu, '\u{1F3F3}\uFE0F\u200D\u{1F308}'],
  [/\u{1F3F3}\u200D\u26A7\uFE0F?/gu, '\u{1F3F3}\uFE0F\u200D\u26A7\uFE0F'],
  [/\u26D3\u200D\u{1F4A5}/gu, '\u26D3\uFE0F\u200D\u{1F4A5}'],
  [/\u200D([\u2640\u2642])(?!\uFE0F)/gu, '\u200D$1\uFE0F'],
]

/** Thousands of pictures would hold up the screen. Behind so many the emoji of a text stay characters. */
const MOST_PICTURES = 200

/** Most texts hold none, and this tells so quickly. */
const MAY_HOLD_EMOJI = /[\u00A9\u00AE\u203C-\u3299]|\uFE0F|[\u{1F000}-\u{1FAFF}]/u

function emoji(draw: (native: string) => Item): Filter {
  return (text) => {
    if (!MAY_HOLD_EMOJI.test(text) || isEmojiSupported()) return [text]
    const repaired = REPAIRS.reduce((whole, [pattern, full]) => whole.replace(pattern, full), text)
    let pictures = 0
    return cut(repaired, EmojiRegex, ([native]) => (native === '\uFE0F' ? '' : ++pictures > MOST_PICTURES ? native : draw(native)))
  }
}

const NO_BREAK = '\u00A0'
const indented = (line: string) => line.replace(/^\s+/, (blanks) => NO_BREAK.repeat(blanks.length))

const lines =
  (between: Item): Filter =>
  (text) =>
    text.split(/\r\n|\r|\n/).flatMap((line, index) => (index === 0 ? [indented(line)] : [between, indented(line)]))

const mark =
  (name: keyof TextFilterParams, className: string): Filter =>
  (text, params) => {
    const wanted = params[name]
    if (!wanted) return [text]
    const found = new RegExp(wanted.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'), 'iu').exec(text)
    if (!found) return [text]
    const end = found.index + found[0].length
    return [
      text.slice(0, found.index),
      <mark key="found" className={className}>
        {found[0]}
      </mark>,
      text.slice(end),
    ]
  }

const links: Filter = (text) => {
  const items: Item[] = []
  let from = 0
  for (const { type, start, end } of findAddresses(text)) {
    const address = text.slice(start, end)
    const scheme = type === 'email' ? 'mailto:' : /^[a-z]+:\/\//i.test(address) ? '' : 'https://'
    items.push(
      ...names(text.slice(from, start)),
      <a key={start} href={scheme + address} target="_blank" rel="noopener noreferrer" dir="ltr" className="text-primary hover:underline">
        {address}
      </a>,
    )
    from = end
  }
  return [...items, ...names(text.slice(from))]
}
const names = (text: string) => cut(text, /@[\p{L}\p{N}_-]+/gu, ([name]) => <bdi>{name}</bdi>)

/** Bold words may hold others in italics, and the other way round. */
const marked =
  (draw: (mark: 'b' | 'i', inner: readonly Item[], rest: (text: string) => readonly Item[]) => Item): Filter =>
  (text, _, rest) => {
    const marks = [...text.matchAll(BOLD), ...text.matchAll(ITALIC)].sort((a, b) => a.index - b.index)
    const inside = (from: number, to: number): Item[] => {
      const items: Item[] = []
      let at = from
      for (const { 0: whole, index } of marks) {
        const end = index + whole.length
        if (index < at || end > to) continue
        items.push(text.slice(at, index), draw(whole.startsWith('*') ? 'b' : 'i', inside(index + 1, end - 1), rest))
        at = end
      }
      return [...items, text.slice(at, to)]
    }
    return inside(0, text.length)
  }

// In a text from right to left the groups of such a number would stand in the wrong order.
/** Ten digits or more, from 0 or + on. */
const PHONE = /(?:\+\p{Nd}|[0\u06F0\u0660])(?:[- \u00A0]?\p{Nd}){9,14}?(?:(?![- \u00A0]?\p{Nd})|(?=[ \u00A0][+0\u06F0\u0660]))/u
/** Four times four digits; none begins as a year does. */
const BANK_CARD = /[2-9\u06F2-\u06F9\u0662-\u0669]\p{Nd}{3}(?:[- \u00A0]\p{Nd}{4}){3}(?![- \u00A0]?\p{Nd})/u
const GROUPED = new RegExp(`(?<![\\p{L}\\p{N}])(?:${PHONE.source}|${BANK_CARD.source})`, 'gu')

const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', [NO_BREAK]: '&nbsp;' }

const FILTERS = {
  emoji: emoji((native) => <EmojiPicture native={native} />),
  /** For emoji shown large; there is one set of pictures. */
  hq_emoji: emoji((native) => <EmojiPicture native={native} />),
  br: lines(<br />),
  highlight: mark('highlight', 'rounded-sm bg-warning-light text-[#132029]'),
  quote: mark('quote', 'rounded-sm bg-primary-ultraLight text-[#132029]'),
  links,
  grouped_numbers: (text) =>
    cut(text, GROUPED, ([number]) => (
      <bdi dir="ltr" className="whitespace-nowrap">
        {number}
      </bdi>
    )),
  simple_markdown: marked((mark, inner, rest) =>
    createElement(mark, null, ...inner.flatMap((item) => (typeof item === 'string' ? rest(item) : [item]))),
  ),
  // The same as HTML text, for the field that messages are written in. "escape_html" comes first.
  escape_html: (text) => [text.replace(/[&<>\u00A0]/g, (character) => ESCAPES[character]!).replace(/\r\n|\r|\n/g, '<br>')],
  emoji_html: emoji((native) => `<img class="emoji" draggable="false" src="${emojiPath(native)}" alt="${native}">`),
  br_html: lines('<br />'),
  simple_markdown_html: marked((mark, inner) => `<${mark}>${inner.join('')}</${mark}>`),
} satisfies Record<string, Filter>
