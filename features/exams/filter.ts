import { fuzzyFilter } from '../../ui/kit/text/search'
import { ExamAnswerState, type Sheet } from './sheets'

/** The numbers are those of the texts. */
export const ExamResultFilter = { PASSED: 2, FAILED: 3, CORRECTED: 4, UNCORRECTED: 5 } as const
export type ExamResultFilter = (typeof ExamResultFilter)[keyof typeof ExamResultFilter]

const matches = ({ status, adminPassed }: Sheet, filter: ExamResultFilter | null): boolean => {
  const isCorrected = status === ExamAnswerState.CORRECTED
  switch (filter) {
    case ExamResultFilter.PASSED:
      return isCorrected && adminPassed
    case ExamResultFilter.FAILED:
      return isCorrected && !adminPassed
    case ExamResultFilter.CORRECTED:
      return isCorrected
    case ExamResultFilter.UNCORRECTED:
      return status === ExamAnswerState.ANSWERED
    default:
      return true
  }
}

/** By result, and by the participant's name or words that stand in an answer or in the sign-up form as it is shown. */
export function filterSheets(
  sheets: readonly Sheet[],
  filter: ExamResultFilter | null,
  query: string,
  names: ReadonlyMap<number, string>,
  signUps: ReadonlyMap<Sheet, readonly string[]>,
): readonly Sheet[] {
  const found = sheets.filter((sheet) => matches(sheet, filter))
  if (query.trim() === '') return found
  return fuzzyFilter(query, found, (sheet) => [
    names.get(sheet.senderId),
    ...sheet.answers.map(({ text }) => text),
    ...(signUps.get(sheet) ?? []),
  ])
}
