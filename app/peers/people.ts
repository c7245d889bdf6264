import { Api, type JsUser } from '../../api'
import { localizeDigits } from '../texts'

/** Nothing for nobody, and for somebody who isn't known here. */
export const personName = (uid: number | null): string => (uid === null ? '' : (Api.getUser(uid)?.completeName ?? ''))

/** The same for what others get to read: what somebody is called on this device is nobody else's business. */
export const chosenName = (uid: number | null): string => (uid === null ? '' : (Api.getUser(uid)?.ownName ?? ''))

/** What tells somebody from others of the same name: the user name, or the number where there is none. Nothing where both are unknown. */
export function markOf(user: JsUser | null): string | null {
  if (!user || user.isDeleted) return null
  const [phone] = user.phones
  return user.nick ? `@${user.nick}` : phone ? `+${localizeDigits(phone.number)}` : null
}

/** The name with that mark, for questions about money and rights. */
export function exactName(uid: number): string {
  const mark = markOf(Api.getUser(uid))
  return mark ? `${personName(uid)} (\u2066${mark}\u2069)` : personName(uid)
}

/**
 * Makes those people known whom a table names: a device doesn't know members of large groups that it hasn't shown, nor who has left.
 * Somebody whose account is gone has no name any more.
 */
export async function loadPeople(uids: readonly number[]): Promise<void> {
  const strangers = new Set(uids.filter((uid) => !Api.getUser(uid)))
  await Promise.allSettled([...strangers].map((uid) => Api.loadAndGetUser(uid)))
}
