import { messageSearch } from '../../../app/chat/search'
import { createStore } from '../../../app/state'
import { simplify } from '../../kit/text/search'

/** Whether the search inside the open conversation is shown. */
export const MessageSearchShown = createStore<boolean, { type: 'SEARCH_MESSAGES_SHOW' | 'SEARCH_MESSAGES_HIDE' }>({
  initial: false,
  reduce: (_, { type }) => type === 'SEARCH_MESSAGES_SHOW',
})

/** Opens the search, with words that were typed elsewhere. */
export function openMessageSearch(query = ''): void {
  messageSearch.setQuery(query)
  MessageSearchShown.dispatch({ type: 'SEARCH_MESSAGES_SHOW' })
}

export function closeMessageSearch(): void {
  MessageSearchShown.dispatch({ type: 'SEARCH_MESSAGES_HIDE' })
  messageSearch.clear()
}

const BEFORE = 24

/** A text in three parts around what was looked for; what stands far before it is left out. */
export function excerpt(text: string, query: string): [before: string, match: string, after: string] {
  const line = text.replace(/\s+/g, ' ').trim()
  const wanted = simplify(query).trim()
  // Letter by letter, since one written in two ways may differ in length.
  const letters = [...line]
  const simple = letters.map(simplify)
  for (let start = 0; wanted && start < letters.length; start++) {
    let found = ''
    let end = start
    while (end < letters.length && found.length < wanted.length && wanted.startsWith(found + simple[end])) found += simple[end++]
    if (found !== wanted) continue
    const from = start > BEFORE ? letters.lastIndexOf(' ', start - BEFORE / 2) + 1 : 0
    return [(from > 0 ? '… ' : '') + letters.slice(from, start).join(''), letters.slice(start, end).join(''), letters.slice(end).join('')]
  }
  return [line, '', '']
}
