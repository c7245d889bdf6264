import { searchFor, searchText } from '../../../api/search'

/** The items of which some text holds the typed words; none for an empty search. */
export function fuzzyFilter<Item>(
  query: string,
  items: readonly Item[],
  textsOf: (item: Item) => readonly (string | null | undefined)[],
): Item[] {
  if (!searchText(query).trim()) return []
  const isFound = searchFor(query)
  return items.filter((item) => textsOf(item).some((text) => text && isFound(text)))
}
