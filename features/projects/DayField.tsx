import { dayHere, keptDay } from '../../app/texts'
import { DateField, type DateFieldProps } from '../../ui/kit/components/fields/DateField'

/** A day without an hour: everybody reads the one that was chosen. */
export const DayField = ({ value, onChange, ...props }: Omit<DateFieldProps, 'hour' | 'hasTime'>) => (
  <DateField {...props} value={value && dayHere(value)} onChange={(time) => onChange(time === null ? null : keptDay(time))} />
)
