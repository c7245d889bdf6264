import { Api } from '../../../api'
import { hasUnsent } from '../../../api/lasting'
import { clearCache, replaceRoute, setLoggedOut } from '../../../app/account/login'
import { isOnline } from '../../../app/account/online'
import { getWhitebrandValues } from '../../../app/brand'
import { ask, closeModal } from '../../../app/modals'
import { tell } from '../../../app/notices'
import { reportScreenView } from '../../../app/start/metrics'
import { LANGUAGE_LOCALES } from '../../../app/texts'
import type { AppLanguage } from '../../../buildAssets'

/** Starts the program anew in another language, for the account and this device. False when it stays as it was. */
export async function confirmLanguage(language: AppLanguage): Promise<boolean> {
  if (!isOnline()) {
    // The request would wait, and the page start anew in the middle of something else.
    tell('start.failedHint')
    return false
  }
  if (!(await ask('modal.confirm.language'))) return false
  const before = Api.preferencesGetString('language')
  // First here: an answer in another language than the page's waits for the next start.
  Api.preferencesPutString('language', language)
  try {
    await Api.editMyPreferredLanguages([LANGUAGE_LOCALES[language]])
  } catch (error) {
    console.error('The language was not changed', error)
    // The next start would follow the account back to the old one.
    Api.preferencesPutString('language', before)
    tell('menu.errors.UNKNOWN_ERROR')
    return false
  }
  closeModal('settings')
  replaceRoute('/im')
  location.reload()
  return true
}

export async function confirmClearLocalStorage(): Promise<void> {
  if (!(await ask('modals.clearLocalStorage.text'))) return
  reportScreenView('clear_cache')
  closeModal('settings')
  const { defaultTab } = getWhitebrandValues()
  replaceRoute(defaultTab === 'home' ? '/im' : `/im/${defaultTab}`)
  await clearCache()
}

export async function confirmLogout(): Promise<void> {
  closeModal('settings')
  if (await ask(hasUnsent() ? 'modal.confirm.logoutUnsent' : 'modal.confirm.logout')) await setLoggedOut()
}
