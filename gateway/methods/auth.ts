/*
 * Logs people in by phone number or e-mail address and lets those who are in manage their devices
 * and change or delete the account. A login begins with an attempt kept under a random hash;
 * validateCode proves that attempt and logs in, or leaves a newcomer to signUp, which takes
 * nothing but a proven attempt. Changes of number or address go in two steps as well: the first
 * remembers a wish for the login, the second checks the code and carries it out. Attempts, tries
 * and wishes live in memory per Service, while the users and logins tables hold what lasts.
 */
import { Auth } from '../../engine/schema/answers'
import * as rpc from '../../engine/schema/auth'
import type { Of } from '../../engine/schema/codec'
import { AuthSession, Config, UserCredentials } from '../../engine/schema/structs'
import { EmailChanged, PhoneNumberChanged, UserDeleted } from '../../engine/schema/updates'
import { tell, tellMe, tellToReload } from '../changes'
import { on, onVisit } from '../handlers'
import { checkPassword, hasPassword } from '../passwords'
import { findUser, isName, notEndless, type UserRow, userRecord, whoKnows } from '../people'
import { phoneOfAccount, plainPhone } from '../phones'
import { type Context, randomLong, randomToken, refuse, type Service, type Visitor } from '../service'
import { accountsOf, closeLeftAccounts } from '../wallet'

/**
 * What is remembered between asking for a code and entering it. Device, app, languages and time
 * zone are taken from the first request, since logIn writes them only once the code was right.
 */
interface Attempt {
  /** A phone number, or an e-mail address. */
  readonly name: string
  /**
   * The authId of the session that asked. It serves to count attempts per device in begin.
   */
  readonly visitor: bigint
  readonly device: string
  readonly app: number
  readonly languages: string
  readonly timeZone: string | undefined
  readonly until: number
  /**
   * Set once code and password were right; signUp refuses an attempt without it.
   */
  isProven: boolean
}

// Logins under way. A restart of the gateway ends them; the client asks for a new code then.
const attempts = new WeakMap<Service, Map<string, Attempt>>()
/**
 * In milliseconds, for attempts and tries alike. As all entries of a map last equally long, the
 * order of insertion is also the order of expiry, which kept relies on.
 */
const ATTEMPT_LASTS = 10 * 60_000
/** Of one device. Nobody pushes out those of others. */
const MOST_ATTEMPTS = 5

/** What is kept for a while, the oldest first. */
function kept<Entry extends { readonly until: number }>(all: WeakMap<Service, Map<string, Entry>>, service: Service): Map<string, Entry> {
  let own = all.get(service)
  if (!own) all.set(service, (own = new Map()))
  // A Map is walked in order of insertion, so the first entry still valid ends the sweep. Entries
  // with differing lifetimes in one map would break this: a short one behind a long one would
  // stay.
  for (const [key, { until }] of own) {
    if (until > service.now()) break
    own.delete(key)
  }
  return own
}

type Asked = Pick<Of<typeof rpc.StartPhoneAuth>, 'deviceTitle' | 'appId' | 'preferredLanguages' | 'timeZone'>

/** Everybody who opens the profile reads these. */
const LONGEST = 255

/**
 * Stores a new attempt and returns the hash by which the later requests find it. The name must
 * already be in its plain form, digits or a lower-case address, because the user is looked up by
 * it as it stands.
 */
function begin({ service, session }: Visitor, name: string, request: Asked): string {
  const transactionHash = randomToken()
  const all = kept(attempts, service)
  const own = [...all].filter(([, { visitor }]) => visitor === session.authId)
  // Leaves the newest four of this device, so that the new one makes five. With five present,
  // slice(0, -4) yields the oldest one; with four or fewer it yields nothing.
  for (const [hash] of own.slice(0, -(MOST_ATTEMPTS - 1))) all.delete(hash)
  all.set(transactionHash, {
    name,
    visitor: session.authId,
    device: request.deviceTitle.slice(0, LONGEST),
    app: request.appId,
    languages: notEndless(JSON.stringify(request.preferredLanguages), LONGEST),
    timeZone: notEndless(request.timeZone, LONGEST),
    until: service.now() + ATTEMPT_LASTS,
    isProven: false,
  })
  return transactionHash
}

// Wrong codes and passwords, by what they were meant to open. Only time empties this: a new code gives no new tries.
const tries = new WeakMap<Service, Map<string, { left: number; readonly until: number }>>()
/**
 * Counted per door: the phone number or address at login, the user's id for somebody logged in.
 */
