import { type Data, type Fields, members, partsOf } from './fields'

// Edits bring whole items, and don't name the version from which they were made. That one is guessed here: the difference to it is what
// the author of the edit did.

/** One version of an item, as the service told of it. */
export interface Version {
  data: Data
  /** Who wrote it. Updates don't name whoever wrote on this very device. */
  by: number | null
  /** When the service took it. */
  date: number
}

/** Each version is compared with many others. */
const knownParts = new WeakMap<Data, ReadonlyMap<string, string>>()

/** The single things that a version says: a value, one tag of several, one column of a row, the lines of a text. */
function partsIn(fields: Fields, data: Data): ReadonlyMap<string, string> {
  const parts = knownParts.get(data) ?? partsOf(members(fields), data)
  knownParts.set(data, parts)
  return parts
}

const isSame = (one: ReadonlyMap<string, string>, other: ReadonlyMap<string, string>): boolean =>
  one.size === other.size && [...one].every(([name, part]) => other.get(name) === part)

/**
 * What speaks against it that an edit was made from a certain earlier version. These are summed up for each version, and the one with the
 * smallest sum is taken. Only their proportions count; they were found by playing thousands of storms like those of `outbox-storm.test.ts`.
 */
const UNLIKELY = {
  /** For each part of the earlier version that the edit lacks. People take away less than they add. */
  takenAway: 20,
  /** For each part that another edit has brought after the earlier version: its author can't have seen it, and would have had the same idea. */
  foreseen: 20,
  /** For each part that has an old value again, as a mark that is taken back. */
  setBack: 15,
  /** For each part that was gone and is there again. Little: programs that put back what was overwritten do that to many at once. */
  putBack: 1,
  /** Nothing differs. Nobody stores what is there already, but a request may be repeated when its answer was lost. */
  sentAgain: 50,
  /** The same person has written since then. That would have to be from another device. */
  beforeOwn: 10,
  /** The earlier version was replaced `LONG` milliseconds before the edit, or more. For half of that it is half as much. */
  longAgo: 60,
}
const LONG = 3000

/** The known versions of an item in the service's order, and the place of the one that said each part first. */
interface Past {
  fields: Fields
  versions: readonly Version[]
  first: ReadonlyMap<string, number>
}

/** The sum for the version at `from` and the edit at `at`. It needn't be exact from `least` on, so most versions need no long look. */
function unlikelihood({ fields, versions, first }: Past, from: number, at: number, least: number): number {
  const [before, parts] = [partsIn(fields, versions[from]!.data), partsIn(fields, versions[at]!.data)]
  const { by, date } = versions[at]!
  const age = from + 1 < at ? date - versions[from + 1]!.date : 0
  let sum = UNLIKELY.longAgo * Math.min(1, Math.max(0, age) / LONG)
  const isBeforeOwn = versions.slice(from + 1, at).some((one) => one.by === by)
  if (isBeforeOwn) sum += UNLIKELY.beforeOwn
  let isUnchanged = before.size === parts.size
  for (const [name, part] of parts) {
    if (sum >= least) return least
    const was = before.get(name)
    if (was === part) continue
    isUnchanged = false
    const saidAt = first.get(part)!
    if (saidAt === at) continue // new, whatever it was made from
    sum += UNLIKELY[saidAt > from ? 'foreseen' : was === undefined ? 'putBack' : 'setBack']
  }
  for (const name of before.keys()) if (!parts.has(name)) sum += UNLIKELY.takenAway
  if (!isUnchanged) return sum
  // Only the last request of a person can be repeated.
  return isBeforeOwn || versions[from]!.by !== by ? least : sum + UNLIKELY.sentAgain
}

/** The version from which the edit at `at` was most likely made. Of equally likely ones the latest counts. */
function likeliest(past: Past, at: number): Data | undefined {
  let found: Data | undefined
  let least = Number.POSITIVE_INFINITY
  for (let from = at - 1; from >= 0; from--) {
    const sum = unlikelihood(past, from, at, least)
    if (sum >= least) continue
    least = sum
    found = past.versions[from]!.data
  }
  return found
}

/**
 * What others did with each of the versions heard since a write; nothing for own ones, which have no name. `withOrder` is whether another
 * order of rows counts.
 */
export function deedsOf(fields: Fields = {}, earlier: readonly Version[], heard: readonly Version[], withOrder: boolean): Data[][] {
  const versions = [...earlier, ...heard]
  const first = new Map<string, number>()
  for (const [at, { data }] of versions.entries()) {
    for (const part of partsIn(fields, data).values()) if (!first.has(part)) first.set(part, at)
  }
  return heard.map(({ data, by }, index) => {
    const from = by === null ? undefined : likeliest({ fields, versions, first }, earlier.length + index)
    if (!from || (!withOrder && isSame(partsIn(fields, from), partsIn(fields, data)))) return []
    const change = members(fields).diff(from, data, true)
    return change === undefined ? [] : [change as Data]
  })
}
