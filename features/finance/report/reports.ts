import { compareNumbers, isNumber, sumNumbers } from '../../../app/texts'
import { dayIn } from '../../../app/texts/calendar'
import { stripAlpha } from '../../../ui/kit/theme/color'
import { type Book, personOf, type Transaction, type TransactionDirection } from '../book'
import { type PeriodUnit, periodOf } from './periods'

export const REPORTS = [
  'dailyReport',
  'weeklyReport',
  'monthlyReport',
  'yearlyReport',
  'bySource',
  'byGroup',
  'byTag',
  'byAssignee',
  'byRange',
  'incomeOutcomeChart',
  'sourceTimeChart',
  'groupTimeChart',
  'tagTimeChart',
] as const
export type FinanceReportName = (typeof REPORTS)[number]

const UNITS: { [Name in FinanceReportName]?: PeriodUnit } = {
  dailyReport: 'day',
  weeklyReport: 'week',
  monthlyReport: 'month',
  yearlyReport: 'year',
}

/** What the person chose to look at. */
export interface ReportChoice {
  report: FinanceReportName
  /** A time in the period that is shown. */
  time: number
  sourceId: string | null
  categoryId: string | null
  tagIds: readonly string[]
  memberId: number | null
  type: TransactionDirection | 'showAll'
  /** Amounts, empty for no limit. */
  from: string
  to: string
}

function within(transactions: readonly Transaction[], unit: PeriodUnit, time: number): readonly Transaction[] {
  const [start, end] = periodOf(unit, time)
  return transactions.filter((one) => one.time >= start && one.time < end)
}

/** The transactions that a report lists. Until something is chosen, there are none. */
export function reported(transactions: readonly Transaction[], choice: ReportChoice): readonly Transaction[] {
  const { report, time, sourceId, categoryId, tagIds, memberId, type, from, to } = choice
  const unit = UNITS[report]
  if (unit) return within(transactions, unit, time)
  const isIn: { [Name in FinanceReportName]?: (transaction: Transaction) => boolean } = {
    bySource: ({ source }) => source !== undefined && source.rid === sourceId,
    byGroup: ({ category }) => category !== undefined && category.rid === categoryId,
    byTag: ({ tags }) => tags.some(({ rid }) => tagIds.includes(rid)),
    byAssignee: (transaction) => personOf(transaction) === memberId,
    byRange: ({ amount, type: own }) =>
      [from, to].every((limit) => limit === '' || isNumber(limit)) &&
      compareNumbers(amount, from || 0) >= 0 &&
      (to === '' || compareNumbers(amount, to) <= 0) &&
      (type === 'showAll' || own === type),
  }
  return transactions.filter(isIn[report] ?? (() => false))
}

/** Sums of the twelve months of a year. */
export interface Series {
  id: string
  title: string
  color: string
  income: readonly string[]
  expense: readonly string[]
}

const PALETTE = ['#4f8ef5', '#f5a524', '#2eb77c', '#8d5ce3', '#e5484d', '#12a5b8', '#c2569b', '#7a8b2f', '#a5673f', '#5c6f82']

function sums(id: string, title: string, color: string, transactions: readonly Transaction[]): Series {
  const amounts = { IN: Array.from({ length: 12 }, (): string[] => []), OUT: Array.from({ length: 12 }, (): string[] => []) }
  for (const { time, type, amount } of transactions) amounts[type][dayIn(time).month - 1]!.push(amount)
  return { id, title, color, income: amounts.IN.map(sumNumbers), expense: amounts.OUT.map(sumNumbers) }
}

/** What a chart draws for the year around the chosen time: each source, category or tag by itself. */
export function seriesOf({ transactions, sources, categories, tags }: Book, { report, time, type }: ReportChoice): Series[] {
  const ofYear = within(transactions, 'year', time)
  const color = (index: number) => PALETTE[index % PALETTE.length]!
  if (report === 'sourceTimeChart') {
    return sources.map(({ rid, title }, index) =>
      sums(
        rid,
        title,
        color(index),
        ofYear.filter(({ source }) => source?.rid === rid),
      ),
    )
  }
  if (report === 'tagTimeChart') {
    return tags.map((tag) =>
      sums(
        tag.rid,
        tag.title,
        stripAlpha(tag.color),
        ofYear.filter((one) => one.tags.includes(tag)),
      ),
    )
  }
  return (
    categories
      // Also those that were given to the other direction, for what they still hold.
      .filter(
        ({ rid, type: own }) =>
          type === 'showAll' || own === `CAT_${type}` || ofYear.some((one) => one.type === type && one.category?.rid === rid),
      )
      .map(({ rid, title }, index) =>
        sums(
          rid,
          title,
          color(index),
          ofYear.filter(({ category }) => category?.rid === rid),
        ),
      )
  )
}

/** Income and expense of the year, as one series. */
export const yearOf = (transactions: readonly Transaction[], time: number): Series =>
  sums('year', '', '', within(transactions, 'year', time))

/** The round number at which an axis ends: the next 1, 2 or 5 with zeros, or between them. */
export function axisEnd(largest: number): number {
  if (largest <= 0) return 10
  const digit = 10 ** Math.floor(Math.log10(largest))
  return [1, 2, 4, 5, 6, 8, 10].map((step) => step * digit).find((end) => end >= largest)!
}
