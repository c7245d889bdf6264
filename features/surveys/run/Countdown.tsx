/*
 * Shows the time until `ends` as hours, minutes and seconds, in the error colour during the last
 * minute.
 */
import { useServiceNow } from '../../../app/account/service-time'
import { clockDigits, localizeDigits } from '../../../app/texts'
import { cx } from '../../../ui/kit/components/cx'
import { TimingIcon } from '../../../ui/kit/icons'

/** What is left of the time, by the clock. */
export function Countdown({ ends }: { ends: number }) {
  // Rounded up, so 500 ms still read as one second and zero means the end is reached; later it
  // stays zero.
  const left = Math.max(0, Math.ceil((ends - useServiceNow()) / 1000))
  return (
    <span
      className={cx(
        'flex items-center gap-1.5 text-sm tabular-nums',
        left < 60 ? 'text-error [--icon-color:var(--color-error)]' : 'text-typo-secondary',
      )}
      role="timer"
    >
      <TimingIcon className="w-5" />
      <bdi>{`${localizeDigits(Math.floor(left / 3600))}:${clockDigits(Math.floor(left / 60) % 60, left % 60)}`}</bdi>
    </span>
  )
}
