// @vitest-environment jsdom
import { fireEvent, render } from '@testing-library/react'
import { describe, expect, test } from 'vitest'
import { nativeToUnified } from '../emoji/pictures'
import { show } from '../testing'
import { EmojiText } from './EmojiText'
import { applyTextFilters, type TextFilterName } from './filters'
import { LongText } from './LongText'
import { findNames, fuzzyFilter } from './search'

/**
 * Draws the filtered text and drops the attributes that only concern looks or loading, so the
 * expected strings keep href, src and alt. As innerHTML is read back, a "<" from the text appears
 * as "&lt;" and a no-break space as "&nbsp;".
 */
const html = (text: string, filters: TextFilterName[], params = {}) =>
  render(applyTextFilters(text, filters, params)).container.innerHTML.replace(
    / (class|style|draggable|loading|decoding|target|rel|dir)="[^"]*"/g,
    '',
  )

describe('texts as they are shown', () => {
  // Each row holds the text, the filters in their order, their parameters and the markup. In the
  // row with +98, "1405-10-11 08:30" stays plain: a phone number begins with 0 or +, a bank card
  // with 2 to 9.
  test.each<[string, TextFilterName[], object, string]>([
    ['a\n  b', ['br'], {}, 'a<br>&nbsp;&nbsp;b'],
    ['Hello hello', ['highlight'], { highlight: 'HELLO' }, '<mark>Hello</mark> hello'],
    ['1+1 (2)', ['quote'], { quote: '+1 (' }, '1<mark>+1 (</mark>2)'],
    ['*bold* and _it_', ['simple_markdown'], {}, '<b>bold</b> and <i>it</i>'],
    ['فایل report_final_v2.pdf و _این_', ['simple_markdown'], {}, 'فایل report_final_v2.pdf و <i>این</i>'],
    ['شماره‌ام 0912-111-1111 است', ['grouped_numbers'], {}, 'شماره‌ام <bdi>0912-111-1111</bdi> است'],
    ['۰۹۱۲ ۱۱۱ ۱۱۱۱ ۰۹۳۵ ۲۲۲ ۲۲۲۲', ['grouped_numbers'], {}, '<bdi>۰۹۱۲ ۱۱۱ ۱۱۱۱</bdi> <bdi>۰۹۳۵ ۲۲۲ ۲۲۲۲</bdi>'],
    [
      'کارت ۶۰۳۷-۹۹۱۱-۲۲۳۳-۴۴۵۵ یا 6219 8610 1234 5678 به نام من',
      ['grouped_numbers'],
      {},
      'کارت <bdi>۶۰۳۷-۹۹۱۱-۲۲۳۳-۴۴۵۵</bdi> یا <bdi>6219 8610 1234 5678</bdi> به نام من',
    ],
    ['+98 912 111 1111, 1405-10-11 08:30', ['grouped_numbers'], {}, '<bdi>+98 912 111 1111</bdi>, 1405-10-11 08:30'],
    ['see example.com?', ['links'], {}, 'see <a href="https://example.com">example.com</a>?'],
    ['javascript:alert(1) http://a.ir/?q=1', ['links'], {}, 'javascript:alert(1) <a href="http://a.ir/?q=1">http://a.ir/?q=1</a>'],
    ['a.ir/کارنامه، خوب', ['links'], {}, '<a href="https://a.ir/کارنامه">a.ir/کارنامه</a>، خوب'],
    ['(a.ir/b). ali@a.ir', ['links'], {}, '(<a href="https://a.ir/b">a.ir/b</a>). <a href="mailto:ali@a.ir">ali@a.ir</a>'],
    ['hi @sara', ['links'], {}, 'hi <bdi>@sara</bdi>'],
    ['ok 🎉', ['emoji'], {}, 'ok <img alt="🎉" src="./emoji-data/img-apple-64/1f389.png">'],
    ['🏳‍🌈', ['emoji'], {}, '<img alt="🏳️‍🌈" src="./emoji-data/img-apple-64/1f3f3-fe0f-200d-1f308.png">'],
    ['<b>سارا</b>', ['emoji', 'simple_markdown'], {}, '&lt;b&gt;سارا&lt;/b&gt;'],
  ])('%j through %j', (text, filters, params, expected) => {
    expect(html(text, filters, params)).toBe(expected)
  })

  // The order matters: strings that one filter returns run through the next, so escaping after
  // emoji_html would also escape the "<" of its img tags.
  test('as HTML text, markup of the writer is escaped first', () => {
    expect(applyTextFilters('5 < 6 & 7\n👍', ['escape_html', 'emoji_html']).join('')).toBe(
      '5 &lt; 6 &amp; 7<br><img class="emoji" draggable="false" src="./emoji-data/img-apple-64/1f44d.png" alt="👍">',
    )
  })

  test('a picture that is missing leaves the character', () => {
    const { container } = render(<EmojiText text="a 🎉" />)
    // The error is fired by hand to stand for a picture that fails to load. The alt text doesn't
    // count in textContent, so the emoji must then stand there as a character.
    fireEvent.error(container.querySelector('img')!)
    expect(container.textContent).toBe('a 🎉')
  })
})

