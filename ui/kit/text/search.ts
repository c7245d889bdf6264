import { eitherWay, searchFor, searchText } from '../../../api/search'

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

const joined = (text: string) => searchText(text.replaceAll('\u200c', '')).trim()

/** Whoever types "رضا" and presses Enter means a Reza, not an Alireza: those whose name begins with the typed words come first. */
export function closestFirst<Item>(query: string, items: readonly Item[], nameOf: (item: Item) => string): Item[] {
  const wanted = joined(query)
  const rankOf = (item: Item) => {
    const name = ` ${joined(nameOf(item))} `
    return name.startsWith(` ${wanted} `) ? 0 : name.includes(` ${wanted} `) ? 1 : name.includes(` ${wanted}`) ? 2 : 3
  }
  return items
    .map((item) => ({ item, rank: rankOf(item) }))
    .sort((one, other) => one.rank - other.rank)
    .map(({ item }) => item)
}

/** The people and groups that are called so; the surname may be typed first. */
export const findNames = <Item>(query: string, items: readonly Item[], nameOf: (item: Item) => string): Item[] =>
  closestFirst(
    query,
    fuzzyFilter(query, items, (item) => [eitherWay(nameOf(item))]),
    nameOf,
  )
