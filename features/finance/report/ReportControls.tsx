/*
 * Offers the fields that fit the chosen report and turns what the user enters into partial changes
 * of the shared choice. Reports by time all work on a single timestamp, which the date field, the
 * month and year lists and the arrows move about; the remaining ones set an id, a list of ids or a
 * range of amounts. Nothing is kept in local state, so the fields show exactly what the choice
 * holds.
 */
import { useMemo } from 'react'
import { useIntl } from 'react-intl'
import type { JsGroup } from '../../../api'
import { formatDateByLocale, formatText, localizeDigits } from '../../../app/texts'
import { dayIn } from '../../../app/texts/calendar'
import { useName } from '../../../ui/elements/use-name'
import { RadioField } from '../../../ui/kit/components/fields/choices'
import { DateField } from '../../../ui/kit/components/fields/DateField'
import { NumberField } from '../../../ui/kit/components/fields/NumberField'
import { MultiSelect, Select } from '../../../ui/kit/components/fields/Select'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { useUsers } from '../../../ui/kit/hooks/entities'
import { ChevronLeftIcon, ChevronRightIcon } from '../../../ui/kit/icons'
import { type Book, personOf } from '../book'
import { currencyName, getCurrency } from '../currency'
import { inMonth, inYear, monthNames, move, type PeriodUnit, periodOf } from './periods'
import type { ReportChoice } from './reports'

interface ControlsProps {
  book: Book
  group: JsGroup
  choice: ReportChoice
  /**
   * Takes just the fields that differ; the owner of the choice merges them into the rest.
   */
  change: (changes: Partial<ReportChoice>) => void
}

/** What a report can be narrowed by. */
export function ReportControls({ book, group, choice, change }: ControlsProps) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const named = useName()
  const { report, time } = choice
  const label = `modals.financeReport.selectTypeLabel.${report}`
  // Drops null, so the choice is never left without a time when a field or a step yields none.
  const go = (next: number | null) => next !== null && change({ time: next })
  const list = 'w-full tablet:w-60'
  // Prepared once for the two branches that use it, the charts over time and the range of amounts.
  const types = (
    <RadioField
      isRow
      className="w-full tablet:w-auto tablet:pt-6.5"
      options={(['IN', 'OUT', 'showAll'] as const).map((id) => ({
        id,
        label: named({ IN: 'finance.income', OUT: 'finance.expense', showAll: 'modals.financeReport.showAll' }[id]),
      }))}
      value={choice.type}
      onChange={(type) => type && change({ type })}
      testId="report-direction"
    />
  )
  switch (report) {
    // Day and week share one date field and differ in the length of a step. Since a week is picked
    // by one of its days, a hint tells where it starts and ends.
    case 'dailyReport':
    case 'weeklyReport':
      return (
        <Stepper unit={report === 'dailyReport' ? 'day' : 'week'} time={time} go={go}>
          <DateField
            labelId={label}
            value={time}
            onChange={go}
            clearable={false}
            {...(report === 'weeklyReport' && { hint: weekText(time) })}
            className="min-w-[min(11rem,40vw)] flex-1"
            testId="report-date"
          />
        </Stepper>
      )
    // Month ids count from 1, as in dayIn and inMonth: the third name has index 2 and id 3. An id
    // of 0 would also be swallowed by the check in onChange. The year has a stepper of its own,
    // and both move the same time.
    case 'monthlyReport':
      return (
        <>
          <Stepper unit="month" time={time} go={go}>
            <Select<number>
              labelId={label}
              options={monthNames(time).map((label, index) => ({ id: index + 1, label }))}
              value={dayIn(time).month}
              onChange={(month) => month && go(inMonth(time, month))}
              isSearchable={false}
              className="min-w-[min(8rem,40vw)] flex-1"
              testId="report-month"
            />
          </Stepper>
          <Year book={book} time={time} go={go} />
        </>
      )
    // The chart of income against expense shows both directions anyway, so it needs no choice of
    // type.
    case 'yearlyReport':
    case 'incomeOutcomeChart':
      return <Year book={book} time={time} go={go} />
    // Here the type decides whether the bars show income, expense or both.
    case 'sourceTimeChart':
    case 'groupTimeChart':
    case 'tagTimeChart':
      return (
        <>
          <Year book={book} time={time} go={go} />
          {types}
        </>
      )
    // Unlike the time, an emptied field is passed on as null, and so clears the source in the
    // choice.
    case 'bySource':
      return (
        <Select
          labelId={label}
          options={book.sources.map(({ rid, title }) => ({ id: rid, label: title }))}
          value={choice.sourceId}
          onChange={(sourceId) => change({ sourceId })}
          className={list}
          testId="report-source"
        />
      )
    // The description tells income and expense categories apart, which matters when two have the
    // same title.
    case 'byGroup':
      return (
        <Select
          labelId={label}
          options={book.categories.map(({ rid, title, type }) => ({
            id: rid,
            label: title,
            description: named(type === 'CAT_IN' ? 'finance.income' : 'finance.expense'),
          }))}
          value={choice.categoryId}
          onChange={(categoryId) => change({ categoryId })}
          className={list}
          testId="report-category"
        />
      )
    case 'byTag':
      return (
        <MultiSelect
          labelId={label}
          options={book.tags.map(({ rid, title }) => ({ id: rid, label: title }))}
          value={choice.tagIds}
          onChange={(tagIds) => change({ tagIds })}
          className={list}
          testId="report-tags"
        />
      )
    case 'byAssignee':
      return (
        <PersonChoice book={book} value={choice.memberId} onChange={(memberId) => change({ memberId })} labelId={label} className={list} />
      )
    // Takes whatever isn't named above and offers a range of amounts, so a new kind of report
    // needs its own case or it will end up with these fields.
    default: {
      // What both ends of the range have in common, with the group's currency as the unit.
      const amount = {
        groupBy: 3,
        unit: text(currencyName(getCurrency(group))),
        className: 'min-w-36 flex-1 tablet:w-44',
      } as const
      return (
        <>
          <NumberField
            {...amount}
            labelId="modals.financeReport.from"
            value={choice.from}
            onChange={(from) => change({ from })}
            placeholder="0"
            testId="report-from"
          />
          <NumberField
            {...amount}
            labelId="modals.financeReport.to"
            value={choice.to}
            onChange={(to) => change({ to })}
            testId="report-to"
          />
          {types}
        </>
      )
    }
  }
}

