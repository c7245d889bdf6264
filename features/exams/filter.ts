import { fuzzyFilter } from '../../ui/kit/text/search'
import { type Sheet, SheetStatus } from './sheets'

/** The numbers are those of the texts. */
export const ResultFilter = { PASSED: 2, FAILED: 3, CORRECTED: 4, UNCORRECTED: 5 } as const
export type ResultFilter = (typeof ResultFilter)[keyof typeof ResultFilter]

const matches = ({ status, adminPassed }: Sheet, filter: ResultFilter | null): boolean => {
  const isCorrected = status === SheetStatus.CORRECTED
  switch (filter) {
    case ResultFilter.PASSED:
      return isCorrected && adminPassed
    case ResultFilter.FAILED:
      return isCorrected && !adminPassed
    case ResultFilter.CORRECTED:
      return isCorrected
    case ResultFilter.UNCORRECTED:
      return status === SheetStatus.ANSWERED
    default:
      return true
  }
}

/** By result, and by words that stand in an answer or in the sign-up form. */
export function filterSheets(sheets: readonly Sheet[], filter: ResultFilter | null, query: string): readonly Sheet[] {
  const found = sheets.filter((sheet) => matches(sheet, filter))
  if (query.trim() === '') return found
  return fuzzyFilter(query, found, ({ answers, info }) => [...answers.map(({ text }) => text), ...info.map(({ value }) => value)])
}
