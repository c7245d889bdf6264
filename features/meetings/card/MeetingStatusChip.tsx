/*
 * Shows the status of a meeting as a tinted chip with an icon and a label. If the caller passes
 * onChange, the chip is a button that opens a menu of all statuses and reports the chosen one. It
 * keeps no status of its own, so the face changes only when the caller passes a new one.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { CommandMenu } from '../../../ui/kit/components/CommandMenu'
import { cx } from '../../../ui/kit/components/cx'
import { CancelCircleIcon, ChevronDownIcon, ClockIcon, PlayIcon, SuccessIcon } from '../../../ui/kit/icons'
import { STATUSES, type Status } from '../model'

/**
 * The position is the status number and must match STATUSES: status 2 takes the cancel icon from
 * here and its label from STATUSES[2]. Reordering one list alone would pair icons with the wrong
 * words.
 */
const LOOKS = [
  { Icon: ClockIcon, color: 'var(--color-text-secondary)', testId: 'notStartedIcon' },
  { Icon: PlayIcon, color: 'var(--color-info)', testId: 'doingIcon' },
  { Icon: CancelCircleIcon, color: 'var(--color-error)', testId: 'canceledIcon' },
  { Icon: SuccessIcon, color: 'var(--color-success)', testId: 'doneIcon' },
] as const

/** How a meeting stands. With `onChange` a press offers the others. */
export function MeetingStatusChip({
  status,
  onChange,
  className,
}: {
  status: Status
  onChange?: ((status: Status) => void) | undefined
  className?: string
}) {
  const intl = useIntl()
  // The pressed button, at which the menu is placed. It also serves as the open state: null means
  // closed.
  const [anchor, setAnchor] = useState<Element | null>(null)
  const { Icon, color, testId } = LOOKS[status]
  const face = (
    <>
      <Icon className="w-4" data-testid={testId} />
      {intl.formatMessage({ id: `meeting.status.${STATUSES[status]}` })}
    </>
  )
  const look = cx(
    'inline-flex h-7 shrink-0 items-center gap-1.5 rounded-full bg-[color-mix(in_oklab,var(--tint)_12%,transparent)] px-2.5 text-[color-mix(in_oklab,var(--tint)_78%,var(--color-text-primary))] text-xs [--icon-color:var(--tint)]',
    className,
  )
  // The classes in `look` mix background, text and icon colour from this one variable. The cast is
  // needed because React's style type doesn't know custom properties.
  const style = { '--tint': color } as React.CSSProperties
  if (!onChange)
    return (
      <span className={look} style={style} data-testid="meeting-status">
        {face}
      </span>
    )
  return (
    <>
      <button
        type="button"
        aria-haspopup="menu"
        data-testid="meeting-status-button"
        onClick={(event) => setAnchor(event.currentTarget)}
        className={cx(look, 'cursor-pointer pe-1.5 transition-colors hover:bg-[color-mix(in_oklab,var(--tint)_20%,transparent)]')}
        style={style}
      >
        {face}
        <ChevronDownIcon className="w-4" />
      </button>
      <CommandMenu
        aria-label={intl.formatMessage({ id: 'modals.meeting.status' })}
        anchor={anchor}
        onClose={() => setAnchor(null)}
        placement="bottom end"
        commands={LOOKS.map((one, index) => ({
          textId: `meeting.status.${STATUSES[index]}`,
          picture: <one.Icon color={one.color} className="w-5" />,
          isOn: index === status,
          testId: `status-meeting.status.${STATUSES[index]}`,
          // Choosing the current status changes nothing, so the caller isn't asked to send it
          // again.
          run: () => index !== status && onChange(index as Status),
        }))}
      />
    </>
  )
}
