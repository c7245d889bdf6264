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

/** Conditions know an option by its name, and follow where that has changed since `before`. */
export function withNames(elements: readonly FormElement[], before: readonly FormElement[]): readonly FormElement[] {
  const old = new Map(before.map((element) => [element.tag, element]))
  const gone = new Map(elements.map((element) => [element.tag, goneOptions(old.get(element.tag) ?? element, element)]))
  const nameOf = ({ fieldTag, constant }: Condition) => gone.get(fieldTag)?.get(constant ?? '')
  return elements.map((element) => {
    const { formula, conditions } = readConditions(element.displayConditions)
    if (!conditions.some(nameOf)) return element
    const named = conditions.map((condition) => ({ ...condition, constant: nameOf(condition) ?? condition.constant }))
    return { ...element, displayConditions: JSON.stringify({ formula, conditions: named }) }
  })
}

/**
 * The elements with a new or changed one. Conditions and the first answer follow where an option was renamed. Tells the first condition
 * whose option is gone instead: its element would be shown to everybody.
 */
export function withField(
  elements: readonly FormElement[],
  field: FormElement,
): readonly FormElement[] | { option: string; element: FormElement } {
  const before = elements.find(({ tag }) => tag === field.tag)
  if (!before) return [...elements, field]
  const gone = goneOptions(before, field)
  for (const element of elements) {
    const { conditions } = readConditions(element.displayConditions)
    const lost = conditions.find(({ fieldTag, constant }) => fieldTag === field.tag && gone.get(constant ?? '') === null)
    if (lost) return { option: lost.constant!, element }
  }
  const changed = elements.map((element) => (element === before ? withFirstAnswer(field, before, gone) : element))
  return withNames(changed, elements)
}

function withFirstAnswer(field: FormElement, before: FormElement, gone: ReadonlyMap<string, string | null>): FormElement {
  if (!field.defaultValue || !field.options || gone.size === 0) return field
  const options = [...(before.options ?? []), ...(field.options ?? [])]
  const given = [parseStoredValue(field.defaultValue, { type: field.type, options })].flat() as (string | null)[]
  const choices = given.flatMap((option) => (option && gone.has(option) ? (gone.get(option) ?? []) : (option ?? [])))
  return { ...field, defaultValue: joinChoices(choices) }
}
