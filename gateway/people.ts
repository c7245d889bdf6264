import { decode, encode } from '../engine/schema/codec'
import { Avatar, FullUser, MapValue, MapValueItem, StringValue, User, UserOutPeer, type WireSex } from '../engine/schema/structs'
import { MET, metBy, whoMeets } from './groups'
import { type Context, refuse, type Service } from './service'
import { listed } from './store'

export interface UserRow {
  id: number
  hash: number | bigint
  phone: string | null
  name: string
  surname: string | null
  nick: string | null
  about: string | null
  sex: string | null
  avatar: Uint8Array | null
  ext: Uint8Array | null
  languages: string
  time_zone: string | null
  verified: string | null
  email: string | null
  is_bot: number
  is_deleted: number
  created: number
  last_seen: number
}

interface Relation {
  local_name: string | null
  local_surname: string | null
  is_contact: number | null
  has_number: number | null
  is_blocked: number | null
}

const one = 'SELECT * FROM users WHERE id = ?'

export const findUser = (service: Service, id: number): UserRow | undefined => service.store.get<UserRow>(one, id)

interface NamedUser {
  readonly uid: number
  readonly accessHash: bigint
}

/** The user that a request names. The access hash proves that the client was told of them; 0 is enough for those they have met. */
export function userNamed({ service, me }: Context, { uid, accessHash }: NamedUser): UserRow | undefined {
  const user = findUser(service, uid)
  return user && (BigInt(user.hash) === accessHash || (accessHash === 0n && isKnownTo(service, me, uid))) ? user : undefined
}

export const namedUser = (context: Context, peer: NamedUser): UserRow => userNamed(context, peer) ?? refuse('USER_NOT_FOUND')

/** Whether one has met the other: in a chat, a group or a contact list. Only then an id alone is enough. */
export function isKnownTo(service: Service, reader: number, other: number): boolean {
  return (
    reader === other ||
    service.store.get(
      `SELECT 1 FROM relations WHERE (user = ?1 AND other = ?2) OR (user = ?2 AND other = ?1)
       UNION ALL SELECT 1 FROM dialogs WHERE user = ?1 AND is_group = 0 AND peer = ?2 LIMIT 1`,
      reader,
      other,
    ) !== undefined ||
    service.store.get(`SELECT 1 FROM members WHERE user = ?4 AND ${MET} LIMIT 1`, ...metBy(service, reader), other) !== undefined
  )
}

export const hasBlocked = (service: Service, user: number, other: number): boolean =>
  service.store.get('SELECT 1 FROM relations WHERE user = ? AND other = ? AND is_blocked = 1', user, other) !== undefined

/** Everybody to whom a change of this user's name or picture matters, themselves included. */
export function whoKnows(service: Service, user: number): number[] {
  const rows = service.store.all<{ id: number }>(
    'SELECT ?1 AS id UNION SELECT user FROM relations WHERE other = ?1 UNION SELECT user FROM dialogs WHERE is_group = 0 AND peer = ?1',
    user,
  )
  return [...new Set([...rows.map(({ id }) => id), ...whoMeets(service, user)])]
}

/** Who hears of a user's new picture or bio: all who know him, but for those whom he has blocked. */
export const whoLooks = (service: Service, user: number): number[] =>
  whoKnows(service, user).filter((other) => !hasBlocked(service, user, other))

export function usersSeenBy(service: Service, reader: number, ids: Iterable<number>): User[] {
  const wanted = listed(ids)
  if (wanted === '[]') return []
  return service.store
    .all<UserRow & Relation>(
      `SELECT users.*, r.name AS local_name, r.surname AS local_surname, iif(b.is_blocked, NULL, users.avatar) AS avatar FROM users
       LEFT JOIN relations r ON r.user = ?1 AND r.other = users.id LEFT JOIN relations b ON b.user = users.id AND b.other = ?1
       WHERE users.id IN (SELECT value FROM json_each(?2))`,
      reader,
      wanted,
    )
    .map(userRecord)
}

