import { commaText, formatDate, formatText, getLanguage } from '../../../app/texts'
import { numberCell } from '../spreadsheet/cells'
import type { SheetCell } from '../spreadsheet/spreadsheet'
import { timeText } from './answer-words'
import { divisionNames } from './DivisionField'
import { type FormElement, identifierOf, NO, readDay, readMinutes, FormFieldType as T, YES } from './element'

/** An answer as a spreadsheet shows it: what is stored of dates and times are mere numbers. */
export async function cellOf(element: FormElement, value: string, number: number | null = null): Promise<SheetCell> {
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
