import { type ReactNode, type Ref, useLayoutEffect, useRef } from 'react'
import { latinDigits, localizeDigits } from '../../../../app/texts'
import { box, FieldFrame, type FieldProps, useField } from './field'

export interface NumberFieldProps extends FieldProps<string> {
  /** Groups of digits: 3 for amounts, 4 for card numbers. */
  groupBy?: 3 | 4
  /** How many digits may follow the decimal point. */
  decimals?: number
  maxLength?: number
  autoComplete?: string
  /** Stands after the number, such as a currency. */
  unit?: ReactNode
  start?: ReactNode
  ref?: Ref<HTMLInputElement>
}

/** Latin digits of what was typed, with one decimal point at most. */
export function readNumber(typed: string, decimals = 0, maxLength = 32): string {
  const text = latinDigits(typed)
    .replace(/[٫]/g, '.')
    .replace(decimals > 0 ? /[^\d.]/g : /\D/g, '')
  const [whole = '', ...parts] = text.split('.')
  const number = parts.length > 0 && decimals > 0 ? `${whole}.${parts.join('').slice(0, decimals)}` : whole
  return number.slice(0, maxLength)
}

/** The number as it is shown: in groups, with the language's digits. */
export function showNumber(value: string, groupBy?: 3 | 4): string {
  const [whole = '', part] = value.split('.')
  // Amounts are grouped from their end, card numbers from their beginning.
  const grouped = groupBy === 3 ? whole.replace(/\B(?=(\d{3})+$)/g, ',') : groupBy === 4 ? whole.replace(/(\d{4})(?=\d)/g, '$1 ') : whole
  return localizeDigits(part === undefined ? grouped : `${grouped}.${part}`)
}

const isCounted = (character: string) => /[\d.]/.test(latinDigits(character))

/**
 * For amounts, codes, phone and card numbers. It takes Persian, Arabic and Latin digits, shows those of the
 * interface, and hands out a text of Latin digits, which no length can round.
 */
export function NumberField({ groupBy, decimals, maxLength, autoComplete = 'off', unit, start, ref, ...props }: NumberFieldProps) {
  // Of several numbers below one label, each is called by its unit.
  const { frame, control, leave, isInvalid } = useField({ ...(typeof unit === 'string' && { 'aria-label': unit }), ...props })
  const input = useRef<HTMLInputElement>(null)
  // Digits before the caret: the groups around it may change with each key.
  const caret = useRef<number | null>(null)
  const shown = showNumber(props.value ?? '', groupBy)
  useLayoutEffect(() => {
    const element = input.current
    if (caret.current === null || !element || document.activeElement !== element) return
    let place = 0
    for (let left = caret.current; place < shown.length && left > 0; place++) if (isCounted(shown[place]!)) left--
    element.setSelectionRange(place, place)
    caret.current = null
  })
  return (
    <FieldFrame {...frame}>
      <div className={box(isInvalid)}>
        {start && <span className="shrink-0 ps-3 text-typo-secondary">{start}</span>}
        <input
          {...control}
          ref={(element) => {
            input.current = element
            if (typeof ref === 'function') ref(element)
            else if (ref) ref.current = element
          }}
          inputMode={decimals ? 'decimal' : 'numeric'}
          dir="ltr"
          value={shown}
          onChange={(event) => {
            const { value, selectionStart } = event.target
            caret.current = [...value.slice(0, selectionStart ?? value.length)].filter(isCounted).length
            props.onChange(readNumber(value, decimals, maxLength))
          }}
          onBlur={leave}
          autoComplete={autoComplete}
          placeholder={props.placeholder && localizeDigits(props.placeholder)}
          disabled={props.disabled}
          // biome-ignore lint/a11y/noAutofocus: asked for by the form, for its first field
          autoFocus={props.autoFocus}
          required={props.required}
          data-testid={props.testId}
          // Groups of Arabic digits would otherwise stand in reverse order.
          className="h-11 min-w-0 flex-1 bg-transparent px-3 tabular-nums [unicode-bidi:bidi-override] outline-none rtl:text-right"
        />
        {unit && <span className="shrink-0 pe-3 text-typo-secondary">{unit}</span>}
      </div>
    </FieldFrame>
  )
}
