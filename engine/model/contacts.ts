import { decode, encode, i32, of, str, struct } from '../schema/codec'
import { type Avatar, restoreAvatar, StoredAvatar, storeAvatar } from './avatar'

/** A row of the contact list, under the names that the own user gave. */
export interface ContactItem {
  readonly uid: number
  /** -1, -2, … from the first row on. */
  readonly order: number
  readonly avatar: Avatar | undefined
  readonly name: string
  readonly surname: string
  readonly completeName: string
}

const StoredItem = struct('ContactItem', {
  uid: i32(1),
  order: i32(2),
  avatar: of(3, StoredAvatar).opt,
  name: str(4),
  surname: str(5),
  completeName: str(6),
})
export const encodeContactItem = (item: ContactItem): Uint8Array =>
  encode(StoredItem, StoredItem({ ...item, avatar: storeAvatar(item.avatar) }))
export function decodeContactItem(bytes: Uint8Array): ContactItem {
  const { $: _, avatar, ...item } = decode(StoredItem, bytes)
  return { ...item, avatar: restoreAvatar(avatar) }
}

export interface PhoneBookPhone {
  readonly id: bigint
  readonly number: bigint
  readonly title: string
}

export interface PhoneBookEmail {
  readonly id: bigint
  readonly email: string
}

/** An entry of the device's phone book. */
export interface PhoneBookContact {
  readonly contactId: bigint
  readonly name: string
  readonly surname: string
  readonly phones: readonly PhoneBookPhone[]
  readonly emails: readonly PhoneBookEmail[]
}
