import {
  type CalendarDate,
  type CalendarIdentifier,
  createCalendar,
  type DateValue,
  fromAbsolute,
  getLocalTimeZone,
  Time,
  toCalendar,
  toCalendarDate,
  toCalendarDateTime,
  today,
  toTime,
  toZoned,
} from '@internationalized/date'
import { useContext } from 'react'
import {
  Button,
  Calendar,
  CalendarCell,
  CalendarGrid,
  CalendarGridBody,
  CalendarGridHeader,
  CalendarHeaderCell,
  CalendarStateContext,
} from 'react-aria-components/Calendar'
import { DateInput, DatePicker, DateSegment, Group, Popover } from 'react-aria-components/DatePicker'
import { Dialog } from 'react-aria-components/Dialog'
import { useLocale } from 'react-aria-components/I18nProvider'
import { useIntl } from 'react-intl'
import { CalendarIcon, ChevronLeftIcon, ChevronRightIcon, CloseIcon } from '../../icons'
import { useKitTexts } from '../../texts'
import { Button as TextButton } from '../Button'
import { cx } from '../cx'
import { IconButton } from '../IconButton'
import { readDate, useDateKeys } from './date-keys'
import { box, FieldFrame, type FieldProps, useField } from './field'

export interface DateFieldProps extends FieldProps<number | null> {
  /** Hour of the day at which a date without a time is kept. */
  hour?: number
  min?: number
  max?: number
  disableFuture?: boolean
  clearable?: boolean
  hasTime?: boolean
}

const zone = getLocalTimeZone
const YEARS_AHEAD = 20
const toDay = (time: number): CalendarDate => toCalendarDate(fromAbsolute(time, zone()))

/** The instant that a chosen day stands for. */
export const instantOf = (day: DateValue, hour = 0): number =>
  ('hour' in day ? toZoned(day, zone()) : toZoned(toCalendarDateTime(day, new Time(hour)), zone())).toDate().getTime()

/** "05" is 1405, and "84" 1384: a year of two digits is the nearest one that isn't far ahead. */
function withWholeYear(time: number, locale: string): number {
  const calendar = createCalendar(new Intl.DateTimeFormat(locale).resolvedOptions().calendar as CalendarIdentifier)
  const date = toCalendar(fromAbsolute(time, zone()), calendar)
  if (date.year >= 100) return time
  const present = toCalendar(today(zone()), calendar).year
  const year = present - (present % 100) + date.year
  return date
    .set({ year: year > present + YEARS_AHEAD ? year - 100 : year })
    .toDate()
    .getTime()
}

