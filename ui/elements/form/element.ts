import { enhancedJsonParse, type Json } from '../../../api/exact-json'
import { isForAdmins } from '../../../api/form-answers'
import { flag, isRecord } from '../../../api/read'
import { dayHere } from '../../../app/texts'

/** What a form is made of. The numbers are those that stored forms use. */
export const FormFieldType = {
  HEADER: 0,
  EDITTEXT_TEXT_SINGLELINE: 1,
  EDITTEXT_TEXT_MULTILINE: 2,
  EDITTEXT_NUMBER: 3,
  PICKER_DATE: 7,
  PICKER_TIME: 8,
  PICKER_SINGLE: 9,
  PICKER_MULTI: 10,
  SWITCH: 11,
  LOCATION: 12,
  FILE: 13,
  PHOTO: 14,
  NOTE: 15,
  QRCODE: 16,
  VIDEO: 17,
  USER: 18,
  COMPUTATION: 19,
  TABLE: 20,
  COUNTRY_DIVISION: 21,
  CASCADE: 22,
  PHOTO_GUIDE: 23,
  VIDEO_GUIDE: 24,
  USER_INFORMATION: 25,
  IDENTIFIER: 26,
} as const

const T = FormFieldType

type Type = (typeof T)[keyof typeof T]

type Use =
  /** It says something and asks nothing; a guide with a picture or a video. */
  | 'speaking'
  | 'guide'
  /** People answer it, with a file or with one of its options. */
  | 'filled'
  | 'file'
  | 'options'
  /** Its answer has a column in a spreadsheet, decides whether other fields are shown, or is told at once to an address that checks it. */
  | 'exported'
  | 'tested'
  | 'checked'
  /** The editor offers it for a form, or for a column of a table. */
  | 'offered'
  | 'column'

/** All that a type of question is good for. A new one says it here, and is drawn in `FormField`: without both nothing compiles. */
const USES: Readonly<Record<Type, readonly Use[]>> = {
  [T.HEADER]: ['speaking', 'offered'],
  [T.EDITTEXT_TEXT_SINGLELINE]: ['filled', 'exported', 'tested', 'offered', 'column'],
  [T.EDITTEXT_TEXT_MULTILINE]: ['filled', 'exported', 'tested', 'offered', 'column'],
  [T.EDITTEXT_NUMBER]: ['filled', 'exported', 'tested', 'offered', 'column'],
  [T.PICKER_DATE]: ['filled', 'exported', 'tested', 'checked', 'offered', 'column'],
  [T.PICKER_TIME]: ['filled', 'exported', 'tested', 'checked', 'offered', 'column'],
  [T.PICKER_SINGLE]: ['filled', 'options', 'exported', 'tested', 'checked', 'offered', 'column'],
  [T.PICKER_MULTI]: ['filled', 'options', 'exported', 'tested', 'checked', 'offered', 'column'],
  [T.SWITCH]: ['filled', 'exported', 'tested', 'checked', 'offered', 'column'],
  [T.LOCATION]: ['filled', 'exported', 'checked', 'offered'],
  [T.FILE]: ['filled', 'file', 'checked', 'offered'],
  [T.PHOTO]: ['filled', 'file', 'checked', 'offered', 'column'],
  [T.NOTE]: ['speaking', 'offered'],
  [T.QRCODE]: ['filled', 'exported', 'tested', 'offered'],
  [T.VIDEO]: ['filled', 'file', 'checked', 'offered'],
  [T.USER]: ['filled', 'checked', 'offered', 'column'],
  [T.COMPUTATION]: [],
  [T.TABLE]: ['filled', 'exported', 'checked', 'offered'],
  [T.COUNTRY_DIVISION]: ['filled', 'exported', 'checked', 'offered'],
  [T.CASCADE]: ['filled', 'options', 'checked', 'offered'],
  [T.PHOTO_GUIDE]: ['speaking', 'guide', 'offered'],
  [T.VIDEO_GUIDE]: ['speaking', 'guide', 'offered'],
  [T.USER_INFORMATION]: [],
  [T.IDENTIFIER]: ['exported', 'offered'],
}