const MOST_TRIES = 10

/** Compares a secret, so many times in a while. */
export function tryOnce(service: Service, door: string, tag: string, check: () => void): void {
  // An entry whose time is up is swept here, which is what gives back the full number of tries.
  const all = kept(tries, service)
  // The time runs from the first try and is not prolonged by later ones, since the same entry is
  // put back.
  const own = all.get(door) ?? { left: MOST_TRIES, until: service.now() + ATTEMPT_LASTS }
  if (own.left <= 0) refuse(tag)
  // Counted before the check, because a failing check throws and leaves this function. After ten
  // wrong tries left is 0, and the eleventh is refused without comparing anything, even if it
  // would be right.
  own.left--
  all.set(door, own)
  check()
  // Reached only if the check passed, so a success clears the earlier mistakes.
  all.delete(door)
}

const startPhoneAuth = onVisit(rpc.StartPhoneAuth, (visitor, request) => {
  const { service } = visitor
  // What phoneOfAccount finds goes first; otherwise the number is used as typed, in its plain
  // form. Both must pass the test for 8 to 15 digits below.
  const phone = phoneOfAccount(service.store, request.phoneNumber) ?? plainPhone(request.phoneNumber)
  if (!/^\d{8,15}$/.test(phone)) refuse('PHONE_NUMBER_INVALID')
  const user = userWithPhone(service, phone)
  // Tells the client whether to ask for a password along with the code. Without an account there
  // is none to ask for.
  const withPassword = user !== undefined && hasPassword(service, user.id)
  const transactionHash = begin(visitor, phone, request)
  return rpc.StartPhoneAuth.answer({ transactionHash, flag: user !== undefined, authType: 'CODE', info: '', withPassword })
})

/**
 * A rough test: one @ with something on both sides, and no blanks. It also tells the two kinds of
 * name apart, as a phone number of digits alone never passes it.
 */
const isEmail = (text: string) => text.length <= LONGEST && /^[^\s@]+@[^\s@]+$/.test(text)

const startEmailAuth = onVisit(rpc.StartEmailAuth, (visitor, request) => {
  const { service } = visitor
  // Lower case is needed here, since userNamed compares the name with lower(email).
  const email = request.email.trim().toLowerCase()
  if (!isEmail(email)) refuse('EMAIL_INVALID')
  return rpc.StartEmailAuth.answer({
    transactionHash: begin(visitor, email, request),
    flag: userNamed(service, email) !== undefined,
    authType: 'CODE',
  })
})

/**
 * Finds the account behind an attempt's name, passing over deleted ones. An address must come in
 * lower case, or it matches no row.
 */
const userNamed = (service: Service, name: string): UserRow | undefined =>
  isEmail(name)
    ? service.store.get<UserRow>('SELECT * FROM users WHERE lower(email) = ? AND is_deleted = 0', name)
    : userWithPhone(service, name)

const userWithPhone = (service: Service, phone: string): UserRow | undefined =>
  service.store.get<UserRow>('SELECT * FROM users WHERE phone = ? AND is_deleted = 0', phone)

/** Digits as people type them, Persian and Arabic ones too. */
const plainDigits = (text: string) =>
  text.trim().replace(/[۰-۹٠-٩]/g, (digit) => `${(digit.charCodeAt(0) - (digit >= '۰' ? 0x6f0 : 0x660)) % 10}`)

/**
 * Both Persian and Arabic digits become ASCII before comparing: '۵' is 0x6f5 - 0x6f0 = 5, and '٥'
 * is 0x665 - 0x660 = 5.
 */
function checkCode(service: Service, code: string): void {
  if (plainDigits(code) !== service.settings.loginCode) refuse('PHONE_CODE_INVALID')
}

/** The code that was sent to somebody who is logged in, for what only the owner of the account may do. */
export const checkOwnCode = ({ service, me }: Context, code: string, password?: string | null): void =>
  tryOnce(service, `${me}`, 'PHONE_CODE_EXPIRED', () => {
    checkCode(service, code)
    // Only an explicit null leaves out the password. If it is merely undefined, checkPassword
    // still decides. Both checks share one try, so a wrong password costs as much as a wrong code.
    if (password !== null) checkPassword(service, me, password)
  })

