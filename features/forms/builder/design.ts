import { equal } from '../../../app/state'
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

function merge<Part extends { tag: string }>(before: readonly Part[], mine: readonly Part[], theirs: readonly Part[]): Part[] {
  const find = (list: readonly Part[], tag: string) => list.find((part) => part.tag === tag)
  const kept = mine.flatMap((part) => {
    const old = find(before, part.tag)
    // New here, or changed here: it stands as it was left here.
    if (!old || !equal(old, part)) return part
    return find(theirs, part.tag) ?? []
  })
  return [...kept, ...theirs.filter(({ tag }) => !find(before, tag) && !find(mine, tag))]
}

/** What was changed here laid over what others have saved since. Of an element that both have changed this version counts. */
export function mergeDefinition(before: FormDefinition, mine: FormDefinition, theirs: FormDefinition): FormDefinition {
  if (equal(before, theirs)) return mine
  return { elements: merge(before.elements, mine.elements, theirs.elements), pages: merge(before.pages, mine.pages, theirs.pages) }
}
