import { decode, encode, i32, i64, list, of, str, struct } from '../schema/codec'
import { type Avatar, restoreAvatar, StoredAvatar, storeAvatar } from './avatar'
import { entityJson } from './entity-json'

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

/** The same person, whatever number the device gave the entry. */
export const samePhoneBookContact = (one: PhoneBookContact, other: PhoneBookContact): boolean => identity(one) === identity(other)
const identity = ({ name, surname, phones, emails }: PhoneBookContact) =>
  entityJson([name, surname, phones.map(({ id, number, title }) => [id, number, title]), emails.map(({ id, email }) => [id, email])])

const StoredPhone = struct('PhoneBookPhone', { id: i64(1), number: i64(2), title: str(3).opt })
const StoredEmail = struct('PhoneBookEmail', { id: i64(1), email: str(2) })
const StoredContact = struct('PhoneBookContact', {
  contactId: i64(1),
  name: str(2),
  surname: str(3),
  phones: list(of(4, StoredPhone)),
  emails: list(of(5, StoredEmail)),
})
export const encodePhoneBookContact = (contact: PhoneBookContact): Uint8Array =>
  encode(
    StoredContact,
    StoredContact({
      ...contact,
      phones: contact.phones.map((one) => StoredPhone(one)),
      emails: contact.emails.map((one) => StoredEmail(one)),
    }),
  )
export function decodePhoneBookContact(bytes: Uint8Array): PhoneBookContact {
  const { contactId, name, surname, phones, emails } = decode(StoredContact, bytes)
  return {
    contactId,
    name,
    surname,
    phones: phones.map(({ id, number, title = '' }) => ({ id, number, title })),
    emails: emails.map(({ id, email }) => ({ id, email })),
  }
}
