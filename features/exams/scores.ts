import type { Question } from '../../app/modals'
import { equal } from '../../app/state/equal'
import { rewordedIn } from '../../ui/elements/form/choices'
import { type ExamDefinition, type ExamQuestion, ExamQuestionType } from './definition'
import type { ExamAnswer, Sheet } from './sheets'

export const isCorrect = (question: ExamQuestion, answer: ExamAnswer | undefined): boolean =>
  answer?.c_id !== undefined && question.correct_ids.includes(answer.c_id)

export const answerTo = (answers: readonly ExamAnswer[], { id }: ExamQuestion): ExamAnswer | undefined =>
  answers.find(({ q_id }) => q_id === id)

/** What is asked before an exam is handed in: whoever leafs through the questions comes to the end by the same button. */
export function questionBefore(questions: readonly ExamQuestion[], answers: readonly ExamAnswer[]): Question {
  const isAnswered = ({ text, c_id, f_id }: Partial<ExamAnswer> = {}) => Boolean(text?.trim() || c_id || f_id)
  const count = questions.filter((question) => !isAnswered(answerTo(answers, question))).length
  return count > 0 ? { id: 'modals.confirm.handInUnanswered', values: { count } } : 'exam.confirmHandIn'
}

/** What one answer earned; null while nobody has looked at it. A question may give less by now than when it was marked. */
export function scoreOf(question: ExamQuestion, answer: ExamAnswer | undefined): number | null {
  if (question.q_type === ExamQuestionType.MULTIPLE_CHOICE) return isCorrect(question, answer) ? question.score : 0
  return answer?.admin_score === undefined ? null : Math.min(answer.admin_score, question.score)
}

/** Whether all that somebody wrote has its mark. */
export const isMarked = ({ answers }: Pick<Sheet, 'answers'>): boolean =>
  answers.every(({ text, f_id, admin_score }) => admin_score !== undefined || !(text?.trim() || f_id))

type Answered = Pick<Sheet, 'answers' | 'endTime'>

/** The questions that somebody could answer. One that was added after the sheet was handed in doesn't count against him. */
export const questionsFor = (questions: readonly ExamQuestion[], { answers, endTime }: Answered): readonly ExamQuestion[] =>
  questions.filter((question) => endTime === null || question.sort_key <= endTime || answerTo(answers, question))

export const round = (score: number): number => Math.round(score * 100) / 100

export function resultOf({ questions: all }: Pick<ExamDefinition, 'questions'>, sheet: Answered) {
  const { answers } = sheet
  const questions = questionsFor(all, sheet)
  const scores = questions.map((question) => scoreOf(question, answerTo(answers, question)) ?? 0)
  const correct = questions.filter((question) => isCorrect(question, answerTo(answers, question))).length
  return {
    score: round(scores.reduce((sum, score) => sum + score, 0)),
    most: round(questions.reduce((sum, { score }) => sum + score, 0)),
    correct,
    wrong: questions.length - correct,
  }
}

/** How many sheets get another result by what an examiner changes in the questions that stay. */
export function countRecounted(before: readonly ExamQuestion[], now: readonly ExamQuestion[], sheets: readonly Answered[]): number {
  const kept = before.filter(({ id }) => now.some((question) => question.id === id))
  return sheets.filter((sheet) => !equal(resultOf({ questions: kept }, sheet), resultOf({ questions: now }, sheet))).length
}

/** How many people have answered a question whose words an examiner changes: that would read as an answer to something else. */
export function countReworded(
  before: readonly ExamQuestion[],
  now: readonly ExamQuestion[],
  sheets: readonly Pick<Sheet, 'answers' | 'senderId'>[],
): number {
  const reworded = rewordedIn(before, now)
  const affected = sheets.filter(({ answers }) => reworded.some((question) => answerTo(answers, question)))
  return new Set(affected.map(({ senderId }) => senderId)).size
}

/** When the time of an attempt is up; null when it has no end. */
export function deadlineOf({ durationLimit, endTime }: ExamDefinition, startTime: number): number | null {
  const ends = [...(durationLimit > 0 ? [startTime + durationLimit * 60_000] : []), ...(endTime === null ? [] : [endTime])]
  return ends.length > 0 ? Math.min(...ends) : null
}

/** A sheet that is handed in by the clock takes some seconds. */
const LATE_FROM = 30_000

/** By how much a sheet came too late: who had no network sends his answers afterwards. 0 where it came in time. */
export function latenessOf(definition: ExamDefinition, { startTime, endTime }: Pick<Sheet, 'startTime' | 'endTime'>): number {
  const late = (endTime ?? 0) - (deadlineOf(definition, startTime) ?? Number.POSITIVE_INFINITY)
  return late > LATE_FROM ? late : 0
}
