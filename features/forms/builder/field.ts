/*
 * Turns a stored form element into a flat draft of editor inputs and back, and checks the draft in
 * between. `toDraft` fills the inputs, `problemsOf` names those that need correcting, and
 * `toElement` lays the draft over the element it came from. One table, `USED`, says which inputs
 * count for a type, and both the check and the way back ask it through `isUsed`. `toElement`
 * checks nothing itself, so a draft with problems has to be held back before it gets there.
 */
import { isByAdmins } from '../../../api/form-answers'
import { isWebPage } from '../../../app/host'
import { compileFormula, type DisplayConditions, readConditions } from '../../../ui/elements/form/conditions'
import {
  type DivisionDisplay,
  type DivisionLevel,
  FILE_TYPES,
  type FieldValue,
  type FormElement,
  type FormElementExt,
  GUIDE_TYPES,
  generateElementTag,
  isValidCode,
  NO,
  NO_DEFAULT_VALUE_TYPES,
  parseStoredValue,
  readCascadeLevels,
  readDisplay,
  readElements,
  FormFieldType as T,
  toStoredValue,
  YES,
} from '../../../ui/elements/form/element'
import { limitOf } from '../../../ui/elements/form/rules'
import { stripAlpha } from '../../../ui/kit/theme/color'

/** An element as its editor shows it. Null stands for a limit that is switched off. */
export interface FieldDraft {
  type: number
  title: string
  hint: string
  code: string
  /**
   * Null when the element has no colour; otherwise without its alpha part.
   */
  color: string | null
  required: boolean
  readOnly: boolean
  inSummary: boolean
  forAdmin: boolean
  /**
   * Has an effect together with `forAdmin` alone: `toElement` drops it when that is off.
   */
  forUser: boolean
  defaultValue: FieldValue
  /** One to a line. */
  options: string
  display: DivisionDisplay
  conditions: DisplayConditions
  validationUrl: string
  /**
   * The fields of a table, which the element stores as JSON in its `schema`.
   */
  columns: readonly FormElement[]
  /**
   * Limits are kept as typed, so that half-finished or wrong input can stay on screen and be
   * reported by `problemsOf`.
   */
  minValidation: string | null
  maxValidation: string | null
  regexValidation: string | null
  /**
   * The element stores bytes, as `fileSizeLimit`. Converted in both directions with `MEGABYTE`.
   */
  megabytes: string | null
  durationLimit: string | null
  maxFileCount: string | null
  maxUserCount: string | null
  mask: string | null
  hideChar: boolean
  isMobileValidation: boolean
  /** Separated by commas. */
  allowedTypes: string
  autoCompleteUrl: string
  autoCompleteHeaders: string
  fetchURL: string
  dataVersionHeaderKey: string
  /**
   * Names of the levels, one to a line. They are stored as a JSON list of objects with a `name`.
   */
  cascadeLevels: string
  photoContent: string
  videoContent: string
  seed: string
  step: string
}

/**
 * 1024 * 1024 bytes.
 */
const MEGABYTE = 1_048_576
const TEXTS: readonly number[] = [T.EDITTEXT_TEXT_SINGLELINE, T.EDITTEXT_TEXT_MULTILINE, T.EDITTEXT_NUMBER]
/**
 * The inputs of a single line. A pattern, hidden characters and the mobile check are offered for
 * these and not for text of several lines.
 */
const LINES: readonly number[] = [T.EDITTEXT_TEXT_SINGLELINE, T.EDITTEXT_NUMBER]
/**
 * Types without a hint and without the required and read-only switches.
 */
const SILENT: readonly number[] = [T.HEADER, T.NOTE, ...GUIDE_TYPES, T.IDENTIFIER]
const CHOICES: readonly number[] = [T.PICKER_SINGLE, T.PICKER_MULTI]

/**
 * Makes a test for a type from a list. With no types given it is false for every type, and
 * `allBut` would be true.
 */
