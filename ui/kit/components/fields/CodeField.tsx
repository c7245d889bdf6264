import { latinDigits, localizeDigits } from '../../../../app/texts'
import { DigitsInput, type DigitsProps } from './DigitsInput'

/** For phone and card numbers and codes. Only their digits count: it takes those of every script, and hands out Latin ones. */
export function CodeField({ groupBy, maxLength = 32, ...props }: DigitsProps & { groupBy?: 4; maxLength?: number }) {
  return (
    <DigitsInput
      {...props}
      shown={localizeDigits(groupBy ? props.value.replace(/(\d{4})(?=\d)/g, '$1 ') : props.value)}
      separator=" "
      inputMode="numeric"
      onText={(text) => props.onChange(latinDigits(text).replace(/\D/g, '').slice(0, maxLength))}
    />
  )
}
