/*
 * Offers the brand's enabled languages in a menu on the login page. The pressed button is kept as
 * anchor, which is both the menu's position and the sign that it is open; null closes it. Choosing
 * another language stores it, lets the parent keep what was typed, and loads the page again.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { getWhitebrandValues } from '../../../app/brand'
import { tell } from '../../../app/notices'
import { chooseLanguage, commaText, getLanguage } from '../../../app/texts'
import { Button } from '../../kit/components/Button'
import { LanguageIcon } from '../../kit/icons'
import { LatePart, lazyUnit } from '../../kit/lazy-unit'

/**
 * CommandMenu is a named export, so it is wrapped to look like a module with a default one.
 */
const CommandMenu = lazyUnit(async () => ({ default: (await import('../../kit/components/CommandMenu')).CommandMenu }))

/** Each in its own words: whoever can't read this page finds theirs. */
export const LANGUAGE_NAMES = { fa: 'فارسی', en: 'English', ar: 'العربية', tr: 'Türkçe' }

/** Nobody can log in on a page that he can't read. */
export function LanguageChoice({ beforeReload }: { beforeReload: () => void }) {
  const intl = useIntl()
  const [anchor, setAnchor] = useState<Element | null>(null)
  const { enabledLanguages } = getWhitebrandValues()
  const current = getLanguage()
  // The empty span holds the place in the footer, whose justify-between would otherwise move the
  // version to the other side.
  if (enabledLanguages.length < 2) return <span />
  return (
    <>
      <Button
        size="small"
        color="secondary"
        startIcon={<LanguageIcon fontSize="small" />}
        aria-label={commaText([intl.formatMessage({ id: 'login.chooseLanguage' }), LANGUAGE_NAMES[current]])}
        data-testid="login-language"
        aria-haspopup="menu"
        onHoverStart={CommandMenu.fetchAhead}
        onFocus={CommandMenu.fetchAhead}
        onPress={({ target }) => setAnchor(target)}
      >
        {LANGUAGE_NAMES[current]}
      </Button>
      {anchor && (
        <LatePart
          onError={() => {
            tell('errors.chunkLoadError')
            setAnchor(null)
          }}
        >
          <CommandMenu
            aria-label={intl.formatMessage({ id: 'login.chooseLanguage' })}
            anchor={anchor}
            placement="top start"
            onClose={() => setAnchor(null)}
            commands={enabledLanguages.map((language) => ({
              text: LANGUAGE_NAMES[language],
              isOn: language === current,
              testId: `language-${language}`,
              run() {
                // A reload for the same language would throw away the step and the typed values
                // for nothing.
                if (language === current) return
                // If the choice can't be stored, a reload would not bring the new language, so the
                // page stays and a notice tells why.
                if (!chooseLanguage(language)) return tell('storage.refused')
                // Has to come before the reload, which drops the page's state.
                beforeReload()
                location.reload()
              },
            }))}
          />
        </LatePart>
      )}
    </>
  )
}
