/*
 * Translates between a form, which knows its fields by tag, and an outside address, which knows
 * them by the author's codes. `codedAnswers` prepares what `askForFindings` posts, and
 * `readFindings` turns the response into changes by tag. The response has no guaranteed shape, so
 * each part is tested before use and what doesn't fit is passed over. Nothing here alters the
 * answers or elements passed in: the result is a separate layer for the caller to apply.
 */
import { Api } from '../../../api'
import { getWhitebrandValues } from '../../../app/brand'
import {
  type Cell,
  FILE_TYPES,
  type FieldValue,
  type FormElement,
  isRecord,
  OPTION_TYPES,
  parseStoredValue,
  readElements,
  readRows,
  FormFieldType as T,
  toStoredValue,
} from '../../../ui/elements/form/element'
import { askAddress } from '../../../ui/elements/form/request'
import type { Answers } from './drafts'

// A form's author may name an address that checks the answers while they are given.

interface CodedValue {
  code: string | undefined
  value: string
}

/** The answers by the names that the form's author gave them. Files stay here. */
export function codedAnswers(elements: readonly FormElement[], answers: Answers): CodedValue[] {
  return elements.flatMap((element) => {
    const value = answers[element.tag]
    if (FILE_TYPES.includes(element.type) || value === null || value === undefined || value === '') return []
    if (element.type !== T.TABLE) return [{ code: element.code, value: toStoredValue(value, element.type) }]
    const codes = new Map(readElements(element.schema).map(({ tag, code }) => [tag, code]))
    // A row whose cells all lack a code stays in the list with an empty value, so the row numbers
    // still match the table when changes come back.
    const rows = readRows(value).map((row, index) => ({
      row: index,
      value: row.flatMap((cell) => (codes.get(cell.tag) ? [{ code: codes.get(cell.tag), value: cell.value }] : [])),
    }))
    return rows.length > 0 ? [{ code: element.code, value: JSON.stringify(rows) }] : []
  })
}

/** What the check found, ready to lay over the form. */
export interface Findings {
  isValid: boolean
  answers: Record<string, FieldValue>
  errors: Record<string, string>
  /** Fields that begin anew: no error of theirs counts any more. */
  cleared: string[]
  /** Titles and options that the check has changed. */
  elements: Record<string, Partial<FormElement>>
  /** What belongs to no element. */
  general: string[]
}

/** Rows that the answer changes or adds, laid over those that are there. */
function mergeRows(element: FormElement, held: FieldValue, changes: unknown): string {
  // From code to tag, the reverse of `codedAnswers`. Columns without a code can't be reached by a
  // change, and of two with the same code the last one counts.
  const tags = new Map(readElements(element.schema).flatMap(({ tag, code }) => (code ? [[code, tag] as const] : [])))
  const rows = readRows(held).map((row) => [...row])
  for (const change of Array.isArray(changes) ? changes : []) {
    if (!isRecord(change) || !Array.isArray(change.value)) continue
    // No row number means a new row: with two rows there, `at` is 2. Rows added by earlier changes
    // in the same response count as well.
    const at = change.row === null || change.row === undefined ? rows.length : Number(change.row)
    // Starts from the cells already there, so columns that the change doesn't mention, or that
    // have no code, keep their values.
    const row = new Map((rows[at] ?? []).map(({ tag, value }) => [tag, value]))
    for (const cell of change.value) {
      const tag = isRecord(cell) ? tags.get(String(cell.code)) : undefined
      if (tag === undefined) continue
      const value = (cell as Record<string, unknown>).value
      // Null leaves the cell as it was, and makes an empty one where there was none.
      row.set(tag, value === undefined || value === null ? (row.get(tag) ?? '') : String(value))
    }
    // A number that points at no row is taken as an addition, so no gaps arise: with two rows, a
    // change for row 7 becomes row 2, and so does one for -1 or 1.5.
    rows[Number.isInteger(at) && at >= 0 && at < rows.length ? at : rows.length] = [...row].map(([tag, value]): Cell => ({ tag, value }))
  }
  return JSON.stringify(rows)
}

const asText = (value: unknown): string =>
  typeof value === 'string' ? value : typeof value === 'object' ? JSON.stringify(value) : String(value)

/** An answer that somebody else gives: the address that checks a form, or a link to it. */
export const givenAnswer = (value: unknown, element: FormElement): FieldValue =>
  element.type === T.PICKER_MULTI && Array.isArray(value) ? value.map(String) : parseStoredValue(asText(value), element)

export function readFindings(answer: unknown, elements: readonly FormElement[], answers: Answers, invalidText: string): Findings {
  // Valid until an item says otherwise, so a response that can't be read finds nothing and doesn't
  // hold the form up.
  const found: Findings = { isValid: true, answers: {}, errors: {}, cleared: [], elements: {}, general: [] }
  const items = isRecord(answer) && Array.isArray(answer.data) ? answer.data : []
  const byCode = new Map(elements.flatMap((element) => (element.code ? [[element.code, element] as const] : [])))
  for (const item of items) {
    if (!isRecord(item)) continue
    const texts = Array.isArray(item.error_messages) ? item.error_messages.map(String).filter(Boolean) : []
    // Comes before the element is looked up: an error that belongs to no field makes the form
    // invalid too.
    if (item.has_error === true) found.isValid = false
    const element = byCode.get(String(item.code))
    if (!element) {
      found.general.push(...texts)
      continue
    }
    const { tag, type } = element
    if (item.has_error === true) found.errors[tag] = texts.join(' - ') || invalidText
    if (item.value !== undefined && item.value !== null) {
      if (type === T.HEADER || type === T.NOTE) found.elements[tag] = { title: asText(item.value) }
      else if (type === T.TABLE) found.answers[tag] = mergeRows(element, found.answers[tag] ?? answers[tag] ?? null, item.value)
      else if (!FILE_TYPES.includes(type)) found.answers[tag] = givenAnswer(item.value, element)
    }
    // Has to follow the value and the error: a choice made from the old options no longer holds,
    // so new options reset both, even those that this same item brought.
    if (OPTION_TYPES.includes(type) && Array.isArray(item.options)) {
      found.answers[tag] = null
      delete found.errors[tag]
      found.cleared.push(tag)
      found.elements[tag] = { options: item.options.map(String) }
    }
  }
  return found
}

export const askForFindings = (
  url: string,
  headers: Readonly<Record<string, string>> | undefined,
  submission: CodedValue[],
): Promise<unknown> => askAddress(url, { headers, body: { submission, user_id: Api.getUid(), app_id: getWhitebrandValues().appId } })
