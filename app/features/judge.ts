import type { Json } from '../../api/exact-json'
import type { JsonEnvelope } from '../messages/json'
import type { UiPeer } from '../peers/peer'
import { equal } from '../state/equal'
import { applyBeside, type Data, type Field, type Fields, members } from './fields'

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
  /**
   * What a person decided in a change, to be read and copied when it is refused: what he wrote, and all else with the name of what it is.
   * Absent: titles, descriptions and the like.
   */
  words?(to: Data, from: Data): string
  /** Why the service may have refused a new one, as the id of a text. Absent: it was not sent. */
  whyRefused?: string
  /** Fields that are decided together: half of one person's and half of another's would make no sense. */
  together?: readonly string[]
}

export type Rules = Readonly<Record<string, ItemRules>>

/** Somebody else has decided the same thing meanwhile. */
export const CHANGED = 'message.changedMeanwhile'

const WRITTEN = ['title', '_title', 'name', 'description', '_description', 'note', 'location', 'link']

/** What was written in a dialog, or in an item of a kind that isn't known any more. */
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
  /** What the same person decided on other devices up to this time, by the service's clock, gives way to this change. */
  newerThan?: number
}

/** What the same person did to an item lately, on whatever device, and when the service took it. */
export interface Done {
  step: Data
  date: number
}

export const withData = (item: JsonEnvelope, data: Data): JsonEnvelope => ({ ...item, data: data as JsonEnvelope['data'] })

/** The fields that the other record names too. */
export const pick = (data: Data, named: Data): Data =>
  Object.fromEntries(Object.keys(named).flatMap((name) => (data[name] == null ? [] : [[name, data[name]!]])))

/** How all fields of an item are compared and merged. */
export const wholeOf = ({ fields, together }: ItemRules = {}): Field<Data> => members(fields, undefined, together)

export const changeOf = (whole: Field<Data>, { from, to }: Waiting, present: Data): Data | undefined =>
  whole.diff(pick({ ...present, ...from }, to), pick(to, to)) as Data | undefined

/**
 * What may be done of the own changes. Each is judged with those before it. What somebody else has decided meanwhile stays: a change that
 * was made an hour ago, without a network, would silently undo it. Its author has his own back.
 */
export function judge(
  rules: ItemRules,
  batch: readonly Waiting[],
  item: JsonEnvelope,
  { own, ...about }: Omit<Circumstances, 'knew' | 'from'> & { own?(): readonly Done[] },
  refusals: Map<string, Refusal>,
): Data[] {
  const { admit, words = writtenWords } = rules
  const whole = wholeOf(rules)
  let { data }: { data: Data } = item
  refusals.clear()
  return batch.flatMap((one, at) => {
    const from = one.from ?? {}
    const wanted = changeOf(whole, one, data)
    // It may have arrived, and only the answer was lost. Then it isn't refused, also where it has closed the item to further changes.
    if (!wanted || equal(whole.apply(data, wanted), data)) return []
    const change = admit ? admit(withData(item, data), wanted, { ...about, knew: one.knew, from }) : wanted
    if (change instanceof Refusal) {
      change.words = words(one.to, from)
      refusals.set(one.id, change)
      return []
    }
    const asked = whole.apply(data, change)
    const next = applyBeside(whole, data, change, { ...data, ...from }, () => [
      ...(own?.() ?? []).flatMap(({ step, date }) => (date <= (one.newerThan ?? date) ? step : [])),
      ...batch.slice(0, at).map((earlier) => changeOf(whole, earlier, {}) ?? null),
    ])
    const before = data
    data = next
    if (equal(next, asked)) return [change]
    const lost = Object.fromEntries(Object.keys(one.to).map((name) => [name, asked[name] ?? null]))
    refusals.set(one.id, new Refusal(CHANGED, words(lost, next)))
    const rest = whole.diff(before, next)
    return rest === undefined ? [] : [rest as Data]
  })
}
