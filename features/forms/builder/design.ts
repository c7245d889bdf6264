import { type Data, members, rows } from '../../../app/features/fields'
import { type FormElement, generateElementTag, joinChoices, parseStoredValue } from '../../../ui/elements/form/element'
import { type Condition, readConditions } from '../conditions'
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

/** What became of the options that a field no longer has: their new names, line by line, or null. */
function goneOptions({ options: old = [] }: FormElement, { options = [] }: FormElement): ReadonlyMap<string, string | null> {
  const nameNow = (at: number) => (old.length === options.length && !old.includes(options[at]!) ? options[at]! : null)
  return new Map(old.flatMap((option, at) => (options.includes(option) ? [] : [[option, nameNow(at)]])))
}

const properties = members()

/** The element as it is by now, with what was changed in its editor since that was opened. */
function mergeField(now: FormElement, opened: FormElement, edited: FormElement): FormElement {
  // Elements are plain data, as they are stored.
  const [held, from, to] = [now, opened, edited] as unknown as [Data, Data, Data]
  const change = properties.diff(from, to)
  return (change === undefined ? held : properties.apply(held, change)) as unknown as FormElement
}

/**
 * The elements with a new or changed one. Conditions and the first answer know an option by its name, and follow where it was renamed. Tells
 * the first condition whose option is gone instead: its element would be shown to everybody.
 */
export function withField(
  elements: readonly FormElement[],
  edited: FormElement,
  opened?: FormElement,
): readonly FormElement[] | { option: string; element: FormElement } {
  const before = elements.find(({ tag }) => tag === edited.tag)
  if (!before) return [...elements, edited]
  const field = mergeField(before, opened ?? before, edited)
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

const definition = members({ elements: rows('tag'), pages: rows('tag') })

const titleIn = ({ elements }: FormDefinition, tag: string): string => elements.find((element) => element.tag === tag)?.title ?? ''

/** Elements that were given another title here, and meanwhile by somebody else, too. */
export const lateTitles = (before: FormDefinition, mine: FormDefinition, theirs: FormDefinition): readonly FormElement[] =>
  mine.elements.filter(({ tag, title = '' }) => {
    const [was, is] = [titleIn(before, tag), titleIn(theirs, tag)]
    return is && ![was, title].includes(is) && title !== was
  })

/** What was changed here, done to what others have saved since. Of two titles for one element theirs stays. */
export function mergeDefinition(before: FormDefinition, mine: FormDefinition, theirs: FormDefinition): FormDefinition {
  const late = lateTitles(before, mine, theirs)
  const elements = mine.elements.map((one) => (late.includes(one) ? { ...one, title: titleIn(theirs, one.tag) } : one))
  // Definitions are plain data, as they are stored.
  const [from, to, now] = [before, { ...mine, elements }, theirs] as unknown as [Data, Data, Data]
  const change = definition.diff(from, to)
  return (change === undefined ? now : definition.apply(now, change)) as unknown as FormDefinition
}
