import { Api, type GroupTypeName, type JsDialog } from '../../../api'
import { parseJson } from '../../../api/exact-json'
import { offeredTypes } from '../../../app/features/registry'
import type { DialogCategory } from '../../../app/frame/sidebar'

const PREFERENCE = 'filters'

/** Types of groups that have a list of their own, in the order in which they stand before anybody has chosen one. */
const TYPES: readonly GroupTypeName[] = [...offeredTypes.flat(), 'organ']

type CategoryCounts = Readonly<Record<string, number>>

/**
 * The lists worth offering: those that hold something, the most used ones first. That of unread conversations is always among them: the
 * others would move with every message that is read.
 */
export function categoriesOf(dialogs: readonly JsDialog[], counts: CategoryCounts, chosen: DialogCategory): readonly DialogCategory[] {
  const present = new Set<string>(dialogs.map(({ peer, type }) => (peer.peer.type === 'user' ? 'chat' : type)))
  const offered = ['unread', 'chat', ...TYPES].filter((type) => type === 'unread' || present.has(type) || type === chosen)
  // Sorting keeps the order of those that were chosen equally often.
  return ['all', ...offered.toSorted((a, b) => (counts[b] ?? 0) - (counts[a] ?? 0))]
}

export function readCounts(): CategoryCounts {
  try {
    const stored = parseJson(Api.preferencesGetString(PREFERENCE) ?? '{}')
    return typeof stored === 'object' && stored !== null ? (stored as Record<string, number>) : {}
  } catch (error) {
    console.warn('The use of the filters is unreadable', error)
    return {}
  }
}

export function countCategory(category: DialogCategory): void {
  const counts = readCounts()
  Api.preferencesPutString(PREFERENCE, JSON.stringify({ ...counts, [category]: (Number(counts[category]) || 0) + 1 }))
}
