import { Api } from '../../api'

/** Nothing for nobody, and for somebody who isn't known here. */
export const personName = (uid: number | null): string => (uid === null ? '' : (Api.getUser(uid)?.completeName ?? ''))

/** The same for what others get to read: what somebody is called on this device is nobody else's business. */
export const chosenName = (uid: number | null): string => (uid === null ? '' : (Api.getUser(uid)?.ownName ?? ''))

/**
 * Makes those people known whom a table names: a device doesn't know members of large groups that it hasn't shown, nor who has left.
 * Somebody whose account is gone has no name any more.
 */
export async function loadPeople(uids: readonly number[]): Promise<void> {
  const strangers = new Set(uids.filter((uid) => !Api.getUser(uid)))
  await Promise.allSettled([...strangers].map((uid) => Api.loadAndGetUser(uid)))
}