const validateCode = onVisit(rpc.ValidateCode, (visitor, request) => {
  const { service } = visitor
  // An unknown hash and one whose ten minutes are over get the same answer.
  const attempt = kept(attempts, service).get(request.transactionHash) ?? refuse('PHONE_CODE_EXPIRED')
  const user = userNamed(service, attempt.name)
  // A new code would be refused, too, until some minutes have passed.
  tryOnce(service, attempt.name, 'CODE_WAIT', () => {
    // The code comes first, so a wrong password is reported only to those who have the right code.
    checkCode(service, request.code)
    if (user) checkPassword(service, user.id, request.password)
  })
  // Must come after tryOnce, which throws on a wrong code, and before the refusal below: a
  // newcomer gets UNOCCUPIED, but the attempt stays proven and signUp can go on with the same
  // hash.
  attempt.isProven = true
  return logIn(visitor, attempt, user ?? refuse(isEmail(attempt.name) ? 'EMAIL_UNOCCUPIED' : 'PHONE_NUMBER_UNOCCUPIED'))
})

const signUp = onVisit(rpc.SignUp, (visitor, request) => {
  const { service } = visitor
  const attempt = kept(attempts, service).get(request.transactionHash) ?? refuse('PHONE_CODE_EXPIRED')
  if (!attempt.isProven) refuse('PHONE_CODE_INVALID')
  const name = request.name.trim()
  // An empty or absent surname falls back to the name, which has just passed, so only a surname
  // really given can fail.
  if (!isName(name) || !isName(request.surname?.trim() || name)) refuse('NAME_INVALID')
  const reached = isEmail(attempt.name) ? { email: attempt.name } : { phone: attempt.name }
  // Looks once more for an account, so a repeated request logs in to the row made by the first
  // instead of inserting a second.
  const user = userNamed(service, attempt.name) ?? createUser(service, { ...reached, name, surname: request.surname?.trim() || undefined })
  return logIn(visitor, attempt, user)
})

type NewUser = { phone?: string; email?: string; name: string; surname?: string | undefined }

/**
 * Inserts and reads back in one statement, so the caller gets the id the database assigned. A user
 * who signs up has either a phone or an email; the other stays undefined.
 */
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

/**
 * Ties the session to the user and returns what the client needs to start. Callers must have
 * checked code and password before.
 */
function logIn({ service, session }: Visitor, attempt: Attempt, user: UserRow) {
  const { store } = service
  // The account's language is the one it began with, until somebody chooses another: all devices follow it.
  store.run(
    "UPDATE users SET languages = CASE languages WHEN '[]' THEN ?1 ELSE languages END, time_zone = ?2 WHERE id = ?3",
    ...[attempt.languages, attempt.timeZone, user.id],
  )
  // A session has one row at most, by its auth. Logging in again on the same session reuses that
  // row with its id, gives it the new user and sets ended back to 0, which makes it count as live.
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

/**
 * The user must exist, as the result of findUser is not checked.
 */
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

/**
 * Live logins only, the latest first. Ended ones stay in the table with the time of their end.
 */
const loginsOf = ({ store, me }: Context) =>
  store.all<LoginRow>('SELECT * FROM logins WHERE user = ? AND ended = 0 ORDER BY started DESC', me)

/** Nobody is there any more on that device. */
function endLogin({ service, me }: Context, login: number): void {
  service.store.run('UPDATE logins SET ended = ? WHERE id = ?', service.now(), login)
  service.presence.set(me, login, undefined)
}

/** The device learns of it with its next request, so it is asked to make one. */
function endElsewhere(context: Context, { id, auth }: LoginRow): void {
  // The login has to be ended before the reload is asked for, or the device's next request could
  // still find it live.
  endLogin(context, id)
  // The store may give auth as a number or a bigint; sessionsOf is asked with a bigint.
  for (const session of context.service.sessionsOf(BigInt(auth))) tellToReload(session)
}

/**
 * Lists the live logins and marks the one asking. The start is kept in milliseconds and sent in
 * whole seconds, so 1999 becomes 1.
 */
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
  // A login has one wish, and a new one replaces it whole. Whoever asks for a new phone and then a
  // new e-mail keeps only the latter, and changePhone answers PHONE_CODE_EXPIRED.
  const all = wishes.get(service) ?? new Map()
  wishes.set(service, all.set(login, wanted))
}

