/*
 * Shows a month as a grid, in the calendar that goes with the language, and lets a day be chosen.
 * Days come in as instants, are turned into calendar dates by `dayOf` for all counting, and leave
 * through `startOf` and `selectDay`. The choice isn't kept here: it changes when a new `day` comes
 * in. The focus is state of its own, because arrow keys move it without choosing anything, and it
 * decides which month and which week are seen.
 */
import { isSameDay, startOfMonth, startOfWeek } from '@internationalized/date'
import { useEffect, useState } from 'react'
import {
  Calendar,
  CalendarCell,
  CalendarGrid,
  CalendarGridBody,
  CalendarGridHeader,
  CalendarHeaderCell,
  CalendarYearPicker,
} from 'react-aria-components/Calendar'
import { I18nProvider } from 'react-aria-components/I18nProvider'
import { useIntl } from 'react-intl'
import { getLanguage } from '../../app/texts'
import { cx } from '../../ui/kit/components/cx'
import { IconButton } from '../../ui/kit/components/IconButton'
import { ChevronDownIcon, ChevronLeftIcon, ChevronRightIcon } from '../../ui/kit/icons'
import '../../ui/kit/persian-dates'
import { conventionsOf, dayOf, startOf } from './calendar'
import { monthText } from './date-texts'
import { selectDay } from './selected-day'

/** A month in the calendar of the language. Days with something of the own user's carry a dot. */
export function WorkspaceCalendar({
  day,
  marked,
  isCollapsible = false,
}: {
  /**
   * An instant within the chosen day; its hour doesn't matter.
   */
  day: number
  /**
   * Instants as well. Several on one day make a single dot.
   */
  marked: readonly number[]
  /** Shows one week, until somebody wants the whole month. */
  isCollapsible?: boolean
}) {
  const intl = useIntl()
  // Taken at each render, so locale, calendar, first day of the week and day of rest change
  // together with the language.
  const { locale, calendar, firstDay, restDay } = conventionsOf(getLanguage())
  const selected = dayOf(day, calendar)
  // Starts at the chosen day and is brought back to it by the effect below whenever `day` changes.
  // Between those it may lie in another week or month.
  const [focused, setFocused] = useState(selected)
  // Without a button to unfold it the whole month has to be open from the start, and it then stays
  // so.
  const [isExpanded, setExpanded] = useState(!isCollapsible)
  // The week with the keyboard in it, which begins with the chosen day's.
  const week = startOfWeek(focused, locale, firstDay)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the day may be chosen elsewhere on the page
  useEffect(() => setFocused(selected), [day])
  // Kept as text, because a set compares objects by identity and would never find the date of a
  // cell, even for the same day. Marks at 9:00 and 15:00 of one day end up as one entry.
  const days = new Set(marked.map((time) => dayOf(time, calendar).toString()))
  // Turning the page chooses a day too, the first of the new month. Going to the start of the
  // month before adding makes this hold from any day: from the 15th of May, one month on is the
  // 1st of June. The focus isn't moved here but follows when the new `day` arrives.
  const turn = (months: number) => selectDay(startOf(startOfMonth(focused).add({ months })))
  // Dates reported by the grid are taken back into `calendar` by way of their instant, so that the
  // weeks and months above are counted in it. Folded up, the other weeks are still rendered and
  // only hidden, so when the focus enters the next week, that one appears instead. The day of rest
  // is found by converting to UTC and reading the weekday in UTC: with two different zones it
  // could slip by a day. Days of the neighbouring months are invisible but keep their place, or
  // the columns would shift.
  return (
    <I18nProvider locale={locale}>
      <Calendar
        value={selected}
        onChange={(next) => selectDay(startOf(next))}
        focusedValue={focused}
        onFocusChange={(next) => setFocused(dayOf(startOf(next), calendar))}
        firstDayOfWeek={firstDay}
        className="mx-auto w-full max-w-96"
        data-testid="workspace-calendar"
      >
        <div className="mb-2 flex items-center gap-1">
          <IconButton
            slot={null}
            aria-label={intl.formatMessage({ id: 'workspace.calendar.previousMonth' })}
            onPress={() => turn(-1)}
            data-testid="prevMonth"
          >
            <ChevronLeftIcon color="secondary" className="w-5" />
          </IconButton>
          <div className="flex min-w-0 flex-1 items-center justify-center gap-2 font-semibold text-base text-typo-primary">
            <span aria-live="polite" data-testid="activeMonth">
              {monthText(startOf(focused), { month: 'long' })}
            </span>
            <YearPicker />
          </div>
          <IconButton
            slot={null}
            aria-label={intl.formatMessage({ id: 'workspace.calendar.nextMonth' })}
            onPress={() => turn(1)}
            data-testid="nextMonth"
          >
            <ChevronRightIcon color="secondary" className="w-5" />
          </IconButton>
        </div>
        <CalendarGrid weekdayStyle={calendar === 'persian' ? 'long' : 'short'} className="w-full table-fixed border-collapse">
          <CalendarGridHeader>
            {(name) => (
              <CalendarHeaderCell className="h-9 truncate font-normal text-[length:min(0.75rem,3.2vw)] text-typo-secondary">
                {shortName(name)}
              </CalendarHeaderCell>
            )}
          </CalendarGridHeader>
          <CalendarGridBody>
            {(date) => (
              <CalendarCell
                date={date}
                className={({ isSelected }) =>
                  cx(
                    'relative mx-auto my-0.5 flex aspect-square w-full max-w-10 cursor-pointer items-center justify-center rounded-full text-sm transition-colors hover:bg-background-backgroundDark data-outside-month:invisible data-today:font-bold data-focus-visible:outline-2 data-focus-visible:outline-primary data-focus-visible:outline-offset-2',
                    isSelected
                      ? 'bg-primary text-primary-contrastText hover:bg-primary'
                      : date.toDate('UTC').getUTCDay() === restDay
                        ? 'text-error'
                        : 'text-typo-primary data-today:text-primary',
                    !isExpanded && !isSameDay(startOfWeek(date, locale, firstDay), week) && 'hidden',
                  )
                }
              >
                {({ formattedDate, isSelected }) => (
                  <span data-testid={isSelected ? 'activeDay' : undefined}>
                    {formattedDate}
                    {days.has(date.toString()) && (
                      <span
                        data-testid="marked-day"
                        className={cx(
                          'absolute inset-x-0 bottom-1 mx-auto size-1.5 rounded-full',
                          isSelected ? 'bg-primary-contrastText' : 'bg-primary',
                        )}
                      />
                    )}
                  </span>
                )}
              </CalendarCell>
            )}
          </CalendarGridBody>
        </CalendarGrid>
        {isCollapsible && (
          <IconButton
            slot={null}
            aria-label={intl.formatMessage({ id: `workspace.calendar.${isExpanded ? 'showLess' : 'showMore'}` })}
            aria-expanded={isExpanded}
            className="mx-auto flex"
            onPress={() => setExpanded(!isExpanded)}
          >
            <ChevronDownIcon color="secondary" className={cx('w-5', isExpanded && 'rotate-180')} />
          </IconButton>
        )}
      </Calendar>
    </I18nProvider>
  )
}

