import { type Data, members, rows } from '../../../app/features/fields'
import { generateElementTag } from '../../../ui/elements/form/element'
import type { FormDefinition } from '../definition'

/** A form without pages gets its first one when it is designed, and keeps every element. */
export function withPages({ elements, pages }: FormDefinition): FormDefinition {
  if (pages.length > 0 || elements.length === 0) return { elements, pages }
  const tag = generateElementTag([], 'p')
  return { pages: [{ tag }], elements: elements.map((element) => ({ ...element, pageTag: tag })) }
}

/** Pages in their order, and in each page its elements in theirs. Pages that were left empty are no pages. */
export function inOrder({ elements, pages }: FormDefinition): FormDefinition {
  const first = pages[0]?.tag
  const placed = elements.map((element) =>
    pages.some(({ tag }) => tag === element.pageTag) || !first ? element : { ...element, pageTag: first },
  )
  const used = pages.filter(({ tag }) => placed.some(({ pageTag }) => pageTag === tag))
  return { pages: used, elements: used.flatMap(({ tag }) => placed.filter(({ pageTag }) => pageTag === tag)) }
}

const definition = members({ elements: rows('tag'), pages: rows('tag') })

/** What was changed here, done to what others have saved since. */
export function mergeDefinition(before: FormDefinition, mine: FormDefinition, theirs: FormDefinition): FormDefinition {
  // Definitions are plain data, as they are stored.
  const [from, to, now] = [before, mine, theirs] as unknown as [Data, Data, Data]
  const change = definition.diff(from, to)
  return (change === undefined ? now : definition.apply(now, change)) as unknown as FormDefinition
}