const changePhone = on(rpc.ChangePhoneNumber, (context, request) => {
  const { service, store, me, login } = context
  checkOwnCode(context, request.code, request.password)
  const phone = wishes.get(service)?.get(login)?.phone ?? refuse('PHONE_CODE_EXPIRED')
  // Asked at the time of the change, as somebody may have taken the number since the code was
  // requested. One's own present number counts as occupied, too.
  if (userWithPhone(service, phone)) refuse('PHONE_NUMBER_OCCUPIED')
  store.run('UPDATE users SET phone = ? WHERE id = ?', phone, me)
  // BigInt would throw on anything but digits; the request that stored the wish has tested for
  // them.
  tellMe(context, PhoneNumberChanged({ newPhoneNumber: BigInt(phone) }))
})

const changeEmail = on(rpc.ChangeEmail, (context, request) => {
  const { service, store, me, login } = context
  checkOwnCode(context, request.code, request.password)
  const email = wishes.get(service)?.get(login)?.email ?? refuse('EMAIL_CODE_EXPIRED')
  // Whoever took a colleague's address would be found where that colleague logs in.
  if ((userNamed(service, email.toLowerCase())?.id ?? me) !== me) refuse('EMAIL_OCCUPIED')
  store.run('UPDATE users SET email = ? WHERE id = ?', email, me)
  tellMe(context, EmailChanged({ newEmail: email }))
})

/** The money in a wallet would be gone with its owner. */
const mustHaveNoMoney = ({ service, me }: Context): void => {
  if (accountsOf(service, me).some(({ balance }) => balance > 0)) refuse('WALLET_BALANCE_NOT_EMPTY')
}

const deleteAccount = on(rpc.DeleteAccount, (context, request) => {
  const { service, store, me } = context
  mustHaveNoMoney(context)
  checkOwnCode(context, request.code, request.password)
  // whoKnows is asked while the user's row and relations still stand; further down both are
  // emptied.
  tell(
    service,
    whoKnows(service, me).filter((user) => user !== me),
    UserDeleted({ uid: me }),
  )
  // The row stays, marked as deleted, so that its id still leads somewhere. Clearing phone and
  // email drops them from the account.
  store.run(
    "UPDATE users SET is_deleted = 1, name = '', surname = NULL, phone = NULL, email = NULL, password = NULL, nick = NULL, avatar = NULL, about = NULL WHERE id = ?",
    me,
  )
  // Removes relations in both directions, those of the user and those others had to the user.
  store.run('DELETE FROM relations WHERE user = ?1 OR other = ?1', me)
  closeLeftAccounts(store)
  // The other devices are ended and told to reload; the one asking is merely ended, as it gets the
  // answer to this request.
  for (const login of loginsOf(context)) if (login.id !== context.login) endElsewhere(context, login)
  endLogin(context, context.login)
})

export const authMethods = [
  startPhoneAuth,
  startEmailAuth,
  validateCode,
  signUp,
  sessions,
  on(rpc.GetAuth, ({ service, me }) => authOf(service, me)),
  on(rpc.SignOut, (context) => endLogin(context, context.login)),
  on(rpc.TerminateSession, (context, request) => {
    // Searched among one's own live logins, so a foreign id is not found. Neither is the current
    // one, which SignOut ends.
    const login = loginsOf(context).find((one) => one.id === request.id && one.id !== context.login)
    endElsewhere(context, login ?? refuse('SESSION_NOT_FOUND'))
  }),
  on(rpc.TerminateAllSessions, (context) => {
    for (const login of loginsOf(context)) if (login.id !== context.login) endElsewhere(context, login)
  }),
  on(rpc.ChangePhoneNumberSendCode, (context, request) => {
    const phone = plainPhone(request.phoneNumber)
    if (!/^\d{8,15}$/.test(phone)) refuse('PHONE_NUMBER_INVALID')
    // Nothing changes yet. The number waits in its plain form until changePhone comes from the
    // same login.
    wish(context, { phone })
    return rpc.ChangePhoneNumberSendCode.answer({ hasPassword: hasPassword(context.service, context.me) })
  }),
  changePhone,
  on(rpc.ChangeEmailSendCode, (context, request) => {
    if (!isEmail(request.email)) refuse('EMAIL_INVALID')
    // Kept as typed, capitals included; changeEmail lowers it only for the lookup.
    wish(context, { email: request.email })
    return rpc.ChangeEmailSendCode.answer({ hasPassword: hasPassword(context.service, context.me) })
  }),
  changeEmail,
  on(rpc.DeleteAccountSendCode, (context) => {
    // Checked here so that nobody asks for a code in vain, and again in deleteAccount, as money
    // may arrive in between.
    mustHaveNoMoney(context)
    return rpc.DeleteAccountSendCode.answer({ hasPassword: hasPassword(context.service, context.me) })
  }),
  deleteAccount,
]
