import { latinDigits, localizeDigits } from '../../../../app/texts'
import { DigitsInput, type DigitsProps } from './DigitsInput'

/** For phone and card numbers and codes. Only their digits count: it takes those of every script, and hands out Latin ones. */
export function CodeField({
  groupBy,
  maxLength = 32,
  takesPlus,
  ...props
}: DigitsProps & {
  groupBy?: 4
  maxLength?: number
  /** A "+" in front stays: a country's code follows. */
  takesPlus?: boolean
}) {
  return (
    <DigitsInput
      {...props}
      shown={localizeDigits(groupBy ? props.value.replace(/(\d{4})(?=\d)/g, '$1 ') : props.value)}
      separator=" "
      inputMode={takesPlus ? 'tel' : 'numeric'}
      onText={(text) => {
        const plus = takesPlus && /^\D*\+/.test(latinDigits(text)) ? '+' : ''
        props.onChange(plus + latinDigits(text).replace(/\D/g, '').slice(0, maxLength))
      }}
    />
  )
}
