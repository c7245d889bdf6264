/*
 * Declares the requests for logging in, signing up, changing credentials and ending sessions. A
 * login opens with a Start request; those by email, phone and username answer with a
 * `transactionHash`, which the later steps such as `ValidateCode`, `ValidatePassword` and `SignUp`
 * take as field 1. `rpc` accepts either a ready answer such as `Auth` or an answer number followed
 * by its fields. `Auth` is read while this module loads, so an import from answers.ts back to here
 * could meet it before it is initialised.
 */
import { Auth } from './answers'
import { bool, bytes, i32, i64, list, of, rpc, str } from './codec'
import { AuthSession, EmailAuthType, PhoneAuthType, WireSex } from './structs'

/** What every way to log in tells about the program and the device. */
const installation = {
  appId: i32(2).as('hidden'),
  apiKey: str(3).as('hidden'),
  deviceHash: bytes(4).as('hidden'),
  deviceTitle: str(5),
  timeZone: str(6).opt,
  preferredLanguages: list(str(7)),
}

export const ChangeEmail = rpc(1508, 'ChangeEmail', { code: str(1).as('hidden'), password: str(2).opt.as('hidden') })
/**
 * The answer says whether there is a password, and `ChangeEmail` has an optional `password` to go
 * with it. The answer's number follows no rule from the request's: 1507 goes with 24113, while 194
 * goes with 195, so it has to be given explicitly.
 */
export const ChangeEmailSendCode = rpc(1507, 'ChangeEmailSendCode', { email: str(1).as('hidden') }, 24113, {
  hasPassword: bool(1).as('hidden'),
})
export const ChangeForgetPassword = rpc(1510, 'ChangeForgetPassword', { code: str(1).as('hidden'), newPassword: str(2).as('hidden') })
/**
 * Both fields are optional, so the schema accepts a request with either one alone or with neither;
 * a caller has to decide which combination it means.
 */
export const ChangePassword = rpc(1517, 'ChangePassword', { oldPassword: str(1).opt.as('hidden'), newPassword: str(2).opt.as('hidden') })
export const ChangePhoneNumber = rpc(1519, 'ChangePhoneNumber', { code: str(1).as('hidden'), password: str(2).opt.as('hidden') })
/**
 * The phone number is a 64-bit integer, not text. A plus sign, spaces or leading zeros can't be
 * carried: 0049 would arrive as 49.
 */
export const ChangePhoneNumberSendCode = rpc(1518, 'ChangePhoneNumberSendCode', { phoneNumber: i64(1).as('hidden') }, 24273, {
  hasPassword: bool(1).as('hidden'),
})
export const CompleteOAuth2 = rpc(196, 'CompleteOAuth2', { transactionHash: str(1).as('hidden'), code: str(2).as('hidden') })
export const DeleteAccount = rpc(93, 'DeleteAccount', { code: str(1).as('hidden'), password: str(2).opt.as('hidden') })
export const DeleteAccountSendCode = rpc(94, 'DeleteAccountSendCode', {}, 24081, { hasPassword: bool(1).as('hidden') })
export const ForgetPasswordSendCode = rpc(1509, 'ForgetPasswordSendCode', {})
export const GetAuth = rpc(48402, 'GetAuth', {}, Auth)
export const GetAuthSessions = rpc(80, 'GetAuthSessions', {}, 81, { sessions: list(of(1, AuthSession).as('hidden')) })
export const GetOAuth2Params = rpc(194, 'GetOAuth2Params', { transactionHash: str(1).as('hidden'), redirectUrl: str(2) }, 195, {
  authUrl: str(1).as('hidden'),
})
export const SendAuthCallObsolete = rpc(90, 'SendAuthCallObsolete', {
  phoneNumber: i64(1).as('hidden'),
  smsHash: str(2).as('hidden'),
  appId: i32(3).as('hidden'),
  apiKey: str(4).as('hidden'),
})
export const SendAuthCodeObsolete = rpc(
  1,
  'SendAuthCodeObsolete',
  { phoneNumber: i64(1), appId: i32(2).as('hidden'), apiKey: str(3).as('hidden') },
  2,
  { smsHash: str(1).as('hidden'), flag: bool(2).as('hidden') },
)
export const SendCodeByPhoneCall = rpc(197, 'SendCodeByPhoneCall', { transactionHash: str(1).as('hidden') })
/**
 * Field 4 is left out on purpose of the numbering: `deviceHash` is 5. Numbers are written by hand,
 * so closing the gap would renumber every field after it.
 */
