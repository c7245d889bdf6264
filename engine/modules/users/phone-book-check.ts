import type { PhoneBookContact } from '../../model/contacts'
import type { User } from '../../model/user'
import { logDebug } from '../../runtime/log'

const TAG = 'ON_CLIENT_PRIVACY'

/** Those of the users whose number stands in the phone book of this device. */
export function usersInPhoneBook(users: readonly User[], book: readonly PhoneBookContact[]): User[] {
  logDebug(TAG, `phonebook have ${book.length} records`)
  const numbers = new Set(book.flatMap((contact) => contact.phones.map(({ number }) => String(number))))
  // Uids alone: a log is no place for people's names.
  return users.filter(({ uid, contactRecords }) => {
    logDebug(TAG, `checking if #${uid} is in phone book with ${contactRecords.length} records`)
    const found = contactRecords.some(({ kind, value }) => kind === 'phone' && numbers.has(value))
    if (found) logDebug(TAG, `#${uid} in record book!`)
    return found
  })
}