interface TimeProps {
  /**
   * A moment inside the chosen period, not its start; the period is worked out from it.
   */
  time: number
  go: (time: number | null) => void
}

/** A field between the way back and the way on. */
function Stepper({ unit, time, go, children }: TimeProps & { unit: PeriodUnit; children: React.ReactNode }) {
  const intl = useIntl()
  // The sign of steps sets both the direction of the move and the test id, so that 1 with the unit
  // month gives report-month-next. The move starts from the current time, in the calendar unit of
  // the stepper.
  const arrow = (steps: number, id: string, Arrow: typeof ChevronLeftIcon) => (
    <IconButton
      size="small"
      color="secondary"
      className="mt-7.5"
      aria-label={intl.formatMessage({ id })}
      data-testid={`report-${unit}-${steps > 0 ? 'next' : 'previous'}`}
      onPress={() => go(move(time, unit, steps))}
    >
      <Arrow className="w-5" />
    </IconButton>
  )
  return (
    <div className="flex w-full min-w-0 items-start gap-1 tablet:w-auto">
      {arrow(-1, 'modals.financeReport.previousArrow', ChevronLeftIcon)}
      {children}
      {arrow(1, 'modals.financeReport.nextArrow', ChevronRightIcon)}
    </div>
  )
}

const dayAndMonth = (time: number) => formatDateByLocale(time, 'D MMMM', 'jD jMMMM')

/**
 * The end of a period is the first moment after it, so one millisecond is taken off to name the
 * last day: a week from the 4th that ends as the 11th begins reads as the 4th to the 10th.
 */
function weekText(time: number): string {
  const [start, end] = periodOf('week', time)
  return formatText('moment.days.both', { from: dayAndMonth(start), until: dayAndMonth(end - 1) })
}

/** The years of the book, and those around them. */
function Year({ book, time, go }: TimeProps & { book: Book }) {
  const { year } = dayIn(time)
  // The first and last transactions stand for the whole book, which relies on the book being in
  // order of time; an empty book adds nothing. With transactions from 2021 to 2023 and both today
  // and the chosen time in 2024, the list runs from 2025 down to 2020. As the chosen time counts
  // too, its year is always among the options, and stepping past the edge widens the list.
  const years = useMemo(() => {
    const known = [Date.now(), time, ...[book.transactions[0], book.transactions.at(-1)].flatMap((one) => one?.time ?? [])]
    const all = known.map((one) => dayIn(one).year)
    const [first, last] = [Math.min(...all) - 1, Math.max(...all) + 1]
    return Array.from({ length: last - first + 1 }, (_, index) => last - index)
  }, [book, time])
  return (
    <Stepper unit="year" time={time} go={go}>
      <Select<number>
        labelId="modals.financeReport.selectTypeLabel.yearlyReport"
        options={years.map((id) => ({ id, label: localizeDigits(id) }))}
        value={year}
        onChange={(chosen) => chosen && go(inYear(time, chosen))}
        isSearchable={false}
        className="min-w-28 flex-1"
        testId="report-year"
      />
    </Stepper>
  )
}

/** Everybody who has a transaction; others would only give empty lists. */
function PersonChoice({
  book,
  ...field
}: {
  book: Book
  value: number | null
  onChange: (uid: number | null) => void
  labelId: string
  className: string
}) {
  // The set keeps one id for each person however many transactions they have, and the memo hands
  // useUsers the same array until the book changes.
  const ids = useMemo(() => [...new Set(book.transactions.map(personOf))], [book])
  const people = useUsers({ ids })
  return <Select<number> {...field} options={people.map(({ id, completeName }) => ({ id, label: completeName }))} testId="report-person" />
}
