import { type Condition, readConditions } from '../../../ui/elements/form/conditions'
import { type FormElement, joinChoices, parseStoredValue } from '../../../ui/elements/form/element'
import { goneOptions } from '../../../ui/elements/form/options'
import type { FormDefinition } from '../definition'

/** The same for everybody: two people may begin a form in the same moment. */
const FIRST_PAGE = 'p1'

/** A form without pages gets its first one when it is designed, and keeps every element. */
export const withPages = ({ elements, pages }: FormDefinition): FormDefinition =>
  pages.length > 0
    ? { elements, pages }
    : { pages: [{ tag: FIRST_PAGE }], elements: elements.map((element) => ({ ...element, pageTag: FIRST_PAGE })) }

/** Pages in their order, and in each page its elements in theirs. Pages that were left empty are no pages. */
export function inOrder({ elements, pages }: FormDefinition): FormDefinition {
  const first = pages[0]?.tag
  const placed = elements.map((element) =>
    pages.some(({ tag }) => tag === element.pageTag) || !first ? element : { ...element, pageTag: first },
  )
  const used = pages.filter(({ tag }) => placed.some(({ pageTag }) => pageTag === tag))
  return { pages: used, elements: used.flatMap(({ tag }) => placed.filter(({ pageTag }) => pageTag === tag)) }
}

/**
 * The elements with a new or changed one. Conditions and the first answer know an option by its name, and follow where it was renamed. Tells
 * the first condition whose option is gone instead: its element would be shown to everybody.
 */
export function withField(
  elements: readonly FormElement[],
  field: FormElement,
): readonly FormElement[] | { option: string; element: FormElement } {
  const before = elements.find(({ tag }) => tag === field.tag)
  if (!before) return [...elements, field]
  const gone = goneOptions(before, field)
  if (gone.size === 0) return elements.map((element) => (element === before ? field : element))
  const changed: FormElement[] = []
  for (const element of elements) {
    const { formula, conditions } = readConditions(element.displayConditions)
    const isHit = ({ fieldTag, constant }: Condition) => fieldTag === field.tag && gone.has(constant ?? '')
    const lost = conditions.find((condition) => isHit(condition) && gone.get(condition.constant!) === null)
    if (lost) return { option: lost.constant!, element }
    const followed = conditions.map((one) => (isHit(one) ? { ...one, constant: gone.get(one.constant!)! } : one))
    if (element === before) changed.push(withFirstAnswer(field, before, gone))
    else if (conditions.some(isHit)) changed.push({ ...element, displayConditions: JSON.stringify({ formula, conditions: followed }) })
    else changed.push(element)
  }
  return changed
}

function withFirstAnswer(field: FormElement, before: FormElement, gone: ReadonlyMap<string, string | null>): FormElement {
  const options = [...(before.options ?? []), ...(field.options ?? [])]
  const given = [parseStoredValue(field.defaultValue, { type: field.type, options })].flat() as (string | null)[]
  const choices = given.flatMap((option) => (option && gone.has(option) ? (gone.get(option) ?? []) : (option ?? [])))
  return field.defaultValue ? { ...field, defaultValue: joinChoices(choices) } : field
}
