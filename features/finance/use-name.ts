import { useIntl } from 'react-intl'

/** Texts that stand by themselves, as choices and headings do: their first letter is a capital. */
export function useName(): (id: string) => string {
  const intl = useIntl()
  return (id) => {
    const text = intl.formatMessage({ id })
    return text.charAt(0).toLocaleUpperCase(intl.locale) + text.slice(1)
  }
}
