import { useIntl } from 'react-intl'
import { capital } from '../../app/texts'

/** Texts that stand by themselves, as choices and headings do: their first letter is a capital. */
export function useName(): (id: string) => string {
  const intl = useIntl()
  return (id) => capital(intl.formatMessage({ id }))
}
