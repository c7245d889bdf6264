/*
 * Checks the showcase rules and the sign-on as plain functions, with no component mounted. The
 * first tests feed small literals to the rules: which kind an item is, how layouts cut items into
 * slides, when a row may go, and who sees an item. The sign-on tests put spies on `Api` and
 * `fetch`, so `signedAddress` runs its real checks and hashing without a network. Those spies are
 * undone after each test, so none leaks into the next.
 */
import 'fake-indexeddb/auto'
import { afterEach, expect, test, vi } from 'vitest'
import { Api } from '../../api'
import {
  canDeleteShowcaseRow,
  firstShowcase,
  getShowcaseItemKind,
  goneRoles,
  type ItemLinks,
  isVisible,
  readRoles,
  rootOf,
  ShowcaseItemKind,
  slidesOf,
  splitGridType,
  toggleRole,
  writeRoleIds,
} from './rules'
import { proofOf, signedAddress, withToken } from './sso'
import { addressOf } from './use-item-action'

const EMPTY: ItemLinks = { uid: '', url: '', text: '', has_internal_showcase: false, live_stream_url: '', media: undefined }
const file = (type: string) => ({ type, file_info: { id: '5', access_hash: '6', name: 'a', size: 1 } })

// Rows with several fields set fix the precedence: a `uid` beats a `url`, a `tel:` address beats
// `text`, `text` beats a web address, and a `url` beats the internal page. A stream address counts
// only where the media has no `file_info`, as in the last row.
test.each<[Partial<ItemLinks>, ShowcaseItemKind]>([
  [{}, ShowcaseItemKind.PEER],
  [{ uid: '5', url: 'https://example.com' }, ShowcaseItemKind.PEER],
  [{ url: 'tel:+98', text: 'Call' }, ShowcaseItemKind.PHONE],
  [{ url: 'https://example.com', text: 'Read' }, ShowcaseItemKind.TEXT],
  [{ url: 'https://example.com', has_internal_showcase: true }, ShowcaseItemKind.URL],
  [{ has_internal_showcase: true, media: file('video') }, ShowcaseItemKind.PAGE],
  [{ media: file('audio') }, ShowcaseItemKind.AUDIO],
  [{ media: file('video'), live_stream_url: 'https://example.com/a.mpd' }, ShowcaseItemKind.VIDEO],
  [{ media: file('file') }, ShowcaseItemKind.FILE],
  [{ media: { type: 'file' }, live_stream_url: 'https://example.com/a.mpd' }, ShowcaseItemKind.STREAM],
])('%o does %i', (fields, action) => {
  expect(getShowcaseItemKind({ ...EMPTY, ...fields })).toBe(action)
})

test('a layout is cut into cells, and items into whole slides', () => {
  expect(['ONE_TWO', 'THREE_BY_FOUR', 'THIRD_THIRD_THIRD', ''].map((layout) => splitGridType(layout).length)).toEqual([2, 1, 3, 0])
  // Two cells to a slide make two whole slides of five items, and the fifth is left out. With the
  // third argument true, the incomplete slide is kept.
  expect(slidesOf([1, 2, 3, 4, 5], 'ONE_ONE')).toEqual([
    [1, 2],
    [3, 4],
  ])
  // Whoever edits the page sees the one that lost an item.
  expect(slidesOf([1, 2, 3], 'ONE_ONE', true)).toEqual([[1, 2], [3]])
})

test('a row stays while one of its items opens a page that holds something', () => {
  const items = [{ rid: 'i', has_internal_showcase: true }]
  const pages = [
    { rid: 'p', parent_id: 'i' },
    { rid: 'free', parent_id: '0' },
    { rid: 'root', parent_id: '' },
  ]
  // The chain is item `i`, then page `p` whose parent is `i`, then a row standing on `p`. The next
  // two checks each break one link, and the row may go.
  expect(canDeleteShowcaseRow(items, pages, [{ showcase_id: 'p' }])).toBe(false)
  expect(canDeleteShowcaseRow(items, pages, [{ showcase_id: 'root' }])).toBe(true)
  expect(canDeleteShowcaseRow(items, [], [{ showcase_id: 'p' }])).toBe(true)
  expect(rootOf(pages)?.rid).toBe('root')
})

