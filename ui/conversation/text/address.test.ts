// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { opensHere, rewriteLinkAddress, shownAddress, unnamedHost } from './address'

test.each([
  ['example.com', 'http://example.com'],
  ['httpbin.org', 'http://httpbin.org'],
  ['ftp://x.com', 'ftp://x.com'],
  ['//x.com/a', 'http://x.com/a'],
  ['https://join.test/v1/join/abc', '#/join/abc'],
  ['join.test/v1/join/abc', '#/join/abc'],
  ['Https://Join.test/v1/join/aBc', '#/join/aBc'],
  ['join.test/join/abc', 'http://join.test/join/abc'],
  ['https://İstanbul.com/İ', 'https://istanbul.com/İ'],
  ['http://evil.test/?join.test/v1/join/abc', 'http://evil.test/?join.test/v1/join/abc'],
])('%s leads to %s', (written, target) => expect(rewriteLinkAddress(written, 'https://join.test/join')).toBe(target))

test('only conversations and invitations open in the own window', () => {
  expect(opensHere('#/join/abc')).toBe(true)
  expect(opensHere(`http://${location.host}/#/im/u5`)).toBe(true)
  // On the own host both the path and the part after "#" must fit: this one fails by its place,
  // the next by its path.
  expect(opensHere(`http://${location.host}/#/deactivated`)).toBe(false)
  expect(opensHere(`http://${location.host}/x/#/im/u5`)).toBe(false)
  expect(opensHere(`http://evil.test/${location.host}`)).toBe(false)
})

// A host is rewritten if one of its labels is doubtful and its last label is ASCII. "сосо" is all
// Cyrillic but looks Latin throughout; "москва.рф" is left alone because of its ending.
test.each([
  ['https://example.com/\u202egpj.exe', 'https://example.com/gpj.exe'],
  ['https://раураl.com/login', 'https://xn--l-7sba6dbr.com/login'],
  ['сосо.com', 'xn--n1aahb.com'],
  ['http://me@раураl.com:80/?a', 'http://me@xn--l-7sba6dbr.com:80/?a'],
  ['https://bank.com⁄login.evil.com', 'https://bank.xn--comlogin-g03d.evil.com'],
  ['https://münchen.de/ä', 'https://münchen.de/ä'],
  ['https://ایران.com/صفحه', 'https://ایران.com/صفحه'],
  ['москва.рф', 'москва.рф'],
  ['example.com', 'example.com'],
])('%s is shown as %s', (address, shown) => expect(shownAddress(address)).toBe(shown))

test.each([
  ['https://bank.com/login', 'https://evil.com/', 'evil.com'],
  ['see bank.com.', 'https://evil.com/bank.com', 'evil.com'],
  ['https://bank.com@evil.com/x', 'https://bank.com@evil.com/x', 'evil.com'],
  ['http://me:a@bank.com', 'http://me:a@bank.com', null],
  ['bank.com', 'https://www.bank.com/', null],
  ['bank.com', 'https://login.bank.com/', null],
  ['the bank', 'https://evil.com/', null],
  ['ایران.com', 'https://ایران.com/a', null],
])('%s as a link to %s names no other host but %s', (words, target, host) => expect(unnamedHost(words, target)).toBe(host))
