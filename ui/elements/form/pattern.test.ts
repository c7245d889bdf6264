/*
 * Holds compilePattern against the browser's own RegExp over a table of patterns and texts, then
 * checks that costly patterns come to an end and that unreadable ones give null.
 */
import { expect, test } from 'vitest'
import { compilePattern } from './pattern'

/**
 * Each has to be valid for RegExp too. Simple ones such as "a|b" are handed to the browser's
 * search, so only the others, such as "^a+?b$", try the own one.
 */
const PATTERNS = [
  ...['a', '^a$', '^$', 'a|b', '^(?:a|bc)$', '^(a|)b$', 'a*b', '^a+$', '^a?b$', '^a{2}$', '^a{1,2}b$', '^a{2,}$', '^(ab?)+$', '^a+?b$'],
  ...[
    '^[a-c]+$',
    '^[^a]+$',
    '^[\\]a]$',
    '^\\d{2}-\\d{2}$',
    '\\bab\\b',
    '\\Bb',
    '^.$',
    '^a\\.b$',
    'a{',
    '^a{,2}$',
    '^[\\s\\S]$',
    '^\\u0061$',
  ],
  ...[
    '^(?<x>a)b$',
    '(a)\\1',
    '^(.)(.)\\2\\1$',
    '^(?<x>a|b)+b?\\k<x>$',
    '^(?!.*(.)\\1).+$',
    '^(x?)(\\w+\\s?)+\\1$',
    '^(a*)b?\\1$',
    '^[a-z]{1,1500}-?[a-z]{0,1500}$',
    '^(?=a)..$',
    'a(?!b)|c',
    '(?<=a)b|c',
    '(?<!a)b+b*',
    '^(?=.*\\d)(?=.*[a-z]).{2,}$',
    '^(a*)*$',
    '^(\\w+\\s?)+$',
    '^[آ-ی\\s]+$',
    '^(09|\\+989)\\d{2}$',
    '^((a|b)c){2}$',
    'x]',
    '^a$|^b$',
  ],
]
const TEXTS = [
  ...['', 'a', 'b', 'ab', 'aa', 'aab', 'abb', 'ba', 'bc', 'aaa', 'a b', 'a.b', 'axb', '\n', ']', '12-34', 'a{', 'a{,2}', 'acbc', 'x]'],
  ...['سلام دنیا', '0912', '+98912', 'ab ab!', 'aa bb'],
]

// A search that gave up returns null and drops out like a refusal, so it shows only where RegExp
// accepts the text.
test.each(PATTERNS)('%s fits what it always did', (pattern) => {
  const own = new RegExp(pattern)
  expect(TEXTS.filter((text) => compilePattern(pattern)!.test(text))).toEqual(TEXTS.filter((text) => own.test(text)))
})

// Strictly false: null, for a search that gave up, fails here.
test.each(['^(\\w+\\s?)+$', '^(a|a)*$', '^(a*)*b$', '(.*)(.*)(.*)(.*)x$', '^(?=(a+)+$)'])('%s keeps nobody waiting', (pattern) => {
  expect(compilePattern(pattern)!.test(`${'a'.repeat(2000)}!`)).toBe(false)
})

// Here null passes as well. The last pattern doesn't even compile: its inner part takes 1799
// steps, and 900 times that exceeds the 20,000 allowed.
test.each(['^(x?)(\\w+\\s?)+\\1$', '^(\\w+\\s?)+(\\w+\\s?)+\\1\\2$', '(.*)(.*)(.*)\\1\\2\\3x$', '^([a-z]{1,900}){1,900}$'])(
  '%s costs a moment and is no rule where that was too short',
  (pattern) => {
    const begin = performance.now()
    for (let length = 1; length < 32; length++) expect(compilePattern(pattern)?.test(`${'a'.repeat(length)}!`) || false).toBe(false)
    expect(performance.now() - begin).toBeLessThan(60_000) // without a limit this takes years
  },
)

test('what is no pattern is no rule', () => {
  expect([compilePattern(undefined), compilePattern(''), compilePattern('(')]).toEqual([null, null, null])
})