/** Here everybody may create groups of every kind, which clients read by their numbers. */
const KINDS = MapValueItem({
  key: 'admin_subsystems',
  value: StringValue({ text: JSON.stringify(Array.from({ length: 19 }, (_, index) => index + 1)) }),
})
export const extOf = ({ ext }: Pick<UserRow, 'ext'>): MapValue => withEntry(readMap(ext), KINDS.key, KINDS)

export const userRecord = (row: UserRow & Partial<Relation>): User =>
  User({
    id: row.id,
    accessHash: BigInt(row.hash),
    name: row.name,
    localName: row.local_name ?? undefined,
    localSurname: row.local_surname ?? undefined,
    surname: row.surname ?? undefined,
    nick: row.nick ?? undefined,
    sex: (row.sex as WireSex | null) ?? undefined, // stored by us from the same enum
    avatar: readAvatar(row.avatar),
    ext: extOf(row),
    isBot: row.is_bot === 1 || undefined,
    isDeleted: row.is_deleted === 1 || undefined,
    verifiedInfo: row.verified ?? undefined,
    createdDate: row.created,
  })

export function fullUser(service: Service, reader: number, row: UserRow): FullUser {
  const relation = service.store.get<Relation>(
    'SELECT is_contact, has_number, is_blocked FROM relations WHERE user = ? AND other = ?',
    reader,
    row.id,
  )
  // A phone number is shown to its owner and to those who had it already.
  const phone = row.phone !== null && (reader === row.id || (relation?.is_contact && relation.has_number)) ? BigInt(row.phone) : undefined
  return FullUser({
    id: row.id,
    contactInfo: phone === undefined ? [] : [{ $: 'ContactRecord', type: 'PHONE', longValue: phone, title: 'Mobile' }],
    about: (!hasBlocked(service, row.id, reader) && row.about) || undefined,
    ...(reader === row.id && { preferredLanguages: JSON.parse(row.languages) as string[], timeZone: row.time_zone ?? undefined }),
    ext: extOf(row),
    isBlocked: relation?.is_blocked === 1,
  })
}

export const readAvatar = (bytes: Uint8Array | null): Avatar | undefined => (bytes === null ? undefined : decode(Avatar, bytes))
export const readMap = (bytes: Uint8Array | null): MapValue | undefined => (bytes === null ? undefined : decode(MapValue, bytes))
export const writeMap = (map: MapValue | undefined): Uint8Array | null => (map && map.items.length > 0 ? encode(MapValue, map) : null)

/** One entry set, or taken away. */
export function withEntry(map: MapValue | undefined, key: string, entry?: MapValue['items'][number]): MapValue {
  const items = (map?.items ?? []).filter((item) => item.key !== key)
  return MapValue({ items: entry ? [...items, entry] : items })
}

export const outPeerOf = (row: Pick<UserRow, 'id' | 'hash'>): UserOutPeer => UserOutPeer({ uid: row.id, accessHash: BigInt(row.hash) })

export const outPeersOf = (service: Service, ids: Iterable<number>): UserOutPeer[] =>
  service.store.all<UserRow>('SELECT id, hash FROM users WHERE id IN (SELECT value FROM json_each(?))', listed(ids)).map(outPeerOf)

const UNSEEN = /[\p{Default_Ignorable_Code_Point}\p{C}\p{Z}\u2800]/gu

/**
 * Everybody who meets somebody or sees a group draws its name: an endless one would hold up all their screens, and an unseen one stand for
 * nobody.
 */
export const isName = (text: string): boolean => text.length <= 255 && text.replace(UNSEEN, '') !== ''

const LONGEST_TEXT = 10_000

/** For texts that reach others with a name or a payment, whether they want to read them or not: refuses a very long one. */
export const notEndless = <Text extends string | undefined>(text: Text, longest = LONGEST_TEXT): Text =>
  (text?.length ?? 0) > longest ? refuse('TEXT_TOO_LONG') : text

export const displayName = (row: UserRow): string => (row.surname ? `${row.name} ${row.surname}` : row.name)
