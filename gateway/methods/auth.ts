import { Auth } from '../../engine/schema/answers'
import * as rpc from '../../engine/schema/auth'
import type { Of } from '../../engine/schema/codec'
import { AuthSession, Config, UserCredentials } from '../../engine/schema/structs'
import { EmailChanged, PhoneNumberChanged, UserDeleted } from '../../engine/schema/updates'
import { tell, tellMe, tellToReload } from '../changes'
import { on, onVisit } from '../handlers'
import { checkPassword, hasPassword } from '../passwords'
import { findUser, isName, plainPhone, type UserRow, userRecord, whoKnows } from '../people'
import { type Context, randomLong, randomToken, refuse, type Service, type Visitor } from '../service'

interface Attempt {
  /** A phone number, or an e-mail address. */
  readonly name: string
  readonly device: string
  readonly app: number
  readonly languages: string
  readonly timeZone: string | undefined
  readonly until: number
  /** Shared by all attempts with one number: asking for a new code gives no new tries. */
  readonly tries: { left: number; readonly until: number }
  isProven: boolean
}

// Logins under way. A restart of the gateway ends them; the client asks for a new code then.
const attempts = new WeakMap<Service, Map<string, Attempt>>()
const ATTEMPT_LASTS = 10 * 60_000
const MOST_TRIES = 10
const MOST_ATTEMPTS = 1000

function attemptsOf(service: Service): Map<string, Attempt> {
  let own = attempts.get(service)
  if (!own) attempts.set(service, (own = new Map()))
  for (const [hash, attempt] of own) if (attempt.until < service.now() || own.size > MOST_ATTEMPTS) own.delete(hash)
  return own
}

type Asked = Pick<Of<typeof rpc.StartPhoneAuth>, 'deviceTitle' | 'appId' | 'preferredLanguages' | 'timeZone'>

function begin(service: Service, name: string, request: Asked): string {
  const transactionHash = randomToken()
  const before = [...attemptsOf(service).values()].find((attempt) => attempt.name === name && attempt.tries.until > service.now())
  attemptsOf(service).set(transactionHash, {
    name,
    device: request.deviceTitle,
    app: request.appId,
    languages: JSON.stringify(request.preferredLanguages),
    timeZone: request.timeZone,
    until: service.now() + ATTEMPT_LASTS,
    tries: before?.tries ?? { left: MOST_TRIES, until: service.now() + ATTEMPT_LASTS },
    isProven: false,
  })
  return transactionHash
}

const startPhoneAuth = onVisit(rpc.StartPhoneAuth, ({ service }, request) => {
  const phone = plainPhone(request.phoneNumber)
  if (!/^\d{8,15}$/.test(phone)) refuse('PHONE_NUMBER_INVALID')
  const user = userWithPhone(service, phone)
  const withPassword = user !== undefined && hasPassword(service, user.id)
  const transactionHash = begin(service, phone, request)
  return rpc.StartPhoneAuth.answer({ transactionHash, flag: user !== undefined, authType: 'CODE', info: '', withPassword })
})

const isEmail = (text: string) => /^[^\s@]+@[^\s@]+$/.test(text)

const startEmailAuth = onVisit(rpc.StartEmailAuth, ({ service }, request) => {
  const email = request.email.trim().toLowerCase()
  if (!isEmail(email)) refuse('EMAIL_INVALID')
  return rpc.StartEmailAuth.answer({
    transactionHash: begin(service, email, request),
    flag: userNamed(service, email) !== undefined,
    authType: 'CODE',
  })
})

const userNamed = (service: Service, name: string): UserRow | undefined =>
  isEmail(name)
    ? service.store.get<UserRow>('SELECT * FROM users WHERE lower(email) = ? AND is_deleted = 0', name)
    : userWithPhone(service, name)

const userWithPhone = (service: Service, phone: string): UserRow | undefined =>
  service.store.get<UserRow>('SELECT * FROM users WHERE phone = ? AND is_deleted = 0', phone)

/** Digits as people type them, Persian and Arabic ones too. */
const plainDigits = (text: string) =>
  text.trim().replace(/[۰-۹٠-٩]/g, (digit) => `${(digit.charCodeAt(0) - (digit >= '۰' ? 0x6f0 : 0x660)) % 10}`)

