/*
 * Draws choices whose options are all in sight: switch, tick box, radio list, colours, slider and
 * stars, and also a row of steps that only displays. The choosing is done by native inputs, most
 * of them hidden beside a drawn shape, so keyboard and screen readers work as with plain ones. The
 * value is held by the caller: an input reports the new one and is drawn from what comes back.
 * Labels, messages and ids come from the shared field hook.
 */
import { type ReactNode, useRef } from 'react'
import { useIntl } from 'react-intl'
import { capital, percentText } from '../../../../app/texts'
import { CheckIcon, StarFilledIcon, StarIcon } from '../../icons'
import { WAIT } from '../../page/hands'
import { blackOrWhiteText } from '../../theme/color'
import { colorNameId, MATERIAL_600_COLORS } from '../../theme/palettes'
import { cx } from '../cx'
import { FieldFrame, type FieldProps, useField } from './field'
import type { Option, OptionId } from './options'

/**
 * Puts the focus ring on the drawn shape, since the focused input itself is hidden. The `peer`
 * classes reach only siblings that come after the input, so the input must stand before its shape
 * in the same label.
 */
const FOCUS = 'peer-focus-visible:outline-2 peer-focus-visible:outline-offset-2 peer-focus-visible:outline-primary'

// The inputs are hidden, not gone: each lies in its label (`relative`), so that the keyboard scrolls to where it is.

/** On or off, in a row with its name. */
export function SwitchField({ value, onChange, label, hint, disabled, testId, className, ...props }: FieldProps<boolean>) {
  // Only the name and the message are taken from the hook; the row draws them itself, because the
  // name stands beside the switch and not above it.
  const { frame } = useField({ ...props, value, label, hint, disabled })
  // The label encloses the input, so a press anywhere in the row switches. The knob is moved by
  // the input's checked state alone: the track is 2.5rem and the knob 1rem wide, so a start of
  // 0.25rem or 1.25rem leaves 0.25rem free at either end.
  return (
    <label
      className={cx('relative flex min-h-11 cursor-pointer items-center gap-4 py-1.5', disabled && 'cursor-default opacity-70', className)}
    >
      <span className="flex min-w-0 flex-1 flex-col">
        <span className="text-sm text-typo-primary">{capital(frame.name)}</span>
        {frame.message && <span className="text-typo-secondary text-xs">{frame.message}</span>}
      </span>
      <input
        type="checkbox"
        role="switch"
        aria-checked={value}
        checked={value}
        onChange={(event) => onChange(event.target.checked)}
        disabled={disabled}
        data-testid={testId}
        className="peer sr-only"
      />
      <span
        aria-hidden="true"
        className={cx(
          'relative h-6 w-10 shrink-0 rounded-full bg-field transition-colors after:absolute after:start-1 after:top-1 after:size-4 after:rounded-full after:bg-white after:shadow-1 after:transition-[inset-inline-start] peer-checked:bg-primary peer-checked:after:start-5',
          FOCUS,
        )}
      />
    </label>
  )
}

/** A box to tick. */
export function CheckboxField({
  value,
  onChange,
  disabled,
  testId,
  className,
  children,
  ...props
}: FieldProps<boolean> & { children?: ReactNode }) {
  // Children take the place of the name, for a text with more in it than a plain string, such as a
  // link.
  const { frame } = useField({ ...props, value, disabled })
  return (
    <label
      className={cx(
        'relative flex min-h-9 cursor-pointer items-center gap-3 text-sm text-typo-primary',
        disabled && 'cursor-default opacity-70',
        className,
      )}
    >
      <input
        type="checkbox"
        checked={value}
        onChange={(event) => onChange(event.target.checked)}
        disabled={disabled}
        data-testid={testId}
        className="peer sr-only"
      />
      <Tick className={FOCUS} isOn={value} />
      {children ?? capital(frame.name)}
    </label>
  )
}

/**
 * Only the picture of a box, hidden from screen readers: whoever uses it must convey the state by
 * other means, as the checkbox above does with its input. It takes `isOn` as a prop because the
 * check icon is rendered or not, which a class cannot do.
 */
export const Tick = ({ isOn, className }: { isOn: boolean; className?: string }) => (
  <span
    aria-hidden="true"
    className={cx(
      'flex size-5 shrink-0 items-center justify-center rounded-md border-2 transition-colors',
      isOn ? 'border-primary bg-primary [--icon-color:var(--color-primary-contrast-text)]' : 'border-field',
      className,
    )}
  >
    {isOn && <CheckIcon className="w-4" />}
  </span>
)

