/*
 * Shows a group's transactions through one report that the user picks and narrows. A single choice
 * object holds the report's name and its filters: the controls send partial changes to it, and
 * both kinds of output read from it. Reports with a chart name go to Chart, which builds monthly
 * series for MonthBars, while the others become a filtered list, summed up in a header and laid
 * out in rows. Group and book must both be there before anything is drawn inside the frame.
 */
import { useMemo, useState } from 'react'
import { useIntl } from 'react-intl'
import { useUpToDate } from '../../../app/history/up-to-date'
import { useGroup } from '../../../app/peers/live'
import { capital, localizeDigits } from '../../../app/texts'
import { dayIn } from '../../../app/texts/calendar'
import { CatchingUp } from '../../../ui/elements/CatchingUp'
import { useName } from '../../../ui/elements/use-name'
import { EmptyScreen } from '../../../ui/kit/components/EmptyScreen'
import { Select } from '../../../ui/kit/components/fields/Select'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { type Book, useBook } from '../book'
import { currencyName, getCurrency } from '../currency'
import { FinanceReportSummary } from './FinanceReportSummary'
import { FinanceTransactionsTable } from './FinanceTransactionsTable'
import { type Bars, MonthBars } from './MonthBars'
import { monthNames } from './periods'
import { ReportControls } from './ReportControls'
import { type FinanceReportName, REPORTS, type ReportChoice, reported, seriesOf, yearOf } from './reports'

/**
 * The suffix alone decides between chart and list, so a new chart report needs a name that ends in
 * Chart to be drawn as one.
 */
const isChart = (report: FinanceReportName) => report.endsWith('Chart')

/** Looks at a group's money by time, source, category, tag, person or amount. */
export default function FinanceReportModal({ isOpen, onClose, peer }: DialogProps<'financeReport'>) {
  const intl = useIntl()
  const named = useName()
  const group = useGroup(peer.id)
  const book = useBook(peer)
  const upToDate = useUpToDate(peer)
  // Built by a function so that the clock is read for the first render and not again at later
  // ones. The filters of the different reports live side by side, so a source chosen once is still
  // set after a look at another report.
  const [choice, setChoice] = useState<ReportChoice>(() => ({
    report: 'dailyReport',
    time: Date.now(),
    sourceId: null,
    categoryId: null,
    tagIds: [],
    memberId: null,
    type: 'IN',
    from: '',
    to: '',
  }))
  // Merges into the latest state rather than the one this render saw, so two changes made in a row
  // both hold.
  const change = (changes: Partial<ReportChoice>) => setChoice((before) => ({ ...before, ...changes }))
  // Keeps the same array while book and choice stay the same, which lets the summary and the table
  // keep their own memoized work. Without a book it filters an empty list.
  const rows = useMemo(() => reported(book?.transactions ?? [], choice), [book, choice])
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="md"
      fullScreenBelow="md"
      height="90vh"
      isBare
      titleFormattedMessageId="modals.financeReport.title"
      testId="finance-report-modal"
    >
      {group && book && (
        <>
          <div className="flex shrink-0 flex-wrap items-start gap-x-4 px-6 pt-3">
            <Select<FinanceReportName>
              labelId="modals.financeReport.filterBy"
              options={REPORTS.map((id) => ({ id, label: named(`modals.financeReport.reportTypes.${id}`) }))}
              value={choice.report}
              onChange={(report) => report && change({ report })}
              isSearchable={false}
              className="w-full tablet:w-60"
              testId="report-type"
            />
            <ReportControls book={book} choice={choice} change={change} group={group} />
          </div>
          <CatchingUp isShown={upToDate === 'loading' || upToDate === 'catching up'} />
          {isChart(choice.report) ? (
            <div className="flex min-h-0 flex-1 flex-col overflow-y-auto px-6 pb-6">
              <Chart book={book} choice={choice} currency={intl.formatMessage({ id: currencyName(getCurrency(group)) })} />
            </div>
          ) : (
            <FinanceTransactionsTable
              transactions={rows}
              group={group}
              header={<FinanceReportSummary transactions={rows} group={group} />}
            />
          )}
        </>
      )}
    </ModalFrame>
  )
}

function Chart({ book, choice, currency }: { book: Book; choice: ReportChoice; currency: string }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const { report, time, type } = choice
  const series = useMemo((): Bars[] => {
    if (report === 'incomeOutcomeChart') {
      const { income, expense } = yearOf(book.transactions, time)
      return [
        { id: 'IN', title: capital(intl.formatMessage({ id: 'finance.income' })), color: 'var(--color-success)', above: income },
        { id: 'OUT', title: capital(intl.formatMessage({ id: 'finance.expense' })), color: 'var(--color-error)', above: expense },
      ]
    }
    // Below is left out altogether unless both directions are asked for, because MonthBars takes
    // its mere presence as the sign to put zero in the middle. With showAll, an income of 300 and
    // an expense of 200 make one bar that goes 300 up and 200 down; with OUT only the 200 is
    // drawn, upwards.
    return seriesOf(book, choice).map(({ id, title, color, income, expense }) => ({
      id,
      title,
      color,
      above: type === 'OUT' ? expense : income,
      ...(type === 'showAll' && { below: expense }),
    }))
  }, [book, choice, report, time, type, intl])
  const months = useMemo(() => monthNames(time), [time])
  // Stands after the hooks, which must run in the same order at each render. MonthBars needs at
  // least one series, since its scale comes from the largest amount among them.
  if (series.length === 0) return <EmptyScreen text={text('modals.userSelection.nothingToShow')} />
  return (
    <MonthBars
      series={series}
      months={months}
      year={localizeDigits(dayIn(time).year)}
      currency={currency}
      name={text(`modals.financeReport.reportTypes.${report}`)}
    />
  )
}
