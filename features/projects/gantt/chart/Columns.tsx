/*
 * Draws the background of the chart as a few SVG paths, limited to the part in view. Holiday rules
 * from the settings are turned into readers once, then asked day by day, both for the colours here
 * and for the names that `useDayNames` gives out. All places are in px of the time scale, and the
 * `viewBox` moves them to where the view begins.
 */
import { useId, useMemo } from 'react'
import { addDays, startOfDay } from '../../days'
import { readDays } from './ignored'
import { useSettings } from './options'
import type { Scale } from './scale'
import type { View } from './use-view'

/** Narrower days would only be noise. */
const NARROWEST_DAY = 3

/** The names of the marked days, by the midnight they begin with. */
export function useDayNames(): (day: number) => string {
  const { holidays, language } = useSettings()
  return useMemo(() => {
    const rules = Object.values(holidays).map((rule) => readDays(rule, language))
    // Where several rules know a day, the first name that isn't empty wins. A day that no rule
    // knows gives an empty string.
    return (day) => rules.reduce((name, read) => name || (read(day) ?? ''), '')
  }, [holidays, language])
}

/** What lies behind the bars: lines between the columns, days off, days that don't count, and where now is. */
export function Columns({ scale, view, offset, now }: { scale: Scale; view: View; offset: number; now: number | null }) {
  const { header_height, holidays, isIgnored, language, lines: shownLines } = useSettings()
  const hatching = useId()
  const { columnWidth, isThick } = scale.mode
  const height = view.bottom - view.top
  // With columns 40 px wide, column 3 gives a vertical line at x = 120 over the height of the
  // view.
  const line = (column: number) => `M${column * columnWidth} ${view.top}v${height}`
  // Lines are gathered into two strings, so two path elements do for however many columns there
  // are.
  const lines = { thin: '', thick: '' }
  if (shownLines === 'both' || shownLines === 'vertical')
    for (let column = Math.ceil(view.left / columnWidth); column * columnWidth <= view.right; column++)
      lines[isThick?.(scale.start(column), language) ? 'thick' : 'thin'] += line(column)

  // Pairs of a colour and its reader. Their order matters, since `marked` below is filled and
  // drawn by the same index.
  const marks = useMemo(
    () => Object.entries(holidays).map(([color, rule]) => [color, readDays(rule, language)] as const),
    [holidays, language],
  )
  const marked = marks.map(() => '')
  let ignored = ''
  // Measured between the places of two neighbouring days, so it holds for whatever unit a column
  // stands for.
  const widthOf = (day: number) => scale.x(addDays(day, 1)) - scale.x(day)
  // Goes back to the beginning of the day, so the first area may start left of the view and a day
  // that is partly in sight is still covered.
  let day = startOfDay(scale.time(view.left))
  if (widthOf(day) >= NARROWEST_DAY)
    for (; scale.x(day) < view.right; day = addDays(day, 1)) {
      // A closed rectangle: right by the day's width, down, back left, and up.
      const area = `M${scale.x(day)} ${view.top}h${widthOf(day)}v${height}h${-widthOf(day)}z`
      // A day that doesn't count is only hatched, even if it is a holiday too. Otherwise it joins
      // the area of every rule that knows it. An empty name is still a match, only null is not.
      if (isIgnored(day)) ignored += area
      else for (const [index, [, read]] of marks.entries()) if (read(day) !== null) marked[index] += area
    }

  return (
    <svg
      aria-hidden="true"
      className="absolute fill-none stroke-dividerBorder"
      style={{ left: offset + view.left, top: header_height + view.top }}
      width={view.right - view.left}
      height={height}
      viewBox={`${view.left} ${view.top} ${view.right - view.left} ${height}`}
    >
      {marks.map(([color], index) => (
        <path key={color} d={marked[index]} style={{ fill: color, stroke: 'none' }} className="forced-colors:opacity-20" />
      ))}
      {ignored && (
        <>
          <pattern id={hatching} width="4" height="4" patternUnits="userSpaceOnUse">
            <path d="M-1 1l2-2M0 4l4-4M3 5l2-2" className="stroke-typo-secondary" strokeWidth="0.3" />
          </pattern>
          <path d={ignored} fill={`url(#${hatching})`} stroke="none" data-testid="gantt-ignored" />
        </>
      )}
      <path d={lines.thin} strokeWidth="0.7" />
      <path d={lines.thick} strokeWidth="1.5" />
      {now !== null && <path d={`M${scale.x(now)} ${view.top}v${height}`} className="stroke-primary" />}
    </svg>
  )
}
