/*
 * Drives signing in step by step: a public step sends one request, stores what the next one needs
 * in the preferences, and resolves to the state that follows. The transaction hash kept by
 * startPhoneAuth or startEmailAuth is what validateCode and signUp send back, so one of the two
 * starts has to come first. These four run through step, which takes over the state they return
 * and logs and rethrows a failure. Success ends in onAuthenticated, which records the uid and
 * tells the other modules; restoreAuthState gets there from the stored login without a request,
 * and resetAuth goes back to the beginning.
 */
import { sha256 } from '@noble/hashes/sha2.js'
import { LOGIN } from '../../../api/login'
import { makeUser } from '../../model/user'
import { asError, logError } from '../../runtime/log'
import { RpcException } from '../../runtime/net/broker'
import * as api from '../../schema'
import type { Of } from '../../schema/codec'
import { authKeyStorage } from '../container/api-module'
import { AT_ONCE_MS, CoreModule } from '../container/core-module'
import type { Modules } from '../container/modules'
import { BRAND_CONFIGS, type BrandConfig, brandConfigJson, parseBrandConfig } from './brand-config'

/** The steps of signing in. Some belong to other clients and are never entered here. */
export const authStates = [
  'SELECT_LANGUAGE',
  'AUTH_START',
  'AUTH_EMAIL',
  'AUTH_PHONE',
  'AUTH_CUSTOM',
  'CODE_VALIDATION_PHONE',
  'CODE_VALIDATION_PHONE_AND_PASSWORD',
  'CODE_VALIDATION_EMAIL',
  'PASSWORD_VALIDATION',
  'GET_OAUTH_PARAMS',
  'COMPLETE_OAUTH',
  'SIGN_UP',
  'LOGGED_IN',
] as const
export type AuthState = (typeof authStates)[number]

const PHONE_AUTH_TIMEOUT_MS = 33_000

/** Signs in and up, and remembers who is signed in. */
export class AuthModule extends CoreModule {
  /**
   * Kept in memory alone: a new instance begins here even with a stored login, until
   * restoreAuthState has run.
   */
  state: AuthState = 'AUTH_START'
  /**
   * 0 stands for nobody. It is read from the preferences at once, so it can name a user while
   * state is still AUTH_START.
   */
  myUid: number
  private readonly deviceHash: Uint8Array

  constructor(modules: Modules) {
    super(modules)
    const { preferences, configuration } = modules
    this.myUid = preferences.getInt(LOGIN.uid, 0)
    // A stored hash wins over a new one, so the device keeps it even if configuration.deviceId
    // changes later. Only without one is it made here, as the 32 bytes of the SHA-256 of the id in
    // UTF-8.
    this.deviceHash = preferences.getBytes('device_hash') ?? sha256(new TextEncoder().encode(configuration.deviceId))
    preferences.putBytes('device_hash', this.deviceHash)
  }

  get isLoggedIn(): boolean {
    return this.state === 'LOGGED_IN'
  }

  /** The service has forgotten the login, and the person is about to log in again. */
  get isForgotten(): boolean {
    return this.modules.preferences.getBool(LOGIN.isForgotten, false)
  }

  /** At the start: goes on with a stored login. */
  restoreAuthState(): void {
    if (!this.modules.preferences.getBool(LOGIN.isLoggedIn, false)) return
    this.state = 'LOGGED_IN'
    // False marks a login that was merely restored; onAuthenticated passes true for a fresh one.
    this.modules.onLoggedIn(false)
  }

  async startPhoneAuth(phoneNumber: bigint, referralCode?: string): Promise<AuthState> {
    return this.step(async () => {
      const request = api.StartPhoneAuth({ phoneNumber, ...this.device(), referralCode })
      const { transactionHash, authType, withPassword } = await this.request(request, PHONE_AUTH_TIMEOUT_MS)
      // Stored only after the reply, so a refused start leaves the former number and hash in
      // place. onAuthenticated reads the number again when the login is complete.
      this.modules.preferences.putLong('auth_phone', phoneNumber)
      this.modules.preferences.putString('auth_transaction_hash', transactionHash)
      // Asked before authType: a reply with withPassword set and authType PASSWORD still leads to
      // the step that takes code and password together.
      if (withPassword) return 'CODE_VALIDATION_PHONE_AND_PASSWORD'
      return authType === 'PASSWORD' ? 'PASSWORD_VALIDATION' : 'CODE_VALIDATION_PHONE'
    })
  }

  async startEmailAuth(email: string): Promise<AuthState> {
    return this.step(async () => {
      const { transactionHash, authType } = await this.request(api.StartEmailAuth({ email, ...this.device() }))
      this.modules.preferences.putString('auth_email', email)
      this.modules.preferences.putString('auth_transaction_hash', transactionHash)
      // Whatever authType names besides OAUTH2 and PASSWORD is treated as a code by e-mail.
      return authType === 'OAUTH2' ? 'GET_OAUTH_PARAMS' : authType === 'PASSWORD' ? 'PASSWORD_VALIDATION' : 'CODE_VALIDATION_EMAIL'
    })
  }

