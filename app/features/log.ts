import { type Json, writeJson } from '../../api/exact-json'
import { EDIT } from '../../api/items'
import { isRecord } from '../../api/read'
import { applyBeside, type Data, type Field, partsOf } from './fields'
import type { Done } from './judge'

// The service only takes whole items, so a write can cover what somebody else wrote just before. Therefore each version names itself and
// the one that it was made from: what its author did is the difference between the two.
//
// Other programs don't name theirs. For them alone there are `nearest`, `differing`, `plainly`, `AGAIN`, `left`, and `undoneAt` with `STALE`;
// outside of this file `doAgain` (`outbox.ts`) and `hasOwn` (`versions.ts`). Once nobody uses such a program any more, these can go.

/** One version of an item, as the service told of it. */
export interface Version {
  data: Data
  /** Who wrote it. Updates don't name whoever wrote on this very device. */
  by: number | null
  /** When the service took it; 0 where that isn't known. */
  date: number
}

export interface Edit {
  id: string
  /** The version that it was made from. */
  from: string
  /** Earlier ones that the version before lacked, or that may still come: what was done in them is in here. */
  more?: readonly string[]
}

export function editOf({ [EDIT]: edit }: Data): Edit | undefined {
  if (!isRecord(edit) || typeof edit.id !== 'string' || !edit.id) return undefined
  const more = Array.isArray(edit.more) ? edit.more.filter((one) => typeof one === 'string') : []
  return { id: edit.id, from: typeof edit.from === 'string' ? edit.from : '', ...(more.length > 0 && { more }) }
}

export const withEdit = (data: Data, edit: Edit): Data => ({ ...data, [EDIT]: edit as unknown as Json })

/** What the item itself says. */
export function withoutEdit(data: Data): Data {
  if (!(EDIT in data)) return data
  const { [EDIT]: _, ...own } = data
  return own
}

/** Names a version that has no name, in the same way on every device. */
function nameFrom(data: Data): string {
  let hash = 0
  const text = writeJson(
    Object.keys(data)
      .sort()
      .map((name) => [name, data[name]!]),
  )
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 16777619) + 1
  return `#${(hash >>> 0).toString(36)}`
}

/** So long an editor of another program may have been open. */
const STALE = 3_600_000

/** Whoever writes the same again within this time has pressed twice, or his program has sent it twice. Later he means it. */
const AGAIN = 60_000

/** Without what differs from program to program: numbers or texts, none or an empty value, and the line for lists in the writer's language. */
const plainly = (data: Data): Data =>
  Object.fromEntries(
    Object.entries(data).flatMap(([name, value]): [string, Json][] => {
      if (name === 'text' || !value || value === '0' || (Array.isArray(value) && value.length === 0)) return []
      return [[name, typeof value === 'object' ? value : String(value)]]
    }),
  )

interface Entry {
  at: number
  name: string
  /** Whether it says so itself. */
  isNamed: boolean
  by: number | null
  date: number
  data: Data
  /** What others did before it, and this version doesn't hold. */
  lacks: ReadonlySet<Entry>
  /**
   * Those among them that a program covered which doesn't name its versions. Only their authors put these back, by `undoneAt`; all others
   * take them for undone.
   */
  left: ReadonlySet<Entry>
  /** What its author did; null for nothing. Compared when somebody asks. */
  deed?: Data | null
  /** What he had before him. */
  seen?: Data
  parts?: ReadonlySet<string>
}

/** An own edit, as it is judged by all that came before it. */
interface Judged {
  id: string
  steps: readonly Data[]
  /** Later own versions that took back what was refused: nobody did anything in these. */
  repeated: readonly string[]
}

/** The known versions of one item, in the service's order. */
export class Log {
  private readonly entries: Entry[] = []
  private readonly names = new Map<string, Entry>()
  /** Edits that were in a later version before they came themselves. */
  private readonly done: Set<string>

  private whole!: Field<Data>
  private merged: Data | undefined

  /** `before` is the log that this one replaces, with fewer versions. */
  constructor(
    private readonly ownId: number,
    before?: Log,
  ) {
    this.done = new Set(before?.done)
  }

  /** `whole` is how the item's fields are compared and merged now. */
  add(whole: Field<Data>, { data: told, by, date }: Version): void {
    this.whole = whole
    this.merged = undefined
    const { entries, names } = this
    const edit = editOf(told)
    const data = withoutEdit(told)
    // A program that doesn't know the field may have carried it along.
    const isNamed = edit && !names.has(edit.id)
    const name = isNamed ? edit.id : nameFrom(data)
    const entry: Entry = { at: entries.length, name, isNamed: !!isNamed, by, date, data, lacks: new Set(), left: new Set() }
    const more = (isNamed && edit.more) || []
    for (const one of more) if (!names.has(one)) this.done.add(one)
    const last = entries.at(-1)
    const known = isNamed && names.get(edit.from)
    if (last) {
      // Whatever a late write was made from, it brings nothing new.
      const isDone = this.done.has(name)
      const base = known || (isDone ? entries[0]! : this.nearest(entry, edit && names.get(edit.id)))
      const lacks = new Set([...base.lacks, ...entries.slice(base.at + 1).filter((one) => this.deedOf(one))])
      for (const one of lacks) if (more.includes(one.name)) lacks.delete(one)
      entry.lacks = lacks
      entry.left = new Set([...lacks].filter((one) => (last.lacks.has(one) ? last.left.has(one) : !known && !isDone)))
    }
    if (this.done.has(name)) entry.deed = null
    entries.push(entry)
    names.set(name, entry)
  }

