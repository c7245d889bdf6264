import { type PhoneNumber, parsePhoneNumberFromString } from 'libphonenumber-js/max'
import type { Context } from './service'
import type { Store } from './store'

/** A number as its country counts it: each has rules of its own for the zero that calls inside it begin with. */
function read(number: string, code?: string): PhoneNumber | undefined {
  const found = parsePhoneNumberFromString(number, code ? { defaultCallingCode: code } : undefined)
  // Countries also give numbers that the package doesn't know yet, so the length has to do.
  return found?.isPossible() ? found : undefined
}

const digitsOf = (phone: string | bigint): string => `${phone}`.replace(/\D/g, '').replace(/^00/, '')

/** One form for all ways to write a whole number, "+20 100…", "+20 0100…" and "0020 100…". Without a country's code it is Iranian. */
export function plainPhone(phone: string | bigint): string {
  const digits = digitsOf(phone)
  const iranian = digits.replace(/^(?:98)?0*(?=9\d{9}$)/, '98')
  if (iranian !== digits && read(`+${iranian}`)?.isValid()) return iranian
  return read(`+${digits}`)?.number.slice(1) ?? iranian
}

/** What a number may be that somebody wrote: a whole one, or one of their own country. */
export function phonesLike({ store, me }: Pick<Context, 'store' | 'me'>, typed: string | bigint): string[] {
  const own = store.get<{ phone: string | null }>('SELECT phone FROM users WHERE id = ?', me)?.phone
  const code = own && !/^\s*(?:\+|00)/.test(`${typed}`) ? read(`+${own}`)?.countryCallingCode : undefined
  // Sent as a number, it has lost the zero in front, which some countries keep.
  const ways = typeof typed === 'bigint' ? [`${typed}`, `0${typed}`] : [typed]
  const national = ways.flatMap((way) => (code && read(digitsOf(way), code)?.number.slice(1)) || [])
  return [plainPhone(typed), ...national].filter(Boolean)
}

/** The account that a number opens: the one that was made with it as it is sent, before any that has its plain form. */
export const phoneOfAccount = (store: Store, phone: bigint): string | undefined =>
  [digitsOf(phone), plainPhone(phone)].find((one) => store.get('SELECT 1 FROM users WHERE phone = ? AND is_deleted = 0', one))

/** Accounts that were made with a number in another form get the plain one, unless somebody has that already. */
export function renewPhones(store: Store): void {
  store.transaction(() => {
    for (const { id, phone } of store.all<{ id: number; phone: string }>('SELECT id, phone FROM users WHERE phone IS NOT NULL')) {
      // Some foreign numbers were once taken for Iranian ones.
      const plain = plainPhone(phone.replace(/^98(?=9\d{9}$)/, ''))
      if (plain === phone) continue
      const other = store.get<{ id: number }>('SELECT id FROM users WHERE phone = ?', plain)
      if (other) console.warn(`Accounts ${id} and ${other.id} have one phone number, written in two ways. Both stay as they are.`)
      else store.run('UPDATE users SET phone = ? WHERE id = ?', plain, id)
    }
  })
}