  /** If the code is right but there is no account, the next step is signing up. */
  async validateCode(code: string, password?: string): Promise<AuthState> {
    return this.step(async () => {
      try {
        // The await has to stand inside this try: a promise handed on without it would reject past
        // the catch below.
        return this.onAuthenticated(await this.request(api.ValidateCode({ transactionHash: this.transactionHash(), code, password })))
      } catch (failure) {
        // A failure that is no RpcException gets a tag that matches nothing below, so it is thrown
        // on and the state stays.
        const tag = failure instanceof RpcException ? failure.tag : ''
        // Returned, not thrown, so step takes it for a success. The transaction hash stays stored,
        // and signUp sends the same one.
        if (tag === 'PHONE_NUMBER_UNOCCUPIED' || tag === 'EMAIL_UNOCCUPIED') return 'SIGN_UP'
        // Set by hand, because step assigns only a returned state and this path throws.
        if (tag === 'PHONE_CODE_EXPIRED' || tag === 'EMAIL_CODE_EXPIRED') this.state = 'AUTH_START'
        throw failure
      }
    })
  }

  async signUp(name: string, surname?: string): Promise<AuthState> {
    return this.step(async () => {
      try {
        return this.onAuthenticated(
          await this.request(api.SignUp({ transactionHash: this.transactionHash(), name, sex: 'UNKNOWN', surname })),
        )
      } catch (failure) {
        if (failure instanceof RpcException && failure.tag === 'EMAIL_CODE_EXPIRED') this.state = 'AUTH_START'
        throw failure
      }
    })
  }

  // ---- The account's credentials. Codes come by message; passwords are optional.

  changePhoneNumberSendCode = (phone: bigint) => this.request(api.ChangePhoneNumberSendCode({ phoneNumber: phone }))
  changePhoneNumber = (code: string, password?: string) => this.request(api.ChangePhoneNumber({ code, password }))
  changeEmailSendCode = (email: string) => this.request(api.ChangeEmailSendCode({ email }))
  changeEmail = (code: string, password?: string) => this.request(api.ChangeEmail({ code, password }))
  forgetPasswordSendCode = () => this.request(api.ForgetPasswordSendCode({}))
  changeForgetPassword = (code: string, newPassword: string) => this.request(api.ChangeForgetPassword({ code, newPassword }))
  changePassword = (oldPassword?: string, newPassword?: string) => this.request(api.ChangePassword({ oldPassword, newPassword }))
  getAuth = () => this.request(api.GetAuth({}))
  deleteAccountSendCode = () => this.request(api.DeleteAccountSendCode({}))
  deleteAccount = (code: string, password?: string) => this.request(api.DeleteAccount({ code, password }), AT_ONCE_MS)
  /** Tells the service alone: its next refusal clears this device. */
  signOut = () => this.request(api.SignOut({}))

  async getBrandConfigsRaw(): Promise<string> {
    return (await this.request(api.GetBrandConfigs({ appId: this.modules.configuration.appId }))).jsConfig
  }

  async getBrandConfigs(): Promise<BrandConfig> {
    const config = parseBrandConfig(await this.getBrandConfigsRaw())
    // Thrown before anything is replaced: the configuration in use and the stored one both survive
    // a reply that can't be read.
    if (!config) throw new Error('Can not parse json.')
    this.modules.brandConfig = config
    // Written anew from the parsed value, so fields that BrandConfig doesn't have are not stored.
    this.modules.preferences.putString(BRAND_CONFIGS, brandConfigJson(config))
    return config
  }

  /** The service no longer knows this login. */
  resetAuth(): void {
    const { preferences } = this.modules
    this.state = 'AUTH_START'
    this.myUid = 0
    preferences.putBool(LOGIN.isLoggedIn, false)
    preferences.putInt(LOGIN.uid, 0)
    preferences.putBytes(LOGIN.user, null)
    preferences.putLong('auth_phone', 0n)
    preferences.putInt('auth_sms_code', 0)
    preferences.putString('auth_sms_hash', null)
    preferences.putString('device_hash', null)
    authKeyStorage(preferences).save(null)
  }

  private async step(run: () => Promise<AuthState>): Promise<AuthState> {
    try {
      // Assigned once run has resolved; until then state still shows the step before.
      this.state = await run()
      return this.state
    } catch (failure) {
      logError('Authentication', asError(failure))
      throw failure
    }
  }

  /**
   * With a forgotten login the promise returned never settles, so step assigns no state and
   * whoever awaits validateCode or signUp doesn't go on.
   */
  private onAuthenticated({ user }: Of<typeof api.Auth>): AuthState | Promise<AuthState> {
    if (!user) throw new Error('The service names no user')
    if (this.isForgotten) {
      this.modules.storage.restartWith(makeUser(user))
      return new Promise(() => {}) // nobody goes on before the new start
    }
    // Logged in already, as after a double click.
    if (this.isLoggedIn) return 'LOGGED_IN'
    // State and uid come before onLoggedIn, so whatever it runs finds isLoggedIn true and the new
    // uid in place.
    this.state = 'LOGGED_IN'
    this.myUid = user.id
    // Taken before onLoggedIn runs and stored under the login's own key after it; 0n if no number
    // is stored.
    const phone = this.modules.preferences.getLong('auth_phone', 0n)
    this.modules.onLoggedIn(true)
    this.modules.users.keep([makeUser(user)])
    this.modules.preferences.putInt(LOGIN.uid, user.id)
    this.modules.preferences.putLong(LOGIN.phone, phone)
    // restoreAuthState goes by this flag alone. It is written last, so a failure further up leaves
    // no stored login that lacks its uid.
    this.modules.preferences.putBool(LOGIN.isLoggedIn, true)
    return 'LOGGED_IN'
  }

  private transactionHash(): string {
    return this.modules.preferences.getString('auth_transaction_hash') ?? ''
  }

  /** What every way of signing in tells about this device. */
  private device() {
    const { appId, deviceTitle, timeZone, preferredLanguages } = this.modules.configuration
    return { appId, apiKey: '', deviceHash: this.deviceHash, deviceTitle, timeZone, preferredLanguages }
  }
}
