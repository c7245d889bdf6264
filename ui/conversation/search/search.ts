import { LONGEST_SHOWN_TEXT } from '../../../api/limits'
import { lettersOf, longNumberIn, searchText } from '../../../api/search'
import { messageSearch } from '../../../app/chat/search'
import { reportScreenView } from '../../../app/start/metrics'
import { createValue } from '../../../app/state'
import type { MenuCommand } from '../../kit/components/CommandMenu'

/** Whether the search inside the open conversation is shown. */
export const MessageSearchShown = createValue(false)

/** Opens the search, with words that were typed elsewhere. */
export function openMessageSearch(query = ''): void {
  reportScreenView('toolbar_search')
  messageSearch.setQuery(query)
  MessageSearchShown.set(true)
}

/** For the header of each conversation that shows its messages. */
export const searchCommand: MenuCommand = {
  textId: 'search.placeholderCurrent',
  icon: 'Search',
  testId: 'search-messages',
  run: () => openMessageSearch(),
}

export function closeMessageSearch(): void {
  MessageSearchShown.set(false)
  messageSearch.clear()
}

const BEFORE = 24

/** A text in three parts around what was looked for; what stands far before it is left out. */
export function excerpt(text: string, query: string): [before: string, match: string, after: string] {
  const line = text.slice(0, LONGEST_SHOWN_TEXT).replace(/\s+/g, ' ').trim()
  // Letter by letter, since one written in two ways may differ in length.
  const letters = [...line]
  const simple = letters.map(searchText)
  const wanted = searchText(query).trim()
  const amongParts = () => {
    const parts = withoutSigns(simple)
    return (
      placeOf(parts, lettersOf(wanted)) ?? placeOf(parts, longNumberIn(wanted) ?? '') ?? placeOf(parts, lettersOf(wanted.split(' ')[0]!))
    )
  }
  const place = placeOf(simple, wanted) ?? amongParts()
  if (!place) return [line, '', '']
  const [start, end] = place
  const from = start > BEFORE ? letters.lastIndexOf(' ', start - BEFORE / 2) + 1 : 0
  return [(from > 0 ? '… ' : '') + letters.slice(from, start).join(''), letters.slice(start, end).join(''), letters.slice(end).join('')]
}

/** The same letters without what stands between the parts of words and numbers; some words in their other spelling, which is as long. */
function withoutSigns(letters: readonly string[]): string[] {
  const parts = letters.map(lettersOf)
  const all = lettersOf(parts.join(''))
  let at = 0
  return parts.map(({ length }) => all.slice(at, (at += length)))
}

function placeOf(letters: readonly string[], wanted: string): [start: number, end: number] | null {
  for (let start = 0; wanted && start < letters.length; start++) {
    if (letters[start] === '') continue
    let found = ''
    let end = start
    while (end < letters.length && found.length < wanted.length && wanted.startsWith(found + letters[end])) found += letters[end++]
    if (found === wanted) return [start, end]
  }
  return null
}