/** A choice of one, all options in sight. */
export function RadioField<Id extends OptionId>({
  options,
  isRow,
  ...props
}: FieldProps<Id | null> & { options: readonly Option<Id>[]; isRow?: boolean }) {
  // Blur bubbles in React, so `leave` on the group hears of each radio that loses focus, also when
  // focus only moves to another one of the group.
  const { frame, control, leave } = useField(props)
  // The shared `name` makes the radios one group, in which the browser moves with the arrow keys.
  // Only one may ask for focus: the chosen one, or the first as long as the value is null.
  return (
    <FieldFrame {...frame}>
      <div
        role="radiogroup"
        aria-label={control['aria-label']}
        aria-labelledby={control['aria-labelledby']}
        aria-describedby={control['aria-describedby']}
        aria-invalid={control['aria-invalid']}
        aria-required={props.required}
        onBlur={leave}
        className={cx('flex gap-x-5 gap-y-1.5', isRow ? 'flex-row flex-wrap' : 'flex-col')}
      >
        {options.map(({ id, label, description, disabled }, index) => (
          <label
            key={id}
            className={cx('relative flex min-h-10 cursor-pointer items-center gap-3', disabled && 'cursor-default opacity-45')}
          >
            <input
              type="radio"
              name={frame.id}
              checked={props.value === id}
              onChange={() => props.onChange(id)}
              disabled={disabled || props.disabled}
              // biome-ignore lint/a11y/noAutofocus: asked for by the form, for its first field
              autoFocus={props.autoFocus && (props.value === null ? index === 0 : props.value === id)}
              data-testid={props.testId && `${props.testId}-${id}`}
              className="peer sr-only"
            />
            <span
              aria-hidden="true"
              className={cx(
                'size-5 shrink-0 rounded-full border-2 border-field transition-[border] peer-checked:border-6 peer-checked:border-primary',
                FOCUS,
              )}
            />
            <span className="flex flex-col">
              <span className="text-sm text-typo-primary">{label}</span>
              {description && <span className="text-typo-secondary text-xs">{description}</span>}
            </span>
          </label>
        ))}
      </div>
    </FieldFrame>
  )
}

/** A colour out of a palette. */
export function ColorField({ colors = MATERIAL_600_COLORS, ...props }: FieldProps<string | null> & { colors?: readonly string[] }) {
  const intl = useIntl()
  const { frame, control } = useField(props)
  // The general word for a colour is used only if the field has neither a label of its own nor a
  // name; otherwise it would hide that name from screen readers.
  const label = control['aria-label'] ?? (frame.name ? undefined : intl.formatMessage({ id: 'modals.editGroup.color' }))
  // A colour without a known name is read out as its code, so that no radio is left without a
  // label.
  const nameOf = (color: string) => {
    const id = colorNameId(color)
    return id ? intl.formatMessage({ id }) : color
  }
  // The value is compared with the palette as text. A colour in another spelling, such as capitals
  // instead of small letters, or one outside the palette leaves all circles without a check. The
  // check is drawn in black or white, depending on the colour beneath it.
  return (
    <FieldFrame {...frame}>
      <div role="radiogroup" aria-label={label} aria-labelledby={control['aria-labelledby']} className="flex flex-wrap gap-2 py-1">
        {colors.map((color) => (
          <label key={color} className="relative cursor-pointer">
            <input
              type="radio"
              name={frame.id}
              aria-label={nameOf(color)}
              checked={props.value === color}
              onChange={() => props.onChange(color)}
              disabled={props.disabled}
              className="peer sr-only"
            />
            <span
              className={cx('flex size-8 items-center justify-center rounded-full transition-transform hover:scale-110', FOCUS)}
              style={{ backgroundColor: color }}
            >
              {props.value === color && <CheckIcon color={blackOrWhiteText(color)} className="w-5" />}
            </span>
          </label>
        ))}
      </div>
    </FieldFrame>
  )
}

