/*
 * Runs whole engines against a gateway started for each test and checks the import, the retry
 * after a failed comparison and the order of the list. Gateway and engines share one test clock,
 * so pauses pass when a test moves the clock on. Two hashes are also pinned to fixed values,
 * because data stored earlier and the service depend on them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type Gateway, startGateway } from '../../../gateway/gateway'
import { setLogHandler } from '../../runtime/log'
import { TestClock } from '../../runtime/test-surroundings'
import { GetContacts } from '../../schema'
import { TestEngine } from '../test-engine'
import { nameHash } from './contacts-import'
import { hashOf } from './contacts-server-sync'

let gateway: Gateway
let clock: TestClock
beforeEach(async () => {
  // Some failures here are intended, so the log is silenced; afterEach() puts the usual handler
  // back.
  setLogHandler(() => {})
  clock = new TestClock()
  gateway = await startGateway({ clock, seed: 'small' })
})
afterEach(async () => {
  await gateway.close()
  setLogHandler(null)
})

test('hashes are those of earlier versions and of the service', () => {
  // With nothing but null and undefined the starting value 17 remains; 'a' gives 37 * 17 + 97 =
  // 726.
  expect([nameHash(null, undefined), nameHash('a', null)]).toEqual([17n, 726n])
  expect(nameHash('مریم', 'رستمی')).toBe(nameHash('مریم', 'رستمی'))
  expect(hashOf([12, 5, 300])).toBe(hashOf([300, 12, 5]))
  expect(hashOf([12, 5, 300])).toBe('5138a7c8a63da5ed5e21a8b84445f33ad4e6270bed1f586e4639dc4da8623be1')
})

test('a list of contacts that did not load is asked for again', async () => {
  // Makes the first request for the contacts fail, whichever engine sends it.
  gateway.failNext('BUSY', GetContacts.header)
  const engine = await new TestEngine(gateway, { clock }).logIn('09121111111')
  await clock.pass(1000)
  expect(engine.modules.contacts.list.isEmpty()).toBe(true)
  // Longer than the 15 seconds from which the pauses start, so the second attempt falls within it.
  await clock.pass(20_000)
  expect(engine.modules.contacts.list.isEmpty()).toBe(false)
  engine.stop()
})

test('the phone book is sent in batches, once, and its names are taken over', async () => {
  const entry = (name: string, number: bigint) => ({
    contactId: number,
    name,
    surname: '',
    phones: [{ id: 1n, number, title: '' }],
    emails: [],
  })
  // 70 numbers without an account and one that has one make 71 entries, more than a single batch
  // of 50.
  const strangers = Array.from({ length: 70 }, (_, n) => entry(`Nobody ${n}`, 989990000000n + BigInt(n)))
  const book = [...strangers, entry('دنی', 989122222222n)]
  const engine = new TestEngine(gateway, { clock, platform: { phoneBook: async () => book } })
  // The import begins by itself once the dialogs are there.
  const request = vi.spyOn(engine.modules.api, 'request')
  // The spy has to be in place before the login, or imports sent during it would not be counted.
  await engine.logIn('09350000000', 'نیلوفر')
  await clock.pass(1000)
  const batches = () =>
    request.mock.calls.flatMap(([call]) => (call.$ === 'ImportContacts' ? [(call as { phones?: unknown[] }).phones?.length] : []))
  await clock.pass(5000)
  expect(batches()).toEqual([50, 21])
  // The strangers were sent too, but the service knows an account for just one number.
  expect(engine.modules.contacts.list.ordered.map(({ completeName }) => completeName)).toEqual(['دنی'])
  request.mockClear()
  engine.modules.contacts.onPhoneBookChanged()
  await clock.pass(5000)
  // The hashes match, so nothing is queued, and the name was taken over already, so no edit is
  // sent either.
  expect(request.mock.calls.filter(([{ $ }]) => $ === 'ImportContacts' || $ === 'EditUserLocalName')).toEqual([])
  engine.stop()
})

test('the list of contacts follows the alphabet of the program, not the codes of its letters', async () => {
  const names = ['یاسر', 'هانیه', 'پویا', 'بابک', 'Zoe', 'elif']
  const book = names.map((name, n) => {
    const number = 989350000100n + BigInt(n)
    return { contactId: BigInt(n), name, surname: '', phones: [{ id: 1n, number, title: '' }], emails: [] }
  })
  // Each name first gets an account under the number that the book lists for it: 09350000100 here
  // is 989350000100 there. Without these accounts the import would find nobody.
  for (const [n, name] of names.entries()) (await new TestEngine(gateway, { clock }).logIn(`0935000010${n}`, name)).stop()
  const engine = new TestEngine(gateway, { clock, platform: { phoneBook: async () => book } })
  await engine.logIn('09350000000', 'نیلوفر')
  await clock.pass(5000)
  // By character codes 'Zoe' would come first, before 'elif', and 'هانیه' before 'پویا', as the
  // code of پ is higher than that of ه.
  expect(engine.modules.contacts.list.ordered.map(({ name }) => name)).toEqual(['بابک', 'پویا', 'هانیه', 'یاسر', 'elif', 'Zoe'])
  engine.stop()
})
