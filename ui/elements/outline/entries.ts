import type { Json } from '../../../api/exact-json'
import { serviceNow } from '../../../app/account/service-time'

// Courses and forums are outlines of the same form: sections, and what stands in them or beside them.

/** The fields of an item in an outline, as its group keeps them. */
export interface EntryItem {
  rid: string
  title: string
  description: string
  sort_key: string
  section_id?: string
  avatar_info: Json | undefined
  isNew: boolean
}

export interface StoredPicture {
  fileId: string
  accessHash: string
}

export interface Entry {
  rid: string
  kind: string
  title: string
  description: string
  /** Empty at the top level. */
  sectionId: string
  picture: StoredPicture | null
  /** Still on its way to the service. */
  isNew: boolean
  sortKey: number
}

export interface Outline {
  sections: readonly Entry[]
  /** Sections, and what stands in none. */
  root: readonly Entry[]
  /** What stands in sections, by section. */
  inside: ReadonlyMap<string, readonly Entry[]>
  byRid: ReadonlyMap<string, Entry>
}

export const EMPTY_OUTLINE: Outline = { sections: [], root: [], inside: new Map(), byRid: new Map() }

const toEntry = (kind: string, item: EntryItem): Entry => ({
  rid: item.rid,
  kind,
  title: item.title,
  description: item.description,
  sectionId: item.section_id && item.section_id !== '0' ? item.section_id : '',
  picture: readPicture(item.avatar_info),
  isNew: item.isNew,
  sortKey: Math.abs(Number(item.sort_key)) <= Number.MAX_SAFE_INTEGER ? Number(item.sort_key) : 0,
})

export function readPicture(info: Json | undefined): StoredPicture | null {
  if (typeof info !== 'object' || info === null || Array.isArray(info)) return null
  const { avatar_id, avatar_hash } = info
  return avatar_id && avatar_hash ? { fileId: String(avatar_id), accessHash: String(avatar_hash) } : null
}

/** Puts items in their order and place. What stood in a section that was deleted stands at the top level, or nobody could reach it. */
export function outlineOf(kinds: Readonly<Record<string, readonly EntryItem[] | undefined>>): Outline {
  const all = Object.entries(kinds)
    .flatMap(([kind, items = []]) => items.map((item) => toEntry(kind, item)))
    .sort((a, b) => a.sortKey - b.sortKey)
  const sections = all.filter(({ kind }) => kind === 'section').map((section) => ({ ...section, sectionId: '' }))
  const inside = new Map(sections.map(({ rid }) => [rid, [] as Entry[]]))
  const root: Entry[] = []
  for (const entry of all) {
    const siblings = entry.kind === 'section' ? undefined : inside.get(entry.sectionId)
    if (siblings) siblings.push(entry)
    else root.push(entry.sectionId ? { ...entry, sectionId: '' } : entry)
  }
  return { sections, root, inside, byRid: new Map([...root, ...[...inside.values()].flat()].map((entry) => [entry.rid, entry])) }
}

/** Behind everything that is there, also when another device's clock was ahead. Larger ones wouldn't be read. */
export const nextSortKey = ({ byRid }: Outline): string =>
  String(Math.min(Number.MAX_SAFE_INTEGER, Math.max(serviceNow(), ...[...byRid.values()].map(({ sortKey }) => sortKey + 1))))
