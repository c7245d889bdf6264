import { lasting } from './lasting'
import { pageStorage } from './page-storage'

/**
 * Who is logged in, as the engine notes it among its preferences. Nobody else has any of this, so all of it outlives an emptied storage, and
 * a crash right after the login. `ui/kit/theme/first-paint.js` reads the entry of `isLoggedIn`, too.
 */
export const LOGIN = {
  uid: lasting('account', 'auth_uid'),
  isLoggedIn: lasting('account', 'auth_yes'),
  /** The person's own record: without it nothing of the account can start. */
  user: lasting('account', 'auth_user'),
  /** Who joined after the copy that a service was put back to gets another number there, and is known by the phone. */
  phone: lasting('account', 'auth_own_phone'),
  /** The key agreed with the service, and whose keys it was agreed with. */
  keyId: lasting('account', 'auth_id'),
  masterKey: lasting('account', 'auth_master_key'),
  trustedKeys: lasting('account', 'auth_trusted_keys'),
  /** The service has forgotten the login. Nobody is logged in, but all stays for the same person, who is about to log in again. */
  isForgotten: lasting('account', 'auth_forgotten'),
} as const

/** The service has gone back to older data, and the person hasn't been told yet that the rest is gone. */
export const PUT_BACK = lasting('account', 'service_put_back')

const stored = (name: string): string | null => pageStorage.getItem(`prefs_${name}`)

/** Empty while nobody is logged in. */
export const storedUid = (): string => stored(LOGIN.uid)?.replace(/^0$/, '') ?? ''

export const isForgotten = (): boolean => stored(LOGIN.isForgotten) === 'true'

/** The engine keeps this as a text in any letter case. */
export const wasLoggedIn = (): boolean => stored(LOGIN.isLoggedIn)?.toLowerCase() === 'true'
