import { type Json, parseJson, writeJson } from '../../api/exact-json'
import { isRecord, type JsonRecord } from '../../api/read'
import { equal } from '../state/equal'

/**
 * How a field of an item is read and written, and how a change of it is described. A change says what somebody did (this tag was added),
 * not the result (these are the tags). So it can be applied to a newer value too, and twice without harm. It is plain data that can be
 * stored.
 */
export interface Field<Value> {
  read(stored: Json | undefined): Value
  /** Null where there is nothing to store. */
  write(value: Value): Json | null
  /** Nothing where both are the same. */
  diff(from: Value, to: Value): Json | undefined
  /** Where `seen` is given, what somebody else has decided since then stays. */
  apply(now: Value, change: Json, seen?: Value): Value
  /** Names the single things that a value says, one by one. A thing that can be changed keeps its name then. */
  parts(value: Value, say: (name: string, value: string) => void): void
}

/** All that a value says, by name. No two different things have the same text. */
export function partsOf<Value>({ parts }: Pick<Field<Value>, 'parts'>, value: Value): ReadonlyMap<string, string> {
  const all = new Map<string, string>()
  parts(value, (name, text) => all.set(name, `${name}=${text}`))
  return all
}

// biome-ignore lint/suspicious/noExplicitAny: fields of any value stand in one table; `any` is what takes them all
export type Fields = Readonly<Record<string, Field<any>>>

/** What an item holds, or a part of it. */
export type Data = JsonRecord

/** Programs write one value in several forms: "5" and 5, none and an empty text, with a space at the end. */
const meant = (value: unknown): unknown => (typeof value === 'object' ? value : String(value ?? '').trim() || null)

/** A single value that people decide. `read` gives what is meant where that isn't plain. */
export const singleOf = (read: (stored: Json) => unknown = (stored) => stored): Field<Json | null> => ({
  read: (stored) => stored ?? null,
  write: (value) => value,
  diff: (from, to) => (equal(from, to) ? undefined : to),
  apply(now, change, seen) {
    const isNow = (value: Json | null) => equal(meant(read(value)), meant(read(now)))
    return seen === undefined || isNow(seen) || isNow(change) ? change : now
  },
  parts: (value, say) => say('', JSON.stringify(value)),
})
export const single = singleOf()

/** A single value that nobody decides in words, as a place, a colour or a status: the last change counts, whoever has made it. */
export const latest: Field<Json | null> = { ...single, apply: (now, change) => single.apply(now, change) }

/** A value that the service may settle. A change that has arrived brings it no second time. */
export const settled: Field<Json | null> = { ...single, apply: (now, change) => now ?? change }

/** Tags, people: each is added or removed by itself. */
export const idsOf = <Id extends string | number>(read: (stored: Json) => Id): Field<readonly Id[]> => ({
  read: (stored) => (Array.isArray(stored) ? [...new Set(stored.map(read))] : []),
  write: (value) => [...value],
  diff(from, to) {
    const [was, is] = [new Set(from.map(String)), new Set(to.map(String))]
    const add = to.filter((id) => !was.has(String(id)))
    const remove = from.filter((id) => !is.has(String(id)))
    return add.length + remove.length > 0 ? { add, remove } : undefined
  },
  apply(now, change) {
    const { add, remove } = change as { add: Id[]; remove: Id[] }
    const [gone, known] = [new Set(remove.map(String)), new Set(now.map(String))]
    return [...now.filter((id) => !gone.has(String(id))), ...add.filter((id) => !known.has(String(id)))]
  },
  parts(value, say) {
    for (const id of value) say(String(id), '')
  },
})

/** Ids as they are stored: decimal texts, or the numbers of people. */
export const ids = idsOf((stored) => (typeof stored === 'number' ? stored : String(stored)))

/**
 * A record whose members are changed one by one. Those without a description are single values, or what `others` says. Some may be decided
 * `together`: half of one person's and half of another's would make no sense.
 */
export function members(fields: Fields = {}, others: Field<Json | null> = single, together: readonly string[] = []): Field<Data> {
  const of = (name: string): Field<unknown> => (Object.hasOwn(fields, name) ? fields[name]! : others)
  return {
    read: (stored) => (isRecord(stored) ? stored : {}),
    write: (value) => value as Json,
    diff(from, to) {
      const changes = [...new Set([...Object.keys(from), ...Object.keys(to)])].flatMap((name): [string, Json][] => {
        if (from[name] === to[name]) return [] // most are, and cost nothing then
        const field = of(name)
        const change = field.diff(field.read(from[name]), field.read(to[name]))
        return change === undefined ? [] : [[name, change]]
      })
      return changes.length > 0 ? Object.fromEntries(changes) : undefined
    },
    apply(now, changes, seen) {
      const next = new Map(Object.entries(now))
      const isOthers = !!seen && together.some((name) => !equal(meant(now[name]), meant(seen[name])))
      for (const [name, change] of Object.entries(changes as Data)) {
        if (isOthers && together.includes(name)) continue
        const field = of(name)
        const value = field.write(field.apply(field.read(next.get(name)), change, seen && field.read(seen[name])))
        if (value === null) next.delete(name)
        else next.set(name, value)
      }
      return Object.fromEntries(next)
    },
    parts(value, say) {
      for (const [name, stored] of Object.entries(value)) {
        const field = of(name)
        field.parts(field.read(stored), (part, text) => say(`${name} ${part}`, text))
      }
    },
  }
}

