import { WITHHELD } from '../../api/items'
import { equal } from '../state/equal'
import type { Data, Field } from './fields'
import { editOf, Log, type Version, withEdit } from './log'

/** As versions are stored: most differ in little from the one before. */
interface KeptVersion extends Version {
  /** Then `data` are only the fields that differ, and these are gone. Absent for a whole version. */
  gone?: readonly string[]
}

/** The versions of one item as they are stored. */
export interface KeptVersions {
  key: string
  versions: readonly KeptVersion[]
  lost?: readonly string[]
}

export interface VersionStore {
  /** The versions that an earlier run of the program knew, those of the items that were changed last at the end. */
  loadVersions(): Promise<readonly KeptVersions[]>
  /** Stores the versions of some items in place of the earlier ones; none for items that are forgotten. */
  saveVersions(items: readonly KeptVersions[]): Promise<void>
}

interface Known {
  versions: readonly Version[]
  /** The names of own writes that didn't arrive before the line broke. A request may lie somewhere, and still come. */
  lost: readonly string[]
  /** This run of the program has heard the last one. What is stored among the messages may be older then. */
  isCurrent: boolean
  /** The first `read` versions. It is made when somebody asks, and made anew after earlier ones have changed. */
  log?: Log | undefined
  read: number
}

/** So many items have their latest versions remembered, and so many of each. */
const ITEMS = 100
const VERSIONS = 30
/** So many times more stay where later ones were made from them. Somebody may name the first one for ever. */
const LINKED = 3
/** While an own change waits, none may be forgotten that it can have covered. */
const MOST_VERSIONS = 1000
/** Characters that the stored versions of one item may have. */
const MOST_STORED = 1_000_000

export const isWithheld = ({ data }: Version): boolean => WITHHELD in data

/** Values that stay the same are held once: an item may be large, and be changed a thousand times. */
const sharing = (before: Data, { data, ...about }: Version): Version => ({
  ...about,
  data: Object.fromEntries(Object.entries(data).map(([name, value]) => [name, equal(before[name], value) ? before[name]! : value])),
})

function packed(versions: readonly Version[]): readonly KeptVersion[] {
  let size = 0
  const changes = versions.map((version, at): KeptVersion => {
    const before = versions[at - 1]?.data ?? {}
    const differing = Object.entries(version.data).filter(([name, value]) => before[name] !== value)
    return { ...version, data: Object.fromEntries(differing), gone: Object.keys(before).filter((name) => !(name in version.data)) }
  })
  const from = changes.findLastIndex(({ data }) => (size += JSON.stringify(data).length) > MOST_STORED) + 1
  return versions.slice(from, from + 1).concat(changes.slice(from + 1))
}

/**
 * The place of the first version to keep. It lies before `latest` where one of the latest was made from an earlier one: without that it would
 * be compared with a newer one, and seem to have undone what its author hadn't seen. The first that is kept is compared with none.
 */
function beginning(versions: readonly Version[], latest: number): number {
  const places = new Map(versions.map(({ data }, at) => [editOf(data)?.id, at]))
  return versions.reduceRight(
    (begin, { data }, at) => (at <= begin ? begin : Math.min(begin, places.get(editOf(data)?.from) ?? begin)),
    latest,
  )
}

const unpacked = (kept: readonly KeptVersion[]): readonly Version[] =>
  kept.reduce<Version[]>((all, { gone, data, ...about }) => {
    const whole = gone ? { ...all.at(-1)?.data, ...data } : data
    all.push({ ...about, data: gone?.length ? Object.fromEntries(Object.entries(whole).filter(([name]) => !gone.includes(name))) : whole })
    return all
  }, [])

/**
 * What the service tells right after an own write, under the same date: it has stored something else than it was sent. That is still the
 * same edit, also where the service has kept the name of an earlier one.
 */
function isSettling(versions: readonly Version[], { data, date }: Version): boolean {
  const last = versions.at(-1)
  if (last?.by !== null || last.date !== date) return false
  const edit = editOf(data)
  return !edit || versions.some((one) => editOf(one.data)?.id === edit.id)
}

/**
 * The latest versions of the items that were changed last. What others write may be made from any of them, so they are stored: a program
 * that had forgotten them would take for a deletion what somebody else hadn't seen yet.
 */
export class Versions {
  /** The first are forgotten first. */
  private readonly items = new Map<string, Known>()
  readonly loaded: Promise<void>
  private readonly unsaved = new Set<string>()
  private saving: Promise<void> | undefined

  constructor(
    private readonly store: VersionStore,
    /** Whether an own change of the item waits. */
    private readonly isNeeded: (key: string) => boolean,
    private readonly ownId: () => number,
  ) {
    this.loaded = this.load()
  }

  private async load(): Promise<void> {
    const kept = await this.store.loadVersions()
    const heardMeanwhile = [...this.items]
    this.items.clear()
    for (const { key, versions, lost = [] } of kept) this.items.set(key, { versions: unpacked(versions), lost, isCurrent: false, read: 0 })
    for (const [key, known] of heardMeanwhile) {
      if (!this.items.has(key)) this.items.set(key, known)
      else for (const version of known.versions) if (version.date) this.hear(key, version)
    }
  }

