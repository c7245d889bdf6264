import type { Json } from '../../api/exact-json'
import { isRecord } from '../../api/read'
import type { JsonEnvelope } from '../messages/json'
import type { UiPeer } from '../peers/peer'
import { equal } from '../state/equal'
import { type Data, type Field, type Fields, members } from './fields'

// What may be done of a person's own changes, by the item as it is now.

/** A change that can't be made any more. Its author is told why, and gets back what he had written. */
export class Refusal extends Error {
  override readonly name = 'Refusal'

  constructor(
    /** The reason, as the id of a text. */
    readonly textId: string,
    /** What was written, where the kind of the item can tell. */
    public words = '',
  ) {
    super(textId)
  }
}

/** What `admit` may look at, besides the item itself. */
export interface Circumstances {
  peer: UiPeer
  /** The item that this one belongs to, as it is now. */
  owner: JsonEnvelope | undefined
  /** What its author saw when he made the change, as the feature noted it. */
  knew: Json | undefined
  /** The changed fields as he saw them. */
  from: Data
}

/** How items of one kind are changed. */
export interface ItemRules {
  fields?: Fields
  /** The field that names the item to which this one belongs. */
  owner?: string
  /**
   * Gives what may be done of a change, or why nothing may. Only own changes are judged: with the newest item before they are written,
   * and once more when it turns out that somebody else was quicker.
   */
  admit?(item: JsonEnvelope, change: Data, about: Circumstances): Data | Refusal
  /** What a person wrote in a change, to be read and copied when it is refused; absent: titles, descriptions and the like. */
  words?(to: Data, from: Data): string
  /** What one person writes: of two texts for one place the last one counts. Elsewhere the first one stays, and its rival's author is told. */
  isOnePersons?: boolean
}

export type Rules = Readonly<Record<string, ItemRules>>

/** Somebody else has written in the same place meanwhile. */
export const CHANGED = 'message.changedMeanwhile'

const WRITTEN = ['title', '_title', 'name', 'description', '_description', 'note', 'location', 'link']

export const writtenWords = (to: Data, from: Data): string =>
  WRITTEN.flatMap((name) => (to[name] && to[name] !== from[name] ? String(to[name]) : [])).join('\n')

/** A change that the service hasn't taken yet: some fields as the person saw them, and as they left them. `null` takes one away. */
export interface Waiting {
  id: string
  /** Null for what stood there when it was changed. */
  from: Data | null
  to: Data
  isQuiet?: boolean
  knew?: Json
}

export const withData = (item: JsonEnvelope, data: Data): JsonEnvelope => ({ ...item, data: data as JsonEnvelope['data'] })

/** The fields that the other record names too. */
export const pick = (data: Data, named: Data): Data =>
  Object.fromEntries(Object.keys(named).flatMap((name) => (data[name] == null ? [] : [[name, data[name]!]])))

export const changeOf = (whole: Field<Data>, { from, to }: Waiting, present: Data): Data | undefined =>
  whole.diff(pick({ ...present, ...from }, to), pick(to, to)) as Data | undefined

/** A change of a longer text is done as a whole, or not at all. */
const isOfText = (change: Data): boolean => 'parts' in change || 'lines' in change
/** Each choice is added and removed by itself, and takes no other's place. */
const isOfChoices = (change: Data): boolean => 'choices' in change || 'add' in change

const linesOf = (text: string): string[] => text.split('\n').flatMap((line) => line.trim() || [])

/**
 * A change without what would put a typed text in the place of one that its author never saw: written an hour ago without a network, it
 * would silently undo what a colleague has decided since.
 */
function withoutCovering(whole: Field<Data>, words: NonNullable<ItemRules['words']>, change: Data, from: Data, now: Data): Data {
  if (Object.entries(from).every(([name, value]) => equal(value ?? null, now[name] ?? null))) return change
  const written = (data: Data) => linesOf(words(pick(data, from), {}))
  const seen = new Set(written(from))
  const news = written(now).filter((line) => !seen.has(line))
  const isCovering = (part: Data) => {
    const left = new Set(written(whole.apply(now, part)))
    return news.some((line) => !left.has(line))
  }
  /** `inside` gives the whole change that consists of one part alone. */
  const harmless = (parts: Data, inside: (part: Data) => Data): Data =>
    Object.fromEntries(
      Object.entries(parts).flatMap(([name, part]): [string, Json][] => {
        const alone = (value: Json) => inside({ [name]: value })
        if (!isCovering(alone(part)) || (isRecord(part) && isOfChoices(part))) return [[name, part]]
        if (!isRecord(part) || isOfText(part)) return []
        if (Array.isArray(part.rows))
          return [[name, { ...part, rows: part.rows.filter((row) => !isCovering(alone({ ...part, rows: [row] }))) }]]
        const rest = harmless(part, alone)
        return Object.keys(rest).length > 0 ? [[name, rest]] : []
      }),
    )
  const rest = harmless(change, (part) => part)
  return equal(rest, change) ? change : rest
}

/** What may be done of the own changes. Each is judged with those before it. */
export function judge(
  { fields, admit, words = writtenWords, isOnePersons }: ItemRules,
  batch: readonly Waiting[],
  item: JsonEnvelope,
  about: Omit<Circumstances, 'knew' | 'from'>,
  refusals: Map<string, Refusal>,
): Data[] {
  const whole = members(fields)
  let { data }: { data: Data } = item
  refusals.clear()
  return batch.flatMap((one) => {
    const wanted = changeOf(whole, one, data)
    // After a lost answer it may all be there already: then it was admitted, and whatever it has closed is no reason against it.
    if (!wanted || equal(whole.apply(data, wanted), data)) return []
    const change = admit ? admit(withData(item, data), wanted, { ...about, knew: one.knew, from: one.from ?? {} }) : wanted
    if (change instanceof Refusal) {
      change.words = words(one.to, one.from ?? {})
      refusals.set(one.id, change)
      return []
    }
    const rest = isOnePersons ? change : withoutCovering(whole, words, change, one.from ?? {}, data)
    const next = whole.apply(data, rest)
    if (rest !== change) {
      const known = new Set([next, one.from ?? {}].flatMap((fields) => linesOf(words(fields, {}))))
      const lost = linesOf(words(one.to, one.from ?? {})).filter((line) => !known.has(line))
      refusals.set(one.id, new Refusal(CHANGED, lost.join('\n')))
    }
    data = next
    return [rest]
  })
}