/** A day, or with `hasTime` a day and time, in epoch ms. Jalali in Persian, Gregorian otherwise. */
export function DateField({ hour = 0, min, max, disableFuture, clearable = true, hasTime, ...props }: DateFieldProps) {
  const text = useKitTexts()
  const intl = useIntl()
  const { locale } = useLocale()
  const { frame, control, leave, isInvalid } = useField(props)
  // Another program may have written a time that no calendar has.
  const value = Number.isNaN(new Date(props.value ?? Number.NaN).getTime()) ? null : props.value
  const input = useDateKeys((text) => {
    const date = readDate(text)
    if (!date) return
    const day = toCalendarDate(date)
    if (!hasTime) return props.onChange(instantOf(day, hour))
    // A day alone leaves the time as it is.
    const time = value === null ? new Time(hour) : toTime(fromAbsolute(value, zone()))
    props.onChange(instantOf('hour' in date ? date : toCalendarDateTime(day, time)))
  })
  const latest = disableFuture ? Math.min(max ?? Number.POSITIVE_INFINITY, Date.now()) : max
  const bound = (time: number | undefined) =>
    time === undefined ? undefined : hasTime ? toCalendarDateTime(fromAbsolute(time, zone())) : toDay(time)
  return (
    <FieldFrame {...frame}>
      <DatePicker
        aria-label={control['aria-label']}
        aria-labelledby={control['aria-labelledby']}
        aria-describedby={control['aria-describedby']}
        value={value === null ? null : hasTime ? toCalendarDateTime(fromAbsolute(value, zone())) : toDay(value)}
        onChange={(next) => props.onChange(next ? instantOf(next, hour) : null)}
        onBlur={() => {
          leave()
          const whole = value === null ? null : withWholeYear(value, locale)
          if (whole !== value) props.onChange(whole)
        }}
        granularity={hasTime ? 'minute' : 'day'}
        hourCycle={24}
        shouldForceLeadingZeros
        minValue={bound(min)}
        maxValue={bound(latest)}
        isDisabled={props.disabled}
        autoFocus={props.autoFocus}
        data-testid={props.testId}
      >
        <Group className={box(isInvalid, 'pe-1 ps-3')}>
          {/* No flex box: the order of the parts follows the writing direction only in running text. */}
          <DateInput ref={input} className="min-w-0 flex-1 whitespace-nowrap">
            {(segment) => (
              <DateSegment
                // Between day and time stands a Latin comma otherwise, also in Persian.
                segment={segment.text.includes(',') ? { ...segment, text: ` ${intl.formatMessage({ id: 'moment.at' })} ` } : segment}
                className={cx(
                  'rounded px-0.5 text-end tabular-nums outline-none data-focused:bg-primary data-focused:text-primary-contrastText data-placeholder:text-typo-hint data-focused:data-placeholder:text-primary-contrastText',
                  segment.type === 'literal' && 'whitespace-pre px-0 text-typo-secondary',
                  // With large letters the time stands below the day.
                  segment.text.includes(',') && 'whitespace-pre-wrap',
                )}
              />
            )}
          </DateInput>
          {clearable && value !== null && !props.disabled && (
            // Takes no part in the picker, whose own button opens the calendar.
            <IconButton slot={null} size="small" className="size-8" aria-label={text('clear')} onPress={() => props.onChange(null)}>
              <CloseIcon fontSize="small" />
            </IconButton>
          )}
          <IconButton size="small" aria-label={text('calendar')} tooltip={false}>
            <CalendarIcon fontSize="small" />
          </IconButton>
        </Group>
        <Popover
          offset={6}
          className="overflow-y-auto rounded-xl border border-dividerBorder bg-background-backgroundPaper shadow-8 data-entering:animate-[pop-in_120ms_ease-out] data-exiting:animate-[fade-in_80ms_reverse]"
        >
          <Dialog className="p-3 outline-none" aria-label={text('calendar')}>
            {({ close }) => (
              <>
                <MonthGrid />
                <TextButton
                  slot={null}
                  size="small"
                  fullWidth
                  className="mt-1"
                  onPress={() => {
                    props.onChange(instantOf(today(zone()), hour))
                    close()
                  }}
                >
                  {text('today')}
                </TextButton>
              </>
            )}
          </Dialog>
        </Popover>
      </DatePicker>
    </FieldFrame>
  )
}

function MonthGrid() {
  const text = useKitTexts()
  const arrow = 'inline-flex size-9 items-center justify-center rounded-full hover:bg-background-backgroundLight disabled:opacity-40'
  return (
    <Calendar>
      <div className="mb-1 flex items-center justify-between">
        <Button slot="previous" aria-label={text('previous')} className={arrow}>
          <ChevronLeftIcon color="secondary" className="w-5" />
        </Button>
        <MonthName />
        <Button slot="next" aria-label={text('next')} className={arrow}>
          <ChevronRightIcon color="secondary" className="w-5" />
        </Button>
      </div>
      <CalendarGrid weekdayStyle="narrow">
        <CalendarGridHeader>
          {(day) => <CalendarHeaderCell className="h-7 w-9 font-normal text-typo-secondary text-xs">{day}</CalendarHeaderCell>}
        </CalendarGridHeader>
        <CalendarGridBody>
          {(date) => (
            <CalendarCell
              date={date}
              // On a low window, above or below the field, there is little room.
              className="m-px flex h-[clamp(1.5rem,4.6vh,2.25rem)] w-9 cursor-pointer items-center justify-center rounded-full text-sm hover:bg-background-backgroundLight data-disabled:cursor-default data-outside-month:hidden data-selected:bg-primary data-today:font-bold data-selected:text-primary-contrastText data-today:not-data-selected:text-primary data-disabled:opacity-40 data-focus-visible:outline-2 data-focus-visible:outline-primary"
            />
          )}
        </CalendarGridBody>
      </CalendarGrid>
    </Calendar>
  )
}

/** "Farvardin 1405": the ready heading puts the year first in Persian. */
function MonthName() {
  const { locale } = useLocale()
  const month = useContext(CalendarStateContext)!.visibleRange.start.toDate(zone())
  const part = (options: Intl.DateTimeFormatOptions, type: string) =>
    new Intl.DateTimeFormat(locale, options).formatToParts(month).find((one) => one.type === type)?.value
  return (
    <span aria-live="polite" className="font-medium text-sm">
      {part({ month: 'long', day: 'numeric' }, 'month')} {part({ year: 'numeric' }, 'year')}
    </span>
  )
}
