/*
 * Edits a time of day and a length of time, each kept by the caller as one number and shown in
 * parts. The time splits minutes into hour and minute and joins them again: 510 becomes 8 and 30,
 * then 8 * 60 + 30. The length does the same in ms over the units asked for. In both, null means
 * nothing entered and differs from 0.
 */
import { ClockIcon } from '../../icons'
import { useKitTexts } from '../../texts'
import { FieldFrame, type FieldProps, useField } from './field'
import { CountField } from './NumberField'
import { PartsField } from './PartsField'
import { partsOfTime } from './typed-date'

/** A time of day, in minutes after midnight. */
export const TimeField = ({ value, onChange, ...props }: FieldProps<number | null>) => (
  <PartsField
    {...props}
    kind="time"
    canBeEmpty
    value={value === null ? null : partsOfTime(Math.floor(value / 60), value % 60)}
    onChange={(parts) => onChange(parts && Number(parts.hour) * 60 + Number(parts.minute))}
    end={() => <ClockIcon color="secondary" className="me-2 w-5" />}
  />
)

const MINUTE = 60_000
const UNITS = { days: 1440 * MINUTE, hours: 60 * MINUTE, minutes: MINUTE } as const

/** A length of time in ms, typed as days, hours and minutes. */
export function DurationField({
  units = ['days', 'hours', 'minutes'],
  ...props
}: FieldProps<number | null> & { units?: (keyof typeof UNITS)[] }) {
  const text = useKitTexts()
  const { frame, isInvalid } = useField(props)
  const parts = new Map<keyof typeof UNITS, number>()
  let left = props.value ?? 0
  // Each unit takes what fits and leaves the rest to the next, so `units` must run from large to
  // small. 93,780,000 ms gives 1 day, 2 hours and 3 minutes; without days it gives 26 hours and 3
  // minutes.
  for (const unit of units) {
    parts.set(unit, Math.floor(left / UNITS[unit]))
    left %= UNITS[unit]
  }
  // Puts one count among the others and adds all up again. A cleared part counts as 0, and the
  // whole becomes null only if nothing else is left; a typed 0 stays 0.
  const change = (unit: keyof typeof UNITS, count: number | null) => {
    const next = new Map(parts).set(unit, count ?? 0)
    const sum = units.reduce((total, one) => total + next.get(one)! * UNITS[one], 0)
    props.onChange(sum === 0 && count === null ? null : sum)
  }
  return (
    <FieldFrame {...frame}>
      <div role="group" aria-labelledby={`${frame.id}-label`} className="-mb-5 flex gap-2">
        {units.map((unit) => (
          <CountField
            key={unit}
            value={props.value === null ? null : parts.get(unit)!}
            onChange={(count) => change(unit, count)}
            maxDigits={4}
            disabled={props.disabled}
            error={isInvalid ? ' ' : null}
            showError
            placeholder="0"
            unit={text(unit)}
            testId={props.testId && `${props.testId}-${unit}`}
            className="flex-1"
          />
        ))}
      </div>
    </FieldFrame>
  )
}
