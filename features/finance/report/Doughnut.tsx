/*
 * Draws shares of a whole as a ring of SVG arcs with their percentages. Values become shares of
 * 100, and each arc starts where the one before it ended. Which slice is pointed at is kept by the
 * caller: the ring reports it through `onPoint` and dims the others according to `pointed`.
 */
import { localizeDigits } from '../../../app/texts'

export interface Slice {
  id: string
  value: number
  /** Names of the colours of its surface and of the text on it. */
  color: 'success' | 'error'
}

/**
 * The ring reaches from 52 to 96 units from the centre, half the width to either side, and so
 * stays inside the box of 200.
 */
const RADIUS = 74
const WIDTH = 44

/** Shares of a whole as a ring. Whatever the pointer rests on is told. */
export function Doughnut({
  slices,
  decimals,
  pointed,
  onPoint,
  name,
}: {
  slices: readonly Slice[]
  decimals: number
  pointed: string | null
  onPoint: (id: string | null) => void
  name: string
}) {
  const whole = slices.reduce((sum, { value }) => sum + value, 0)
  // The sum of the shares so far, so the arcs must be made in the order of the slices.
  let before = 0
  const arcs = slices
    .filter(({ value }) => value > 0)
    .map((slice) => {
      // If all values are 0 the filter leaves no slice, so there is no division by zero.
      const share = (slice.value / whole) * 100
      const start = before
      before += share
      // The angle of the arc's middle, clockwise from the top. A first slice of 50% has its middle
      // at a quarter turn, so its text is centred on x = 174, y = 100.
      const middle = ((start + share / 2) / 100) * 2 * Math.PI
      return { ...slice, share, start, x: 100 + RADIUS * Math.sin(middle), y: 100 - RADIUS * Math.cos(middle) }
    })
  return (
    <svg viewBox="0 0 200 200" role="img" aria-label={name} className="size-full">
      {arcs.map(({ id, color, share, start, x, y }) => (
        <g
          key={id}
          onPointerEnter={() => onPoint(id)}
          onPointerLeave={() => onPoint(null)}
          className="transition-opacity"
          opacity={pointed === null || pointed === id ? 1 : 0.5}
        >
          <circle
            cx="100"
            cy="100"
            r={RADIUS}
            fill="none"
            stroke={`var(--color-${color})`}
            strokeWidth={WIDTH}
            pathLength={100}
            // A thin gap keeps neighbours apart.
            strokeDasharray={share > 99.5 ? undefined : `${Math.max(share - 0.6, 0.4)} 100`}
            transform={`rotate(${start * 3.6 - 90} 100 100)`}
          />
          {share > 8 && (
            <text
              x={x}
              y={y}
              textAnchor="middle"
              dominantBaseline="central"
              direction="ltr"
              fontSize={decimals > 1 ? 15 : 18}
              fontWeight={600}
              fill={`var(--color-${color}-contrast-text)`}
              className="pointer-events-none"
            >
              {localizeDigits(share.toFixed(decimals))}%
            </text>
          )}
        </g>
      ))}
    </svg>
  )
}
