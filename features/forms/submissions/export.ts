import { commaText, formatDate, formatText, getLanguage } from '../../../app/texts'
import { timeText } from '../../../ui/elements/form/AnswerText'
import { divisionNames } from '../../../ui/elements/form/DivisionField'
import { type FormElement, identifierOf, NO, readDay, readMinutes, FormFieldType as T, YES } from '../../../ui/elements/form/element'
import { loadPeople, momentCells, numberCell, personCell } from '../../../ui/elements/spreadsheet/cells'
import type { SheetCell } from '../../../ui/elements/spreadsheet/spreadsheet'
import type { Submission } from '../forms'

const EXPORTED: readonly number[] = [
  ...[T.EDITTEXT_NUMBER, T.EDITTEXT_TEXT_MULTILINE, T.EDITTEXT_TEXT_SINGLELINE, T.PICKER_MULTI, T.PICKER_SINGLE, T.SWITCH, T.TABLE],
  ...[T.COUNTRY_DIVISION, T.PICKER_TIME, T.PICKER_DATE, T.QRCODE, T.LOCATION, T.IDENTIFIER],
]

async function cellOf(element: FormElement, value: string, number: number | null): Promise<SheetCell> {
  if (element.type === T.IDENTIFIER) return identifierOf(element, number)
  if (value === '') return ''
  switch (element.type) {
    case T.EDITTEXT_NUMBER:
      return numberCell(value)
    case T.TABLE:
      return formatText('form.export.notSupported')
    case T.COUNTRY_DIVISION:
      return commaText(await divisionNames(value))
    case T.PICKER_DATE: {
      const time = readDay(value)
      return time === null ? '' : formatDate(time, getLanguage() === 'fa' ? 'jYYYY jMM jDD' : 'YYYY MM DD')
    }
    case T.PICKER_TIME: {
      const minutes = readMinutes(value)
      return minutes === null ? '' : timeText(minutes)
    }
    case T.SWITCH:
      if (getLanguage() === 'fa') return value
      return value === YES ? 'yes' : value === NO ? 'no' : ''
    default:
      return value
  }
}

/** A heading, then a row for each submission. */
export async function toRows(elements: readonly FormElement[], submissions: readonly Submission[]): Promise<SheetCell[][]> {
  await loadPeople(submissions.map(({ senderId }) => senderId))
  const columns = elements.filter(({ type }) => EXPORTED.includes(type))
  const heading = ['sender', 'date', 'dayOfWeek', 'time'].map((name) => formatText(`form.export.${name}`))
  const rows = submissions.map(async ({ senderId, date, answers, number }) => {
    const values = new Map(answers.map(({ tag, value }) => [tag, value]))
    const cells = columns.map((element) => cellOf(element, values.get(element.tag) ?? '', number))
    return [personCell(senderId), ...momentCells(date), ...(await Promise.all(cells))]
  })
  return [[...heading, ...columns.map(({ title = '' }) => title)], ...(await Promise.all(rows))]
}
