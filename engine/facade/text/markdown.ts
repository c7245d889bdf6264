// A small dialect of markdown: fenced code, *bold*, _italic_, [links](address) and bare web addresses.
// Every search stops at the end of its own stretch and none is repeated in vain: hostile texts take no longer than others.
import { addressFinder } from './web-address'

/**
 * The text is raw: whoever draws it has to escape it.
 */
export interface TextSpan {
  readonly kind: 'text'
  readonly text: string
}
export interface StyledSpan {
  readonly kind: 'bold' | 'italic'
  readonly children: readonly Span[]
}
/**
 * The title is plain text, so marks inside it aren't read. For a bare address, title and url are
 * the same; the url stands as it was written, unchecked.
 */
export interface LinkSpan {
  readonly kind: 'link'
  readonly title: string
  readonly url: string
}
export type Span = TextSpan | StyledSpan | LinkSpan
export type MarkdownSection = { readonly kind: 'text'; readonly spans: readonly Span[] } | { readonly kind: 'code'; readonly code: string }

const FENCE = '```'

/**
 * Cuts the text at its fenced blocks, in order, and reads only the stretches between them for
 * marks and links. An empty text gives no sections.
 */
export function parseMarkdown(text: string): MarkdownSection[] {
  const sections: MarkdownSection[] = []
  let at = 0
  for (;;) {
    const block = findCodeBlock(text, at)
    const end = block?.start ?? text.length
    // A block at the very start, or right behind another, leaves no empty text section.
    if (end > at) sections.push({ kind: 'text', spans: parseInline(text, at, end) })
    if (!block) return sections
    sections.push({ kind: 'code', code: trimBlanks(text.slice(block.start + FENCE.length, block.end - FENCE.length)) })
    at = block.end
  }
}

/**
 * An opening fence needs a boundary before it and a closing one a boundary behind it. Without a
 * closing fence the rest is ordinary text; a later opening couldn't find one either.
 */
function findCodeBlock(text: string, from: number): { start: number; end: number } | undefined {
  let start = text.indexOf(FENCE, from)
  // Three may be skipped at once, because a fence starting within or right behind this one has a
  // backtick before it, which is no boundary.
  while (start !== -1 && !isBoundary(text, start - 1)) start = text.indexOf(FENCE, start + FENCE.length)
  if (start === -1) return undefined
  let close = text.indexOf(FENCE, start + FENCE.length)
  // Moves by one, since closing fences may overlap: "```a````" closes at its last three backticks
  // and holds "a`".
  while (close !== -1 && !isBoundary(text, close + FENCE.length)) close = text.indexOf(FENCE, close + 1)
  return close === -1 ? undefined : { start, end: close + FENCE.length }
}

function parseInline(text: string, from: number, limit: number): Span[] {
  const spans: Span[] = []
  let at = from
  for (;;) {
    // A doubled mark such as "**" doesn't open anything.
    const open = find(at, limit, (i) => (text[i] === '*' || text[i] === '_') && isBoundary(text, i - 1) && text[i + 1] !== text[i])
    const mark = text[open]
    // If the first open mark has no partner, the whole rest goes without styles: "*open _closed_"
    // stays as it is.
    const close = open === -1 ? -1 : find(open + 1, limit, (i) => text[i] === mark && isBoundary(text, i + 1) && text[i - 1] !== mark)
    if (close === -1) {
      addLinks(spans, text, at, limit)
      return spans
    }
    addLinks(spans, text, at, open)
    // The children are read by position in the whole text, so a mark right behind the opening one
    // has that mark before it and can't open.
    spans.push({ kind: mark === '*' ? 'bold' : 'italic', children: parseInline(text, open + 1, close) })
    at = close + 1
  }
}

function addLinks(spans: Span[], text: string, from: number, limit: number): void {
  let at = from
  for (;;) {
    const open = find(at, limit, (i) => text[i] === '[' && isBoundary(text, i - 1))
    // The limit is one less because the "(" must lie within the stretch too. The first "](" wins,
    // so "[a] [b](c)" is one link titled "a] [b".
    const middle = open === -1 ? -1 : find(open + 1, limit - 1, (i) => text[i] === ']' && text[i + 1] === '(')
    const close = middle === -1 ? -1 : find(middle + 2, limit, (i) => text[i] === ')')
    // What this "[" lacks, all later ones lack too.
    if (close === -1) break
    addAddresses(spans, text, at, open)
    spans.push({ kind: 'link', title: text.slice(open + 1, middle), url: text.slice(middle + 2, close) })
    at = close + 1
  }
  addAddresses(spans, text, at, limit)
}

function addAddresses(spans: Span[], text: string, from: number, limit: number): void {
  // Cut at the end only: an address can't run past the stretch, and positions stay those of the
  // whole text.
  const addressEnd = addressFinder(text.slice(0, limit))
  let plain = from
  const addText = (end: number) => {
    if (end > plain) spans.push({ kind: 'text', text: text.slice(plain, end) })
  }
  for (let at = from; at < limit; ) {
    // Addresses are tried only where a word begins. An end has to lie beyond `at`, or the loop
    // would not move on.
    const end = isBoundary(text, at - 1) && !isBoundary(text, at) ? addressEnd(at) : -1
    if (end === -1) {
      at++
      continue
    }
    // The text before the address must go in first to keep the spans in order.
    addText(at)
    const address = text.slice(at, end)
    spans.push({ kind: 'link', title: address, url: address })
    plain = at = end
  }
  addText(limit)
}

/** The first position before `limit` that passes, or -1. */
function find(from: number, limit: number, passes: (position: number) => boolean): number {
  for (let at = from; at < limit; at++) if (passes(at)) return at
  return -1
}

/** Marks count only beside these characters and at the ends of the text. */
const isBoundary = (text: string, position: number): boolean => {
  // A position before the start or behind the end reads as undefined and so counts as a boundary.
  const character = text[position]
  return character === undefined || ' .,:!?\t\n'.includes(character)
}

function trimBlanks(code: string): string {
  // Takes the space and all control characters below it; other blanks, such as the no-break space,
  // stay in the code.
  const isBlank = (position: number) => code.charCodeAt(position) <= 0x20
  let start = 0
  let end = code.length
  while (start < end && isBlank(start)) start++
  while (end > start && isBlank(end - 1)) end--
  return code.slice(start, end)
}