test('whoever may edit an item also sees it', () => {
  // The null entry is dropped and the numeric id becomes a string, the form in which items hold
  // their role ids.
  const roles = readRoles('[{"id":7,"name":"فروش"},null]')
  expect(roles).toMatchObject([{ id: '7', name: 'فروش' }])
  // Writing turns a known id back into the number it was read as; the unknown '8' stays a string.
  expect(writeRoleIds(['7', '8'], roles)).toEqual([7, '8'])
  expect(goneRoles({ role_ids: ['7', '9'], edit_role_ids: ['9'] }, roles)).toEqual(['9'])
  // Granting edit adds the right to see, and taking away seeing takes edit along, so no role can
  // edit what it can't see.
  const edits = toggleRole({ role_ids: [], edit_role_ids: [] }, '7', 'edit')
  expect(edits).toEqual({ role_ids: ['7'], edit_role_ids: ['7'] })
  expect(toggleRole(edits, '7', 'see')).toEqual({ role_ids: [], edit_role_ids: [] })
  expect([isVisible(edits, false, roles), isVisible(edits, false, []), isVisible(edits, true, [])]).toEqual([true, false, true])
})

test('the sign-on proves the login without naming it, and keeps what an address asks for', () => {
  // Made with another program: printf … | openssl dgst -sha256 -binary | base64
  expect(proofOf('123', '5').authCode).toBe('pmWkWSBCL51Bfkhn79xPuKBKHz//H6B+mY6G9/eieuM=')
  // The second digest is taken over the base64 text of the first one followed by the uid, not over
  // its raw bytes.
  expect(proofOf('123', '5').authorization).toBe('y+b0FXl6eBJ53pfqx9vKdbrqUmqiGvM1nXjjJs9vFHQ=')
  expect(withToken('https://example.com/a?b=1&authentication=old#c', 'x&y')).toBe('https://example.com/a?b=1&authentication=x%26y#c')
  expect([addressOf('example.com'), addressOf('http://example.com')]).toEqual(['https://example.com', 'http://example.com'])
})

test("a page opens signed in only with a token from the brand's service", async () => {
  vi.spyOn(Api, 'preferencesGetLong').mockReturnValue('123')
  vi.spyOn(Api, 'getUid').mockReturnValue(5)
  // A fresh `Response` is built for each call because a body can be read only once.
  const asked = vi
    .spyOn(globalThis, 'fetch')
    .mockImplementation(async () => Response.json({ url: 'https://evil.example', token: 't', expiredTime: 1 }))
  const address = 'https://example.com/shop?a=1'
  const isEncrypted = vi.spyOn(Api, 'isConnectionEncrypted').mockReturnValue(false)
  const brand = { sso_url: 'https://sso.example/token', sso_hosts: ['example.com'] }
  await expect(signedAddress(brand, address)).rejects.toThrow('plain connection')
  isEncrypted.mockReturnValue(true)
  // The answer names another address, yet the token goes onto the one that was asked for.
  expect(await signedAddress(brand, address)).toBe(`${address}&authentication=t`)
  const { authCode, authorization } = proofOf('123', '5')
  expect(asked.mock.calls[0]![1]).toMatchObject({ method: 'POST', headers: { Authorization: authorization } })
  expect(JSON.parse(String(asked.mock.calls[0]![1]!.body))).toEqual({ url: address, userId: 5, authCode })

  asked.mockImplementation(async () => new Response('', { status: 403 }))
  await expect(signedAddress(brand, address)).rejects.toThrow('403')
  // Forgets the calls made so far but keeps the mocked answer, so the check after the loop speaks
  // of these addresses alone.
  asked.mockClear()
  // Hosts are compared whole, port included: text before an `@` is a user name, and
  // `example.com:81` differs from `example.com`.
  for (const foreign of [
    'https://evil.example/',
    'https://example.com.evil.example/',
    'https://example.com@evil.example/',
    'http://example.com:81/',
  ])
    await expect(signedAddress(brand, foreign)).rejects.toThrow('lists no sign-on')
  expect(asked).not.toHaveBeenCalled()
  await expect(signedAddress({}, address)).rejects.toThrow('sso url does not exist')
})
afterEach(() => vi.restoreAllMocks())

test("a newer showcase doesn't take the place of the organisation's", () => {
  const dialog = (id: number, type: string) => ({ type, peer: { peer: { id } } }) as Parameters<typeof firstShowcase>[0][number]
  // The lowest id wins, not the list order: 5 comes before 9, and the group with id 2 is passed
  // over.
  expect(firstShowcase([dialog(9, 'showcase'), dialog(2, 'group'), dialog(5, 'showcase')])).toBe(5)
  expect(firstShowcase([dialog(2, 'group')])).toBeNull()
})
