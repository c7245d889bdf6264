// @vitest-environment jsdom
import '../../ui/kit/testing'
import { cleanup, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { applyOperations, type JsGroup } from '../../api'
import { addressOf, addressWith, isPageAddress, isSecretKey } from './address'
import { useWebChannelBridge } from './bridge'

/**
 * Takes the place of the service. The bridge passes the string on as it is, so 'signed' must turn
 * up as the data of an answer.
 */
const getData = vi.fn(async () => 'signed')
const openGroup = vi.fn(async () => {})
/**
 * The bridge replies to the source of a message, so this records the answers.
 */
const page = { postMessage: vi.fn() }

beforeEach(() => {
  vi.clearAllMocks()
  // Some cases fail on purpose, and addressOf and the bridge report that on the console.
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  applyOperations({ getData })
})
// Unmounting removes the bridge's listener from the window; one left behind would answer the
// messages of the next test too.
afterEach(cleanup)

test('only addresses that a browser shows inside a secure page are taken', () => {
  const taken = ['https://a.example/x?y=1', 'http://127.0.0.1:80/'].map(isPageAddress)
  const refused = ['a.example', 'http://a.example', 'javascript:alert(1)', 'data:text/html,x', 'file:///etc', location.href, ''].map(
    isPageAddress,
  )
  expect([taken.every(Boolean), refused.some(Boolean)]).toEqual([true, false])
  // The pattern counts UTF-16 units, and this letter is one, so 32 letters of another script pass
  // as well.
  expect([31, 32, 33].map((length) => isSecretKey('ی'.repeat(length)))).toEqual([false, true, false])
  // These are 32 characters too, but the dot in the pattern doesn't match a line break.
  expect(isSecretKey(`${'x'.repeat(31)}\n`)).toBe(false)
})

test('what is stored is checked again, since anybody who administers the group may write there', () => {
  const stored = (text: string) => addressOf({ ext: { 'meta-webchannel-address': text } } as unknown as JsGroup)
  // A refused scheme, a url that is no string, a value without fields and broken JSON all end as
  // null instead of an error.
  const texts = ['{"url":"https://a.example"}', '{"url":"javascript:alert(1)"}', '{"url":5}', 'null', '{']
  expect(texts.map(stored)).toEqual(['https://a.example', null, null, null, null])
})

test("the page hears what the program's address says, but not the chosen category", () => {
  // The query's y=2 replaces the address's own y=1 in its place, z is appended and category is
  // left out.
  expect(addressWith('https://a.example/x?y=1', '?category=chat&y=2&z=3')).toBe('https://a.example/x?y=2&z=3')
  expect(addressWith('https://a.example/x', '')).toBe('https://a.example/x')
})

test('the page gets answers to what it may ask, and no other origin does', async () => {
  renderHook(() => useWebChannelBridge('https://a.example/start', { gid: 7, isNight: true, openGroup }))
  const ask = (data: unknown, origin = 'https://a.example') =>
    window.dispatchEvent(new MessageEvent('message', { data, origin, source: page as unknown as Window }))
  ask({ action: 'getInfo', id: 1 }, 'https://b.example')
  // Neither publicId nor token is given, so answerTo throws and the page gets no answer.
  ask({ action: 'openDialog', id: 2, params: {} })
  ask({ action: 'format', id: 3 })
  ask('getInfo')
  ask({ action: 'getInfo', id: 4 })
  ask({ action: 'getClientInfo', id: 5 })
  // An empty publicId gives way to the token, so the group asked for is 'garden'.
  ask({ action: 'openDialog', id: 6, params: { publicId: '', token: 'garden' } })

  await vi.waitFor(() => expect(page.postMessage).toHaveBeenCalledTimes(3))
  // Answers are posted as their promises settle, so the test sorts them by id and doesn't rely on
  // their order.
  const answers = page.postMessage.mock.calls.map(([answer]) => answer).sort((a, b) => a.id - b.id)
  expect(answers).toEqual([
    { id: 4, data: 'signed' },
    { id: 5, data: '{"isNight":true}' },
    { id: 6, data: '{}' },
  ])
  expect(page.postMessage.mock.calls.every(([, options]) => options.targetOrigin === 'https://a.example')).toBe(true)
  // A single call with 7 shows that the question from the other origin never reached the service.
  expect([getData.mock.calls, openGroup.mock.calls]).toEqual([[[7]], [['garden']]])
})

test('a page that never ends asking gets one question to the person, and one to the service', async () => {
  vi.useFakeTimers()
  let decide = () => {}
  // Stays pending until decide is called, like a person who hasn't answered yet.
  openGroup.mockImplementation(() => new Promise<void>((done) => (decide = done)))
  renderHook(() => useWebChannelBridge('https://a.example/', { gid: 7, isNight: true, openGroup }))
  const ask = (data: object) =>
    window.dispatchEvent(new MessageEvent('message', { data, origin: 'https://a.example', source: page as unknown as Window }))
  const askOften = () => {
    for (let id = 0; id < 50; id++) ask({ action: 'openDialog', id, params: { token: `garden${id}` } })
    for (let id = 0; id < 50; id++) ask({ action: 'getInfo', id })
  }
  await vi.advanceTimersByTimeAsync(1000)
  askOften()
  await vi.advanceTimersByTimeAsync(5000)
  // All 100 messages are answered: openDialog gets '{}' at once even when its question is dropped,
  // and the 50 getInfo share one request.
  expect([openGroup.mock.calls.length, getData.mock.calls.length, page.postMessage.mock.calls.length]).toEqual([1, 1, 100])
  // Whoever said no has time to leave.
  decide()
  // The pause of 1000 ms begins with the decision: after 900 ms questions are still dropped, after
  // 1100 ms the next one passes.
  await vi.advanceTimersByTimeAsync(900)
  askOften()
  expect(openGroup).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(200)
  askOften()
  expect(openGroup).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
})
