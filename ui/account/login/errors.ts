/** What the person reads when a step of the login is refused, by the tag of the refusal. */
const PHONE = {
  TIMEOUT: 'login.errors.timeOut',
  PHONE_NUMBER_INVALID: 'login.errors.numberInvalid',
  CODE_WAIT: 'login.errors.codeWait',
  BRAND_DISABLED: 'login.errors.brandDisabled',
  GATE_ERROR: 'login.errors.gateError',
  REFERRAL_CODE_INVALID: 'login.errors.referralCodeInvalid',
}
/**
 * A wrong code from the phone and one from the email share a text. A refused password is looked up
 * here too, so that step must pass 'code'.
 */
const CODE = {
  TIMEOUT: 'login.errors.timeOut',
  PHONE_CODE_INVALID: 'login.errors.codeInvalid',
  EMAIL_CODE_INVALID: 'login.errors.codeInvalid',
  PASSWORD_INVALID: 'login.errors.passwordInvalid',
  PHONE_CODE_EXPIRED: 'login.errors.codeExpired',
  CODE_WAIT: 'login.errors.codeWait',
  BRAND_DISABLED: 'login.errors.brandDisabled',
  GATE_ERROR: 'login.errors.gateError',
}
const NAME = {
  TIMEOUT: 'login.errors.timeOut',
  NAME_INVALID: 'login.errors.nameInvalid',
}

const tables = { phone: PHONE, code: CODE, name: NAME } as const

/**
 * Each step knows only its own tags: errorTextId('name', 'CODE_WAIT') gives
 * 'commonErrors.UNKNOWN', as does a tag that is no string. Object.hasOwn keeps inherited names
 * such as 'toString' from passing as tags.
 */
export function errorTextId(step: keyof typeof tables, tag: unknown): string {
  const table: Record<string, string> = tables[step]
  return typeof tag === 'string' && Object.hasOwn(table, tag) ? table[tag]! : 'commonErrors.UNKNOWN'
}
