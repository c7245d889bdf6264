import { QueryClientProvider } from '@tanstack/react-query'
import { type ReactNode, useEffect, useLayoutEffect } from 'react'
import { I18nProvider } from 'react-aria-components/I18nProvider'
import { IntlProvider } from 'react-intl'
import { DATE_LOCALES, isLanguage, textLocale } from '../../app/texts'
import { SnackBars } from './components/SnackBar'
import { listenToPage } from './page'
import { queryClient } from './query'

/** Language, direction and colours that everything of the kit reads. Stands once around the whole interface. */
export function KitProvider({
  language,
  messages,
  isNight = false,
  children,
}: {
  language: string
  messages: Record<string, string>
  isNight?: boolean
  children: ReactNode
}) {
  useLayoutEffect(listenToPage, [])
  useLayoutEffect(() => {
    const root = document.documentElement
    root.lang = language
    root.dir = language === 'fa' || language === 'ar' ? 'rtl' : 'ltr'
  }, [language])
  useLayoutEffect(() => {
    document.body.classList.toggle('dark', isNight)
    document.body.classList.toggle('light', !isNight)
    document.documentElement.toggleAttribute('data-night', isNight)
  }, [isNight])
  useEffect(() => {
    // The library asks for the zone once; whoever travels comes back to the page in another one.
    const reset = () => {
      import('@internationalized/date').then(
        ({ resetLocalTimeZone }) => resetLocalTimeZone(),
        () => {}, // without its code it doesn't know a zone yet
      )
    }
    document.addEventListener('visibilitychange', reset)
    return () => document.removeEventListener('visibilitychange', reset)
  }, [])
  return (
    <IntlProvider locale={textLocale(language)} messages={messages} onError={(error) => console.warn(error.message)}>
      <I18nProvider locale={isLanguage(language) ? DATE_LOCALES[language] : language}>
        <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>
        <SnackBars />
      </I18nProvider>
    </IntlProvider>
  )
}