  /** Takes one version in the service's order. Says whether the item has another form for this person now. */
  hear(key: string, told: Version): boolean {
    const known = this.items.get(key)
    const last = known?.versions.at(-1)
    // Nobody keeps what is hidden from him. What is shown to him again would look as if somebody had written all of it.
    const isOther = !!last && isWithheld(last) !== isWithheld(told)
    const all = known && !isOther ? known.versions : []
    const version = last && !isOther ? sharing(last.data, told) : told
    if (isSettling(all, version)) {
      // A new item has no name yet.
      const own = editOf(last!.data)
      const { data } = version
      this.set(key, [...all.slice(0, -1), { ...last!, data: !own || editOf(data)?.id === own.id ? data : withEdit(data, own) }])
      return false
    }
    // After a sudden end the service tells the last versions again, and then all that came after them.
    const again = all.findIndex(({ date, data }) => date === version.date && equal(data, version.data))
    const before = (again < 0 ? all : all.slice(0, again)).filter(({ date, data }) => date || !equal(data, version.data))
    this.set(key, [...before, version], before.length === known?.versions.length ? known : undefined)
    const oldest = this.items.size > ITEMS && [...this.items.keys()].find((one) => !this.isNeeded(one))
    if (oldest) {
      this.items.delete(oldest)
      this.save(oldest)
    }
    return isOther
  }

  /** `before` is what was known, where all that has stayed. */
  private set(key: string, versions: readonly Version[], before?: Known): void {
    const most = this.isNeeded(key) ? MOST_VERSIONS : VERSIONS
    // Seldom, since all that is left has to be compared again.
    const isLong = versions.length > 1.5 * most
    const { log, read } = (!isLong && before) || { log: before?.log && new Log(this.ownId(), before.log), read: 0 }
    const lost = this.lost(key)
    this.items.delete(key)
    this.items.set(key, {
      versions: isLong ? versions.slice(Math.max(beginning(versions, versions.length - most), versions.length - LINKED * most)) : versions,
      lost,
      isCurrent: true,
      log,
      read,
    })
    this.save(key)
  }

  /** Notes the version before the first one that was heard, so that the two can be compared. */
  recall(key: string, data: () => Data): void {
    const [first, ...others] = this.items.get(key)?.versions ?? []
    if (!first?.date || others.length > 0) return
    const before = { data: data(), by: 0, date: 0 }
    if (isWithheld(before) === isWithheld(first)) this.set(key, [before, sharing(before.data, first)])
  }

  /** What this run of the program knows of an item. `whole` is how its fields are compared and merged. */
  current(key: string, whole: Field<Data>): Log | undefined {
    const known = this.items.get(key)
    if (!known?.isCurrent) return undefined
    known.log ??= new Log(this.ownId())
    for (const version of known.versions.slice(known.read)) known.log.add(whole, version)
    known.read = known.versions.length
    return known.log
  }

  /** The same before an own write. Where nothing was heard yet, the item is as it is stored among the messages. */
  beforeWrite(key: string, whole: Field<Data>, data: Data): Log {
    const { versions = [], isCurrent } = this.items.get(key) ?? {}
    if (!isCurrent) this.set(key, equal(versions.at(-1)?.data, data) ? versions : [...versions, { data, by: 0, date: 0 }])
    return this.current(key, whole)!
  }

  lost = (key: string): readonly string[] => this.items.get(key)?.lost ?? []

  lose(key: string, names: readonly string[]): void {
    const known = this.items.get(key)
    const news = names.filter((name) => !known?.lost.includes(name))
    if (!known || news.length === 0) return
    known.lost = [...known.lost, ...news].slice(-VERSIONS)
    this.save(key)
  }

  last = (key: string): Version | undefined => this.items.get(key)?.versions.at(-1)

  /** The last version that this run of the program has heard. It may not be stored among the messages yet. */
  lastHeard = (key: string): Data | undefined => (this.items.get(key)?.isCurrent ? this.last(key)?.data : undefined)

  hasHeard = (key: string, id: string): boolean => !!this.items.get(key)?.versions.some(({ data }) => editOf(data)?.id === id)

  /** Whether the own user has changed the item lately. */
  hasOwn = (key: string): boolean =>
    !!this.items.get(key)?.versions.some(({ by, date }) => date > 0 && (by === null || by === this.ownId()))

  /** The items of a conversation come anew, perhaps with changes that nobody here has heard of. */
  outdate(peerKey: string): void {
    for (const [key, known] of this.items) if (key.startsWith(`${peerKey} `)) known.isCurrent = false
  }

  /** What was deleted leaves no words behind. */
  async forget(isGone: (key: string) => boolean): Promise<void> {
    await this.loaded
    for (const key of [...this.items.keys()].filter(isGone)) {
      this.items.delete(key)
      this.save(key)
    }
  }

  private save(key: string): void {
    this.unsaved.add(key)
    this.saving ??= (async () => {
      await this.loaded
      while (this.unsaved.size > 0) {
        const keys = [...this.unsaved]
        this.unsaved.clear()
        await this.store.saveVersions(
          keys.map((one) => ({ key: one, versions: packed(this.items.get(one)?.versions ?? []), lost: this.lost(one) })),
        )
      }
      this.saving = undefined
    })()
  }

  /** Resolves once all that was heard until now would be known after a restart. */
  whenSaved = (): Promise<void> => this.saving ?? Promise.resolve()
}