/** A share of a hundred on a line. */
export function SliderField(props: FieldProps<number>) {
  const { frame, control } = useField(props)
  // `valueAsNumber` spares turning the input's text into a number. The range input keeps to whole
  // steps from 0 to 100, so the value is a count of hundredths: 25, not 0.25, for a quarter.
  return (
    <FieldFrame {...frame}>
      <div className="flex h-9 items-center gap-3">
        <input
          {...control}
          type="range"
          min={0}
          max={100}
          value={props.value}
          onChange={(event) => props.onChange(event.target.valueAsNumber)}
          disabled={props.disabled}
          data-testid={props.testId}
          className="min-w-0 flex-1 cursor-pointer accent-primary"
        />
        <output className="min-w-10 text-end text-sm text-typo-secondary tabular-nums">{percentText(props.value, 0)}</output>
      </div>
    </FieldFrame>
  )
}

/** One to `count` stars; the chosen star pressed again takes the mark back. */
export function StarsField({ count = 5, ...props }: FieldProps<number | null> & { count?: number }) {
  const intl = useIntl()
  const { frame, control } = useField(props)
  // When a star was last chosen here. It lives in a ref because nothing drawn depends on it.
  // Starting at minus infinity makes the time passed infinite, so a star that came with the value
  // can be taken back at the first press.
  const chosenAt = useRef(Number.NEGATIVE_INFINITY)
  // A radio that is already checked fires no change when pressed, so taking back has to listen for
  // the click. On the press that chooses a star, the click handler still sees the old value and
  // does nothing. A second press within `WAIT.doublePress` is ignored, a later one reports null.
  // With a value of 3 the stars 1 to 3 are filled; null counts as 0 and fills none.
  return (
    <FieldFrame {...frame}>
      <div role="radiogroup" aria-label={control['aria-label']} aria-labelledby={control['aria-labelledby']} className="flex py-1">
        {Array.from({ length: count }, (_, index) => index + 1).map((star) => (
          <label key={star} className="relative cursor-pointer p-0.5">
            <input
              type="radio"
              name={frame.id}
              aria-label={intl.formatNumber(star)}
              checked={props.value === star}
              onChange={({ timeStamp }) => {
                // Event times are compared with event times, so both come from the same clock.
                chosenAt.current = timeStamp
                props.onChange(star)
              }}
              // Pressed again, the chosen star is taken back; whoever presses everything twice means the first time.
              onClick={({ timeStamp }) => props.value === star && timeStamp - chosenAt.current > WAIT.doublePress && props.onChange(null)}
              disabled={props.disabled}
              // biome-ignore lint/a11y/noAutofocus: asked for by the form, for its first field
              autoFocus={props.autoFocus && star === (props.value ?? 1)}
              className="peer sr-only"
            />
            <span className={cx('block rounded', FOCUS)}>
              {star <= (props.value ?? 0) ? (
                <StarFilledIcon color="#f5ba14" className="w-7" />
              ) : (
                <StarIcon color="disabled" className="w-7" />
              )}
            </span>
          </label>
        ))}
      </div>
    </FieldFrame>
  )
}

/** Where a person is in a task of several steps. */
export function Steps({ names, current }: { names: readonly string[]; current: number }) {
  // `current` counts from 0 while the circles count from 1. With three names and `current` 1, the
  // first circle has a check, the second is coloured and shows 2, the third is grey and shows 3.
  const intl = useIntl()
  // Each step but the first draws the line that leads to it, from its own middle back to the
  // middle of the one before; the circles lie above the lines. A line is coloured once its step is
  // reached. Names serve as keys, so they must differ. With `current` equal to the number of
  // names, all steps are checked and none is marked as current.
  return (
    <ol className="flex items-start">
      {names.map((name, index) => (
        <li
          key={name}
          aria-current={index === current ? 'step' : undefined}
          className="relative flex flex-1 flex-col items-center gap-1.5 text-center"
        >
          {index > 0 && (
            <span className={cx('absolute end-1/2 top-3.5 h-0.5 w-full', index <= current ? 'bg-primary' : 'bg-dividerBorder')} />
          )}
          <span
            className={cx(
              'relative z-1 flex size-7 items-center justify-center rounded-full font-medium text-xs',
              index <= current
                ? 'bg-primary text-primary-contrastText [--icon-color:currentcolor]'
                : 'bg-background-backgroundDark text-typo-secondary',
            )}
          >
            {index < current ? <CheckIcon className="w-4" /> : intl.formatNumber(index + 1)}
          </span>
          <span className={cx('text-xs', index === current ? 'font-medium text-typo-primary' : 'text-typo-secondary')}>{name}</span>
        </li>
      ))}
    </ol>
  )
}
