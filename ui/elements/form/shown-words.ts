import { useMemo } from 'react'
import { useUsers } from '../../kit/hooks/entities'
import { plainAnswer } from './answer-words'
import { type Cell, type FormElement, identifierOf, readUserIds, FormFieldType as T } from './element'

interface Answers {
  readonly answers: readonly Cell[]
  readonly number?: number | null
}

/** What a filled form shows: numbers, dates and people are stored as something else. */
export const shownWords = (elements: readonly FormElement[], { answers, number }: Answers): string[] =>
  elements.flatMap((element) => {
    if (element.type === T.IDENTIFIER) return identifierOf(element, number)
    const value = answers.find(({ tag }) => tag === element.tag)?.value
    return (value && plainAnswer(element, value)) || []
  })

/** The same of many, for a search among them; nothing while nobody searches. */
export function useShownWords<Filled>(
  filled: readonly Filled[] | null | undefined,
  answersOf: (one: Filled) => Answers,
  elements: readonly FormElement[],
  isSearching: boolean,
): ReadonlyMap<Filled, readonly string[]> {
  const searched = isSearching ? filled : null
  // biome-ignore lint/correctness/useExhaustiveDependencies: `answersOf` always does the same
  const people = useMemo(() => {
    const tags = new Set(elements.flatMap(({ type, tag }) => (type === T.USER ? tag : [])))
    const named = searched?.flatMap((one) => answersOf(one).answers.flatMap(({ tag, value }) => (tags.has(tag) ? readUserIds(value) : [])))
    return [...new Set(named)]
  }, [searched, elements])
  const known = useUsers({ ids: people }).length
  // biome-ignore lint/correctness/useExhaustiveDependencies: as above; with each person that comes to be known there are more words
  return useMemo(() => new Map(searched?.map((one) => [one, shownWords(elements, answersOf(one))])), [searched, elements, known])
}