/**
 * Does a change, except where somebody else has decided something since its author saw it. His `own` steps, on any device, aren't somebody
 * else's: what he saw may be older than they are.
 */
export function applyBeside<Value>(field: Field<Value>, now: Value, change: Json, seen: Value, own: () => Iterable<Json | null>): Value {
  let next = field.apply(now, change, seen)
  // Twice does no harm.
  if (!equal(next, field.apply(now, change)))
    for (const step of own()) if (step !== null) next = field.apply(next, change, field.apply(seen, step))
  return next
}

interface RowChange {
  /** The row as it was called, and as it is called now. */
  was: string
  id: string
  at: number
  /** The row before it; null for the first. */
  after: string | null
  change: Json
  /** All of it, for where it isn't: it is new, or somebody else has deleted it meanwhile. */
  row: Data
}

interface ListChange {
  gone?: string[]
  rows?: RowChange[]
  order?: string[]
  /** How the rows were called, where a name may change. */
  known?: string[]
}

/**
 * A list of records, each known by its `key` (of equal ones by its turn) and changed by itself. Where the key is a text that people
 * edit, as a title is, `isTitle` finds a renamed row by its place.
 */
export function rows(key: string, columns: Fields = {}, isTitle = false): Field<readonly Data[]> {
  const row = members(columns)
  const name = (list: readonly Data[]): string[] => {
    const turns = new Map<string, number>()
    return list.map((one) => {
      const text = String(one[key] ?? '')
      const turn = turns.get(text) ?? 0
      turns.set(text, turn + 1)
      return turn === 0 ? text : `${text}\n${turn}`
    })
  }
  return {
    read: (stored) => (Array.isArray(stored) ? stored.filter(isRecord) : []),
    write: (value) => value as unknown as Json,
    diff(from, to) {
      const [was, is] = [name(from), name(to)]
      const [before, after] = [new Map(was.map((id, at) => [id, at])), new Set(is)]
      const oldOf = (at: number): number | undefined =>
        before.get(is[at]!) ?? (isTitle && at < was.length && !after.has(was[at]!) ? at : undefined)
      const kept = is.map((_, at) => oldOf(at))
      const changes = to.flatMap((one, at): RowChange[] => {
        const old = kept[at]
        const change = row.diff(old === undefined ? {} : from[old]!, one)
        if (change === undefined) return []
        const place = { was: old === undefined ? is[at]! : was[old]!, id: is[at]!, at, after: is[at - 1] ?? null }
        return [{ ...place, change, row: one }]
      })
      const stayed = new Set(kept)
      const gone = was.filter((_, at) => !stayed.has(at))
      const places = kept.filter((at) => at !== undefined)
      const isMoved = places.some((at, index) => index > 0 && at < places[index - 1]!)
      const isUntouched = changes.length + gone.length === 0
      if (isUntouched && !isMoved) return undefined
      const change: ListChange = {
        ...(gone.length > 0 && { gone }),
        ...(changes.length > 0 && { rows: changes }),
        // Whoever puts together what several people wrote seldom finds the same order.
        ...(isMoved && { order: is }),
        ...(isTitle && changes.length > 0 && { known: was }),
      }
      return change as Json
    },
    apply(now, change, seen) {
      const { gone = [], rows: changes = [], order, known = [] } = change as ListChange
      const [removed, old] = [new Set(gone), new Set(known)]
      const before = seen && new Map(name(seen).map((id, at) => [id, seen[at]!]))
      const seenRow = (id: string) => before && (before.get(id) ?? {})
      /** A row stays where somebody else has decided something in it since. */
      const canGo = (id: string, one: Data) => {
        const end = row.diff(one, {}) ?? {}
        return !before || equal(row.apply(one, end, seenRow(id)), row.apply(one, end))
      }
      const list = name(now).flatMap((id, at) => (removed.has(id) && canGo(id, now[at]!) ? [] : [{ id, one: now[at]! }]))
      const byId = new Map(list.map((entry) => [entry.id, entry]))
      let last = -1
      const find = ({ was, id, at }: RowChange) =>
        byId.get(was) ??
        byId.get(id) ??
        // Somebody else has renamed it.
        (old.has(was) && list[at] && !old.has(list[at].id) ? list[at] : undefined)
      for (const one of changes) {
        const found = find(one)
        if (found) {
          found.one = row.apply(found.one, one.change, seenRow(one.was))
          byId.delete(found.id)
          found.id = one.id
          byId.set(one.id, found)
          continue
        }
        const previous = one.after === null ? undefined : byId.get(one.after)
        // New rows come in their order: each stands behind the last one, and mostly near to it.
        const before = previous ? list.indexOf(previous, Math.max(last, 0)) : -1
        last = one.after === null ? 0 : !previous ? list.length : (before < 0 ? list.indexOf(previous) : before) + 1
        const added = { id: one.id, one: one.row }
        list.splice(last, 0, added)
        byId.set(one.id, added)
      }
      if (order) {
        const ranks = new Map(order.map((id, rank) => [id, rank]))
        const moved = list.filter(({ id }) => ranks.has(id)).sort((a, b) => ranks.get(a.id)! - ranks.get(b.id)!)
        return list.map((entry) => (ranks.has(entry.id) ? moved.shift()! : entry).one)
      }
      return list.map(({ one }) => one)
    },
    parts(value, say) {
      const names = name(value)
      for (const [at, one] of value.entries()) row.parts(one, (part, text) => say(`${names[at]} ${part}`, text))
    },
  }
}

