import { Time } from '@internationalized/date'
import { TimeField as BaseTimeField, DateInput, DateSegment } from 'react-aria-components/TimeField'
import { ClockIcon } from '../../icons'
import { useKitTexts } from '../../texts'
import { cx } from '../cx'
import { useDateKeys } from './date-keys'
import { box, FieldFrame, type FieldProps, useField } from './field'
import { CountField } from './NumberField'

/** A time of day, in minutes after midnight. */
export function TimeField(props: FieldProps<number | null>) {
  const { frame, control, leave, isInvalid } = useField(props)
  const input = useDateKeys()
  return (
    <FieldFrame {...frame}>
      <BaseTimeField
        aria-label={control['aria-label']}
        aria-labelledby={control['aria-labelledby']}
        aria-describedby={control['aria-describedby']}
        value={props.value === null ? null : new Time(Math.floor(props.value / 60), props.value % 60)}
        onChange={(time) => props.onChange(time ? time.hour * 60 + time.minute : null)}
        onBlur={leave}
        hourCycle={24}
        shouldForceLeadingZeros
        isDisabled={props.disabled}
        autoFocus={props.autoFocus}
        data-testid={props.testId}
        className={box(isInvalid, 'px-3')}
      >
        <DateInput ref={input} className="min-w-0 flex-1 whitespace-nowrap">
          {(segment) => (
            <DateSegment
              segment={segment}
              className={cx(
                'rounded px-0.5 tabular-nums outline-none data-focused:bg-primary data-placeholder:text-typo-hint data-focused:text-primary-contrastText',
                segment.type === 'literal' && 'px-0 text-typo-secondary',
              )}
            />
          )}
        </DateInput>
        <ClockIcon color="secondary" className="w-5" />
      </BaseTimeField>
    </FieldFrame>
  )
}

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
  for (const unit of units) {
    parts.set(unit, Math.floor(left / UNITS[unit]))
    left %= UNITS[unit]
  }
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
