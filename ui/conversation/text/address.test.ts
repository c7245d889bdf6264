// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { opensHere, rewriteLinkAddress } from './address'

test.each([
  ['example.com', 'http://example.com'],
  ['httpbin.org', 'http://httpbin.org'],
  ['ftp://x.com', 'ftp://x.com'],
  ['//x.com/a', 'http://x.com/a'],
  ['https://join.test/v1/join/abc', '#/join/abc'],
  ['join.test/v1/join/abc', '#/join/abc'],
  ['join.test/join/abc', 'http://join.test/join/abc'],
  ['http://evil.test/?join.test/v1/join/abc', 'http://evil.test/?join.test/v1/join/abc'],
])('%s leads to %s', (written, target) => expect(rewriteLinkAddress(written, 'https://join.test/join')).toBe(target))

test('only pages of the app itself open in its window', () => {
  expect(opensHere('#/join/abc')).toBe(true)
  expect(opensHere(`http://${location.host}/x`)).toBe(true)
  expect(opensHere(`http://evil.test/${location.host}`)).toBe(false)
})
