/*
 * Carries out the account's part of the interface: login, sessions, signing out, readiness and
 * clearing the cache. Each login step passes through one wrapper, which translates the resulting
 * state into a public name and tells `core` once the login is complete. Requests that need the
 * account go through `run`. Loading the sessions also marks the app as ready and releases those
 * who wait for that, through a flag and a set shared by the returned methods.
 */
import type { AccountOperations, AuthStateName, JsSession } from '../../../api'
import { parseLong } from '../../../api/exact-json'
import type { AuthState } from '../../modules/auth/auth-module'
import { optionalLong } from '../../plain/from-plain'
import { emptyInterface } from '../../runtime/storage/provider'
import type { AuthSession } from '../../schema'
import type { Core } from '../core'
import { errorTag, toJsError } from '../request'

/**
 * How long `onAppReady` waits before it rejects: 30 seconds.
 */
const READY_WITHIN_MS = 30_000

/**
 * A state without an entry here reaches the interface as 'start'.
 */
const stateNames: Partial<Record<AuthState, AuthStateName>> = {
  CODE_VALIDATION_PHONE: 'code',
  CODE_VALIDATION_PHONE_AND_PASSWORD: 'code_and_password',
  CODE_VALIDATION_EMAIL: 'code_email',
  GET_OAUTH_PARAMS: 'get_oauth_params',
  COMPLETE_OAUTH: 'complete_oauth',
  SIGN_UP: 'signup',
  LOGGED_IN: 'logged_in',
}

/** What the interface calls a state of the login. Some belong to other programs. */
export const stateName = (state: AuthState): AuthStateName => stateNames[state] ?? 'start'

/**
 * Drops `$` and passes unnamed fields on unchanged. `authTime` is multiplied by a thousand, so
 * 1700000000 becomes 1700000000000, and missing coordinates become null instead of undefined.
 */
const toSession = ({ $: _, authHolder, authTime, latitude, longitude, ...same }: AuthSession): JsSession => ({
  ...same,
  holder: authHolder === 'THISDEVICE' ? 'THIS_DEVICE' : authHolder === 'OTHERDEVICE' ? 'OTHER_DEVICE' : 'UNSUPPORTED',
  authTime: authTime * 1000,
  latitude: latitude ?? null,
  longitude: longitude ?? null,
})

export function accountOperations(core: Core): AccountOperations {
  const { modules, run, idle } = core
  const { auth, surroundings, push, storage, provider } = modules

  /** A step of the login. What goes wrong is told by its tag alone. */
  const step = async (action: () => Promise<AuthState>): Promise<AuthStateName> => {
    let state: AuthState
    try {
      state = await action()
    } catch (failure) {
      throw errorTag(failure)
    }
    // Comes before the return, so `core` has been told by the time the caller reads 'logged_in'.
    if (state === 'LOGGED_IN') core.loggedIn()
    return stateName(state)
  }
  /** These work without an account, too. */
  const ask = async <Result>(request: () => Promise<Result>): Promise<Result> => {
    try {
      // The `await` is needed: without it a rejection would leave this function without passing
      // through the `catch`.
      return await request()
    } catch (failure) {
      throw toJsError(failure)
    }
  }

  // Turns true with the first successful `loadSessions` and is not reset here.
  let isReady = false
  const waiting = new Set<() => void>()

  return {
    requestSms: async (phone, referralCode) => {
      const number = parseLong(phone.trim())
      if (number === null) throw 'PHONE_NUMBER_INVALID'
      return step(() => auth.startPhoneAuth(number, referralCode || undefined))
    },
    requestCodeEmail: (email) => step(() => auth.startEmailAuth(email.trim())),
    sendCode: async (code, password) => {
      // Refuses null and undefined alone; an empty code still goes to `validateCode`.
      if (code == null) throw 'PHONE_CODE_INVALID'
      return step(() => auth.validateCode(code, password || undefined))
    },
    signUp: (name, surname) => step(() => auth.signUp(name, surname || undefined)),
    isLoggedIn: () => auth.isLoggedIn,
    signOut: () =>
      ask(async () => {
        // Calls end while the account is still there. If `signOut` fails, the reset below is not
        // reached and the storage stays as it is.
        modules.calls.endAll()
        await auth.signOut()
        // Nothing of the account stays behind.
        storage.resetAndRestart({ signOut: true })
      }),
    // The answer is text, so compare it with 'true'; the string 'false' would also pass a plain
    // condition.
    deleteAccountSendCode: () => ask(async () => ({ hasPassword: (await auth.deleteAccountSendCode()).hasPassword ? 'true' : 'false' })),
    deleteAccount: (code, password) => ask(async () => void (await auth.deleteAccount(code, password || undefined))),

    onAppHidden: () => idle.hidden(),
    onAppVisible: () => idle.visible(),
    onListShown: (isShown) => void (modules.notifications.isListShown = isShown),
    onAppReady: () =>
      new Promise((resolve, reject) => {
        if (isReady) return resolve()
        waiting.add(resolve)
        // `delete` returns true only for an entry still in the set. Once the sessions have loaded
        // the set is empty, and the late timer does nothing.
        modules.system.after(READY_WITHIN_MS, () => waiting.delete(resolve) && reject())
      }),
    isElectron: () => core.host !== null,
    isConnectionEncrypted: () => modules.api.isEncrypted,
    registerGooglePush: (projectNumber, token) => push.registerGooglePush(optionalLong(projectNumber) ?? 0n, token),

    loadSessions: () =>
      run('loadSessions', async ({ security }) => {
        const sessions = await security.loadSessions()
        // Set only after the request has succeeded; after a failure the waiting callers stay until
        // a later load or their timer.
        isReady = true
        for (const resolve of waiting) resolve()
        waiting.clear()
        return sessions.map(toSession)
      }),
    terminateSession: (id) => run('terminateSession', ({ security }) => security.terminateSession(id)),
    terminateAllSessions: () => run('terminateAllSessions', ({ security }) => security.terminateAllSessions()),

    clearCache: async () => {
      // All in one turn: whenever the page is closed, the login is in the storage.
      modules.stop()
      // What `backup` keeps has to outlast `clear` and be put back by `restore`. An `await` among
      // these lines would end the turn with the storage half empty.
      storage.backup()
      provider.clear()
      storage.restore()
      emptyInterface(surroundings.storage, false)
      await core.deleteDatabases()
    },
  }
}
