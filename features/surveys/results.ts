import { isAnswering, startOf } from '../../app/features/attempts'
import { chosenOf } from '../../ui/elements/form/choices'
import { type Question, QuestionType as T } from './definition'
import { type Answer, readAnswers, type Sheet } from './sheets'

export interface Bar {
  /** What was answered: stars, a choice's id, or "true" and "false". */
  id: string
  label: string
  /** It is no longer offered. */
  isGone: boolean
  count: number
  /** 0 to 100. */
  percentage: number
}

export interface Result {
  /** How many have answered. */
  count: number
  bars: readonly Bar[]
  texts: readonly string[]
  /** Of stars. */
  average: number | null
}

const STARS = ['5', '4', '3', '2', '1']

/** The last answer of each person: whoever takes part again corrects himself, and has no second vote. */
function answersOf({ id }: Question, sheets: readonly Sheet[]): Answer[] {
  // Answers are saved while somebody still looks on, so an open sheet replaces none that was sent.
  const inOrder = [...sheets].sort((one, other) => Number(isAnswering(other)) - Number(isAnswering(one)) || startOf(one) - startOf(other))
  const answers = inOrder.flatMap((sheet): [number, Answer][] => {
    const answer = readAnswers(sheet.answers)[id]
    return answer ? [[sheet.senderId, answer]] : []
  })
  return [...new Map(answers).values()]
}

/** What all participants say to one question. */
export function resultOf(question: Question, sheets: readonly Sheet[], yesNo: { yes: string; no: string }): Result {
  const answers = answersOf(question, sheets)
  if (question.q_type === T.EXPLANATION) {
    // In no order that tells who wrote last.
    const texts = answers.flatMap(({ text }) => (text?.trim() ? [text] : [])).sort()
    return { count: texts.length, bars: [], texts, average: null }
  }
  const isStars = question.q_type === T.POINT
  const given = answers.flatMap(({ rate, c_id, is_yes }) => {
    if (!isStars) return (question.q_type === T.YES_NO ? is_yes : c_id) ?? []
    // Stars that were taken back are no answer.
    return Number(rate) > 0 ? String(Math.round(Number(rate))) : []
  })
  const offered = isStars
    ? STARS.map((id) => ({ id, label: id }))
    : question.q_type === T.YES_NO
      ? [
          { id: 'true', label: yesNo.yes },
          { id: 'false', label: yesNo.no },
        ]
      : question.choices.map(({ id, title }) => ({ id, label: title }))
  // Choices that are gone still have their answers.
  const gone = [...new Set(given)]
    .filter((id) => !offered.some((one) => one.id === id))
    .map((id) => ({ id, label: chosenOf(question, id).title }))
  const bars = [...offered, ...gone].map(({ id, label }): Bar => {
    const count = given.filter((one) => one === id).length
    return {
      id,
      label,
      isGone: !offered.some((one) => one.id === id),
      count,
      percentage: given.length === 0 ? 0 : Number(((count / given.length) * 100).toFixed(3)),
    }
  })
  const average = isStars && given.length > 0 ? given.reduce((sum, stars) => sum + Number(stars), 0) / given.length : null
  return { count: given.length, bars, texts: [], average }
}
