/** Small letters, one form of each letter that Arabic and Persian keyboards write differently, no marks, single blanks. */
export const simplify = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[يى]/g, 'ی')
    .replace(/ك/g, 'ک')
    .replace(/[\u200c\u064b-\u0652]/g, '')
    .replace(/\s+/g, ' ')

/** Whether a text holds what was typed. */
export const holds = (text: string, typed: string): boolean => simplify(text).includes(simplify(typed).trim())

/** Whether a text holds the words in their order, each but the first at the beginning of a word. */
function holdsWords(text: string, words: readonly string[]): boolean {
  const simple = simplify(text)
  let from = 0
  for (const [index, word] of words.entries()) {
    const wanted = index === 0 ? word : ` ${word}`
    const place = simple.indexOf(wanted, from)
    if (place < 0) return false
    from = place + wanted.length
  }
  return true
}

/** The items of which some text holds the typed words; none for an empty search. */
export function fuzzyFilter<Item>(
  query: string,
  items: readonly Item[],
  textsOf: (item: Item) => readonly (string | null | undefined)[],
): Item[] {
  const words = simplify(query).trim().split(' ').filter(Boolean)
  if (words.length === 0) return []
  return items.filter((item) => textsOf(item).some((text) => text && holdsWords(text, words)))
}
