// How a person can be reached, as view models carry it.
import { sameList } from './value-model'

export type UserPhone = { readonly number: bigint; readonly title: string }
export type UserEmail = { readonly email: string; readonly title?: string | undefined }
export type UserLink = { readonly url?: string | undefined; readonly title?: string | undefined }

/** A new title alone is no news. */
export const samePhones = sameList<UserPhone>((a, b) => a.number === b.number)
export const sameEmails = sameList<UserEmail>((a, b) => a.email === b.email && a.title === b.title)
export const sameLinks = sameList<UserLink>((a, b) => a.url === b.url && a.title === b.title)
