/*
 * Describes how the answers of participants are stored, merged, read and timed. Changes to a sheet
 * pass through admit, which closes it once it is finished. readAnswers unpacks the stored text,
 * and RULES builds on it for the code that attempts share with other features. The default export
 * joins the storage and these rules for one group, whose survey is read from its settings.
 */
import type { JsGroup } from '../../api'
import { text } from '../../api/read'
import { serviceNow } from '../../app/account/service-time'
import { type AttemptAnswer, sheetWords } from '../../app/features/attempt'
import { type AttemptRules, followAttempts, isAnswering, startOf } from '../../app/features/attempts'
import { asText, type Data, rows, settled } from '../../app/features/fields'
import { Refusal } from '../../app/features/judge'
import { groupItems, type Item, last, long, merged, number } from '../../app/features/plain-items'
import type { JsonEnvelope } from '../../app/messages/json'
import { setting } from '../../app/peers/group'
import { isRecord, readList } from '../../ui/elements/form/element'
import { readSurvey, type Survey } from './definition'

/**
 * The answers are one text that holds rows, merged by q_id.
 */
const FIELDS = {
  start_time: last(long),
  end_time: merged(long, settled),
  status: last(number),
  answers: merged(text, asText(rows('q_id'))),
}

/** What one participant has answered. */
export type Sheet = Item<typeof FIELDS>

export const sheets = groupItems({ submission: FIELDS }, { submission: { admit } })

export const FINISHED = 1

/** It may have been finished on another device. */
function admit({ data }: JsonEnvelope, change: Data): Data | Refusal {
  // A sheet without a status gives NaN here and counts as unfinished.
  if (Number(data.status) !== FINISHED) return change
  // Late answers are refused aloud, while anything else, such as finishing twice, becomes an empty
  // change.
  return 'answers' in change ? new Refusal('survey.refused') : {}
}

/** An answer in the field that belongs to the question's type. */
export type Answer = Pick<AttemptAnswer, 'rate' | 'c_id' | 'is_yes' | 'text'>

const KNOWN: readonly string[] = ['rate', 'c_id', 'is_yes', 'text'] satisfies (keyof Answer)[]

/** By question, in the order in which they were first answered. */
export type Answers = Readonly<Record<string, Answer>>

/**
 * If a question occurs twice, the later answer counts but keeps the earlier place. The order holds
 * for ids like "q10"; JavaScript puts keys that are whole numbers first.
 */
export const readAnswers = (written: string): Answers =>
  Object.fromEntries(
    readList(written).flatMap((entry) => {
      if (!isRecord(entry) || entry.q_id === undefined) return []
      const { q_id, ...answer } = entry
      // What isn't known here is written back as it stands.
      const given = Object.entries(answer).filter(([, value]) => value !== null && value !== undefined)
      // Known values become strings, others keep their type: a rate of 3 is read as "3", but 9
      // seconds stay a number.
      return [[String(q_id), Object.fromEntries(given.map(([name, value]) => [name, KNOWN.includes(name) ? String(value) : value]))]]
    }),
  )

type Timed = Pick<Survey, 'duration_limit'>

/**
 * Null without a limit. With 30 minutes, a start at 0 gives 1,800,000.
 */
const deadlineOf = ({ duration_limit }: Timed, startTime: number): number | null =>
  duration_limit > 0 ? startTime + duration_limit * 60_000 : null

/** How many are answering whose time is up when a survey gets another duration. */
export function countEnded(before: Timed, now: Timed, all: readonly Sheet[], time: number): number {
  // No deadline counts as infinitely far, so it is never over. One that falls exactly on `time`
  // is.
  const isOver = (survey: Timed, sheet: Sheet) => (deadlineOf(survey, startOf(sheet)) ?? Number.POSITIVE_INFINITY) <= time
  return all.filter((sheet) => isAnswering(sheet) && !isOver(before, sheet) && isOver(now, sheet)).length
}

export const RULES: AttemptRules = {
  readAnswers: (stored) => Object.entries(readAnswers(stored)).map(([q_id, answer]) => ({ q_id, ...answer })),
  deadlineOf: (group, startTime) => deadlineOf(readSurvey(setting(group, 'meta-schema')), startTime),
  timeUpTextId: 'survey.timeout',
  questionsOf: (group) => readSurvey(setting(group, 'meta-schema')).questions,
  // Without an end the survey can't be over, so the general text is given.
  whyRefused: (group) =>
    serviceNow() >= (readSurvey(setting(group, 'meta-schema')).end_time ?? Infinity) ? 'survey.isOver' : 'message.notSent',
}

/** What somebody has answered, each with its question. */
function wordsIn(group: Pick<JsGroup, 'ext'>): (to: Data, from: Data) => string {
  const given = ({ answers }: Data) => RULES.readAnswers(text(answers))
  return (to, from) => sheetWords(readSurvey(setting(group, 'meta-schema')).questions, given(to), given(from))
}

export default {
  ...sheets.code,
  // Made for each group, since the words of the answers need the questions of its survey.
  rules: (group: Pick<JsGroup, 'ext'>) => ({
    submission: { ...sheets.code.rules.submission, words: wordsIn(group), whyRefused: RULES.whyRefused(group) },
  }),
  attempts: RULES,
  async process(...[database, events]: Parameters<typeof sheets.code.process>) {
    // The sheets must be stored before the attempts are followed.
    await sheets.code.process(database, events)
    followAttempts(events)
  },
}