/** Types by what they are good for, in their order. Of a kind that came later, and isn't known here, nothing is said. */
export const typesFor = (use: Use): readonly number[] => Object.values(T).filter((type) => USES[type].includes(use))

export const FILE_TYPES = typesFor('file')
export const GUIDE_TYPES = typesFor('guide')
export const SPEAKING_TYPES = typesFor('speaking')
export const NO_DEFAULT_VALUE_TYPES: readonly number[] = [...SPEAKING_TYPES, ...FILE_TYPES]
export const OPTION_TYPES = typesFor('options')

/** The stored words of a yes-or-no answer, whatever the language of the page. */
export const YES = 'بله'
export const NO = 'خیر'

/** One element of a form, as the group's settings hold it. What isn't known here stays when an element is changed. */
export interface FormElement {
  readonly tag: string
  readonly type: number
  readonly title?: string
  readonly hint?: string
  /** Its name towards the address that checks the answers. */
  readonly code?: string
  readonly color?: string
  readonly defaultValue?: string
  readonly required?: boolean
  readonly readOnly?: boolean
  readonly forAdmin?: boolean
  readonly readOnlyForNonAdmins?: boolean
  readonly inSummary?: boolean
  readonly pageTag?: string
  readonly options?: readonly string[]
  readonly positiveText?: string
  readonly negativeText?: string
  /** The levels that a country division asks for, as JSON. */
  readonly display?: string
  readonly displayConditions?: string
  /** The columns of a table, as JSON. */
  readonly schema?: string
  readonly validationUrl?: string
  readonly validationHeaders?: Readonly<Record<string, string>>
  readonly userExtKey?: string
  readonly ext?: FormElementExt
}

export interface FormElementExt {
  readonly minValidation?: string
  readonly maxValidation?: string
  readonly regexValidation?: string
  readonly isMobileValidation?: boolean
  readonly mask?: string
  readonly hideChar?: boolean
  readonly autoCompleteUrl?: string
  readonly autoCompleteHeaders?: Readonly<Record<string, string>>
  readonly fileSizeLimit?: string
  readonly maxFileCount?: string
  readonly durationLimit?: string
  readonly allowedTypes?: string
  readonly fetchURL?: string
  readonly dataVersionHeaderKey?: string
  readonly cascadeLevels?: string
  readonly maxUserCount?: string
  readonly photoContent?: string
  readonly videoContent?: string
  readonly seed?: string
  readonly step?: string
}

/** What is left of a picked file once its page is gone: files aren't kept, and it has to be picked again. */
export interface LostFile {
  readonly name: string
}

/** A file picked just now, or the id of the message that carries one sent before. */
export type FileAnswer = File | LostFile | string

export const isLost = (answer: FileAnswer): answer is LostFile => typeof answer !== 'string' && !(answer instanceof File)

/** Answers as a text that outlives the page; of picked files it holds the names. */
export const answersToKeep = (answers: unknown): string =>
  JSON.stringify(answers, (_, value) => (value instanceof File ? { name: value.name } : value))

/** An answer while it is being given: a text, or the list of what was chosen. */
export type FieldValue = string | readonly string[] | readonly FileAnswer[] | null

export interface Cell {
  readonly tag: string
  readonly value: string
}

export { isRecord }

/** JSON that others wrote. Numbers beyond a double's reach stay texts. */
export function readJson<Value>(text: unknown, fallback: Value): Value | Json {
  if (typeof text !== 'string' || text === '') return fallback
  try {
    return enhancedJsonParse(text) ?? fallback
  } catch {
    return fallback
  }
}

export function readList(text: unknown): readonly unknown[] {
  const list = readJson(text, [])
  return Array.isArray(list) ? list : []
}

const optionalText = (value: unknown) => (value === undefined || value === null ? undefined : String(value))

