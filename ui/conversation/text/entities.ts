import { callsIn } from '../../../api/mentions'
import { findAddresses } from '../../kit/text/addresses'
import { BOLD, ITALIC } from '../../kit/text/marked'

/** The last two aren't looked for in texts; whoever has them from elsewhere can have them drawn. */
export type EntityType = 'bold' | 'italic' | 'code' | 'markdown_link' | 'mention' | 'url' | 'email' | 'hashtag'

/** A stretch of a text that means more than its letters. Positions count 16-bit units. */
export interface TextEntity {
  type: EntityType
  offset: number
  length: number
  /** The text between the markers, the link's label, or the name without "@". */
  inner: string
  /** Where a link leads, or the key of whoever is called by his whole name. */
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
    ...findMarked(text, 'bold', BOLD),
    ...findMarked(text, 'italic', ITALIC),
    ...findCode(text),
    ...findButtons(text),
    ...[...findMentions(text)].slice(0, MOST_MENTIONS),
    ...findLinks(text),
  ].sort((a, b) => a.offset - b.offset)
}

interface Person {
  id: number
  nick: string | null
  completeName: string
}

/**
 * The same for a text that calls people by "@" and their whole name. Of "@Daniel Novak" the first word is no user name, nor is it later in the
 * text: somebody else may have that.
 */
export function findNamedEntities(text: string, people: readonly Person[]): TextEntity[] {
  const entities = findEntities(text)
  const found = callsIn(text, people).slice(0, MOST_MENTIONS)
  const calls = found.flatMap(({ offset, name, people: [person] }): TextEntity[] =>
    person!.nick ? [] : [{ type: 'mention', offset, length: name.length + 1, inner: name, url: `u${person!.id}` }],
  )
  if (calls.length === 0) return entities
  const nicks = new Set(people.map(({ nick }) => nick?.toLowerCase()))
  const isPartOfName = ({ offset, inner }: TextEntity) =>
    calls.some(
      (call) =>
        call.offset === offset || (!nicks.has(inner.toLowerCase()) && call.inner.toLowerCase().startsWith(`${inner.toLowerCase()} `)),
    )
  return [...entities.filter((entity) => entity.type !== 'mention' || !isPartOfName(entity)), ...calls].sort((a, b) => a.offset - b.offset)
}

function* findMarked(text: string, type: 'bold' | 'italic', marked: RegExp): Generator<TextEntity> {
  for (const { 0: whole, 1: inner = '', index } of text.matchAll(marked)) yield { type, offset: index, length: whole.length, inner }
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
    // "`cp' and `mv'": the second one begins something else.
    if (/[^\S\n\r]/.test(text[end - 1]!) && /\S/.test(text[end + length] ?? '')) continue
    yield { type: 'code', offset: at, length: end + length - at, inner: text.slice(at + length, end) }
    index = next
  }
}

// The text of a button may hold brackets in pairs.
const BUTTON = /\[((?:[^[\]\n\r\u2028\u2029]|\[[^[\]\n\r\u2028\u2029]*\])*)\]\((send:[^)\n\r\u2028\u2029]{0,1000})\)/g

/** Words that send something when they are pressed. Other links in this form stay as they were written: their address is one by itself. */
function* findButtons(text: string): Generator<TextEntity> {
  if (!text.includes('](send:')) return
  for (const { 0: whole, 1: inner = '', 2: url = '', index } of text.matchAll(BUTTON))
    yield { type: 'markdown_link', offset: index, length: whole.length, inner, url }
}

function* findMentions(text: string): Generator<TextEntity> {
  for (const { 0: match, index } of text.matchAll(/(?<=^|\s)@[\w-]+/g))
    yield { type: 'mention', offset: index, length: match.length, inner: match.slice(1) }
}

function* findLinks(text: string): Generator<TextEntity> {
  for (const { type, start, end } of findAddresses(text)) {
    const inner = text.slice(start, end)
    yield { type, offset: start, length: end - start, inner, ...(type === 'url' && { url: inner }) }
  }
}
