import { addDays, startOfDay } from '../../days'
import { isWeekendDay, type Language } from './scale'
import type { Span } from './tasks'

// Days that a rule names: holidays, and days that don't count for a task.

type OneDay = string | Date | { date: string | Date; name: string }
type Test = (day: Date) => boolean

/** The country's days off, what a function says, or a list of both and of single dates ("2026-03-21"). */
export type DayRule = 'weekend' | Test | readonly ('weekend' | Test | OneDay)[] | string

const midnightOf = (date: string | Date): number =>
  startOfDay(typeof date === 'string' ? new Date(`${date}T00:00`).getTime() : date.getTime())

/** Tells of the midnight a day begins with whether the rule means it: its name, or an empty text for one without. */
export function readDays(rule: DayRule, language: Language): (day: number) => string | null {
  const names = new Map<number, string>()
  const tests: ((day: number) => boolean)[] = []
  for (const part of typeof rule === 'string' || typeof rule === 'function' ? [rule] : rule) {
    if (part === 'weekend') tests.push((day) => isWeekendDay(day, language))
    else if (typeof part === 'function') tests.push((day) => part(new Date(day)))
    else if (typeof part === 'string' || part instanceof Date) names.set(midnightOf(part), '')
    else names.set(midnightOf(part.date), part.name)
  }
  return (day) => names.get(day) ?? (tests.some((test) => test(day)) ? '' : null)
}

export type IsIgnored = (day: number) => boolean

function* daysIn({ start, end }: Span): Generator<number> {
  for (let day = start; day < end; day = addDays(day, 1)) yield day
}

/** How many days of a bar count, and how many don't. */
export function countSpan(span: Span, isIgnored: IsIgnored): { counted: number; ignored: number } {
  let [counted, ignored] = [0, 0]
  for (const day of daysIn(span)) isIgnored(day) ? ignored++ : counted++
  return { counted, ignored }
}

/** Up to when a bar is filled: progress passes over the days that don't count. */
export function progressEnd(span: Span, progress: number, isIgnored: IsIgnored): number {
  let left = (countSpan(span, isIgnored).counted * Math.min(100, Math.max(0, progress))) / 100
  if (left === 0) return span.start
  for (const day of daysIn(span)) {
    if (isIgnored(day)) continue
    if (left <= 1) return day + left * (addDays(day, 1) - day)
    left--
  }
  return span.end
}

/** The progress of a task whose bar is filled up to that time. */
export function progressAt(span: Span, time: number, isIgnored: IsIgnored): number {
  const { counted } = countSpan(span, isIgnored)
  let done = 0
  for (const day of daysIn(span)) if (!isIgnored(day)) done += Math.min(1, Math.max(0, (time - day) / (addDays(day, 1) - day)))
  return counted === 0 ? 0 : Math.round((done / counted) * 100)
}
