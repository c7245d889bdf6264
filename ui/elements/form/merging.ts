import type { Json } from '../../../api/exact-json'
import { answer, type Data, type Field, ids, lines, members, rows } from '../../../app/features/fields'
import { FILE_TYPES, type FormElement, FormFieldType, isRecord, joinChoices, readRids, splitChoices } from './element'

const CELLS = rows('tag')

const isLong = (value: Json | null): boolean => typeof value === 'string' && value.includes('\n')

const choicesIn = (value: Json | null, options: readonly string[] = []): string[] => splitChoices(String(value ?? ''), options)

/** How several people change one stored answer: each line, choice, file and row of a table by itself. */
export const answerTo = (element?: Pick<FormElement, 'type' | 'options'>): Field<Json | null> => ({
  ...answer,
  diff(from, to) {
    if (element?.type === FormFieldType.PICKER_MULTI) {
      const choices = ids.diff(choicesIn(from, element.options), choicesIn(to, element.options))
      return choices && { choices }
    }
    // No other answer holds a line's end.
    if (element?.type !== FormFieldType.EDITTEXT_TEXT_MULTILINE && !isLong(from) && !isLong(to)) return answer.diff(from, to)
    const change = lines.diff(from, to)
    return change && { lines: change }
  },
  apply(now, change, seen) {
    if (isRecord(change) && change.lines) return lines.apply(now, change.lines as Json, seen)
    if (!isRecord(change) || !change.choices) return answer.apply(now, change, seen)
    const { add, remove } = change.choices as { add: string[]; remove: string[] }
    return joinChoices(ids.apply(choicesIn(now, [...(element?.options ?? []), ...add, ...remove]), { add, remove }) as string[])
  },
  parts(value, say) {
    if (element?.type === FormFieldType.PICKER_MULTI) ids.parts(choicesIn(value, element.options), say)
    else (isLong(value) ? lines : answer).parts(value, say)
  },
})

/**
 * The answers of a form, or to a task's own fields, each by itself. One that isn't there is an empty one: whoever takes back the last
 * choice, and whoever makes the first, changes the same answer.
 */
export function answersBy(elementOf: (tag: string) => Pick<FormElement, 'type' | 'options'> | undefined): Field<readonly Data[]> {
  const cellOf = (tag: string) => {
    const element = elementOf(tag)
    const value = answerTo(element)
    // Other clients write one file as its mere id.
    const isFile = element && FILE_TYPES.includes(element.type)
    const read = (stored: Json | undefined) => value.read(isFile && typeof stored === 'string' ? JSON.stringify(readRids(stored)) : stored)
    return members({ value: { ...value, read: (stored) => (stored === '' ? null : read(stored)) } })
  }
  const byTag = (cells: readonly Data[]) => new Map(cells.map((cell) => [String(cell.tag), cell]))
  return {
    ...CELLS,
    diff(from, to) {
      const [was, is] = [byTag(from), byTag(to)]
      const changes = [...new Set([...was.keys(), ...is.keys()])].flatMap((tag): [string, Json][] => {
        const [before, after] = [was.get(tag) ?? { tag }, is.get(tag) ?? { tag }]
        const change = before === after ? undefined : cellOf(tag).diff(before, after)
        return change === undefined ? [] : [[tag, change]]
      })
      return changes.length > 0 ? Object.fromEntries(changes) : undefined
    },
    apply(now, changes, seen) {
      const cells = byTag(now)
      const before = seen && byTag(seen)
      for (const [tag, change] of Object.entries(changes as Data)) {
        const cell = cellOf(tag).apply(cells.get(tag) ?? { tag }, change, before && (before.get(tag) ?? { tag }))
        if (cell.value !== undefined || cells.has(tag)) cells.set(tag, { ...cell, value: cell.value ?? '' })
      }
      return [...cells.values()]
    },
    parts(cells, say) {
      for (const { tag, ...cell } of cells) cellOf(String(tag)).parts(cell, (name, text) => say(`${tag} ${name}`, text))
    },
  }
}
