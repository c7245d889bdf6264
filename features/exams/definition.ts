import { type Json, parseLong, writeJson } from '../../api/exact-json'
import { flag } from '../../api/read'
import { type Field, members, rows } from '../../app/features/fields'
import { minutes, moment } from '../../app/features/plain-items'
import { amendSetting, type Change, named, type Whole } from '../../app/features/settings'
import { setting } from '../../app/peers/group'
import { answered, numberText } from '../../app/texts'
import { choicesOf, type WithChoices } from '../../ui/elements/form/choices'
import { type FormElement, isRecord, readElements, readJson } from '../../ui/elements/form/element'

// What an exam asks, as one text of its group's settings. Other programs read and write it too: the spelling of its keys is fixed.

export const SETTING = 'meta-schema'

export const ExamQuestionType = { DESCRIPTIVE: 0, MULTIPLE_CHOICE: 1, NUMERIC: 2, FILE: 3 } as const
export const QUESTION_TYPES = Object.entries(ExamQuestionType).map(([name, type]) => ({ name, type }))

export interface ExamQuestion extends WithChoices {
  readonly id: string
  readonly q_type: number
  readonly title: string
  /** The most points it can give. */
  readonly score: number
  readonly correct_ids: readonly string[]
  readonly sort_key: number
  /** Decimal text: the message that carries the picture. */
  readonly f_id?: string
}

export interface ExamPage {
  readonly desc: string
  readonly f_id?: string
}

export interface ExamDefinition {
  questions: readonly ExamQuestion[]
  /** The sign-up form; null where there is none. */
  signUp: readonly FormElement[] | null
  isSignUpFirst: boolean
  isShuffled: boolean
  hidesResult: boolean
  hidesSubmissions: boolean
  showsSummary: boolean
  /** In minutes; 0 for no limit. */
  durationLimit: number
  submissionLimit: number
  startTime: number | null
  endTime: number | null
  start: ExamPage
  finish: ExamPage
}

const text = (value: unknown): string => (value === null || value === undefined ? '' : String(value))
const number = (value: unknown): number => Number(value) || 0
const time = (value: unknown): number | null => number(value) || null

const toPage = (value: unknown): ExamPage => {
  const page = isRecord(value) ? value : {}
  const { f_id, ...rest } = page
  return { ...rest, desc: text(page.desc), ...(f_id ? { f_id: text(f_id) } : {}) }
}

const toQuestion = (value: Json): ExamQuestion[] => {
  if (!isRecord(value) || value.id === undefined) return []
  const question = {
    ...value,
    id: text(value.id),
    q_type: number(value.q_type),
    title: text(value.title),
    score: number(value.score),
    ...choicesOf(value),
    correct_ids: Array.isArray(value.correct_ids) ? value.correct_ids.map(text) : [],
    sort_key: number(value.sort_key),
  }
  return [value.f_id ? { ...question, f_id: text(value.f_id) } : question]
}

const storedRecord = (stored: string | undefined): Record<string, unknown> => {
  const value = readJson(stored, {})
  return isRecord(value) ? value : {}
}

export function readDefinition(stored: string | undefined): ExamDefinition {
  const all = storedRecord(stored)
  const { info_schema, questions } = all
  return {
    questions: Array.isArray(questions) ? questions.flatMap(toQuestion) : [],
    signUp: info_schema === undefined || info_schema === null ? null : readElements(writeJson(info_schema)),
    isSignUpFirst: flag(all.is_info_first ?? true),
    isShuffled: flag(all.random_question_order),
    hidesResult: flag(all.deny_finish_result),
    hidesSubmissions: flag(all.deny_submission_result),
    showsSummary: flag(all.show_summary_report ?? true),
    durationLimit: number(all.duration_limit),
    submissionLimit: number(all.submission_limit),
    startTime: time(all.start_time),
    endTime: time(all.end_time),
    start: toPage(all.start_page),
    finish: toPage(all.finish_page),
  }
}

export const definitionOf = (group: Parameters<typeof setting>[0]): ExamDefinition => readDefinition(setting(group, SETTING))

/** Ids are written as plain digits. One that is no number stays as it was. */
const id = (rid: string | undefined) => (rid === undefined ? undefined : (parseLong(rid) ?? rid))
const writePage = ({ desc, f_id, ...rest }: ExamPage) => {
  const page = { ...(f_id && { f_id: id(f_id) }), ...((f_id || desc) && { desc }), ...rest }
  return Object.keys(page).length > 0 ? page : undefined
}

/** The text to store. What an earlier one holds besides, and this program doesn't know, stays in it. */
export function writeDefinition(definition: ExamDefinition, stored?: string): string {
  const { questions, signUp } = definition
  const known = {
    deny_finish_result: definition.hidesResult,
    deny_submission_result: definition.hidesSubmissions,
    duration_limit: definition.durationLimit,
    is_info_first: definition.isSignUpFirst,
    submission_limit: definition.submissionLimit,
    random_question_order: definition.isShuffled,
    show_summary_report: definition.showsSummary,
    questions: questions.length > 0 ? questions.map((question) => ({ ...question, f_id: id(question.f_id) })) : undefined,
    info_schema: signUp && signUp.length > 0 ? signUp : undefined,
    start_page: writePage(definition.start),
    finish_page: writePage(definition.finish),
    start_time: definition.startTime ?? undefined,
    end_time: definition.endTime ?? undefined,
  }
  const unknown = Object.entries(storedRecord(stored)).filter(([name]) => !(name in known))
  return writeJson({ ...known, ...Object.fromEntries(unknown) })
}