// U+FE0F is left out of the first two names but kept in the sequence with a joiner, and "#" is
// padded to four digits.
test.each([
  ['\u2764\uFE0F', '2764'],
  ['#\uFE0F\u20E3', '0023-20e3'],
  ['\u{1F636}\u200D\u{1F32B}\uFE0F', '1f636-200d-1f32b-fe0f'],
])('the picture of %s is named %s', (native, name) => {
  expect(nativeToUnified(native)).toBe(name)
})

test('a letter keeps its accents, but not a pile of them that covers the lines above', () => {
  const { container } = render(<EmojiText text={`Vie\u0302\u0323t, e${'\u0301'.repeat(3000)}`} />)
  // The two accents on the first "e" stay, and of the 3000 on the last one the first four.
  expect(container.textContent).toBe(`Vie\u0302\u0323t, e${'\u0301'.repeat(4)}`)
})

test('an endless text begins, and goes on when its reader asks', () => {
  // Joined by blanks, w0 to w8999 make 52,889 characters, more than the first portion shows.
  const words = Array.from({ length: 9000 }, (_, index) => `w${index}`)
  const { container, getByText, queryByText } = show(<LongText text={words.join(' ')} />, { 'text.showMore': 'more' })
  const shown = () => [...container.querySelectorAll('span')].flatMap((part) => part.textContent.split(' '))
  // Compares the beginning only, because endOf cuts by count and the last word shown may be half a
  // word.
  expect(shown().slice(0, 1000)).toEqual(words.slice(0, 1000))
  expect(shown().length).toBeLessThan(2000)
  // Each press adds 32,000 to the room, so the button goes away once the end of the text is
  // reached; then no word may be missing, doubled or split between pieces.
  while (queryByText('more')) fireEvent.click(getByText('more'))
  expect(shown()).toEqual(words)
})

// A line costs at least 40 of the room even when it is empty, so these 3000 take 120,000. One
// press adds 32,000, which is 800 more of them and carries the count past 300.
test('three thousand empty lines are no desert to scroll through', () => {
  const { container, getByText } = show(<LongText text={`${'\n'.repeat(3000)}x`} />, { 'text.showMore': 'more' })
  expect(container.textContent.split('\n').length).toBeLessThan(300)
  fireEvent.click(getByText('more'))
  expect(container.textContent.split('\n').length).toBeGreaterThan(300)
})

describe('searching', () => {
  const find = (query: string, ...texts: string[]) => fuzzyFilter(query, texts, (text) => [text])

  test('the words must come in order, each beginning a word', () => {
    // Case and the doubled blank don't matter, and other words may stand between. In "biweekly my
    // rap" the first word doesn't begin with "weekly"; "report weekly" has the wrong order.
    expect(find('weekly  rep', 'WEEKLY team Report', 'biweekly my rap', 'report weekly')).toEqual(['WEEKLY team Report'])
    expect(find('  ', 'anything')).toEqual([])
  })

  test('those who are called just so come before those whose names only hold it', () => {
    const people = ['علیرضا کریمی', 'علی‌رضا موسوی', 'مینا رضایی', 'سعید رضا', 'رضا احمدی']
    // The distances are 0, 1, 2, 3 and 3: the name begins with the word, holds it whole, holds a
    // word beginning with it, or has it inside a word. Half-spaces are removed first, so both
    // spellings of the last name tie, and the stable sort keeps them in the order given.
    expect(findNames('رضا', people, (name) => name)).toEqual(['رضا احمدی', 'سعید رضا', 'مینا رضایی', 'علیرضا کریمی', 'علی‌رضا موسوی'])
  })

  test('a long text with many near matches costs no more than reading it', () => {
    const before = process.cpuUsage()
    // Nine times "a" is found at once, but no "b" ever follows, so the search must give up without
    // trying other choices of the nine.
    find('a a a a a a a a a b', 'a '.repeat(20_000))
    // The difference is in microseconds of processor time, so the limit is one second, and waiting
    // for other processes doesn't count.
    expect(process.cpuUsage(before).user).toBeLessThan(1_000_000) // with a backtracking expression this takes years
  })
})