/** Persian counts its days from Saturday on: one, two, three. Arabic leaves out the article. */
const shortName = (name: string) => name.replace(/(?<=.)\u200c?شنبه$|^ال/, '')

/**
 * Has to stand inside the `Calendar`, from whose context it takes its years. The choice is a
 * native select: its value is text, so it becomes a number again before `onChange` gets it.
 * `appearance-none` removes the browser's own arrow, and the icon drawn in its place lets presses
 * through with `pointer-events-none`, as it covers a part of the select.
 */
const YearPicker = () => (
  <CalendarYearPicker visibleYears={70}>
    {({ items, value, onChange, 'aria-label': label }) => (
      <span className="relative inline-flex items-center rounded-lg hover:bg-background-backgroundDark">
        <select
          aria-label={label}
          value={value}
          onChange={(event) => onChange(Number(event.target.value))}
          data-testid="activeYear"
          className="cursor-pointer appearance-none rounded-lg bg-transparent py-1 ps-2 pe-6 font-semibold [&>option]:bg-background-backgroundPaper"
        >
          {items.map(({ id, formatted }) => (
            <option key={id} value={id}>
              {formatted}
            </option>
          ))}
        </select>
        <ChevronDownIcon color="secondary" className="pointer-events-none absolute end-1 w-4" />
      </span>
    )}
  </CalendarYearPicker>
)