/** What is shown or taken apart as a text must be one, whatever another program keeps there; a list or record counts as nothing. */
export const withTexts = (entry: Readonly<Record<string, unknown>>, names: readonly string[]): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(entry).flatMap(([name, value]) => {
      if (!names.includes(name)) return [[name, value]]
      return value === null || typeof value === 'object' ? [] : [[name, String(value)]]
    }),
  )

/** Programs write yes and no as such, or as a text. */
export const withFlags = (entry: Readonly<Record<string, unknown>>, names: readonly string[]): Record<string, unknown> =>
  Object.fromEntries(Object.entries(entry).map(([name, value]) => [name, names.includes(name) ? flag(value) : value]))

const ELEMENT_FLAGS = ['required', 'readOnly', 'inSummary', 'forAdmin', 'readOnlyForNonAdmins']
const ELEMENT_TEXTS = [
  ...['title', 'hint', 'code', 'color', 'defaultValue', 'pageTag', 'positiveText', 'negativeText', 'display', 'displayConditions'],
  ...['schema', 'validationUrl', 'userExtKey'],
]
const EXT_TEXTS = [
  ...['minValidation', 'maxValidation', 'regexValidation', 'mask', 'autoCompleteUrl', 'fileSizeLimit', 'maxFileCount', 'durationLimit'],
  ...['allowedTypes', 'fetchURL', 'dataVersionHeaderKey', 'cascadeLevels', 'maxUserCount', 'photoContent', 'videoContent', 'seed', 'step'],
]

/** Answers stand by their tag in plain records, which know some names of their own. */
export const isTag = (tag: unknown): boolean => tag !== undefined && !(String(tag) in {})

/** The elements that a setting or a column list holds. An entry without a tag or type is no element. */
export function readElements(text: unknown): readonly FormElement[] {
  return readList(text).flatMap((entry) => {
    if (!isRecord(entry) || !isTag(entry.tag) || entry.type === undefined) return []
    const { ext, options, ...rest } = withTexts(withFlags(entry, ELEMENT_FLAGS), ELEMENT_TEXTS)
    const element = {
      ...rest,
      tag: String(entry.tag),
      type: Number(entry.type),
      ...(Array.isArray(options) && { options: options.map(String) }),
      ...(isRecord(ext) && { ext: withTexts(withFlags(ext, ['isMobileValidation', 'hideChar']), EXT_TEXTS) }),
    }
    return [element as FormElement]
  })
}

/** A tag that none of the others has. */
export function generateElementTag(tags: Iterable<string>, prefix = 'f'): string {
  const taken = new Set(tags)
  // Ten thousand tags are all there are; a longer form goes on with longer ones.
  const range = taken.size < 5000 ? 10_000 : 1e9
  for (;;) {
    const tag = `${prefix}${Math.floor(Math.random() * range)}`
    if (!taken.has(tag)) return tag
  }
}

export const isValidCode = (text: string): boolean => /^[A-Za-z0-9._-]*$/.test(text)

/** The number that a submission is known by; empty while the service hasn't counted it. */
export function identifierOf({ ext }: Pick<FormElement, 'ext'>, number: number | string | null | undefined): string {
  if (number === null || number === undefined || number === '') return ''
  return String(Number(number) * Number(ext?.step ?? 1) + Number(ext?.seed ?? 0))
}

/** What somebody sees of a filled form: some fields are for administrators alone. */
export const elementsFor = (elements: readonly FormElement[], isAdmin: boolean): readonly FormElement[] =>
  elements.filter((element) => isAdmin || !isForAdmins(element))

const SEPARATOR = ', '

/** Choices that a form doesn't offer. It may have changed since, but nobody has made more of them. */
const MOST_UNKNOWN = 100

/** Choices stand in one text. An option that holds the separator itself is found whole. */
export function splitChoices(text: string, options: readonly string[] = []): string[] {
  const longestFirst = [...options].sort((a, b) => b.length - a.length)
  const choices = new Set<string>()
  let rest = text
  // One that stands there again and again counts each time.
  for (let left = options.length + MOST_UNKNOWN; rest !== '' && left > 0; left--) {
    const option = longestFirst.find((one) => one !== '' && (rest === one || rest.startsWith(one + SEPARATOR)))
    const end = rest.indexOf(SEPARATOR)
    const choice = option ?? (end < 0 ? rest : rest.slice(0, end))
    if (choice) choices.add(choice)
    rest = rest.slice(choice.length + SEPARATOR.length)
  }
  return [...choices]
}

