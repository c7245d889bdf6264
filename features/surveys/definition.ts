import { useMemo } from 'react'
import type { JsGroup } from '../../api'
import { writeJson } from '../../api/exact-json'
import { flag } from '../../api/read'
import { type Field, members, rows } from '../../app/features/fields'
import { minutes, moment } from '../../app/features/plain-items'
import { amendSetting, type Change, named, type Whole } from '../../app/features/settings'
import { setting } from '../../app/peers/group'
import { numberText } from '../../app/texts'
import { choicesOf, type WithChoices } from '../../ui/elements/form/choices'
import { isRecord, readJson } from '../../ui/elements/form/element'

/** Numbers that stored surveys use. */
export const QuestionType = { POINT: 0, MULTIPLE_CHOICE: 1, YES_NO: 2, EXPLANATION: 3 } as const

export interface Question extends WithChoices {
  readonly id: string
  readonly q_type: number
  readonly title: string
  readonly isRequired: boolean
  readonly sort_key: number
}

/** What stands before the first question, and after the last. */
export interface SurveyPage {
  readonly desc?: string
  /** The message that carries its picture. */
  readonly f_id?: string
}

/** A survey as its group's settings hold it. */
export interface Survey {
  readonly questions: readonly Question[]
  readonly start_page: SurveyPage
  readonly finish_page: SurveyPage
  /** In minutes; 0 for as long as it takes. */
  readonly duration_limit: number
  /** How many may answer; 0 for everybody. */
  readonly submission_limit: number
  /** Against its name it says that members may take part. */
  readonly disabled: boolean
  /** Epoch milliseconds. */
  readonly start_time: number | null
  readonly end_time: number | null
}

const wholeNumber = (value: unknown): number => Math.max(0, Math.floor(Number(value ?? 0)) || 0)
const time = (value: unknown): number | null => wholeNumber(value) || null

function readPage(value: unknown): SurveyPage {
  if (!isRecord(value)) return {}
  const { desc, f_id, ...others } = value
  return { ...others, ...(desc ? { desc: String(desc) } : {}), ...(f_id ? { f_id: String(f_id) } : {}) }
}

function readQuestion(value: unknown): Question[] {
  if (!isRecord(value) || value.id === undefined) return []
  const question = { id: String(value.id), q_type: wholeNumber(value.q_type), title: String(value.title ?? '') }
  return [{ ...value, ...question, isRequired: flag(value.isRequired), sort_key: Number(value.sort_key) || 0, ...choicesOf(value) }]
}

export function readSurvey(text: unknown): Survey {
  const stored = readJson(text, {})
  const held = isRecord(stored) ? stored : {}
  return {
    questions: (Array.isArray(held.questions) ? held.questions : []).flatMap(readQuestion),
    start_page: readPage(held.start_page),
    finish_page: readPage(held.finish_page),
    duration_limit: wholeNumber(held.duration_limit),
    submission_limit: wholeNumber(held.submission_limit),
    disabled: flag(held.disabled ?? true),
    start_time: time(held.start_time),
    end_time: time(held.end_time),
  }
}

export function useSurveySchema(group: Pick<JsGroup, 'ext'> | null): Survey {
  const text = setting(group, 'meta-schema')
  return useMemo(() => readSurvey(text), [text])
}

const lists = { questions: rows('id', { choices: rows('id'), former_choices: rows('id') }), start_page: members(), finish_page: members() }
// Surveys are plain data, as they are stored.
const survey = members(lists) as unknown as Field<Survey>
/** A time that was taken away is none. */
const NO_TIMES = { start_time: null, end_time: null }

/** How several administrators change one survey: each question, choice and page by itself. */
export const SURVEY: Whole<Survey> = {
  key: 'meta-schema',
  field: { ...survey, apply: (...change) => ({ ...NO_TIMES, ...survey.apply(...change) }) },
  read(text) {
    const stored = readJson(text, {})
    // With what this version of the program doesn't know.
    return { ...(isRecord(stored) && stored), ...readSurvey(text) }
  },
  // Every rule is written, for programs that expect it.
  write: writeJson,
  said: {
    duration_limit: named('survey.duration', minutes),
    submission_limit: named('survey.limit', numberText),
    start_time: named('survey.startTime', moment),
    end_time: named('survey.endTime', moment),
  },
}

/** Does to the stored survey what somebody has changed. What others have saved meanwhile stays. */
export const saveSurvey = (gid: number, changes: readonly Change<Survey>[]): Promise<void> => amendSetting(gid, SURVEY, changes)

export const hasContent = ({ desc, f_id }: SurveyPage): boolean => Boolean(desc || f_id)

export type Opening = 'open' | 'notYet' | 'isOver'

export function openingOf({ start_time, end_time }: Pick<Survey, 'start_time' | 'end_time'>, now: number): Opening {
  if (start_time !== null && start_time > now) return 'notYet'
  return end_time !== null && end_time <= now ? 'isOver' : 'open'
}
