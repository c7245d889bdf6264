import type { JsMention } from '../../../api'

export interface MentionAtCaret {
  /** Where its "@" stands. */
  start: number
  /** What is typed after the "@", up to the caret. */
  query: string
}

/** The name that is being typed at the caret: it begins with an "@" that starts a word, and ends with the first blank. */
export function mentionAt(text: string, caret: number): MentionAtCaret | null {
  const [, before = '', query] = /(^|\s)@([^\s@]*)$/.exec(text.slice(Math.max(0, caret - LONGEST), caret)) ?? []
  if (query === undefined) return null
  const start = caret - query.length - 1
  // The cut may have fallen inside a longer word.
  return before || start === 0 ? { start, query } : null
}

const LONGEST = 64

/** People are called by their first names: those come before others whose last name begins like that. */
export function firstNamesFirst(found: readonly JsMention[]): JsMention[] {
  const isFirst = ({ isNick, mentionMatches, secondMatches }: JsMention) =>
    mentionMatches.some(({ start }) => start === (isNick ? 1 : 0)) || secondMatches.some(({ start }) => start === 0)
  return [...found.filter(isFirst), ...found.filter((mention) => !isFirst(mention))]
}
