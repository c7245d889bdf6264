/*
 * Checks that a phone number leads to one account however it is written: first with plainPhone
 * alone, then through search and contacts on a running gateway, then in a database whose numbers
 * were stored in older forms. The last test fills the store by hand, lets a gateway start and stop
 * on it, and opens it again to look.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { searchText } from '../api/search'
import { AddContact, LoadFullUsers, SearchContacts } from '../engine/schema/users'
import { startGateway } from './gateway'
import { phoneOfAccount, plainPhone } from './phones'
import { Store } from './store'

// '0098 0912 111 1111' loses the 00 and the 0 after the code and becomes 989121111111;
// '9121111111' has no code and gets 98.
test.each([
  ['989121111111', ['09121111111', '9121111111', '+98 912 111 1111', '0098 0912 111 1111']],
  ['201001234567', ['+20 100 123 4567', '+20 0100 123 4567', '0020 01001234567']],
  ['905321234567', ['+90 532 123 45 67', '+90 0532 123 45 67']],
  ['447700900123', ['+44 7700 900123', '+44 07700 900123']],
  ['966501234567', ['+966 50 123 4567', '+966 050 123 4567']],
  ['79123456789', ['+7 912 345-67-89', '+7 8 912 345-67-89']],
  // The zero stays there, also from abroad.
  ['390612345678', ['+39 06 1234 5678']],
  ['2250707123456', ['+225 07 07 12 34 56']],
  // As long as an Iranian number without its code.
  ['9613123456', ['+961 3 123 456', '+961 03 123 456']],
])('%s is one number, however it is written', (plain, written) => {
  expect(written.map(plainPhone)).toEqual(written.map(() => plain))
})

// Without a code the asker's country can decide: 0707123456 from a +225 account means
// 2250707123456. In the last row a +90 account finds an Iranian number written without its code.
test.each([
  ['+20 100 123 4567', '+20 0100 765 4321', ['01007654321', '1007654321', '+20 100 765 4321', '0020 0100 765 4321', '٠١٠٠ ٧٦٥ ٤٣٢١']],
  ['+225 01 02 03 04 05', '+225 07 07 12 34 56', ['0707123456', '+225 0707123456']],
  ['+90 532 123 45 67', '0912 333 3333', ['0912 333 3333', '9123333333', '+98 912 333 3333']],
])('%s finds %s as people write it there, and then sees the number', async (asker, sought, written) => {
  const gateway = await startGateway()
  const [one, other] = [gateway.account(asker), gateway.account(sought)]
  for (const typed of written) {
    expect([typed, one.call(SearchContacts({ request: typed })).userPeers]).toEqual([typed, [other.userPeer]])
    // Numbers travel without the zeros in front.
    const { uid, accessHash } = other.userPeer
    // BigInt drops the leading zeros: '0020 0100 765 4321' arrives as 2001007654321, still with
    // the 0 after the code.
    one.call(AddContact({ uid, accessHash, phoneNumber: BigInt(searchText(typed).replace(/\D/g, '')) }))
    // fullUser shows the number only to a contact who had it, so AddContact must have recognised
    // the typed form.
    const [{ contactInfo } = { contactInfo: [] }] = one.call(LoadFullUsers({ userPeers: [other.userPeer] })).fullUsers
    expect([typed, contactInfo]).toMatchObject([typed, [{ longValue: BigInt(plainPhone(sought)) }]])
  }
  await gateway.close()
})

test('accounts with numbers in an older form keep their people: the next start renews what is free', async () => {
  const data = mkdtempSync(path.join(tmpdir(), 'gateway-'))
  const store = new Store(data)
  // The second has an extra 0 after 90, the third a 98 before a number with its own code; the
  // fourth would become the fifth, which is taken.
  const people = ['989121111111', '9005321234567', '989613123456', '2001001234567', '201001234567']
  // The name keeps the number as first stored, so a later lookup shows which row it found.
  for (const phone of people) store.run('INSERT INTO users (hash, phone, name, created) VALUES (1, ?, ?, 0)', phone, phone)
  store.close()
  const told = vi.spyOn(console, 'warn').mockReturnValue()
  await startGateway({ data }).then((gateway) => gateway.close())
  expect(told.mock.calls.flat()).toEqual(['Accounts 4 and 5 have one phone number, written in two ways. Both stay as they are.'])
  told.mockRestore()
  const after = new Store(data)
  const opened = (phone: bigint) => after.get('SELECT name FROM users WHERE phone = ?', phoneOfAccount(after, phone))?.name
  // Six numbers for five accounts: the old and the new form of the second both open it.
  expect([9121111111n, 9005321234567n, 905321234567n, 9613123456n, 2001001234567n, 201001234567n].map(opened)).toEqual([
    ...['989121111111', '9005321234567', '9005321234567', '989613123456', '2001001234567', '201001234567'],
  ])
  after.close()
  rmSync(data, { recursive: true })
})