export function checkCode(service: Service, code: string): void {
  if (plainDigits(code) !== service.settings.loginCode) refuse('PHONE_CODE_INVALID')
}

const validateCode = onVisit(rpc.ValidateCode, (visitor, request) => {
  const { service } = visitor
  const attempt = attemptsOf(service).get(request.transactionHash) ?? refuse('PHONE_CODE_EXPIRED')
  if (attempt.tries.left-- <= 0) refuse('PHONE_CODE_EXPIRED')
  checkCode(service, request.code)
  const user = userNamed(service, attempt.name)
  if (user) checkPassword(service, user.id, request.password)
  attempt.isProven = true
  attempt.tries.left = MOST_TRIES
  return logIn(visitor, attempt, user ?? refuse(isEmail(attempt.name) ? 'EMAIL_UNOCCUPIED' : 'PHONE_NUMBER_UNOCCUPIED'))
})

const signUp = onVisit(rpc.SignUp, (visitor, request) => {
  const { service } = visitor
  const attempt = attemptsOf(service).get(request.transactionHash) ?? refuse('PHONE_CODE_EXPIRED')
  if (!attempt.isProven) refuse('PHONE_CODE_INVALID')
  const name = request.name.trim()
  if (!isName(name) || !isName(request.surname?.trim() || name)) refuse('NAME_INVALID')
  const reached = isEmail(attempt.name) ? { email: attempt.name } : { phone: attempt.name }
  const user = userNamed(service, attempt.name) ?? createUser(service, { ...reached, name, surname: request.surname?.trim() || undefined })
  return logIn(visitor, attempt, user)
})

type NewUser = { phone?: string; email?: string; name: string; surname?: string | undefined }

export const createUser = (service: Service, user: NewUser): UserRow =>
  service.store.get<UserRow>(
    'INSERT INTO users (hash, phone, email, name, surname, created) VALUES (?, ?, ?, ?, ?, ?) RETURNING *',
    randomLong(),
    user.phone,
    user.email,
    user.name,
    user.surname,
    service.now(),
  )!

function logIn({ service, session }: Visitor, attempt: Attempt, user: UserRow) {
  const { store } = service
  // The account's language is the one it began with, until somebody chooses another: all devices follow it.
  store.run(
    "UPDATE users SET languages = CASE languages WHEN '[]' THEN ?1 ELSE languages END, time_zone = ?2 WHERE id = ?3",
    ...[attempt.languages, attempt.timeZone, user.id],
  )
  store.run(
    `INSERT INTO logins (auth, user, app, device, started) VALUES (?, ?, ?, ?, ?)
     ON CONFLICT (auth) DO UPDATE SET user = excluded.user, app = excluded.app, device = excluded.device, started = excluded.started, ended = 0`,
    session.authId,
    user.id,
    attempt.app,
    attempt.device,
    service.now(),
  )
  return authOf(service, user.id)
}

const authOf = (service: Service, id: number) => {
  const user = findUser(service, id)!
  return Auth({
    user: userRecord(user),
    config: Config({ maxGroupSize: 5000 }),
    userCredentials: UserCredentials({ email: user.email ?? undefined, hasPassword: hasPassword(service, id) }),
  })
}

// ---- The account's devices --------------------------------------------------------------------------------------------

interface LoginRow {
  id: number
  auth: number | bigint
  app: number
  device: string
  started: number
}

const loginsOf = ({ store, me }: Context) =>
  store.all<LoginRow>('SELECT * FROM logins WHERE user = ? AND ended = 0 ORDER BY started DESC', me)

/** The device learns of it with its next request, so it is asked to make one. */
function endLogin(service: Service, login: LoginRow): void {
  service.store.run('UPDATE logins SET ended = ? WHERE id = ?', service.now(), login.id)
  for (const session of service.sessionsOf(BigInt(login.auth))) tellToReload(session)
}

const sessions = on(rpc.GetAuthSessions, (context) =>
  rpc.GetAuthSessions.answer({
    sessions: loginsOf(context).map((login) =>
      AuthSession({
        id: login.id,
        authHolder: login.id === context.login ? 'THISDEVICE' : 'OTHERDEVICE',
        appId: login.app,
        appTitle: 'Desktop',
        deviceTitle: login.device,
        authTime: Math.floor(login.started / 1000),
        authLocation: '127.0.0.1',
      }),
    ),
  }),
)

