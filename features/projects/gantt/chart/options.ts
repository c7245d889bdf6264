import { createContext, use } from 'react'
import { daysInColumn } from './drag'
import { type DayRule, type IsIgnored, readDays } from './ignored'
import { defaultPopup, type PopupContent } from './popup'
import { GANTT_VIEW_MODES, type Language, type Room, type ViewMode } from './scale'
import { type ArrowSizes, addDuration } from './tasks'
import { registerGanttLocales } from './texts'

/** What whoever shows a chart may choose. Sizes are in px. */
export interface GanttOptions extends ArrowSizes {
  bar_corner_radius: number
  /** Null takes that of the view. */
  column_width: number | null
  /** "auto" is as high as the rows, "fill" as the place that the chart stands in. */
  container_height: number | 'auto' | 'fill'
  upper_header_height: number
  lower_header_height: number
  lines: 'both' | 'vertical' | 'horizontal' | 'none'
  /** Steps of dragging: a duration such as "7d", or "unit" for a column. Null takes those of the view. */
  snap_at: string | null
  /** Dragging a bar takes along the tasks that follow it. */
  move_dependencies: boolean
  /** Free room around the tasks that grows when one wheels near its edge. */
  infinite_padding: boolean
  /** Where the view begins. A text is a date, "2026-03-21". */
  scroll_to: 'today' | 'start' | 'end' | Date | string
  /** Days that don't count for a task. */
  ignore: DayRule
  /** Days to mark, by colour. */
  holidays: Readonly<Record<string, DayRule>>
  /** What is told about a bar; false for nothing. */
  popup: PopupContent | false
  popup_on: 'click' | 'hover'
  /** A second filling, up to where the task should be by now. */
  show_expected_progress: boolean
  today_button: boolean
  view_mode_select: boolean
  view_modes: readonly ViewMode[]
  language: Language
  /** The chart's texts in further languages, by key. */
  locales?: Readonly<Record<string, Readonly<Record<string, string>>>>
}

export const GANTT_DEFAULT_OPTIONS: GanttOptions = {
  arrow_curve: 5,
  bar_corner_radius: 3,
  bar_height: 30,
  column_width: null,
  container_height: 'auto',
  holidays: { 'var(--color-background-light)': 'weekend' },
  ignore: [],
  infinite_padding: true,
  language: null,
  lines: 'both',
  lower_header_height: 30,
  move_dependencies: true,
  padding: 25,
  popup: defaultPopup,
  popup_on: 'click',
  scroll_to: 'today',
  show_expected_progress: false,
  snap_at: null,
  today_button: true,
  upper_header_height: 45,
  view_mode_select: false,
  view_modes: GANTT_VIEW_MODES,
}

/** The options, and what follows from them alone. */
export interface GanttSettings extends GanttOptions {
  header_height: number
  row_height: number
  isIgnored: IsIgnored
}

/** What holds text grows with its letters: `scale` is their size, 1 being the usual one. */
export function settingsOf(options: Partial<GanttOptions>, scale = 1): GanttSettings {
  const given = { ...GANTT_DEFAULT_OPTIONS, ...options }
  const all = {
    ...given,
    upper_header_height: given.upper_header_height * scale,
    lower_header_height: given.lower_header_height * scale,
    bar_height: given.bar_height * scale,
  }
  registerGanttLocales(all.locales ?? {})
  const ignored = readDays(all.ignore, all.language)
  return {
    ...all,
    header_height: all.upper_header_height + all.lower_header_height + 10,
    row_height: all.bar_height + all.padding,
    isIgnored: (day) => ignored(day) !== null,
  }
}

export const SettingsContext = createContext(settingsOf({}))
export const useSettings = (): GanttSettings => use(SettingsContext)

const FREE_UNITS = 30
export const MORE_UNITS = 10

/** So many hours, days, months or years. Columns of hours begin at midnight, so there a tenth of it counts as a day. */
const roomOf = (mode: ViewMode, units: number): Room =>
  ({ hour: { days: Math.ceil(units / 10) }, day: { days: units }, month: { months: units }, year: { years: units } })[mode.unit]

const DAY = 86_400_000

/** A view as the options want it; `more` counts the units by which its free room has grown before and after the tasks. */
export function chosenMode(name: string, { view_modes, column_width, snap_at, infinite_padding }: GanttOptions, more: [number, number]) {
  const mode = view_modes.find((one) => one.name === name) ?? view_modes[0]!
  const snapDays = snap_at === 'unit' ? daysInColumn(mode) : snap_at === null ? mode.snapDays : addDuration(0, snap_at) / DAY
  const padding = infinite_padding ? ([roomOf(mode, FREE_UNITS + more[0]), roomOf(mode, FREE_UNITS + more[1])] as const) : mode.padding
  // Bars are whole days.
  return { ...mode, padding, columnWidth: column_width ?? mode.columnWidth, snapDays: Math.max(1, Math.round(snapDays)) }
}
