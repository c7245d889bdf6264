import { useState } from 'react'

export interface Slice {
  id: string
  value: number
  /** Of its surface, and of the text on it. */
  color: string
  textColor: string
  /** Stands on the slice where there is room. */
  text: string
  /** Told when the pointer rests on it. */
  title?: string
}

const RADIUS = 74
const WIDTH = 44
/** In percent of the whole: a thin gap keeps neighbours apart, and a narrower slice holds no text. */
const GAP = 0.6
const NARROW = 8

/** Shares of a whole as a ring. A slice that the pointer is on stands out; `pointed` lets others choose it. */
export function Doughnut({
  slices,
  name,
  fontSize = 15,
  pointed,
  onPoint,
}: {
  slices: readonly Slice[]
  name: string
  fontSize?: number
  pointed?: string | null
  onPoint?: (id: string | null) => void
}) {
  const [own, setOwn] = useState<string | null>(null)
  const chosen = pointed === undefined ? own : pointed
  const point = onPoint ?? setOwn
  const whole = slices.reduce((sum, { value }) => sum + value, 0)
  let before = 0
  const arcs = slices
    .filter(({ value }) => value > 0)
    .map((slice) => {
      const share = (slice.value / whole) * 100
      const start = before
      before += share
      const middle = ((start + share / 2) / 100) * 2 * Math.PI
      return { ...slice, share, start, x: 100 + RADIUS * Math.sin(middle), y: 100 - RADIUS * Math.cos(middle) }
    })
  return (
    <svg viewBox="0 0 200 200" role="img" aria-label={name} className="size-full">
      {arcs.length === 0 && <circle cx="100" cy="100" r={RADIUS} fill="none" stroke="var(--color-background-dark)" strokeWidth={WIDTH} />}
      {arcs.map(({ id, color, textColor, text, title, share, start, x, y }) => (
        <g
          key={id}
          onPointerEnter={() => point(id)}
          onPointerLeave={() => point(null)}
          className="transition-opacity"
          opacity={chosen === null || chosen === id ? 1 : 0.5}
        >
          {title && <title>{title}</title>}
          <circle
            cx="100"
            cy="100"
            r={RADIUS}
            fill="none"
            stroke={color}
            strokeWidth={WIDTH}
            pathLength={100}
            strokeDasharray={share > 100 - GAP ? undefined : `${Math.max(share - GAP, 0.4)} 100`}
            transform={`rotate(${start * 3.6 - 90} 100 100)`}
          />
          {share > NARROW && (
            <text
              x={x}
              y={y}
              textAnchor="middle"
              dominantBaseline="central"
              fontSize={fontSize}
              fontWeight={600}
              fill={textColor}
              className="pointer-events-none"
            >
              {text}
            </text>
          )}
        </g>
      ))}
    </svg>
  )
}
