import type { AuthStateName, JsSession, LongArg, PasswordFlag } from '../types'

/** The login steps reject with the error's tag alone, a plain text; the others with a `JsError`. */
export interface AccountOperations {
  /** Sends the login code. Anything but digits with an optional sign rejects with "PHONE_NUMBER_INVALID". */
  requestSms: (phone: string, referralCode?: string) => Promise<AuthStateName>
  /** A number without an account resolves with "signup"; it does not reject. In the state "code_and_password" both are wanted. */
  sendCode: (code: string, password?: string) => Promise<AuthStateName>
  signUp: (name: string, surname: string) => Promise<AuthStateName>
  /** Answers before the engine is there, too. */
  isLoggedIn: () => boolean
  signOut: () => Promise<void>
  deleteAccountSendCode: () => Promise<PasswordFlag>
  /** Accounts with a password want that too. */
  deleteAccount: (code: string, password?: string) => Promise<void>
  /** The person turned away from the application. */
  onAppHidden: () => void
  onAppVisible: () => void
  /** Whether the list of conversations is on the screen. Where it isn't, who is written to elsewhere is notified while looking at the page. */
  onListShown: (isShown: boolean) => void
  /** Resolves once `loadSessions` has succeeded; rejects with no value after 30 seconds without it. */
  onAppReady: () => Promise<void>
  /** Whether the page runs in the desktop host. */
  isElectron: () => boolean
  /** Whether the connection to the service goes over TLS. */
  isConnectionEncrypted: () => boolean
  /** The first success also lets the engine load histories. */
  loadSessions: () => Promise<readonly JsSession[]>
  terminateSession: (id: number) => Promise<void>
  terminateAllSessions: () => Promise<void>
  /** Deletes everything local but the login. The page has to be reloaded afterwards. */
  clearCache: () => Promise<void>

  // ---- For other programs: no screen calls these.

  requestCodeEmail: (email: string) => Promise<AuthStateName>
  registerGooglePush: (projectNumber: LongArg | null, token: string) => void
}
