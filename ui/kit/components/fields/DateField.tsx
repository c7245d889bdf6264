/*
 * Lets a person type a date in parts or take it from a calendar, while the parent holds a single
 * number in epoch ms. That number is read in the local time zone and split into the parts for
 * `PartsField` and the day marked in the month grid. Both ways back go through `instantOf`, which
 * uses the same zone, so a day survives the round trip on one device but may read as its neighbour
 * in another zone.
 */
import {
  type CalendarDate,
  type DateValue,
  fromAbsolute,
  getLocalTimeZone,
  Time,
  toCalendarDate,
  toCalendarDateTime,
  today,
  toTime,
  toZoned,
} from '@internationalized/date'
import { useContext, useRef, useState } from 'react'
import {
  Button,
  Calendar,
  CalendarCell,
  CalendarGrid,
  CalendarGridBody,
  CalendarGridHeader,
  CalendarHeaderCell,
  type CalendarProps,
  CalendarStateContext,
} from 'react-aria-components/Calendar'
import { Dialog } from 'react-aria-components/Dialog'
import { Popover } from 'react-aria-components/Popover'
import { formatDateByLocale } from '../../../../app/texts'
import { useLayer } from '../../hooks/layers'
import { CalendarIcon, ChevronLeftIcon, ChevronRightIcon, CloseIcon } from '../../icons'
import '../../persian-dates'
import { useKitTexts } from '../../texts'
import { Button as TextButton } from '../Button'
import { IconButton } from '../IconButton'
import type { FieldProps } from './field'
import { PartsField } from './PartsField'
import { dayOf, partsOfDay, partsOfTime } from './typed-date'

export interface DateFieldProps extends FieldProps<number | null> {
  /** Hour of the day at which a date without a time is kept. */
  hour?: number
  /** The calendar offers no later day. */
  disableFuture?: boolean
  /**
   * On unless set to false; the clear button is then missing, and `PartsField` is told that it
   * can't be empty.
   */
  clearable?: boolean
  /**
   * `hour` is then only the time that a day from the calendar gets while the field is still empty.
   */
  hasTime?: boolean
}

/**
 * The function itself and not its result, so the zone is asked for at each use and not when the
 * module loads.
 */
const zone = getLocalTimeZone

/** The instant that a chosen day stands for. */
export const instantOf = (day: DateValue, hour = 0): number =>
  ('hour' in day ? toZoned(day, zone()) : toZoned(toCalendarDateTime(day, new Time(hour)), zone())).toDate().getTime()

/** A day, or with `hasTime` a day and time, in epoch ms. Jalali in Persian, Gregorian otherwise. */
export function DateField({ hour = 0, disableFuture, clearable = true, hasTime, ...props }: DateFieldProps) {
  const text = useKitTexts()
  const [isOpen, setOpen] = useState(false)
  useLayer(isOpen, { close: () => setOpen(false), isPassing: true })
  // The calendar is placed at the whole box of the field, not at the small button that opens it.
  const frame = useRef<HTMLDivElement>(null)
  // Another program may have written a time that no calendar has.
  const value = Number.isNaN(new Date(props.value ?? Number.NaN).getTime()) ? null : props.value
  // Compared with null and not by truth, since 0 is a real instant: the start of 1970 in UTC.
  const moment = value === null ? null : fromAbsolute(value, zone())
  const day = moment && toCalendarDate(moment)
  // A day alone leaves the time as it is.
  const time = moment && hasTime ? toTime(moment) : new Time(hour)
  // Days from the grid and the "today" button both end here. With `hasTime` the day gets the time
  // that is shown: from 3 May, 14:30, a press on the 5th gives 5 May, 14:30. Without it the day is
  // kept at `hour`, whatever time the old value had.
  const take = (next: CalendarDate) => {
    setOpen(false)
    props.onChange(hasTime ? instantOf(toCalendarDateTime(next, time)) : instantOf(next, hour))
  }
  return (
    <>
      <PartsField
        {...props}
        kind={hasTime ? 'moment' : 'day'}
        canBeEmpty={clearable}
        value={day && { ...partsOfDay(day), ...(hasTime && partsOfTime(time.hour, time.minute)) }}
        onChange={(parts) => {
          // No parts means that the field was emptied. This has to come first, as `dayOf` needs
          // parts to build a day from.
          if (!parts) return props.onChange(null)
          const next = dayOf(parts)
          // Here the typed hour and minute count, not the ones from the old value as in `take`.
          props.onChange(
            hasTime ? instantOf(toCalendarDateTime(next, new Time(Number(parts.hour), Number(parts.minute)))) : instantOf(next, hour),
          )
        }}
        {...(hasTime && { time: partsOfTime(time.hour, time.minute) })}
        boxRef={frame}
        end={(isEmpty, clear) => (
          <>
            {clearable && !isEmpty && !props.disabled && (
              <IconButton size="small" className="size-8" aria-label={text('clear')} onPress={clear}>
                <CloseIcon fontSize="small" />
              </IconButton>
            )}
            <IconButton
              size="small"
              aria-label={text('calendar')}
              aria-haspopup="dialog"
              tooltip={false}
              disabled={props.disabled}
              onPress={() => setOpen(true)}
            >
              <CalendarIcon fontSize="small" />
            </IconButton>
          </>
        )}
      />
      <Popover
        triggerRef={frame}
        isOpen={isOpen}
        onOpenChange={setOpen}
        offset={6}
        placement="bottom start"
        className="overflow-y-auto rounded-xl border border-dividerBorder bg-background-backgroundPaper shadow-8 data-entering:animate-[pop-in_120ms_ease-out] data-exiting:animate-[fade-in_80ms_reverse]"
      >
        <Dialog className="p-3 outline-none" aria-label={text('calendar')}>
          <MonthGrid value={day} onChange={take} {...(disableFuture && { maxValue: today(zone()) })} />
          <TextButton size="small" fullWidth className="mt-1" onPress={() => take(today(zone()))}>
            {text('today')}
          </TextButton>
        </Dialog>
      </Popover>
    </>
  )
}

/**
 * The arrows have no handler of their own: `Calendar` recognises them by their `slot`, turns the
 * month and disables them where `maxValue` leaves nothing to show. `autoFocus` takes the keyboard
 * into the grid as the popover opens, so the arrow keys move between days at once.
 */
function MonthGrid(props: Pick<CalendarProps<CalendarDate>, 'value' | 'onChange' | 'maxValue'>) {
  const text = useKitTexts()
  const arrow = 'inline-flex size-9 items-center justify-center rounded-full hover:bg-background-backgroundLight disabled:opacity-40'
  return (
    <Calendar {...props} autoFocus>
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

/** "Farvardin 1405": the ready heading puts the year first in Persian, and has other names than the page in Arabic. */
function MonthName() {
  // The context exists only inside `Calendar`, so this component can't be used elsewhere. The
  // range starts on the first day of the month in the calendar on show, Jalali or Gregorian, so
  // either pattern names the right month. It is taken at midnight of the local zone: with midnight
  // in UTC, 1 May would still be 30 April west of it, and the heading would say April.
  const month = useContext(CalendarStateContext)!.visibleRange.start.toDate(zone())
  return (
    <span aria-live="polite" className="font-medium text-sm">
      {formatDateByLocale(month, 'MMMM YYYY', 'jMMMM jYYYY')}
    </span>
  )
}
