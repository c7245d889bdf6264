import tlds from 'tlds'
import { lengthOfAddress } from '../../kit/text/address-end'

/** The last two aren't looked for in texts; whoever has them from elsewhere can have them drawn. */
export type EntityType = 'bold' | 'italic' | 'code' | 'markdown_link' | 'mention' | 'url' | 'email' | 'hashtag'

/** A stretch of a text that means more than its letters. Positions count 16-bit units. */
export interface TextEntity {
  type: EntityType
  offset: number
  length: number
  /** The text between the markers, the link's label, or the name without "@". */
  inner: string
  /** Where a link leads. */
  url?: string
}

/** Who bears a name is asked of the service, so one message must not name thousands. */
const MOST_MENTIONS = 50

/**
 * What the writer marked in a text. Each kind is found in one pass, since everybody's texts come through here: a pattern that
 * tries again from every place would let one message stop the readers' screens.
 */
export function findEntities(text: string): TextEntity[] {
  return [
    ...findMarked(text, 'bold', '*'),
    ...findMarked(text, 'italic', '_'),
    ...findCode(text),
    ...findMarkdownLinks(text),
    ...[...findMentions(text)].slice(0, MOST_MENTIONS),
    ...findUrls(text),
  ].sort((a, b) => a.offset - b.offset)
}

const WORD_OR_MARK = /[\w*]/
const MAY_FOLLOW = /[\s.,:?!]/

function* findMarked(text: string, type: 'bold' | 'italic', marker: string): Generator<TextEntity> {
  let start = text.indexOf(marker)
  while (start >= 0) {
    const end = text.indexOf(marker, start + 1)
    if (end < 0) return
    const isOpening = end > start + 1 && (start === 0 || !WORD_OR_MARK.test(text[start - 1]!))
    if (isOpening && (end + 1 === text.length || MAY_FOLLOW.test(text[end + 1]!))) {
      yield { type, offset: start, length: end + 1 - start, inner: text.slice(start + 1, end) }
      start = text.indexOf(marker, end + 1)
    } else start = end
  }
}

