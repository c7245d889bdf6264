/*
 * Builds what a bar's popup shows, and the line of dates that the project page also puts beside
 * its rows. popupOf hands a content function getters, setters and add_action, which all work on
 * records made anew for that call. The function runs once, synchronously, and only then is its
 * answer looked at: false or a text decides alone, otherwise the filled fields and buttons are
 * laid out. defaultPopup is one such function, built on describeDates.
 */
import type { MouseEvent, ReactNode } from 'react'
import { asRead } from '../../../../api/direction'
import { percentText } from '../../../../app/texts'
import { daysBetween } from '../../days'
import { type Language, nameTime } from './scale'
import type { ChartTask, Span } from './tasks'
import { countDays, ganttText } from './texts'

/** A task with what the chart has worked out of it. */
export interface DrawnTask extends ChartTask {
  _start: Date
  _end: Date
  /** Days that count, and days that don't. */
  actual_duration: number
  /**
   * describeDates takes this from the whole length of the span and names it separately.
   */
  ignored_duration: number
}

type ActionHandler = (task: DrawnTask, event: MouseEvent) => void

export interface PopupFields {
  task: DrawnTask
  language: Language
  get_title(): ReactNode
  set_title(content: ReactNode): void
  get_subtitle(): ReactNode
  set_subtitle(content: ReactNode): void
  get_details(): ReactNode
  set_details(content: ReactNode): void
  add_action(label: string | ((task: DrawnTask) => string), handler: ActionHandler): void
}

/** Fills what is told about a bar. False shows nothing, a text stands in place of all. */
// biome-ignore lint/suspicious/noConfusingVoidType: a function that only fills the fields returns nothing.
export type PopupContent = (fields: PopupFields) => false | string | void

/**
 * The excluded days are part of the span, so they are subtracted from its length and then told on
 * their own; with 0 that second part is left out.
 */
export const describeDates = ({ start, end }: Span, language: Language = null, excluded = 0): string => {
  const days = countDays(daysBetween(start, end) - excluded, language)
  const more = excluded > 0 ? ` + ${countDays(excluded, language)} ${ganttText('excluded', language)}` : ''
  // The end is the midnight after the last day, so one millisecond less names the last day itself.
  // In English, 1 March 00:00 to 4 March 00:00 with 1 day excluded reads "Mar 1 - Mar 3 (2 days +
  // 1 day excluded)".
  return `${nameTime(start, 'MMM D', language)} - ${nameTime(end - 1, 'MMM D', language)} (${days}${more})`
}

export const defaultPopup: PopupContent = ({ task, language, set_title, set_subtitle, set_details }) => {
  set_title(asRead(task.name))
  set_subtitle(asRead(task.description ?? ''))
  const dates = describeDates({ start: task._start.getTime(), end: task._end.getTime() }, language, task.ignored_duration)
  // Progress is held within 0 to 100 here and cut, not rounded, to two decimals below: 99.999
  // becomes 99.99, so an unfinished task is not shown as 100.
  const progress = Math.min(100, Math.max(0, task.progress))
  set_details(
    <>
      <span>
        {ganttText('Dates', language)}: {dates}
      </span>
      <span>
        {ganttText('Progress', language)}: {percentText(Math.floor(progress * 100) / 100)}
      </span>
    </>,
  )
}

/** What a popup shows of a task; null for nothing. */
export function popupOf(content: PopupContent | false, task: DrawnTask, language: Language): ReactNode {
  if (!content) return null
  const fields: { title?: ReactNode; subtitle?: ReactNode; details?: ReactNode } = {}
  const actions: { label: string; handler: ActionHandler }[] = []
  const answer = content({
    ...{ task, language },
    get_title: () => fields.title,
    // The void matters: an assignment yields its value, so a content function written as a bare
    // arrow around set_title would otherwise return the title, and that text would replace the
    // whole popup.
    set_title: (title) => void (fields.title = title),
    get_subtitle: () => fields.subtitle,
    set_subtitle: (subtitle) => void (fields.subtitle = subtitle),
    get_details: () => fields.details,
    set_details: (details) => void (fields.details = details),
    // A label given as a function is worked out at once, while its handler waits for the press.
    // Buttons stand in the order of these calls.
    add_action: (label, handler) => void actions.push({ label: typeof label === 'string' ? label : label(task), handler }),
  })
  // Fields set before a false or a text are dropped; a function that returns nothing gets past
  // both checks.
  if (answer === false) return null
  if (typeof answer === 'string') return answer
  return (
    <span className="flex flex-col items-start py-0.5">
      {fields.title && <bdi className="line-clamp-3 font-medium">{fields.title}</bdi>}
      {fields.subtitle && <bdi className="line-clamp-3 opacity-80">{fields.subtitle}</bdi>}
      {fields.details}
      {actions.length > 0 && (
        <span className="mt-1 flex flex-wrap gap-1">
          {actions.map(({ label, handler }, index) => (
            <button
              key={index}
              type="button"
              className="rounded-sm border border-current px-2 py-0.5 font-medium"
              onClick={(event) => handler(task, event)}
            >
              {label}
            </button>
          ))}
        </span>
      )}
    </span>
  )
}
