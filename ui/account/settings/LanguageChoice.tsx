/*
 * Draws the enabled languages as radio buttons and passes a press to confirmLanguage, which asks,
 * saves and reloads the page. The mark moves at once and goes back if the change doesn't come
 * about.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { getWhitebrandValues } from '../../../app/brand'
import { getLanguage } from '../../../app/texts'
import type { AppLanguage } from '../../../buildAssets'
import { cx } from '../../kit/components/cx'
import { LANGUAGE_NAMES } from '../login/LanguageChoice'
import { confirmLanguage } from './account-actions'
import { Section } from './Section'

/**
 * The languages of the interface. Each choice asks a question, so it takes a press: with the arrow keys of common radio
 * buttons nobody would get past the next language.
 */
export function LanguageChoice() {
  const intl = useIntl()
  // The function itself is passed, so React calls it for the first render and not again at later
  // ones.
  const [chosen, setChosen] = useState<AppLanguage>(getLanguage)
  const [isBusy, setBusy] = useState(false)
  const choose = async (language: AppLanguage) => {
    // A press on the marked language, or while an earlier choice is still being settled, does
    // nothing.
    if (language === chosen || isBusy) return
    setChosen(language)
    setBusy(true)
    // True means that the page is already reloading. isBusy stays set, so no other choice can
    // start in its last moments.
    if (await confirmLanguage(language)) return
    // Declined, offline or failed: the mark returns to the language in force, and the buttons work
    // again.
    setChosen(getLanguage())
    setBusy(false)
  }
  return (
    <Section titleId="modals.settings.language.title">
      <div role="radiogroup" aria-label={intl.formatMessage({ id: 'modals.settings.language.title' })} className="flex flex-wrap gap-x-5">
        {getWhitebrandValues().enabledLanguages.map((language) => (
          <button
            key={language}
            type="button"
            role="radio"
            aria-checked={language === chosen}
            data-testid={`language-${language}`}
            onClick={() => void choose(language)}
            className="flex min-h-10 items-center gap-3 rounded-md text-sm text-typo-primary"
          >
            <span className={cx('size-5 rounded-full border-2', language === chosen ? 'border-6 border-primary' : 'border-field')} />
            <span lang={language}>{LANGUAGE_NAMES[language]}</span>
          </button>
        ))}
      </div>
    </Section>
  )
}
