import { WITHHELD } from '../../api/withheld'
import { equal } from '../state/equal'
import type { Version } from './deeds'
import type { Data } from './fields'

/** The versions of one item as they are stored. */
export interface KeptVersions {
  key: string
  versions: readonly Version[]
}

export interface VersionStore {
  /** The versions that an earlier run of the program knew, those of the items that were changed last at the end. */
  loadVersions(): Promise<readonly KeptVersions[]>
  /** Stores the versions of some items in place of the earlier ones; none for items that are forgotten. */
  saveVersions(items: readonly KeptVersions[]): Promise<void>
}

/** What is known of one item: `older` from earlier runs of the program, and what this one has heard. */
interface Known {
  older: readonly Version[]
  heard: readonly Version[]
}

/** So many items have their latest versions remembered, and so many of each. */
const ITEMS = 100
export const VERSIONS = 30
/** Characters that the stored versions of one item may have. In memory all are kept. */
const MOST_STORED = 64_000

export const isWithheld = ({ data }: Version): boolean => WITHHELD in data

/**
 * The versions since somebody may read an item, or may not. Those before would look as if somebody had written or deleted all of it, and
 * nobody keeps what is hidden from him.
 */
const comparable = (versions: readonly Version[]): readonly Version[] =>
  versions.slice(versions.findLastIndex((one) => isWithheld(one) !== isWithheld(versions.at(-1)!)) + 1)

const isSame = (one: Version, other: Version): boolean => one.date === other.date && equal(one.data, other.data)

/** After a sudden end the service tells the last versions again, in the same order, and names own ones. */
export const isToldAgain = (versions: readonly Version[], version: Version): boolean => versions.some((one) => isSame(one, version))

/** What was known before a version: if it is told again, so will be all that came after it. */
export function versionsBefore(versions: readonly Version[], version: Version): readonly Version[] {
  const at = versions.findIndex((one) => isSame(one, version))
  return at < 0 ? versions : versions.slice(0, at)
}

/** The latest versions, as many as fit into `MOST_STORED`; at least one. */
export function latest(versions: readonly Version[]): Version[] {
  let size = 0
  const from = versions.findLastIndex(({ data }) => (size += JSON.stringify(data).length) > MOST_STORED)
  return versions.slice(Math.min(from + 1, versions.length - 1))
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
    /** Whether an item has to be remembered, however long ago it was changed. */
    private readonly isNeeded: (key: string) => boolean,
    /** Hears which items are about to be stored. */
    private readonly onSave: (keys: readonly string[]) => void,
  ) {
    this.loaded = this.load()
  }

  private async load(): Promise<void> {
    const kept = await this.store.loadVersions()
    const heardMeanwhile = [...this.items]
    this.items.clear()
    for (const { key, versions } of kept) this.items.set(key, { older: versions, heard: [] })
    for (const [key, { heard }] of heardMeanwhile) {
      const older = heard.reduce(versionsBefore, this.items.get(key)?.older ?? [])
      this.items.delete(key)
      this.items.set(key, { older, heard })
    }
  }

  /** The latest versions of an item, in the service's order. */
  of(key: string): Version[] {
    const { older = [], heard = [] } = this.items.get(key) ?? {}
    return comparable([...older, ...heard]).slice(-VERSIONS)
  }

  /** The last version that this run of the program has heard. It may not be stored among the messages yet. */
  lastHeard = (key: string): Data | undefined => this.items.get(key)?.heard.at(-1)?.data

  /** The items of a conversation come anew, perhaps with changes that nobody here has heard of. What was heard is no longer the newest. */
  outdate(peerKey: string): void {
    for (const [key, { older, heard }] of this.items)
      if (key.startsWith(`${peerKey} `)) this.items.set(key, { older: [...older, ...heard].slice(-VERSIONS), heard: [] })
  }

  hear(key: string, version: Version): void {
    const { older, heard } = this.items.get(key) ?? { older: [], heard: [] }
    this.items.delete(key)
    this.items.set(key, { older: versionsBefore(older, version), heard: [...versionsBefore(heard, version), version].slice(-VERSIONS) })
    this.save(key)
    if (this.items.size <= ITEMS) return
    const oldest = [...this.items.keys()].find((one) => !this.isNeeded(one))
    if (oldest === undefined) return
    this.items.delete(oldest)
    this.save(oldest)
  }

  /** Notes the version before the first one that was heard, so that the two can be compared. */
  recall(key: string, data: () => Data): void {
    const { older, heard } = this.items.get(key) ?? { older: [], heard: [] }
    if (older.length > 0 || heard.length !== 1) return
    this.items.set(key, { older, heard: [{ data: data(), by: 0, date: 0 }, ...heard] })
    this.save(key)
  }

  private save(key: string): void {
    this.unsaved.add(key)
    this.saving ??= (async () => {
      await this.loaded
      while (this.unsaved.size > 0) {
        const keys = [...this.unsaved]
        this.unsaved.clear()
        const items = keys.map((one) => ({ key: one, versions: latest(this.of(one)) }))
        this.onSave(keys)
        await this.store.saveVersions(items)
      }
      this.saving = undefined
    })()
  }

  /** Resolves once all that was heard until now would be known after a restart. */
  whenSaved = (): Promise<void> => this.saving ?? Promise.resolve()
}
