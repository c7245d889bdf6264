import { CalendarDate, CalendarDateTime, type DateValue, GregorianCalendar, PersianCalendar } from '@internationalized/date'
import { type RefObject, useEffect, useRef } from 'react'
import { latinDigits } from '../../../../app/texts'

const SEPARATOR = /^[\s/.,:،٫-]$/

/**
 * What people write between the parts of a date or time ends a part that was begun: "1405/1/5". The control itself passes over it and
 * would read "1/5" as 15. A text that is put in as a whole goes to `onPaste`.
 */
export function useDateKeys(onPaste?: (text: string) => void): RefObject<HTMLDivElement | null> {
  const input = useRef<HTMLDivElement>(null)
  const paste = useRef(onPaste)
  paste.current = onPaste
  useEffect(() => {
    const element = input.current
    if (!element) return
    let begun: EventTarget | null = null
    const goOn = (from: EventTarget | null) => {
      if (begun !== from) return
      const parts = [...element.querySelectorAll<HTMLElement>('[contenteditable=true]')]
      parts[parts.indexOf(from as HTMLElement) + 1]?.focus()
    }
    // The control keeps the space bar to itself.
    const onKey = (event: KeyboardEvent) => {
      if (event.key === ' ') goOn(event.target)
    }
    const onInput = (event: InputEvent) => {
      // Nobody can hold back what a phone's keyboard composes. The control puts its text back afterwards.
      if (event.inputType === 'insertCompositionText') return
      const text = event.data ?? event.dataTransfer?.getData('text/plain') ?? ''
      if (event.inputType === 'insertFromPaste' || text.length > 2) paste.current?.(text)
      else if (!SEPARATOR.test(text)) {
        begun = event.target
        return
      } else goOn(event.target)
      event.preventDefault()
      event.stopPropagation()
    }
    const onFocus = () => {
      begun = null
    }
    element.addEventListener('beforeinput', onInput, true)
    element.addEventListener('keydown', onKey, true)
    element.addEventListener('focusin', onFocus)
    return () => {
      element.removeEventListener('beforeinput', onInput, true)
      element.removeEventListener('keydown', onKey, true)
      element.removeEventListener('focusin', onFocus)
    }
  }, [])
  return input
}

/** A date as people write it, "1405/1/5", "۵-۱-۱۴۰۵" or "2026-03-25 9:30"; null for anything else. The year tells the calendar. */
export function readDate(written: string): DateValue | null {
  const [, first, month, last, hour, minute] =
    /^\D*(\d{1,4})[/.-](\d{1,2})[/.-](\d{1,4})(?:\D+(\d{1,2}):(\d{2}))?\D*$/.exec(latinDigits(written)) ?? []
  if (!first || !last || first.length > 2 === last.length > 2) return null
  const [year, day] = (first.length > 2 ? [first, last] : [last, first]).map(Number) as [number, number]
  const calendar = year < 1700 ? new PersianCalendar() : new GregorianCalendar()
  const date = new CalendarDate(calendar, year, Number(month), day)
  // Parts that no calendar has are moved to the nearest one.
  if (date.month !== Number(month) || date.day !== day) return null
  return hour ? new CalendarDateTime(calendar, year, date.month, day, Math.min(23, Number(hour)), Math.min(59, Number(minute))) : date
}
