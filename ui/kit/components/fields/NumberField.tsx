import { useState } from 'react'
import { type IntlShape, useIntl } from 'react-intl'
import { isNumber, latinDigits, localizeDigits, numberSigns, numberText, readNumber } from '../../../../app/texts'
import { DigitsInput, type DigitsProps } from './DigitsInput'

interface Limits {
  /** How many digits may follow the decimal sign. */
  decimals?: number | undefined
  /** How many may stand before it. */
  maxDigits?: number | undefined
  most?: number | undefined
}

export interface NumberFieldProps extends DigitsProps, Limits {
  /** Amounts are easier to read in groups. */
  groupBy?: 3
  /** What stands there already, perhaps from another program: it may stay whatever it is. */
  stored?: string | undefined
}

/** What is wrong with a number: the message id and its limit. */
export function problemOfNumber(value: string, { decimals = 0, maxDigits = 18, most }: Limits = {}): [id: string, limit?: number] | null {
  if (value === '') return null
  if (!isNumber(value)) return ['formValidation.notAValidNumber']
  const [whole = '', part = ''] = value.split('.')
  if (part && decimals === 0) return ['formValidation.wholeNumber']
  if (part.length > decimals) return ['formValidation.decimals', decimals]
  if (whole.length > maxDigits) return ['formValidation.numberLessDigitsThanLimit', maxDigits]
  return most !== undefined && Number(value) > most ? ['formValidation.numberShouldBeLessThanOrEqual', most] : null
}

const textOf = (intl: IntlShape, [id, limit]: [string, number?]): string =>
  intl.formatMessage({ id }, { limit: localizeDigits(limit ?? ''), value: localizeDigits(limit ?? '') })

/** What one text has more than another, in the place where they differ. */
function added(before: string, after: string): string {
  const room = Math.min(before.length, after.length)
  let start = 0
  while (start < room && before[start] === after[start]) start++
  let end = 0
  while (end < room - start && before.at(-1 - end) === after.at(-1 - end)) end++
  return after.slice(start, after.length - end)
}

/** What banks write in place of a currency's name. */
const CURRENCY_SIGNS: readonly (readonly [sign: RegExp, name: RegExp])[] = [
  [/^(?:₺|TL|TRY)$/i, /lira|لیر|ليرة/i],
  [/^(?:\$|USD)$/i, /dol+ar|دلار|دولار/i],
  [/^(?:€|EUR)$/i, /euro|یورو|يورو/i],
  [/^(?:£|GBP)$/i, /pound|sterlin|پوند|إسترليني/i],
  [/^(?:﷼|IRR)$/i, /rial|riyal|ریال|ريال/i],
]

/** As office programs write amounts: "1,250,000 Toman", also where that stands behind the field. Another currency stays, and is refused. */
function withoutUnit(text: string, unit: unknown): string {
  const written = text.replace(/[\p{Nd}\p{P}\s]+/gu, '')
  if (typeof unit !== 'string' || !written) return text
  const isOwn = written.toLowerCase() === unit.replace(/\s+/g, '').toLowerCase()
  if (!isOwn && !CURRENCY_SIGNS.some(([sign, name]) => sign.test(written) && name.test(unit))) return text
  return text.replace(/[^\p{Nd}\p{P}\s]+/gu, '').trim()
}

/** "500.00" is a whole number. "500.000" may be five hundred thousand. */
const whole = (number: string): string => number.replace(/\.00?$/, '')

/**
 * For amounts. It never changes what was typed into another number: what can't be read as one stays as it is, with a message, and no
 * form around it is sent. Numbers are handed out as Latin text, which no length can round.
 */
export function NumberField({ groupBy, stored, decimals = 0, maxDigits, most, ...props }: NumberFieldProps) {
  const intl = useIntl()
  const { value, onChange } = props
  const grouped = (number: string) => numberText(number, groupBy ?? null)
  // Signs that were typed by hand stay until the field is left: "12." may become "12.5".
  const [typed, setTyped] = useState<{ text: string | null; value: string } | null>(null)
  const text = typed?.value === value ? typed.text : null
  const shown = text ?? grouped(value)
  const { group, decimal } = numberSigns()

  const take = (written: string) => {
    const next = withoutUnit(written, props.unit)
    // The field's own separators stand anywhere once a digit came between them or went.
    const isOwn = text === null && isNumber(value) && /^\d*$/.test(latinDigits(added(shown, next)))
    const read = readNumber(isOwn ? next.replaceAll(group, '') : next) ?? next
    const number = decimals === 0 ? whole(read) : read
    const latin = latinDigits(next)
    const digits = latin.replaceAll(group, '').replace(decimal, '')
    const isPlain = !/\D$/.test(latin) && /^\d*$/.test(digits) && latin.replaceAll(group, '').replace(decimal, '.') === number
    setTyped({ text: isPlain ? null : localizeDigits(latin), value: number })
    onChange(number)
  }

  const limits = { decimals, maxDigits, most }
  const problem = value === stored ? null : problemOfNumber(value, limits)
  const mayBecomeRight = text !== null && ['0', '00', '000'].some((rest) => !problemOfNumber(readNumber(text + rest) ?? '-', limits))
  return (
    <DigitsInput
      {...props}
      {...(problem && { error: textOf(intl, problem), showError: props.showError || !mayBecomeRight })}
      isWrong={problem !== null && !props.disabled}
      shown={shown}
      separator={group}
      isAmount
      inputMode={decimals ? 'decimal' : 'numeric'}
      onText={take}
      onLeave={() => setTyped(null)}
    />
  )
}

interface CountProps extends Omit<NumberFieldProps, 'value' | 'onChange'> {
  value: number | null
  onChange: (count: number | null) => void
}

/** For small whole numbers that a form keeps as such: how many, how long. What is none changes nothing, and stays to be seen. */
export function CountField({ value, onChange, maxDigits = 9, ...props }: CountProps) {
  const [typed, setTyped] = useState<{ text: string; count: number } | null>(null)
  const count = value ?? 0
  const take = (text: string) => {
    const isRight = !problemOfNumber(text, { ...props, maxDigits })
    setTyped({ text, count: isRight ? Number(text) : count })
    if (isRight) onChange(text === '' ? null : Number(text))
  }
  const text = typed?.count === count ? typed.text : value === null ? '' : String(value)
  return <NumberField {...props} maxDigits={maxDigits} value={text} onChange={take} />
}
