import { newLines } from '../../../app/features/plain-items'
import { personName } from '../../../app/peers/people'
import { answered, clockDigits, commaText, formatDateByLocale, formatText, localizeDigits, numberText } from '../../../app/texts'
import {
  type Cell,
  FILE_TYPES,
  type FieldValue,
  type FormElement,
  NO,
  readDay,
  readElements,
  readMinutes,
  readRows,
  readUserIds,
  FormFieldType as T,
  toStoredValue,
  YES,
} from './element'

export const timeText = (minutes: number): string => clockDigits(Math.floor(minutes / 60), minutes % 60)

/** An answer from when its field was a text. It is shown as it was written. */
const asWritten = (value: string): string => (Number.isNaN(Number(value)) ? value : '')

/** An answer as plain text; null for files and places, which only a picture or a list from the net can show. */
export function plainAnswer(element: Pick<FormElement, 'type' | 'schema' | 'ext'>, value: string): string | null {
  switch (element.type) {
    case T.PICKER_DATE: {
      const time = readDay(value)
      return time === null ? asWritten(value) : formatDateByLocale(time, 'dddd D MMMM YYYY', 'dddd jD jMMMM jYYYY')
    }
    case T.PICKER_TIME: {
      const minutes = readMinutes(value)
      return minutes === null ? asWritten(value) : timeText(minutes)
    }
    case T.SWITCH:
      if (value !== '' && value !== YES && value !== NO) return value // in another program's own words
      return formatText(`form.yesNoTypes.${value === YES ? 'yes' : value === NO ? 'no' : 'notSelected'}`)
    case T.EDITTEXT_NUMBER:
      return element.ext?.isMobileValidation ? localizeDigits(value) : numberText(value)
    case T.USER:
      return commaText(readUserIds(value).map(personName))
    case T.TABLE: {
      const columns = new Map(readElements(element.schema).map((column) => [column.tag, column]))
      const cell = ({ tag, value }: Cell) => plainAnswer(columns.get(tag) ?? { type: T.EDITTEXT_TEXT_SINGLELINE }, value)
      return readRows(value)
        .map((row) => commaText(row.map(cell)))
        .join('\n')
    }
    case T.COUNTRY_DIVISION:
    case T.CASCADE:
    case T.LOCATION:
      return null
    default:
      return FILE_TYPES.includes(element.type) ? null : value
  }
}

/** What somebody has answered anew, each with its question. Of a longer text those lines that are new. */
export function answerWords(elements: readonly FormElement[], to: readonly Cell[], from: readonly Cell[]): string {
  const byTag = new Map(elements.map((element) => [element.tag, element]))
  const before = new Map(from.map(({ tag, value }) => [tag, value]))
  return to
    .flatMap(({ tag, value }) => {
      const was = before.get(tag) ?? ''
      if (value === was) return []
      const element = byTag.get(tag) ?? { type: T.EDITTEXT_TEXT_SINGLELINE, title: '' }
      const news = newLines(plainAnswer(element, value), plainAnswer(element, was))
      return news ? answered(element.title ?? '', news) : (element.title ?? [])
    })
    .join('\n')
}

/** What somebody has filled in, each answer with its question. */
export function filledIn(elements: readonly FormElement[], given: Readonly<Record<string, FieldValue>>): string {
  const answers = elements.flatMap(({ tag, type }) => (given[tag]?.length ? { tag, value: toStoredValue(given[tag], type) } : []))
  const offered = elements.map(({ tag, defaultValue: value = '' }) => ({ tag, value }))
  return answerWords(elements, answers, offered)
}