const only =
  (...types: readonly number[]) =>
  (type: number) =>
    types.includes(type)
const allBut =
  (...types: readonly number[]) =>
  (type: number) =>
    !types.includes(type)

/** Which types an input of the editor belongs to. Only those inputs are shown, checked and kept. */
export const USED: { readonly [Name in keyof FieldDraft]?: (type: number) => boolean } = {
  title: allBut(...GUIDE_TYPES),
  hint: allBut(...SILENT),
  code: allBut(...GUIDE_TYPES),
  color: only(T.NOTE),
  required: allBut(...SILENT),
  readOnly: allBut(...SILENT),
  inSummary: allBut(T.HEADER, T.LOCATION, T.NOTE, T.TABLE, ...FILE_TYPES, ...GUIDE_TYPES),
  defaultValue: allBut(...NO_DEFAULT_VALUE_TYPES, T.IDENTIFIER),
  options: only(...CHOICES),
  display: only(T.COUNTRY_DIVISION),
  conditions: allBut(...GUIDE_TYPES),
  validationUrl: allBut(...TEXTS, ...SILENT),
  columns: only(T.TABLE),
  minValidation: only(...TEXTS),
  maxValidation: only(...TEXTS),
  regexValidation: only(...LINES),
  megabytes: only(...FILE_TYPES),
  durationLimit: only(T.VIDEO),
  maxFileCount: only(...FILE_TYPES),
  maxUserCount: only(T.USER),
  mask: only(T.EDITTEXT_TEXT_SINGLELINE),
  hideChar: only(...LINES),
  isMobileValidation: only(...LINES),
  allowedTypes: only(...FILE_TYPES),
  autoCompleteUrl: only(...TEXTS),
  autoCompleteHeaders: only(...TEXTS),
  fetchURL: only(T.CASCADE),
  dataVersionHeaderKey: only(T.CASCADE),
  cascadeLevels: only(T.CASCADE),
  photoContent: only(T.PHOTO_GUIDE),
  videoContent: only(T.VIDEO_GUIDE),
  seed: only(T.IDENTIFIER),
  step: only(T.IDENTIFIER),
}

/**
 * An input that has no entry in `USED` belongs to every type: `type`, `forAdmin` and `forUser`.
 */
export const isUsed = (name: keyof FieldDraft, type: number): boolean => USED[name]?.(type) ?? true

/**
 * Without an element this gives the draft of a new field: a single line of text, with its limits
 * off. Each missing value gets the default its input needs, and `toElement` leaves such empty
 * values out again.
 */
export function toDraft(element: Partial<FormElement> = {}): FieldDraft {
  const { type = T.EDITTEXT_TEXT_SINGLELINE, ext = {} } = element
  // Keeps null apart from an empty text: null is a limit switched off, '' one switched on with
  // nothing typed yet. Numbers become text, so 0 gives '0' and not null.
  const optional = (value: unknown) => (value === undefined || value === null ? null : String(value))
  // The size is rounded to three decimals, and `Number` then takes off the zeros at the end:
  // 1572864 bytes give '1.500' and so '1.5'. The guide and address texts fall back to '', while
  // seed and step start at '0' and '1'.
  return {
    type,
    title: element.title ?? '',
    hint: element.hint ?? '',
    code: element.code ?? '',
    color: element.color ? stripAlpha(element.color) : null,
    required: element.required === true,
    readOnly: element.readOnly === true,
    inSummary: element.inSummary === true,
    forAdmin: isByAdmins(element),
    forUser: element.readOnlyForNonAdmins === true,
    defaultValue: parseStoredValue(element.defaultValue, { type, ...(element.options && { options: element.options }) }),
    options: (element.options ?? []).join('\n'),
    display: readDisplay(element),
    conditions: readConditions(element.displayConditions),
    validationUrl: element.validationUrl ?? '',
    columns: readElements(element.schema),
    minValidation: optional(ext.minValidation),
    maxValidation: optional(ext.maxValidation),
    regexValidation: optional(ext.regexValidation),
    megabytes: ext.fileSizeLimit === undefined ? null : String(Number((Number(ext.fileSizeLimit) / MEGABYTE).toFixed(3))),
    durationLimit: optional(ext.durationLimit),
    maxFileCount: optional(ext.maxFileCount),
    maxUserCount: optional(ext.maxUserCount),
    mask: optional(ext.mask),
    hideChar: ext.hideChar === true,
    isMobileValidation: ext.isMobileValidation === true,
    allowedTypes: ext.allowedTypes ?? '',
    autoCompleteUrl: ext.autoCompleteUrl ?? '',
    autoCompleteHeaders: Object.entries(ext.autoCompleteHeaders ?? {})
      .map(([name, value]) => `${name}: ${value}`)
      .join('\n'),
    fetchURL: ext.fetchURL ?? '',
    dataVersionHeaderKey: ext.dataVersionHeaderKey ?? '',
    cascadeLevels: readCascadeLevels(element)
      .map(({ name }) => name)
      .join('\n'),
    photoContent: ext.photoContent ?? '',
    videoContent: ext.videoContent ?? '',
    seed: optional(ext.seed) ?? '0',
    step: optional(ext.step) ?? '1',
  }
}