/** Between two equally long runs of backticks, the first of which begins a line. */
function* findCode(text: string): Generator<TextEntity> {
  if (!text.includes('`')) return
  const runs = [...text.matchAll(/`+/g)].map((match) => ({ at: match.index, length: match[0].length, next: -1 }))
  const later = new Map<number, number>()
  for (let index = runs.length - 1; index >= 0; index--) {
    const run = runs[index]!
    run.next = later.get(run.length) ?? -1
    later.set(run.length, index)
  }
  for (let index = 0; index < runs.length; index++) {
    const { at, length, next } = runs[index]!
    if (next < 0 || (at > 0 && !/[\n\r\u2028\u2029]/.test(text[at - 1]!))) continue
    const end = runs[next]!.at
    yield { type: 'code', offset: at, length: end + length - at, inner: text.slice(at + length, end) }
    index = next
  }
}

function* findMarkdownLinks(text: string): Generator<TextEntity> {
  if (!text.includes('](')) return
  for (const { 0: line, index: lineStart } of text.matchAll(/[^\n\r\u2028\u2029]+/g)) {
    let start = line.indexOf('[')
    while (start >= 0) {
      const middle = line.indexOf('](', start + 1)
      const end = middle < 0 ? -1 : line.indexOf(')', middle + 2)
      if (end < 0) break
      yield {
        type: 'markdown_link',
        offset: lineStart + start,
        length: end + 1 - start,
        inner: line.slice(start + 1, middle),
        url: line.slice(middle + 2, end),
      }
      start = line.indexOf('[', end + 1)
    }
  }
}

function* findMentions(text: string): Generator<TextEntity> {
  for (const { 0: match, index } of text.matchAll(/(?<=^|\s)@[\w-]+/g))
    yield { type: 'mention', offset: index, length: match.length, inner: match.slice(1) }
}

const TOP_LEVEL = new Set(tlds)
const LATER_LABEL = /^[a-z\d\u00A1-\uFFFF](?:[a-z\d\u00A1-\uFFFF-]*[a-z\d\u00A1-\uFFFF])?$/
const NUMERIC_HOST = /(\d{1,3})\.(\d{1,3})\.(\d{1,3})\.(\d{1,3})(?=\.|$)/y
const HOST_PART = /[a-z\d\u00A1-\uFFFF._-]+/g
const HOST_HERE = new RegExp(HOST_PART, 'y')
/** Names inside a company end as they like. Behind a scheme they are addresses all the same. */
const INNER_HOST = /(?<=https?:\/\/)(?![^\s/]*(?:@|:\/\/))[a-z\d](?:[a-z\d._-]*[a-z\d])?/y
const EMAIL = /(?<![a-z\d._%+-])[a-z\d._%+-]+@[a-z\d\u00A1-\uFFFF.-]*[a-z\d\u00A1-\uFFFF]/i
const PORT_AND_PATH = /(?::\d{2,5})?(?:[/?#][^\s"<>]*)?/y

function* findUrls(text: string): Generator<TextEntity> {
  if (!/\.|localhost|:\/\//.test(text)) return
  for (const { 0: word, index: wordStart } of text.matchAll(/\S+/g)) {
    const findUrl = urlFinder(word)
    let from = 0
    while (from < word.length) {
      const found = findUrl(from)
      if (!found) break
      const [start, end] = found
      const url = word.slice(start, end)
      const mail = EMAIL.exec(url)
      // Behind a slash it belongs to the address of a page.
      if (mail && !/[/?#]/.test(url.slice(0, mail.index))) {
        const [inner] = mail
        yield { type: 'email', offset: wordStart + start + mail.index, length: inner.length, inner }
        from = start + mail.index + inner.length
      } else {
        yield { type: 'url', offset: wordStart + start, length: end - start, inner: url, url }
        from = end
      }
    }
  }
}

/** Where the last "@" stands that has a host right behind it, and where that host ends. */
function endOfLogin(word: string): readonly [at: number, hostEnd: number] {
  for (let at = word.lastIndexOf('@'); at > 0; at = word.lastIndexOf('@', at - 1)) {
    HOST_HERE.lastIndex = at + 1
    const host = findHost(HOST_HERE.exec(word)?.[0] ?? '')
    if (host?.[0] === 0) return [at, at + 1 + host[1]]
  }
  return [-1, -1]
}

/** Finds the first address in a word from a place on. Places must be asked for in rising order: nothing is searched twice. */
function urlFinder(word: string): (from: number) => [start: number, end: number] | null {
  const [login, loginHostEnd] = endOfLogin(word)
  let partEnd = 0
  return (from) => {
    // Whatever stands before "@host" may be the name to log in with.
    if (login > from) return [from, endOfAddress(word, loginHostEnd)]
    let at = from
    while (at < word.length) {
      if (at >= partEnd) {
        HOST_PART.lastIndex = at
        const part = HOST_PART.exec(word)
        if (!part) return null
        at = part.index
        partEnd = HOST_PART.lastIndex
      }
      INNER_HOST.lastIndex = at
      const host = findHost(word.slice(at, partEnd)) ?? (INNER_HOST.test(word) ? [0, INNER_HOST.lastIndex - at] : null)
      if (host) {
        const start = at + host[0]
        return [start - schemeBefore(word.slice(from, start)), endOfAddress(word, at + host[1])]
      }
      at = partEnd
    }
    return null
  }
}

const schemeBefore = (text: string): number => (text.endsWith('//') ? /(?:[a-z]+:)?\/\/$/.exec(text.slice(-32))![0].length : 0)

function endOfAddress(word: string, hostEnd: number): number {
  PORT_AND_PATH.lastIndex = hostEnd
  return hostEnd + lengthOfAddress(PORT_AND_PATH.exec(word)![0])
}

/**
 * Where the first host name stands in a run of the characters that host names are made of. It reads no further than it must: the rest is
 * searched anew for the next one.
 */
function findHost(run: string): [start: number, end: number] | null {
  const endOf = (start: number) => {
    const dot = run.indexOf('.', start)
    return dot < 0 ? run.length : dot
  }
  for (let start = 0; start < run.length; ) {
    const end = endOf(start)
    const label = run.slice(start, end)
    if (label === 'localhost') return [start, end]
    NUMERIC_HOST.lastIndex = start
    if (
      NUMERIC_HOST.exec(run)
        ?.slice(1)
        .every((part) => Number(part) < 256)
    )
      return [start, NUMERIC_HOST.lastIndex]
    // Marks before a name aren't part of it; one that ends in them is none.
    const begin = /[_-]$/.test(label) ? -1 : label.search(/[^_-]/)
    let last = start
    let hostEnd = -1
    // Names may go on behind a top-level domain, as in "example.co.uk".
    for (let dot = end; begin >= 0 && dot < run.length; ) {
      last = dot + 1
      dot = endOf(last)
      const later = run.slice(last, dot)
      const length = topLevelLength(later)
      if (length > 0) hostEnd = last + length
      if (!LATER_LABEL.test(later)) break
    }
    if (hostEnd >= 0) return [start + begin, run[hostEnd] === '.' ? hostEnd + 1 : hostEnd]
    start = Math.max(end + 1, last)
  }
  return null
}

/** Length of the top-level domain that a label begins with. Letters of other scripts may follow a Latin one: people write on. */
function topLevelLength(label: string): number {
  const name = /^[a-z\d-]+/.exec(label)?.[0].replace(/-.*/, (rest) => (label.startsWith('xn--') ? rest : '')) ?? label
  return TOP_LEVEL.has(name) ? name.length : 0
}
