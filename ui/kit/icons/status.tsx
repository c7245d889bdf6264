/*
 * Makes the coloured SVG icons for the states of a task and for forum questions and answers.
 * `drawing` receives the shapes once, when the module loads, and returns a component that puts
 * them into a 24 by 24 view box and hands the caller's props to the `svg`. `fill` and `line`
 * supply the props that colour a shape, as an area or as a stroke. `TaskStatusIcons` gathers the
 * task icons under their status keys.
 */
import type { ComponentPropsWithRef, ReactNode } from 'react'

type Props = ComponentPropsWithRef<'svg'>

/**
 * The caller's props come last and win: `width={16}` on an icon of size 24 leaves the height at
 * 24. Without `size` neither attribute is set, and the caller has to give the measures.
 */
const drawing = (shapes: ReactNode, size?: number) => (props: Props) => (
  <svg viewBox="0 0 24 24" width={size} height={size} aria-hidden="true" {...props}>
    {shapes}
  </svg>
)

// Colours stand in `style`, which no fill class of a caller reaches.
const fill = (color: string) => ({ style: { fill: color } })
/**
 * SVG fills a path black by default, even an open one, so a tick without `fill: 'none'` would be a
 * solid shape.
 */
const line = (color: string) => ({
  style: { fill: 'none', stroke: color },
  strokeWidth: 2.6,
  strokeLinecap: 'round' as const,
  strokeLinejoin: 'round' as const,
})

export const NotStartedStatusIcon = drawing(<rect x="5" y="5" width="14" height="14" rx="3.500" {...fill('#c1ceda')} />, 24)
export const DoingStatusIcon = drawing(
  <path d="M7 5.700c0-1.600 1.700-2.500 3-1.700l9.200 6.300a2 2 0 0 1 0 3.400L10 20c-1.300.8-3-.1-3-1.700z" {...fill('#4f8ef5')} />,
  24,
)
export const StoppedStatusIcon = drawing(
  <g {...fill('#f5ba14')}>
    <rect x="6" y="5" width="4.500" height="14" rx="1.700" />
    <rect x="13.500" y="5" width="4.500" height="14" rx="1.700" />
  </g>,
  24,
)
export const CanceledStatusIcon = drawing(
  <>
    <circle cx="12" cy="12" r="8" {...line('#ff1744')} />
    <path d="m6.500 6.500 11 11" {...line('#ff1744')} />
  </>,
  24,
)
export const DoneStatusIcon = drawing(<path d="m5 12.600 4.600 4.600L19 7.600" {...line('#2eb77c')} />, 24)
/**
 * The second `M` starts another tick in the same path: the first turns at 6.5 16.8, the second at
 * 11.8 16.8.
 */
export const AcceptedStatusIcon = drawing(<path d="m2.500 12.800 4 4 8-8.600M11 16.200l.8.600 9-9" {...line('#2eb77c')} />, 24)
export const RejectedStatusIcon = drawing(<path d="M9 5 4.500 9.500 9 14M5 9.500h9a5 5 0 0 1 0 10h-3" {...line('#8d5ce3')} />, 24)

export const TaskStatusIcons = {
  NOT_STARTED: NotStartedStatusIcon,
  DOING: DoingStatusIcon,
  STOPPED: StoppedStatusIcon,
  CANCELED: CanceledStatusIcon,
  DONE: DoneStatusIcon,
  ACCEPTED: AcceptedStatusIcon,
  REJECTED: RejectedStatusIcon,
} as const

export const ForumQuestionIcon = drawing(
  <>
    <rect x="3" y="3" width="18" height="18" rx="4" style={{ fill: 'none', stroke: '#5c85c4' }} strokeWidth="2" />
    <path
      d="M9.400 9.300a2.700 2.700 0 1 1 3.900 2.500c-.9.500-1.300 1-1.300 1.900"
      style={{ fill: 'none', stroke: '#5c85c4' }}
      strokeWidth="2"
      strokeLinecap="round"
    />
    <circle cx="12" cy="16.600" r="1.200" {...fill('#5c85c4')} />
  </>,
)
export const ForumAnswerMarkIcon = drawing(<path d="m5 12.600 4.600 4.600L19 7.600" {...line('#3cb07b')} />)
