/** Where the login stands after a step of it. */
export type AuthStateName =
  | 'start'
  | 'code'
  | 'code_and_password'
  | 'code_email'
  | 'get_oauth_params'
  | 'complete_oauth'
  /** The code was right, but there is no account yet. */
  | 'signup'
  | 'logged_in'

export interface JsSession {
  id: number
  holder: 'THIS_DEVICE' | 'OTHER_DEVICE' | 'UNSUPPORTED'
  appId: number
  appTitle: string
  deviceTitle: string
  /** Epoch milliseconds. */
  authTime: number
  authLocation: string
  latitude: number | null
  longitude: number | null
}

/** Whether the account also asks for a password. A text, not a boolean. */
export interface PasswordFlag {
  hasPassword: 'true' | 'false'
}
