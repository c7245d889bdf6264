import { latinDigits } from '../../../app/texts'
import { isForeignPhone } from '../foreign-phone'
import {
  FILE_TYPES,
  type FieldValue,
  type FileAnswer,
  type FormElement,
  isLost,
  readCascadeLevels,
  readElements,
  readList,
  readRows,
  readUserIds,
  FormFieldType as T,
  typesFor,
} from './element'
import { compilePattern } from './pattern'

/** What is wrong with an answer: a text of the interface and its values. */
export interface Problem {
  id: string
  values?: Record<string, string | number>
}

export const PHOTO_ENDINGS = ['TIF', 'TIFF', 'BMP', 'JPG', 'JPEG', 'GIF', 'PNG', 'EPS', 'WEBP', 'HEIF', 'SVG', 'RAW']
const VIDEO_ENDINGS = ['MP4', 'MOV', 'WMV', 'AVI', 'MKV', 'WEBM', 'FLV', 'MTS', 'MPEG', 'mpg', 'MPEG-4', 'AVCHD']
export const DEFAULT_ENDINGS: Readonly<Record<number, readonly string[]>> = { [T.PHOTO]: PHOTO_ENDINGS, [T.VIDEO]: VIDEO_ENDINGS }

const MEGABYTE = 1_048_576
const MOBILE = /(989|09)[0-9]{9}$/
const REQUIRED: Problem = { id: 'formValidation.isRequired' }

/** A number that a form's author set; none for 0 and for what is no number. */
export const limitOf = (text: unknown): number | null => {
  const number = Number.parseFloat(String(text ?? ''))
  return number > 0 ? number : null
}

const endingsIn = (text: string): string[] =>
  text
    .split(',')
    .map((ending) => ending.trim().replace(/^\./, ''))
    .filter(Boolean)

/** File name endings that a field takes, without their dots; none when it takes every file. */
export function allowedEndings({ type, ext }: Pick<FormElement, 'type' | 'ext'>): readonly string[] {
  const own = endingsIn(ext?.allowedTypes ?? '')
  return own.length > 0 ? own : (DEFAULT_ENDINGS[type] ?? [])
}

/** How many characters a mask asks for: a backslash only guards the next one. */
export const maskLength = (mask: string): number => mask.length - mask.split('\\').length + 1

/** Nobody could answer the others, nor a kind that came later: another program may call them required all the same. */
const FILLED = typesFor('filled')

export const hasNothing = (value: FieldValue) => value === null || value.length === 0 || value === '[]'

/**
 * Whether nobody can answer it: a choice without options, a table without columns. What has a code may get its options from the address that
 * checks the form.
 */
export function offersNothing({ type, code, options, schema }: FormElement): boolean {
  if (type === T.TABLE) return readElements(schema).length === 0
  return (type === T.PICKER_SINGLE || type === T.PICKER_MULTI) && !code && !options?.length
}

/** What is wrong with an answer; null when nothing is. An empty one is only wrong where an answer is required. */
export function problemOf(element: FormElement, value: FieldValue): Problem | null {
  if (!FILLED.includes(element.type)) return null
  if (FILE_TYPES.includes(element.type)) return problemOfFiles(element, value)
  if (element.type === T.COUNTRY_DIVISION) return element.required && readList(value).filter(Boolean).length < 2 ? REQUIRED : null
  if (hasNothing(value)) {
    if (!element.required || offersNothing(element)) return null
    return element.type === T.TABLE ? { id: 'formValidation.fillTable' } : REQUIRED
  }
  switch (element.type) {
    case T.EDITTEXT_TEXT_SINGLELINE:
    case T.EDITTEXT_TEXT_MULTILINE:
    case T.EDITTEXT_NUMBER:
      return problemOfText(element, String(value))
    case T.TABLE:
      return element.required && readRows(value).length === 0 ? { id: 'formValidation.fillTable' } : null
    case T.CASCADE:
      return readList(value).length > readCascadeLevels(element).length ? REQUIRED : null
    case T.USER: {
      const most = limitOf(element.ext?.maxUserCount)
      return most && readUserIds(value).length > most ? { id: 'modals.formSubmissions.limitSelectUser', values: { count: most } } : null
    }
    default:
      return null
  }
}

function problemOfText({ type, ext = {} }: FormElement, text: string): Problem | null {
  const isNumber = type === T.EDITTEXT_NUMBER
  if (isNumber && !/^\d*(\.\d+)?$/.test(text)) return { id: 'formValidation.notAValidNumber' }
  const least = limitOf(ext.minValidation)
  const most = limitOf(ext.maxValidation)
  // Of a number the digits before the point count, not how large it is.
  const length = isNumber ? text.split('.')[0]!.length : [...text].length
  if (least && length < least && (!isNumber || length > 0)) {
    return isNumber
      ? { id: 'formValidation.numberMoreDigitsThanLimit', values: { limit: least } }
      : { id: 'formValidation.textToShort', values: { min: least } }
  }
  if (most && length > most) {
    return isNumber
      ? { id: 'formValidation.numberLessDigitsThanLimit', values: { limit: most } }
      : { id: 'formValidation.textToLong', values: { max: most } }
  }
  if (type === T.EDITTEXT_TEXT_MULTILINE) return null
  if (compilePattern(ext.regexValidation)?.test(text) === false) return { id: 'formValidation.regexNotSatisfied' }
  if (ext.isMobileValidation && !MOBILE.test(text) && !isForeignPhone(text)) return { id: 'formValidation.mobileNotSatisfied' }
  if (!isNumber && ext.mask && text.length !== maskLength(ext.mask)) return { id: 'formValidation.maskError' }
  return null
}

/**
 * A text as it was typed, but in the form that the form's rules take, where they only take that: not every keyboard writes Latin digits, and
 * most people part those of a phone number.
 */
export function asAsked(element: FormElement, typed: string): string {
  const latin = latinDigits(typed)
  const forms = [typed, latin, ...(element.ext?.isMobileValidation ? [latin.replace(/[^\p{L}\d+]/gu, '')] : [])]
  return forms.find((form) => !problemOf(element, form)) ?? typed
}

/** Files that were sent before have passed already. */
function problemOfFiles(element: FormElement, value: FieldValue): Problem | null {
  const answers: readonly FileAnswer[] = value === null ? [] : typeof value === 'string' ? [value] : value
  if (answers.some(isLost)) return { id: 'formValidation.lostFile' }
  const files = answers.filter((answer) => answer instanceof File)
  const endings = allowedEndings(element).map((ending) => ending.toLowerCase())
  const endingOf = (name: string) => (name.includes('.') ? name.slice(name.lastIndexOf('.') + 1).toLowerCase() : '')
  const refused = endings.length > 0 && files.find(({ name }) => !endings.includes(endingOf(name)))
  if (refused) return { id: 'formValidation.fileType', values: { name: refused.name, allowed: allowedEndings(element).join(', ') } }
  if (answers.length === 0) return element.required ? REQUIRED : null
  const most = limitOf(element.ext?.maxFileCount)
  if (most && answers.length > most) return { id: 'formValidation.maxFileCount', values: { max: most } }
  const largest = limitOf(element.ext?.fileSizeLimit)
  if (largest && files.some(({ size }) => size > largest))
    return { id: 'formValidation.fileSizeLimit', values: { limit: Number((largest / MEGABYTE).toFixed(2)) } }
  return null
}
