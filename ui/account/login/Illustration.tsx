/**
 * Draws a decorative conversation as SVG from a fixed table of bubbles. Each entry gives a place,
 * a width and the lengths of its text lines in viewBox units; the height follows from the number
 * of lines. Own bubbles take the primary colour, the others the paper colour and a circle at their
 * side. Screen readers skip the drawing.
 */
interface Bubble {
  x: number
  y: number
  width: number
  isOwn?: boolean
  lines: readonly number[]
}

/**
 * The y also serves as React key, so no two bubbles may share it.
 */
const BUBBLES: readonly Bubble[] = [
  { x: 96, y: 70, width: 236, lines: [196, 132] },
  { x: 210, y: 168, width: 262, isOwn: true, lines: [222, 178, 96] },
  { x: 96, y: 288, width: 168, lines: [128] },
  { x: 286, y: 362, width: 186, isOwn: true, lines: [146, 88] },
]

const LINE = 22

/** A conversation, drawn in the brand's colours. */
export const Illustration = ({ className }: { className?: string }) => (
  <svg viewBox="0 0 520 500" aria-hidden="true" focusable="false" className={className}>
    <circle cx="262" cy="250" r="236" fill="var(--color-primary)" opacity="0.07" />
    <circle cx="448" cy="92" r="30" fill="var(--color-primary)" opacity="0.13" />
    <circle cx="66" cy="420" r="20" fill="var(--color-primary)" opacity="0.13" />
    {BUBBLES.map(({ x, y, width, isOwn, lines }) => {
      // Three lines give 3 * 22 + 26 = 92: the bubble at 168 ends at 260, above the next one at
      // 288.
      const height = lines.length * LINE + 26
      return (
        <g key={y}>
          {!isOwn && <circle cx={x - 28} cy={y + height - 20} r="20" fill="var(--color-primary)" opacity="0.32" />}
          <rect x={x} y={y} width={width} height={height} rx="20" fill={isOwn ? 'var(--color-primary)' : 'var(--color-background-paper)'} />
          {lines.map((length, index) => (
            <rect
              key={index}
              x={x + 20}
              y={y + 20 + index * LINE}
              width={length}
              height="9"
              rx="4.5"
              fill={isOwn ? '#fff' : 'var(--color-text-secondary)'}
              opacity={isOwn ? 0.78 : 0.28}
            />
          ))}
        </g>
      )
    })}
  </svg>
)
