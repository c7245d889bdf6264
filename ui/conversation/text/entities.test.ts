/*
 * Checks which marks, buttons, mentions, emails and web addresses are found in a text, and how
 * people called by their whole names replace plain mentions. The tables compare short strings made
 * from the entities, in the order in which these stand in the text. The last table repeats awkward
 * fragments at length and limits the processor time, so that a search that starts over from every
 * place is noticed.
 */
import { describe, expect, test } from 'vitest'
import { findEntities, findNamedEntities } from './entities'

const found = (text: string) =>
  findEntities(text).map(({ type, offset, length, inner, url }) => {
    // A url is cut from the text by its position, so a wrong offset or length fails even where the
    // inner text is right.
    const whole = text.slice(offset, offset + length)
    return type === 'url' ? `url ${whole}` : url === undefined ? `${type} ${offset} ${inner}` : `${type} ${inner}>${url}`
  })

describe('marks in a text', () => {
  // Code closes at the next run of equally many backticks: in "``x`y``" the single one is passed
  // over, and "```x``" has no partner. A button's address ends at the first closing bracket, so
  // "send:/yes (1))" gives "send:/yes (1" and leaves the last bracket as text.
  test.each<[string, string[]]>([
    ['', []],
    ['a *b* c', ['bold 2 b']],
    ['a *b*c', []],
    ['a*b* c', []],
    ['**b**', []],
    ['*a* *b*.', ['bold 0 a', 'bold 4 b']],
    ['*a\nb* x', ['bold 0 a\nb']],
    ['*سلام*', ['bold 0 سلام']],
    ['snake_case_name', []],
    ['x _y_, z', ['italic 2 y']],
    ['`x`', ['code 0 x']],
    ['```let a```', ['code 0 let a']],
    ['a\n``x`y`` z', ['code 2 x`y']],
    [' `x`', []],
    ['```x``', []],
    ['[Start](send:/start)', ['markdown_link Start>send:/start']],
    ['[[1] Yes](send:/yes (1))', ['markdown_link [1] Yes>send:/yes (1']],
    ['[a] b](c)', []],
    ['[a\n](send:c)', []],
    ['hi @ali-reza_1!', ['mention 3 ali-reza_1']],
    ['mail@ali', []],
    ['به sara@example.com، لطفاً', ['email 3 sara@example.com']],
    ['(sara@example.com),«ali@example.com».', ['email 1 sara@example.com', 'email 20 ali@example.com']],
    ['ایمیل:sara@example.com.', ['email 6 sara@example.com']],
    ['[see](example.com)', ['url example.com']],
  ])('%j', (text, expected) => expect(found(text)).toEqual(expected))
})

test('one text names no more people than the service can be asked for', () => {
  // The limit counts mentions, not different names: the same one 5000 times still leaves 50.
  expect(findEntities('@ali '.repeat(5000))).toHaveLength(50)
})

test.each([
  ['@Daniel Novak, ask @sara and @daniel', ['Daniel Novak>u7', 'sara']],
  ['@زهرا نوری کلیدها', ['زهرا نوری>u8']],
  ['@زهرا نوری و @زهرا، @office_news را ببینید', ['زهرا نوری>u8', 'زهرا>u6', 'office_news']],
])('whom a text calls by his whole name is nobody else: %s', (text, expected) => {
  const person = (id: number, completeName: string, nick: string | null = null) => ({ id, completeName, nick })
  const people = [person(6, 'زهرا'), person(7, 'Daniel Novak'), person(8, 'زهرا نوری'), person(9, 'Sara', 'sara')]
  expect(findNamedEntities(text, people).map(({ inner, url }) => (url ? `${inner}>${url}` : inner))).toEqual(expected)
})

describe('web addresses', () => {
  test.each<[string, string[]]>([
    ['see example.com/x?y=1 now', ['example.com/x?y=1']],
    ['see <https://example.com/a>.', ['https://example.com/a']],
    ['https://example.com', ['https://example.com']],
    ['a.b readme.md foo.pyx 3.14 v1.2.3', ['readme.md']],
    ['//cdn.example.co.uk:8080/a"b', ['//cdn.example.co.uk:8080/a']],
    ['(example.com),other.org.', ['example.com', 'other.org']],
    ['بروtavrune.irرا ببین', ['tavrune.ir']],
    ['سایت example.comرا', ['example.com']],
    ['http://localhost:4400/x 127.0.0.1 300.1.1.1', ['http://localhost:4400/x', '127.0.0.1']],
    ['https://wiki.firma.local/a, wiki.firma.local http://intranet:8080', ['https://wiki.firma.local/a', 'http://intranet:8080']],
    ['https://join.testرا https://https://example.com', ['https://join.test', 'https://example.com']],
    ['http://ali@example.com', ['http://ali@example.com']],
    ['ببین: https://example.com/گزارش، خوب است', ['https://example.com/گزارش']],
    ['(https://example.com/a), https://example.com/a_(b)!', ['https://example.com/a', 'https://example.com/a_(b)']],
    ['(example.com/a_(b)) example.com/photos/1@N00', ['example.com/a_(b)', 'example.com/photos/1@N00']],
    ['https://a.com/@b', ['https://a.com/@b']],
    ['-a_b-.c-d.com', ['c-d.com']],
    ['رفتم.خانه', []],
  ])('%j', (text, expected) => expect(found(text)).toEqual(expected.map((url) => `url ${url}`)))
})

test.each([
  '[](',
  '[](send:',
  '[[a]',
  '*a',
  '`a``b',
  'a.',
  '@',
  'a@b.',
  '[a](b\n',
  '`a\n``',
  'com.com@',
  '_ ',
  'a.com/)',
  'a.com/(',
  'a@b.com,',
  'a-',
  'a\u200c',
  'a+',
  '@a.com',
  'https://',
  'https://a@',
  'ا.',
  'aا',
  '.0',
  'a_',
])('%j repeated for pages costs little', (part) => {
  // Time at work, in microseconds: a busy machine takes its time in between. What other tests do meanwhile counts, too.
  const before = process.cpuUsage()
  // Repeating drops fractions, so a fragment of six units comes 33333 times; each text is about
  // 200,000 units long, however short its fragment.
  findEntities(`a.b ${part.repeat(200_000 / part.length)}`)
  // The limit is ten seconds.
  expect(process.cpuUsage(before).user).toBeLessThan(10_000_000)
})
