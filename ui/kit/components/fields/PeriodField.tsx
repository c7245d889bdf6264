/*
 * Lets somebody pick a month or a year through one or two Select fields, and reports the choice as
 * a number: the instant of the first day of that period at `hour`. The options are built in the
 * calendar that the current locale uses, so years and months are counted and named there. An
 * incoming value goes the other way, from instant to calendar day, and its year and month become
 * the chosen ids.
 */
import { CalendarDate, createCalendar, fromAbsolute, getLocalTimeZone, toCalendar } from '@internationalized/date'
import { useMemo } from 'react'
import { useLocale } from 'react-aria-components/I18nProvider'
import { instantOf } from './DateField'
import type { FieldProps } from './field'
import { Select } from './Select'

export interface PeriodFieldProps extends FieldProps<number | null> {
  unit: 'month' | 'year'
  /** Hour at which the first day of the period is kept. */
  hour?: number
  /** How many years before and after this one are offered. */
  yearsBefore?: number
  yearsAfter?: number
}

/** A whole month or year of the language's calendar, as the instant of its first day. */
export function PeriodField({ unit, hour = 0, yearsBefore = 20, yearsAfter = 5, value, onChange, ...props }: PeriodFieldProps) {
  const { locale } = useLocale()
  // Kept between renders, since building it formats a date for each month; a new language or range
  // builds it anew.
  const { calendar, years, months, yearName } = useMemo(() => {
    const calendar = createCalendar(new Intl.DateTimeFormat(locale).resolvedOptions().calendar as Parameters<typeof createCalendar>[0])
    const zone = getLocalTimeZone()
    // This year as the locale's calendar counts it, so the range below is in the same numbering as
    // the ids.
    const { year } = toCalendar(fromAbsolute(Date.now(), zone), calendar)
    // Formats a whole date and takes out the one wanted part, which leaves the day or any other
    // addition out of the label.
    const name = (date: CalendarDate, part: 'month' | 'year') =>
      new Intl.DateTimeFormat(locale, part === 'month' ? { month: 'long', day: 'numeric' } : { year: 'numeric' })
        .formatToParts(date.toDate(zone))
        .find(({ type }) => type === part)!.value
    const yearName = (one: number) => name(new CalendarDate(calendar, one, 1, 1), 'year')
    // Years run from the latest down: for year 1404 with 20 before and 5 after, 26 entries from
    // 1409 to 1384. This year therefore stands at index `yearsAfter`, which is where a month
    // chosen before any year finds its year.
    return {
      calendar,
      yearName,
      years: Array.from({ length: yearsBefore + yearsAfter + 1 }, (_, index) => year + yearsAfter - index),
      months: Array.from({ length: 12 }, (_, index) => ({
        id: index + 1,
        label: name(new CalendarDate(calendar, year, index + 1, 1), 'month'),
      })),
    }
  }, [locale, yearsBefore, yearsAfter])
  const day = value === null ? null : toCalendar(fromAbsolute(value, getLocalTimeZone()), calendar)
  // The day is 1 in each case, so a stored instant from the middle of a period moves to its start
  // once something is chosen.
  const choose = (year: number, month: number) => onChange(instantOf(new CalendarDate(calendar, year, month, 1), hour))
  // A stored year outside the range stays to be seen.
  const offered = day && !years.includes(day.year) ? [...years, day.year].sort((a, b) => b - a) : years
  const yearField = (
    <Select
      {...props}
      {...(unit === 'month' && { label: undefined, labelId: undefined, hint: undefined })}
      options={offered.map((year) => ({ id: year, label: yearName(year) }))}
      value={day?.year ?? null}
      onChange={(year) => (year === null ? onChange(null) : choose(year, unit === 'year' ? 1 : (day?.month ?? 1)))}
      className={unit === 'month' ? 'w-28' : props.className}
    />
  )
  if (unit === 'year') return yearField
  return (
    <div className="flex items-end gap-2">
      <Select
        {...props}
        options={months}
        value={day?.month ?? null}
        onChange={(month) => (month === null ? onChange(null) : choose(day?.year ?? years[yearsAfter]!, month))}
        className="flex-1"
      />
      {yearField}
    </div>
  )
}
