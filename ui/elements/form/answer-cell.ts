/*
 * Turns a stored answer into the value of one spreadsheet cell. `cellOf` goes by the type of the
 * field: numbers and dates get cells of their own kind, people and divisions are looked up first,
 * and other answers become text or stay empty. For a table it calls `lineOf`, which calls `cellOf`
 * again for the filled cells, so the rows end up as lines within a single cell.
 */
import { chosenName, loadPeople } from '../../../app/peers/people'
import { answered, commaText } from '../../../app/texts'
import { dateCell, numberCell } from '../spreadsheet/cells'
import type { SheetCell } from '../spreadsheet/spreadsheet'
import { plainAnswer } from './answer-words'
import { divisionNames } from './DivisionField'
import {
  type Cell,
  FILE_TYPES,
  type FormElement,
  identifierOf,
  readDay,
  readElements,
  readRows,
  readUserIds,
  FormFieldType as T,
} from './element'

/** A row of a table. */
async function lineOf(columns: readonly FormElement[], row: readonly Cell[]): Promise<string> {
  const cells = columns.map(async (column) => {
    // Looked up by tag, so the text follows the order of the columns and not that of the stored
    // cells.
    const value = row.find(({ tag }) => tag === column.tag)?.value
    const cell = value ? String(await cellOf(column, value)) : ''
    return cell && answered(column.title ?? '', cell)
  })
  return commaText(await Promise.all(cells))
}

/** An answer as a spreadsheet shows it: what is stored of dates and times are mere numbers. */
export async function cellOf(element: FormElement, value: string, number: number | null = null): Promise<SheetCell> {
  // Comes before the check for an empty value, because an identifier is made from `number`.
  if (element.type === T.IDENTIFIER) return identifierOf(element, number)
  if (value === '') return ''
  switch (element.type) {
    case T.EDITTEXT_NUMBER:
      return numberCell(value)
    case T.TABLE: {
      const columns = readElements(element.schema)
      const lines = await Promise.all(readRows(value).map((row) => lineOf(columns, row)))
      return lines.filter(Boolean).join('\n')
    }
    case T.USER:
      // The names are read synchronously on the next line, so loading has to be finished first.
      await loadPeople(readUserIds(value))
      return commaText(readUserIds(value).map(chosenName))
    case T.COUNTRY_DIVISION:
      return commaText(await divisionNames(value))
    case T.PICKER_DATE: {
      const time = readDay(value)
      return time === null ? (plainAnswer(element, value) ?? '') : dateCell(time)
    }
    case T.PICKER_TIME:
    case T.SWITCH:
      return plainAnswer(element, value) ?? ''
    case T.CASCADE:
      return '' // numbers, which only the list at some address names
    default:
      return FILE_TYPES.includes(element.type) ? '' : value
  }
}