  /**
   * From what somebody made a version who doesn't say so: from one since his own last, the one with the fewest differences. Whoever
   * writes the one before the last again takes back the last. The name that it carries along is that of a version which he has seen.
   */
  private nearest(entry: Entry, seen: Entry | undefined): Entry {
    const { entries } = this
    const own = entries.findLastIndex(({ by, isNamed }) => !isNamed && by === entry.by)
    let [best, least] = [entries.at(-1)!, Number.POSITIVE_INFINITY]
    const since = entries.slice(Math.max(0, own, seen?.at ?? 0)).slice(-30)
    if (since.length === 1) return best
    for (const one of since.reverse()) {
      const differing = this.differing(one, entry)
      const isAgain = one.by === entry.by && one.name === entry.name && entry.date - one.date < AGAIN
      const isTakingBack = () => !isAgain && entries.slice(one.at + 1).filter((later) => this.deedOf(later)).length < 2
      if (differing < least && (differing > 0 || !isTakingBack())) [best, least] = [one, differing]
    }
    return best
  }

  private differing(one: Entry, other: Entry): number {
    const [a, b] = [one, other].map((entry) => (entry.parts ??= new Set(partsOf(this.whole, plainly(entry.data)).values()))) as [
      Set<string>,
      Set<string>,
    ]
    let both = 0
    for (const part of a) if (b.has(part)) both++
    return a.size + b.size - 2 * both
  }

  private deedOf(entry: Entry): Data | null {
    if (entry.deed === undefined) {
      entry.seen = this.merge(entry.at, entry.lacks)
      entry.deed = (this.whole.diff(entry.seen, entry.data) as Data | undefined) ?? null
    }
    return entry.deed
  }

  /** Does again what somebody did, where nobody has decided the same before him. All devices come to the same, whoever puts it right. */
  private redo(data: Data, entry: Entry): Data {
    const deed = this.deedOf(entry)
    if (!deed) return data
    return applyBeside(this.whole, data, deed, entry.seen!, () => this.doneBy(entry.by, entry.at).map(({ step }) => step))
  }

  /** The item after the edits before a place, without some of them: each is done once, in the service's order. */
  private merge(end: number, lacks: ReadonlySet<Entry>, own?: Judged): Data {
    const { entries, whole } = this
    // It begins with the last version that holds just these.
    const judged = own && this.names.get(own.id)
    let start = Math.min(end, judged?.at ?? end) - 1
    const isSame = (one: Entry) => {
      // A write that came late holds changes that count elsewhere: what stands there isn't what all before it makes.
      if (lacks.has(one) || this.done.has(one.name) || one.lacks.size > lacks.size) return false
      let count = 0
      for (const other of lacks) if (other.at < one.at) count++
      return count === one.lacks.size && [...one.lacks].every((other) => lacks.has(other))
    }
    while (start > 0 && !isSame(entries[start]!)) start--
    let { data } = entries[Math.max(start, 0)]!
    for (const entry of entries.slice(Math.max(start, 0) + 1, end)) {
      if (lacks.has(entry) || own?.repeated.includes(entry.name)) continue
      data = entry === judged ? own!.steps.reduce((now, step) => whole.apply(now, step), data) : this.redo(data, entry)
    }
    return data
  }

  /** The last version, as the service has it. */
  get newest(): Pick<Entry, 'name' | 'data' | 'left'> {
    return this.entries.at(-1)!
  }

  /** The item with everything that anybody did. */
  all(own?: Judged): Data {
    if (own) return this.merge(this.entries.length, this.newest.left, own)
    this.merged ??= this.merge(this.entries.length, this.newest.left)
    return this.merged
  }

  has = (id: string): boolean => this.names.has(id)

  /** What a person did lately, on whatever device. */
  doneBy(person: number | null, until = this.entries.length): Done[] {
    const of = (by: number | null) => by ?? this.ownId
    return this.entries.slice(1, until).flatMap((entry) => {
      const step = of(entry.by) === of(person) && this.deedOf(entry)
      return step ? [{ step, date: entry.date }] : []
    })
  }

  /** The item just before an edit that has covered something; nothing for any other. */
  beforeCovering(id: string): Data | undefined {
    const entry = this.names.get(id)
    return entry && entry.lacks.size > entry.left.size ? this.merge(entry.at, entry.left) : undefined
  }

  private get missing(): readonly Entry[] {
    const { lacks, left } = this.entries.at(-1)!
    return [...lacks].filter((one) => !left.has(one))
  }

  /** What has to be done again, since the newest version doesn't hold it. */
  get lacking(): readonly string[] {
    return this.missing.map(({ name }) => name)
  }

  /**
   * What the own user did and a version of that time has covered, since its writer's program doesn't know of it: the changed fields as he saw
   * them, and as he left them.
   */
  undoneAt(date: number): { from: Data; to: Data; date: number }[] {
    const version = this.entries.find((entry) => entry.at > 0 && entry.date === date && !entry.isNamed)
    const isOwn = ({ by }: Entry) => (by ?? this.ownId) === this.ownId
    if (!version || isOwn(version)) return []
    const before = this.entries[version.at - 1]!
    return [...version.left].flatMap((one) => {
      const deed = isOwn(one) && !before.lacks.has(one) && one.date > date - STALE && this.deedOf(one)
      if (!deed) return []
      const changed = (data: Data): Data => Object.fromEntries(Object.keys(deed).map((name) => [name, data[name] ?? null]))
      return { from: changed(one.seen!), to: changed(one.data), date: one.date }
    })
  }

  /** Whether any of that was covered by these versions. */
  isCoveredBy(names: readonly string[]): boolean {
    const by = names.flatMap((name) => this.names.get(name) ?? [])
    return this.missing.some((one) => by.some(({ at, lacks }) => lacks.has(one) && !this.entries[at - 1]!.lacks.has(one)))
  }
}