/** Lines of a text, each once and none empty. */
export const linesOf = (text: string): string[] => [...new Set(text.trim().split('\n'))].filter((line) => line.trim() !== '')

/** "name: value" to a line. Only the first colon parts them, since values may hold addresses. */
export const readHeaders = (text: string): Record<string, string> =>
  Object.fromEntries(
    linesOf(text).flatMap((line) => {
      // 'Authorization: Bearer a:b' is cut at 13, which gives 'Authorization' and 'Bearer a:b'. If
      // a name comes twice, the later line wins.
      const at = line.indexOf(':')
      // -1 is a line without a colon and 0 one without a name. Both are left out silently.
      return at > 0 ? [[line.slice(0, at).trim(), line.slice(at + 1).trim()]] : []
    }),
  )

/**
 * `RegExp` throws on a pattern it can't read, such as '('. An empty pattern would compile and
 * match everything, so it is turned down separately.
 */
const isPattern = (text: string): boolean => {
  try {
    return text !== '' && Boolean(new RegExp(text))
  } catch {
    return false
  }
}

/**
 * An input that is fine has no key, so an empty object means that the draft can be saved.
 */
export type DraftProblems = { readonly [Name in keyof FieldDraft]?: string }

/** What keeps an element from being saved, by input; texts of the interface. */
export function problemsOf(draft: FieldDraft, others: readonly Pick<FormElement, 'code'>[]): DraftProblems {
  const required = 'yupValidation.required'
  const positive = 'yupValidation.positive'
  // A limit that is off is fine. One that is on must be a number `limitOf` accepts, so an empty
  // text or '0' is a problem.
  const isLimit = (text: string | null) => text === null || limitOf(text) !== null
  // For addresses that may be left out. `fetchURL` below doesn't use this, since a cascade can't
  // do without its address.
  const isAddress = (text: string) => text === '' || isWebPage(text)
  const { minValidation: least, maxValidation: most } = draft
  // Every check runs whatever the type is, so many find something in inputs that aren't shown. The
  // filter at the end takes those out. The two limits are compared as numbers, because as texts
  // '10' would come before '9'. Equal limits pass; 5 and 3 are reported at the maximum. A blank
  // formula is no problem, as it means that there are no conditions.
  const found: { [Name in keyof FieldDraft]?: string | false } = {
    title: draft.title.trim() === '' && required,
    code: (!isValidCode(draft.code) || (draft.code !== '' && others.some(({ code }) => code === draft.code))) && 'formValidation.invalid',
    options: linesOf(draft.options).length < 2 && 'modals.formFieldAddOrUpdate.optionsHint',
    columns: draft.columns.length === 0 && required,
    photoContent: draft.photoContent === '' && required,
    videoContent: draft.videoContent === '' && required,
    seed: !/^\d+$/.test(draft.seed) && 'yupValidation.number',
    step: !limitOf(draft.step) && positive,
    minValidation: !isLimit(least) && positive,
    maxValidation: (!isLimit(most) || (least !== null && most !== null && Number(most) < Number(least))) && positive,
    regexValidation: draft.regexValidation !== null && !isPattern(draft.regexValidation) && 'formValidation.invalid',
    megabytes: !isLimit(draft.megabytes) && positive,
    durationLimit: !isLimit(draft.durationLimit) && positive,
    maxFileCount: !isLimit(draft.maxFileCount) && positive,
    maxUserCount: !isLimit(draft.maxUserCount) && positive,
    mask: draft.mask === '' && required,
    validationUrl: !isAddress(draft.validationUrl) && 'yupValidation.url',
    autoCompleteUrl: !isAddress(draft.autoCompleteUrl) && 'yupValidation.url',
    fetchURL: !isWebPage(draft.fetchURL) && 'yupValidation.url',
    dataVersionHeaderKey: draft.dataVersionHeaderKey === '' && required,
    cascadeLevels: linesOf(draft.cascadeLevels).length === 0 && required,
    conditions:
      draft.conditions.formula.trim() !== '' &&
      !compileFormula(draft.conditions.formula) &&
      'modals.formFieldDisplayConditions.formulaEditor.invalidFormula',
  }
  // Drops the checks that gave false, and the problems of inputs the type doesn't have. A header
  // with the pattern '(' is therefore fine.
  return Object.fromEntries(Object.entries(found).filter(([name, problem]) => problem && isUsed(name as keyof FieldDraft, draft.type)))
}

