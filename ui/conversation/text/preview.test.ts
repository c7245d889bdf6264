// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { describePage, loadPreview, previewedAddress } from './preview'

// Only the first address counts, even if a later one would do. "printer.firma" passes as a public
// host, but without its scheme no entity begins at offset 0, so it gets no preview.
test.each([
  ['see https://example.com/a and https://b.com', 'https://example.com/a'],
  ['Https://example.com/a', 'Https://example.com/a'],
  ['http://example.com', null],
  ['example.com then https://b.com', null],
  ['https://join.test/join/abc', null],
  ['https://127.0.0.1/a https://b.com', null],
  ['https://printer.local/status', null],
  ['https://printer.firma/status/example.com', null],
  ['https://example.com:8443/', null],
])('%s: the page of the preview is %s', (text, expected) => expect(previewedAddress(text, 'https://join.test/join')).toBe(expected))

test('a page describes itself; a long description is cut', () => {
  const page = (length: number) =>
    `<title>Old</title><meta property="og:title" content="New"><meta name="description" content="${'a'.repeat(length)}">`
  expect(describePage(page(255))).toEqual({ title: 'New', description: 'a'.repeat(255) })
  // The limit of 255 is inclusive: one more letter is cut and three dots follow, which makes 258
  // in all.
  expect(describePage(page(256))?.description).toBe(`${'a'.repeat(255)}...`)
  expect(describePage(`<title>${'ا'.repeat(200_000)}</title>`)?.title).toHaveLength(258)
  expect(describePage('<p>nothing')).toBeNull()
})

test('a page is asked once, without cookies, and a picture not at all', async () => {
  const ask = vi.fn(async (_: string, __: RequestInit) => new Response('', { headers: { 'content-type': 'image/png' } }))
  vi.stubGlobal('fetch', ask)
  // Both calls get the same stored promise, hence one request. The image type ends the reading
  // after HEAD, before any GET. Answers outlive a test, so another one needs an address of its
  // own.
  expect(await Promise.all([loadPreview('https://example.com/x.png'), loadPreview('https://example.com/x.png')])).toEqual([null, null])
  expect(ask).toHaveBeenCalledTimes(1)
  expect(ask.mock.calls[0]![1]).toMatchObject({ method: 'HEAD', credentials: 'omit', referrerPolicy: 'no-referrer' })
})
