/*
 * Turns a task's status, together with whether it was accepted, into a round chip with an icon
 * and, if wanted, a name. Icon and name follow the status that shownStatus makes of the two, while
 * the tint follows the bare status.
 */
import { useName } from '../../../ui/elements/use-name'
import { cx } from '../../../ui/kit/components/cx'
import { TaskStatusIcons } from '../../../ui/kit/icons/status'
import { type ProjectTaskStatus, shownStatus } from '../model'

/** The double tick of an accepted task, in red: a rejection that was confirmed. */
const NotAcceptedStatusIcon = () => (
  <svg viewBox="0 0 24 24" aria-hidden="true" className="w-5 shrink-0">
    <path
      d="m2.500 12.800 4 4 8-8.600M11 16.200l.8.600 9-9"
      style={{ fill: 'none', stroke: '#ff1744' }}
      strokeWidth="2.600"
      strokeLinecap="round"
      strokeLinejoin="round"
    />
  </svg>
)

/** The picture of a status; one that an administrator confirmed has a double tick. */
export function StatusIcon({ status, isAccepted }: { status: ProjectTaskStatus; isAccepted?: boolean }) {
  // Has to come before the lookup, since this pair has a drawing of its own outside the table of
  // icons.
  if (status === 'REJECTED' && isAccepted) return <NotAcceptedStatusIcon />
  const Drawing = TaskStatusIcons[shownStatus({ status, isAccepted })]
  return <Drawing className="w-5 shrink-0" />
}

/** The name of a status, as it stands at the beginning of a line. */
export function useStatusName(): (status: ProjectTaskStatus) => string {
  // Gives back a function, so that a component calls the hook once and can then name as many
  // statuses as it likes, even in a loop.
  const text = useName()
  return (status) => text(`modal.editTask.statuses.${status}`)
}

/**
 * Only 12 percent of the colour is kept, so the chip stays pale and what lies under it shows
 * through.
 */
const tint = (token: string) => `color-mix(in oklab, var(--color-${token}) 12%, transparent)`
/**
 * The type asks for each status, so a new one doesn't compile until it has a background.
 */
const BACKGROUNDS: Readonly<Record<ProjectTaskStatus, string>> = {
  NOT_STARTED: 'var(--color-background-dark)',
  DOING: tint('info'),
  STOPPED: tint('warning'),
  CANCELED: tint('error'),
  DONE: tint('success'),
  ACCEPTED: tint('success'),
  REJECTED: tint('error'),
}

/**
 * NOT_STARTED becomes status-not-started. Only the first underscore is replaced, which is enough
 * for names of two words.
 */
const testIdOf = (status: ProjectTaskStatus, isAccepted?: boolean): string => {
  if (status === 'CANCELED') return 'status-cancelled'
  if (isAccepted && status === 'DONE') return 'status-accepted'
  if (isAccepted && status === 'REJECTED') return 'status-not-accepted'
  return `status-${status.toLowerCase().replace('_', '-')}`
}

/**
 * Without a visible title the chip is an image that carries its name as a tooltip; with one, the
 * text speaks for itself.
 */
export function TaskStatusChip({
  status,
  isAccepted,
  showTitle,
}: {
  status: ProjectTaskStatus
  isAccepted?: boolean
  showTitle?: boolean
}) {
  const name = useStatusName()(shownStatus({ status, isAccepted }))
  return (
    <span
      data-testid={testIdOf(status, isAccepted)}
      {...(!showTitle && { role: 'img', title: name })}
      className={cx(
        'inline-flex h-7 shrink-0 items-center justify-center gap-1.5 rounded-full text-typo-primary text-xs',
        showTitle ? 'ps-1.5 pe-3' : 'w-7',
      )}
      style={{ backgroundColor: BACKGROUNDS[status] }}
    >
      <StatusIcon status={status} isAccepted={isAccepted} />
      {showTitle && name}
    </span>
  )
}