/** The draft as an element. What the editor doesn't know of the one before stays. */
export function toElement(draft: FieldDraft, before: Partial<FormElement>, tags: Iterable<string>): FormElement {
  // The type of the draft decides, not the one of `before`: when the type is changed, inputs of
  // the old type are left out even if they still hold text.
  const { type } = draft
  // Gives undefined for an unused or empty input, and `withoutGaps` later removes the key. The
  // text '0' is kept, which a seed needs. An empty list or object counts as a value here, so
  // callers have to test for that themselves, as with the headers.
  const kept = <Value>(name: keyof FieldDraft, value: Value | null | undefined | false | ''): Value | undefined =>
    isUsed(name, type) && value !== null && value !== undefined && value !== false && value !== '' ? value : undefined
  // The pair may be written as one choice but is stored as two types: 'PNG,JPG/JPEG' becomes
  // 'PNG,JPG,JPEG'.
  const allowed = draft.allowedTypes.replaceAll('JPG/JPEG', 'JPG,JPEG')
  const headers = readHeaders(draft.autoCompleteHeaders)
  // The old `ext` comes first, so keys unknown to the editor survive. Each known key is then
  // written even when it is undefined. Leaving it out instead would bring back the old value of a
  // limit that was just switched off. Sizes are rounded to whole bytes: '1.5' gives 1572864.
  const ext: { [Name in keyof FormElementExt]: FormElementExt[Name] | undefined } = {
    ...before.ext,
    minValidation: kept('minValidation', draft.minValidation),
    maxValidation: kept('maxValidation', draft.maxValidation),
    regexValidation: kept('regexValidation', draft.regexValidation),
    fileSizeLimit: kept('megabytes', draft.megabytes && String(Math.round(Number(draft.megabytes) * MEGABYTE))),
    durationLimit: kept('durationLimit', draft.durationLimit),
    maxFileCount: kept('maxFileCount', draft.maxFileCount),
    maxUserCount: kept('maxUserCount', draft.maxUserCount),
    mask: kept('mask', draft.mask),
    hideChar: kept('hideChar', draft.hideChar),
    isMobileValidation: kept('isMobileValidation', draft.isMobileValidation),
    allowedTypes: kept('allowedTypes', allowed),
    autoCompleteUrl: kept('autoCompleteUrl', draft.autoCompleteUrl),
    autoCompleteHeaders: kept('autoCompleteHeaders', Object.keys(headers).length > 0 && headers),
    fetchURL: kept('fetchURL', draft.fetchURL),
    dataVersionHeaderKey: kept('dataVersionHeaderKey', draft.dataVersionHeaderKey),
    cascadeLevels: kept('cascadeLevels', JSON.stringify(linesOf(draft.cascadeLevels).map((name) => ({ name })))),
    photoContent: kept('photoContent', draft.photoContent),
    videoContent: kept('videoContent', draft.videoContent),
    seed: kept('seed', draft.seed),
    step: kept('step', draft.step),
  }
  // If nothing is left, the element gets no `ext` at all rather than an empty one.
  const hasExt = Object.values(ext).some((value) => value !== undefined)
  // Built like `ext`: the old element first, then each known key over it. An existing tag stays,
  // since conditions refer to fields by tag. Guides have no title input, so theirs is taken from
  // `before`. Conditions are stored if their formula isn't blank. The validation headers have no
  // input either; they stay as they were and go when the address is emptied.
  const element: { [Name in keyof FormElement]: FormElement[Name] | undefined } = {
    ...before,
    tag: before.tag ?? generateElementTag(tags),
    type,
    title: isUsed('title', type) ? draft.title : before.title,
    hint: kept('hint', draft.hint),
    code: kept('code', draft.code),
    color: draft.color ?? undefined,
    defaultValue: kept('defaultValue', toStoredValue(draft.defaultValue, type)),
    required: kept('required', draft.required),
    readOnly: kept('readOnly', draft.readOnly),
    inSummary: kept('inSummary', draft.inSummary),
    forAdmin: draft.forAdmin || undefined,
    readOnlyForNonAdmins: (draft.forAdmin && draft.forUser) || undefined,
    options: kept('options', linesOf(draft.options)),
    positiveText: type === T.SWITCH ? YES : undefined,
    negativeText: type === T.SWITCH ? NO : undefined,
    display: kept('display', JSON.stringify(draft.display)),
    displayConditions: kept('conditions', draft.conditions.formula.trim() !== '' && JSON.stringify(draft.conditions)),
    schema: kept('columns', JSON.stringify(draft.columns)),
    validationUrl: kept('validationUrl', draft.validationUrl),
    validationHeaders: draft.validationUrl ? before.validationHeaders : undefined,
    ext: hasExt ? (withoutGaps(ext) as FormElementExt) : undefined,
  }
  // Takes out the keys that were set to undefined above, so that the element has no trace of
  // unused inputs.
  return withoutGaps(element) as unknown as FormElement
}

/**
 * Looks at the top level alone and removes nothing but undefined; null, false and '' stay. That is
 * why `ext` is passed through it separately.
 */
const withoutGaps = (record: object) => Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined))

/** Divisions hang together: a deeper one needs those above it. */
export function toggleDivision(display: DivisionDisplay, level: DivisionLevel, isOn: boolean): DivisionDisplay {
  // Country and province are on in every result built from this. The deeper levels are off unless
  // a case below carries them over.
  const base = { country: true, province: true, township: false, district: false, city: false, village: false }
  const { district, city, village } = display
  switch (level) {
    case 'township':
      // Switched off, this leaves the base alone: district, city and village go with the township.
      return { ...base, township: isOn }
    case 'district':
      // The village isn't carried over, so it goes when its district is switched off. The city
      // doesn't depend on the district and stays.
      return { ...base, township: true, district: isOn, city }
    case 'city':
      // Nothing hangs on the city, so district and village stay as they are in both directions.
      return { ...base, township: true, city: isOn, district, village }
    case 'village':
      // Switching the village on brings the district along. Switching it off leaves the district
      // on.
      return { ...base, township: true, district: true, city, village: isOn }
    default:
      // Any other level can't be switched, and the same object comes back unchanged.
      return display
  }
}