/** Parts that have no ids: each is known by all that it holds, and a changed one is found by its place. */
const parts = rows('text', {}, true)

interface PartsChange {
  /** What somebody saw and wrote. Where nobody else was at it, that is what stays, to the letter. */
  whole: [from: Json | null, to: Json | null]
  parts: Json
}

/** A value that several people may write in: its parts are added, changed and removed one by one. What `split` can't part is a single value. */
const parted = (
  split: (value: Json | null) => string[] | null,
  join: (texts: string[], like: Json | null) => Json | null,
): Field<Json | null> => {
  const partsFrom = (value: Json | null) => split(value)?.map((text): Data => ({ text })) ?? null
  return {
    ...single,
    diff(from, to) {
      const [was, is] = [partsFrom(from), partsFrom(to)]
      if (!was || !is || was.length + is.length === 0) {
        const value = single.diff(from, to)
        return isRecord(value) ? { value } : value // another program's record must not look like a change of parts
      }
      const change = parts.diff(was, is)
      return change && ({ parts: change, whole: [from, to] } satisfies PartsChange as unknown as Json)
    },
    apply(now, change, seen) {
      if (!isRecord(change) || change.value) return single.apply(now, (isRecord(change) ? change.value : change) ?? null, seen)
      const { whole, parts: done } = change as unknown as PartsChange
      const present = partsFrom(now)
      if (!present) return single.apply(now, whole[1], seen)
      if (whole.some((one) => equal(one, now))) return whole[1]
      const next = parts.apply(present, done)
      // A text that is half of one person and half of another would be nobody's: it is changed as a whole, or not at all.
      if (seen !== undefined && !equal(next, parts.apply(present, done, partsFrom(seen) ?? []))) return now
      return join(
        next.map(({ text }) => text as string),
        now ?? whole[1],
      )
    },
    parts(value, say) {
      const known = partsFrom(value)
      if (known) parts.parts(known, say)
      else single.parts(value, say)
    },
  }
}

/** The answer to a question. Where it is a list (rows of a table, files, people), its entries are the parts. */
export const answer = parted(
  (value) => {
    if (value === null || value === '') return []
    try {
      const list = typeof value === 'string' && value.startsWith('[') ? parseJson(value) : value
      return Array.isArray(list) ? list.map(writeJson) : null
    } catch {
      return null // a text that only begins like a list
    }
  },
  (texts, like) => {
    const list = texts.map(parseJson)
    return Array.isArray(like) ? list : writeJson(list)
  },
)

/** A longer text. Its lines are the parts. */
export const lines = parted(
  (value) => (value === null || value === '' ? [] : typeof value === 'string' ? value.split('\n') : null),
  (texts) => texts.join('\n') || null,
)

/** Which columns a change of rows is about. */
export const changedColumns = (change: Json | undefined): readonly string[] =>
  ((change as ListChange | undefined)?.rows ?? []).flatMap((row) => Object.keys(row.change as Data))

/** The same, stored as a JSON text. */
export const asText = <Value>(field: Field<Value>): Field<Value> => ({
  ...field,
  read(stored) {
    if (typeof stored !== 'string') return field.read(stored)
    try {
      return field.read(parseJson(stored))
    } catch {
      return field.read(undefined) // another program's text that holds no JSON
    }
  },
  write(value) {
    const stored = field.write(value)
    return stored === null ? null : writeJson(stored)
  },
})

/** The same, but left out of the item while it is empty. */
export const orNone = <Value extends readonly unknown[]>(field: Field<Value>): Field<Value> => ({
  ...field,
  write: (value) => (value.length > 0 ? field.write(value) : null),
})