const lists = {
  questions: rows('id', { choices: rows('id'), former_choices: rows('id') }),
  signUp: rows('tag'),
  start: members(),
  finish: members(),
}
// Definitions are plain data.
const definition = members(lists) as unknown as Field<ExamDefinition>
/** A time that was taken away is none. */
const NO_TIMES = { startTime: null, endTime: null }

/** How several administrators change one exam: each question, choice, element and page by itself. */
export const EXAM: Whole<ExamDefinition> = {
  key: SETTING,
  field: { ...definition, apply: (...change) => ({ ...NO_TIMES, ...definition.apply(...change) }) },
  read: readDefinition,
  write: writeDefinition,
  said: {
    score: (points: number, title) => answered(title, numberText(points)),
    correct_ids: (_, title) => title,
    durationLimit: named('exam.settings.duration.label', minutes),
    submissionLimit: named('exam.settings.submissionLimit', numberText),
    startTime: named('modals.examCorrection.startDateLabel', moment),
    endTime: named('modals.examCorrection.endDateLabel', moment),
  },
}

/** Does to the stored exam what somebody has changed. What others have saved meanwhile stays. */
export const saveDefinition = (gid: number, changes: readonly Change<ExamDefinition>[]): Promise<void> => amendSetting(gid, EXAM, changes)

/** The pictures that were taken away from a page, without those that something else in the exam still shows. */
export function picturesGone(before: ExamDefinition, { start, finish, questions }: ExamDefinition): string[] {
  const shown = new Set([start, finish, ...questions].map(({ f_id }) => f_id))
  const removed = [!start.f_id && before.start.f_id, !finish.f_id && before.finish.f_id]
  return [...new Set(removed.flatMap((id) => (id && !shown.has(id) ? id : [])))]
}

export const isAllChoices = (questions: readonly ExamQuestion[]): boolean =>
  questions.every(({ q_type }) => q_type === ExamQuestionType.MULTIPLE_CHOICE)

/** Whether participants see their marks at the end. What they wrote in their own words somebody has to read first. */
export const showsResult = ({ hidesResult, questions }: ExamDefinition): boolean => !hidesResult && isAllChoices(questions)

export type PageName = 'startPage' | 'signUpPage' | 'examTakePage' | 'resultPage' | 'finishPage'

export function pagesOf(definition: ExamDefinition): PageName[] {
  const { signUp, isSignUpFirst } = definition
  const pages: (PageName | false)[] = [
    'startPage',
    signUp !== null && isSignUpFirst && 'signUpPage',
    'examTakePage',
    signUp !== null && !isSignUpFirst && 'signUpPage',
    showsResult(definition) && 'resultPage',
    'finishPage',
  ]
  return pages.filter((page) => page !== false)
}

/** Whether a sheet still lacks the form that comes after the questions. */
export const isSignUpMissing = ({ signUp, isSignUpFirst }: ExamDefinition, { hasSignedUp }: { hasSignedUp: boolean }): boolean =>
  signUp !== null && !isSignUpFirst && !hasSignedUp

/** Numbers from 0 up to 1 that look random and follow from the seed (xorshift, which can't begin with 0). */
function randomOf(seed: number): () => number {
  let state = seed || 1
  return () => {
    state ^= state << 13
    state ^= state >>> 17
    state ^= state << 5
    return (state >>> 0) / 2 ** 32
  }
}

/** In any order, each as likely as the other, where the exam asks for it. An attempt keeps its own, on every device. */
export function questionOrder({ questions, isShuffled }: ExamDefinition, rid: string): readonly ExamQuestion[] {
  if (!isShuffled || !isAllChoices(questions)) return questions
  const random = randomOf(Number(BigInt.asIntN(32, BigInt(rid))))
  const order = [...questions]
  for (let last = order.length - 1; last > 0; last--) {
    const at = Math.floor(random() * (last + 1))
    ;[order[last], order[at]] = [order[at]!, order[last]!]
  }
  return order
}

type Times = Pick<ExamDefinition, 'startTime' | 'endTime'>

const ERRORS = 'modals.examCorrection.errors'

/**
 * Why the times of an exam can't be saved as they were typed. Participants may have relied on the stored end; whoever takes it away and
 * sets another (`isEndNew`) means that.
 */
export function timeProblems(
  stored: Times,
  { startTime, endTime }: Times,
  isEndNew: boolean,
  now: number,
): { startTime?: string; endTime?: string } {
  const hasNewStart = startTime !== null && startTime !== stored.startTime
  const hasNewEnd = endTime !== null && endTime !== stored.endTime
  const isUnderWay = stored.startTime !== null && stored.startTime < now && (stored.endTime === null || now < stored.endTime)
  if (hasNewStart && isUnderWay) return { startTime: `${ERRORS}.changeStartTime` }
  if (startTime !== null && endTime !== null && endTime <= startTime) {
    if (hasNewEnd) return { endTime: `${ERRORS}.endTime` }
    if (hasNewStart) return { startTime: `${ERRORS}.startTime` }
  }
  return hasNewEnd && !isEndNew && endTime < (stored.endTime ?? 0) ? { endTime: `${ERRORS}.decreaseEndTime` } : {}
}