export const joinChoices = (choices: readonly string[]): string => choices.join(SEPARATOR)

/** The ids of file messages: a list, or as single fields of other clients write it, one id. */
export function readRids(text: string): string[] {
  const value = readJson(text, [])
  return (Array.isArray(value) ? value : [value]).filter((rid) => rid !== null && rid !== '').map(String)
}

/** A stored answer in the form in which it is edited. */
export function parseStoredValue(value: string | null | undefined, element: Pick<FormElement, 'type' | 'options'>): FieldValue {
  if (element.type === T.PICKER_MULTI) return splitChoices(value ?? '', element.options)
  if (FILE_TYPES.includes(element.type)) return readRids(value ?? '')
  return value ?? null
}

/** An answer as it is stored. Picked files must have been sent before: what is left of them is their ids. */
export function toStoredValue(value: FieldValue, type: number): string {
  if (value === null) return ''
  if (FILE_TYPES.includes(type)) return value.length === 0 ? '' : JSON.stringify(typeof value === 'string' ? [value] : value)
  if (type === T.COUNTRY_DIVISION) return JSON.stringify(readList(value).filter((id) => id !== null && id !== ''))
  return typeof value === 'string' ? value : joinChoices(value as readonly string[])
}

export const readCells = (value: unknown): readonly Cell[] =>
  (Array.isArray(value) ? value : []).flatMap((cell) =>
    isRecord(cell) && cell.tag !== undefined ? [{ tag: String(cell.tag), value: optionalText(cell.value) ?? '' }] : [],
  )

/** The rows of a table's answer. */
export const readRows = (value: FieldValue): readonly (readonly Cell[])[] => readList(value).map(readCells)

/** Whether a table says something in one of its columns. */
export const hasColumn = (table: FieldValue, column: string): boolean =>
  readRows(table)
    .flat()
    .some(({ tag, value }) => tag === column && value !== '')

/** The people of an answer: "[1, 2]". */
export const readUserIds = (value: FieldValue): number[] =>
  readList(value)
    .map(Number)
    .filter((id) => Number.isInteger(id) && id > 0)
export const writeUserIds = (ids: readonly number[]): string => `[${ids.join(', ')}]`

/** Minutes after midnight; none for a value that is no time of day. */
export function readMinutes(value: unknown): number | null {
  const minutes = value === null || value === undefined || value === '' ? Number.NaN : Number(value)
  return minutes >= 0 && minutes < 1440 ? Math.floor(minutes) : null
}

export function readTime(value: unknown): number | null {
  const time = value === null || value === undefined || value === '' ? Number.NaN : Number(value)
  return Number.isNaN(new Date(time).getTime()) ? null : time
}

/** The answer to a question for a date, as its noon here. */
export function readDay(value: unknown): number | null {
  const time = readTime(value)
  return time === null ? null : dayHere(time)
}

export const DIVISION_LEVELS = ['country', 'province', 'township', 'district', 'city', 'village'] as const
export type DivisionLevel = (typeof DIVISION_LEVELS)[number]
export type DivisionDisplay = Readonly<Record<DivisionLevel, boolean>>

export function readDisplay(element: Pick<FormElement, 'display'>): DivisionDisplay {
  const stored = readJson(element.display, {})
  const shown = isRecord(stored) ? stored : {}
  const levels = DIVISION_LEVELS.map((level, index) => [level, index < 2 || shown[level] === true])
  return Object.fromEntries(levels) as DivisionDisplay
}

export const readCascadeLevels = (element: Pick<FormElement, 'ext'>): readonly { name: string }[] =>
  readList(element.ext?.cascadeLevels).map((level) => ({ name: isRecord(level) ? (optionalText(level.name) ?? '') : String(level) }))