// ---- Changes that ask for a code ----------------------------------------------------------------------------------------

/** What a login wants to change once the code came. */
const wishes = new WeakMap<Service, Map<number, { phone?: string; email?: string }>>()
const wish = ({ service, login }: Context, wanted: { phone?: string; email?: string }) => {
  const all = wishes.get(service) ?? new Map()
  wishes.set(service, all.set(login, wanted))
}

const changePhone = on(rpc.ChangePhoneNumber, (context, request) => {
  const { service, store, me, login } = context
  checkCode(service, request.code)
  checkPassword(service, me, request.password)
  const phone = wishes.get(service)?.get(login)?.phone ?? refuse('PHONE_CODE_EXPIRED')
  if (userWithPhone(service, phone)) refuse('PHONE_NUMBER_OCCUPIED')
  store.run('UPDATE users SET phone = ? WHERE id = ?', phone, me)
  tellMe(context, PhoneNumberChanged({ newPhoneNumber: BigInt(phone) }))
})

const changeEmail = on(rpc.ChangeEmail, (context, request) => {
  const { service, store, me, login } = context
  checkCode(service, request.code)
  checkPassword(service, me, request.password)
  const email = wishes.get(service)?.get(login)?.email ?? refuse('EMAIL_CODE_EXPIRED')
  // Whoever took a colleague's address would be found where that colleague logs in.
  if ((userNamed(service, email.toLowerCase())?.id ?? me) !== me) refuse('EMAIL_OCCUPIED')
  store.run('UPDATE users SET email = ? WHERE id = ?', email, me)
  tellMe(context, EmailChanged({ newEmail: email }))
})

const deleteAccount = on(rpc.DeleteAccount, (context, request) => {
  const { service, store, me } = context
  checkCode(service, request.code)
  checkPassword(service, me, request.password)
  tell(
    service,
    whoKnows(service, me).filter((user) => user !== me),
    UserDeleted({ uid: me }),
  )
  store.run(
    "UPDATE users SET is_deleted = 1, name = '', surname = NULL, phone = NULL, email = NULL, password = NULL, nick = NULL, avatar = NULL, about = NULL WHERE id = ?",
    me,
  )
  store.run('DELETE FROM relations WHERE user = ?1 OR other = ?1', me)
  for (const login of loginsOf(context)) if (login.id !== context.login) endLogin(service, login)
  store.run('UPDATE logins SET ended = ? WHERE id = ?', service.now(), context.login)
})

export const authMethods = [
  startPhoneAuth,
  startEmailAuth,
  validateCode,
  signUp,
  sessions,
  on(rpc.GetAuth, ({ service, me }) => authOf(service, me)),
  on(rpc.SignOut, ({ service, login }) => void service.store.run('UPDATE logins SET ended = ? WHERE id = ?', service.now(), login)),
  on(rpc.TerminateSession, (context, request) => {
    const login = loginsOf(context).find((one) => one.id === request.id && one.id !== context.login)
    endLogin(context.service, login ?? refuse('SESSION_NOT_FOUND'))
  }),
  on(rpc.TerminateAllSessions, (context) => {
    for (const login of loginsOf(context)) if (login.id !== context.login) endLogin(context.service, login)
  }),
  on(rpc.ChangePhoneNumberSendCode, (context, request) => {
    const phone = plainPhone(request.phoneNumber)
    if (!/^\d{8,15}$/.test(phone)) refuse('PHONE_NUMBER_INVALID')
    wish(context, { phone })
    return rpc.ChangePhoneNumberSendCode.answer({ hasPassword: hasPassword(context.service, context.me) })
  }),
  changePhone,
  on(rpc.ChangeEmailSendCode, (context, request) => {
    if (!isEmail(request.email)) refuse('EMAIL_INVALID')
    wish(context, { email: request.email })
    return rpc.ChangeEmailSendCode.answer({ hasPassword: hasPassword(context.service, context.me) })
  }),
  changeEmail,
  on(rpc.DeleteAccountSendCode, ({ service, me }) => rpc.DeleteAccountSendCode.answer({ hasPassword: hasPassword(service, me) })),
  deleteAccount,
]