export const SignInObsolete = rpc(3, 'SignInObsolete', {
  phoneNumber: i64(1).as('hidden'),
  smsHash: str(2).as('hidden'),
  smsCode: str(3).as('hidden'),
  deviceHash: bytes(5),
  deviceTitle: str(6),
  appId: i32(7).as('hidden'),
  apiKey: str(8).as('hidden'),
})
export const SignOut = rpc(84, 'SignOut', {})
export const SignUp = rpc(
  190,
  'SignUp',
  { transactionHash: str(1).as('hidden'), name: str(2), sex: of(3, WireSex).opt, password: str(4).opt.as('masked'), surname: str(5).opt },
  Auth,
)
export const SignUpObsolete = rpc(4, 'SignUpObsolete', {
  phoneNumber: i64(1).as('hidden'),
  smsHash: str(2).as('hidden'),
  smsCode: str(3).as('hidden'),
  name: str(4),
  deviceHash: bytes(7),
  deviceTitle: str(8),
  appId: i32(9).as('hidden'),
  apiKey: str(10).as('hidden'),
  flag: bool(11).as('hidden'),
})
/**
 * `installation` takes field numbers 2 to 7. A request that spreads it can put its own fields only
 * at 1 or from 8 up, as `StartPhoneAuth` does with `phoneNumber` and `referralCode`.
 */
export const StartAnonymousAuth = rpc(198, 'StartAnonymousAuth', {
  name: str(1),
  ...installation,
})
export const StartEmailAuth = rpc(
  185,
  'StartEmailAuth',
  {
    email: str(1).as('hidden'),
    ...installation,
  },
  186,
  { transactionHash: str(1).as('hidden'), flag: bool(2).as('hidden'), authType: of(3, EmailAuthType).as('hidden') },
)
/**
 * Unlike in `StartEmailAuth`, `authType` is optional in this answer, as is `withPassword`, so code
 * shared by both logins must handle their absence.
 */
export const StartPhoneAuth = rpc(
  191,
  'StartPhoneAuth',
  {
    phoneNumber: i64(1).as('hidden'),
    ...installation,
    referralCode: str(8).opt,
  },
  193,
  {
    transactionHash: str(1).as('hidden'),
    flag: bool(2).as('hidden'),
    authType: of(3, PhoneAuthType).opt.as('hidden'),
    info: str(4).as('hidden'),
    withPassword: bool(5).opt.as('hidden'),
  },
)
export const StartTokenAuth = rpc(203, 'StartTokenAuth', {
  token: str(1).as('masked'),
  ...installation,
})
export const StartUsernameAuth = rpc(
  2571,
  'StartUsernameAuth',
  {
    username: str(1),
    ...installation,
  },
  2572,
  { transactionHash: str(1).as('hidden'), flag: bool(2).as('hidden') },
)
export const TerminateAllSessions = rpc(83, 'TerminateAllSessions', {})
export const TerminateSession = rpc(82, 'TerminateSession', { id: i32(1) })
export const ValidateCode = rpc(
  189,
  'ValidateCode',
  { transactionHash: str(1).as('hidden'), code: str(2).as('hidden'), password: str(3).opt.as('hidden') },
  Auth,
)
export const ValidatePassword = rpc(207, 'ValidatePassword', { transactionHash: str(1).as('masked'), password: str(2).as('masked') })
