import { addDays, startOfDay } from '../../days'
import { HEADER_HEIGHT } from './Header'
import { isWeekendDay, type Scale } from './scale'
import type { View } from './use-view'

/** Narrower days off would only be noise. */
const NARROWEST_DAY = 3

/** What lies behind the bars: lines between the columns, the days off, and where now is. */
export function Columns({ scale, view, offset, now }: { scale: Scale; view: View; offset: number; now: number | null }) {
  const { columnWidth, isThick } = scale.mode
  const height = view.bottom - view.top
  const line = (column: number) => `M${column * columnWidth} ${view.top}v${height}`
  const lines = { thin: '', thick: '' }
  for (let column = Math.ceil(view.left / columnWidth); column * columnWidth <= view.right; column++)
    lines[isThick?.(scale.start(column)) ? 'thick' : 'thin'] += line(column)

  let daysOff = ''
  const widthOf = (day: number) => scale.x(addDays(day, 1)) - scale.x(day)
  let day = startOfDay(scale.time(view.left))
  if (widthOf(day) >= NARROWEST_DAY)
    for (; scale.x(day) < view.right; day = addDays(day, 1))
      if (isWeekendDay(day)) daysOff += `M${scale.x(day)} ${view.top}h${widthOf(day)}v${height}h${-widthOf(day)}z`

  return (
    <svg
      aria-hidden="true"
      className="absolute fill-none stroke-dividerBorder"
      style={{ left: offset + view.left, top: HEADER_HEIGHT + view.top }}
      width={view.right - view.left}
      height={height}
      viewBox={`${view.left} ${view.top} ${view.right - view.left} ${height}`}
    >
      <path d={daysOff} className="fill-background-backgroundLight stroke-none" />
      <path d={lines.thin} strokeWidth="0.7" />
      <path d={lines.thick} strokeWidth="1.5" />
      {now !== null && <path d={`M${scale.x(now)} ${view.top}v${height}`} className="stroke-primary" />}
    </svg>
  )
}
