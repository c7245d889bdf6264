import { Api } from '../../api'
import { isLasting, keysOf } from '../../api/lasting'
import { isForgotten, LOGIN } from '../../api/login'
import { pageStorage } from '../../api/page-storage'
import { endAccount } from '../../api/second-copy'
import { createValue } from '../state'
import { writeStored } from '../storage/local'
import { whileOnline } from './online'

/** Whether somebody is logged in. Before the engine runs, the last run's answer. */
export const LoginStore = createValue(Api.isLoggedIn())

/** The page's own way to another address, for code that is no component. */
export function replaceRoute(path: string): void {
  location.replace(`#${path}`)
}

/** Lives as long as the tab, also when everything of the account is deleted. */
const LOGIN_NOTE = 'is-logged-in'

function inTab<Value>(work: (storage: Storage) => Value): Value | null {
  try {
    return work(sessionStorage)
  } catch {
    return null // switched off
  }
}

export const noteLogin = (): void => void inTab((storage) => storage.setItem(LOGIN_NOTE, 'true'))

/** Why the login page shows, as a text id, where the person didn't sign out: another device, or the service, has ended the login. Says so once. */
export function whyLoggedOut(): string | null {
  const wasHere = inTab((storage) => storage.getItem(LOGIN_NOTE)) !== null
  forgetLogin()
  return isForgotten() ? 'login.forgotten' : wasHere ? 'login.ended' : null
}
const forgetLogin = () => void inTab((storage) => storage.removeItem(LOGIN_NOTE))

const TYPED_PHONE = 'typed-phone'

/** The number on the login page, for its next load: another language begins with another country. */
export const keepTypedPhone = (phone: string): void => void inTab((storage) => storage.setItem(TYPED_PHONE, phone))
export function takeTypedPhone(): string {
  const phone = inTab((storage) => storage.getItem(TYPED_PHONE))
  inTab((storage) => storage.removeItem(TYPED_PHONE))
  return phone ?? ''
}

export const setLoggedIn = (): void => LoginStore.set(true)

const ANSWER_WITHIN = 5000

/** Loaded when needed: the login page does without databases. */
const databases = () => import('../storage/database')

/** Back to the login page, with nothing of the account left on the device. */
export async function setLoggedOut(isAccountDeleted = false): Promise<void> {
  forgetLogin()
  // Whoever closes the window now is out all the same: the next start finds nobody logged in, and deletes the rest.
  writeStored(`prefs_${LOGIN.isLoggedIn}`, 'false')
  // Without a connection the session ends on the service's side later; here it ends now.
  const ended = isAccountDeleted ? undefined : Api.signOut().catch((error) => console.warn('The session could not be ended', error))
  await Promise.race([ended && whileOnline(ended), new Promise((done) => setTimeout(done, ANSWER_WITHIN))])
  const { closeDatabases, deleteDatabases } = await databases()
  closeDatabases()
  await Promise.all([endAccount(), deleteDatabases()])
  for (const key of keysOf(pageStorage)) if (!isLasting(key, true)) pageStorage.removeItem(key)
  replaceRoute('/auth')
  location.reload()
}

/** To the login page, since the service has forgotten the login. All that is here stays for the same person. */
export function logInAgain(): void {
  writeStored(`prefs_${LOGIN.isForgotten}`, 'true')
  writeStored(`prefs_${LOGIN.isLoggedIn}`, 'false')
  replaceRoute('/auth')
  location.reload()
}

/** Deletes everything local but the login, and starts anew. */
export async function clearCache(): Promise<void> {
  ;(await databases()).closeDatabases()
  // The engine stops first, so the page must begin anew also where something could not be deleted.
  await Api.clearCache().finally(() => location.reload())
}
