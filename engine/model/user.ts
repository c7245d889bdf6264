import * as api from '../schema'
import { decode, encode, i32, of, struct } from '../schema/codec'
import { type Avatar, avatarFromApi } from './avatar'
import type { Sex } from './enums'
import { MARKER, unwrapMarked } from './wrapped'

/** A way to reach a person; a phone number is decimal text. */
export interface ContactRecord {
  readonly kind: 'phone' | 'email' | 'web' | 'social'
  readonly value: string
  readonly title: string | undefined
}

export interface BotCommand {
  readonly command: string
  readonly description: string
}

/** A person or bot as the service tells it; `full` is there once the whole profile was loaded. */
export interface User {
  readonly record: api.User
  readonly full: api.FullUser | undefined
  readonly uid: number
  readonly accessHash: bigint
  readonly name: string
  readonly surname: string | undefined
  readonly completeName: string
  /** What the own user calls this person. */
  readonly localName: string | undefined
  readonly localSurname: string | undefined
  readonly completeLocalName: string | undefined
  readonly nick: string | undefined
  readonly avatar: Avatar | undefined
  readonly isBot: boolean
  readonly sex: Sex
  /** A JSON text of the service. */
  readonly verifiedInfo: string | undefined
  readonly isVerified: boolean
  readonly isDeleted: boolean
  readonly ext: api.MapValue | undefined
  // From the whole profile, empty without it.
  readonly isBlocked: boolean
  readonly timeZone: string | undefined
  readonly preferredLanguages: readonly string[]
  readonly contactRecords: readonly ContactRecord[]
  readonly botCommands: readonly BotCommand[]
  readonly about: string | undefined
}

export function makeUser(record: api.User, full?: api.FullUser): User {
  const { name, surname, localName, localSurname, verifiedInfo } = record
  return {
    record,
    full,
    uid: record.id,
    accessHash: record.accessHash,
    name,
    surname,
    completeName: joinNames(name, surname),
    localName,
    localSurname,
    completeLocalName: localName === undefined ? localSurname : joinNames(localName, localSurname),
    nick: record.nick || undefined,
    avatar: avatarFromApi(record.avatar),
    isBot: record.isBot ?? false,
    sex: record.sex === 'MALE' || record.sex === 'FEMALE' ? record.sex : 'UNKNOWN',
    verifiedInfo,
    isVerified: hasDate(verifiedInfo),
    isDeleted: record.isDeleted ?? false,
    ext: full ? full.ext : record.ext,
    isBlocked: full?.isBlocked ?? false,
    timeZone: full?.timeZone,
    preferredLanguages: full?.preferredLanguages ?? [],
    contactRecords: full?.contactInfo.flatMap(contactRecord) ?? [],
    botCommands: full?.botCommands.map(({ slashCommand, description }) => ({ command: slashCommand, description })) ?? [],
    about: full?.about,
  }
}

/** The name shown everywhere: the own user's name for this person before the one that the person chose. */
export const displayName = (user: User): string => user.completeLocalName || user.completeName

/** A changed copy; what follows from the record follows. */
export const changeUser = (user: User, changes: Partial<api.User>): User => makeUser({ ...user.record, ...changes }, user.full)
/** The same user while the whole profile isn't loaded: it will come with the change. */
export const changeFullUser = (user: User, changes: Partial<api.FullUser>): User =>
  user.full ? makeUser(user.record, { ...user.full, ...changes }) : user

/** What is left of somebody who deleted the account: what they did stays, under this title. */
export const deletedUser = ({ uid, accessHash, record }: User, name: string): User =>
  makeUser(api.User({ id: uid, accessHash, name, createdDate: record.createdDate, isDeleted: true }))

const joinNames = (name: string, surname: string | undefined) => (surname ? `${name} ${surname}` : name)

function hasDate(verifiedInfo: string | undefined): boolean {
  if (!verifiedInfo) return false
  try {
    const date: unknown = JSON.parse(verifiedInfo)?.date
    return typeof date === 'string' && date !== ''
  } catch {
    return false // not a JSON text: the service verified nothing
  }
}

function contactRecord({ type, longValue, stringValue = '', title }: api.ContactRecord): ContactRecord[] {
  switch (type) {
    case 'PHONE':
      return [{ kind: 'phone', value: String(longValue ?? 0n), title }]
    case 'EMAIL':
      return [{ kind: 'email', value: stringValue, title }]
    case 'WEB':
      return [{ kind: 'web', value: stringValue, title }]
    case 'SOCIAL':
      return [{ kind: 'social', value: stringValue, title }]
    default:
      return []
  }
}

const StoredUser = struct('User', { marker: i32(8).opt, full: of(20, api.FullUser).opt, record: of(10, api.User).opt })
export const encodeUser = ({ record, full }: User): Uint8Array => encode(StoredUser, StoredUser({ marker: MARKER, full, record }))
export function decodeUser(bytes: Uint8Array): User {
  const { marker, full, record } = decode(StoredUser, bytes)
  return makeUser(unwrapMarked(marker, record), full)
}
