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

/** How far a name is from the typed words: 0 for one that begins with them, up to 3 where they only stand in the middle of a word. */
export function distanceOf(query: string): (name: string) => number {
  const wanted = joined(query)
  return (text) => {
    const name = ` ${joined(text)} `
    return name.startsWith(` ${wanted} `) ? 0 : name.includes(` ${wanted} `) ? 1 : name.includes(` ${wanted}`) ? 2 : 3
  }
}

/** Whoever types "رضا" and presses Enter means a Reza, not an Alireza. */
export function closestFirst<Item>(query: string, items: readonly Item[], nameOf: (item: Item) => string): Item[] {
  const distance = distanceOf(query)
  return items
    .map((item) => ({ item, far: distance(nameOf(item)) }))
    .sort((one, other) => one.far - other.far)
    .map(({ item }) => item)
}

/** The people and groups that are called so; the surname may be typed first. */
export const findNames = <Item>(query: string, items: readonly Item[], nameOf: (item: Item) => string): Item[] =>
  closestFirst(
    query,
    fuzzyFilter(query, items, (item) => [eitherWay(nameOf(item))]),
    nameOf,
  )
