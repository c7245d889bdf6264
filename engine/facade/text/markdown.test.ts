/*
 * Checks the markdown reader and its HTML in three tables: what a text is parsed into, what HTML
 * comes out, and that long repetitive texts stay fast. The first table compares a short notation
 * instead of span objects, so that nesting can be read in one string. The second goes through the
 * parser as well, so a change of the parsing rules can break both.
 */
import { expect, test } from 'vitest'
import { parseMarkdown, type Span } from './markdown'
import { renderMarkdownHtml } from './markdown-html'

/** Spans in short: b(…), i(…), [title|address], and text as it is. */
const short = (spans: readonly Span[]): string =>
  spans
    .map((span) => {
      if (span.kind === 'text') return span.text
      if (span.kind === 'link') return `[${span.title}|${span.url}]`
      // The first letter of the kind serves as the mark, "b" or "i", and the children are written
      // the same way inside the brackets.
      return `${span.kind[0]}(${short(span.children)})`
    })
    .join('')
const parsed = (text: string) =>
  parseMarkdown(text)
    .map((section) => (section.kind === 'code' ? `code(${section.code})` : short(section.spans)))
    .join(' / ')

/**
 * A bare address is its own title, so both halves are the same.
 */
const link = (address: string) => `[${address}|${address}]`
/**
 * One letter more than the 63 that a label of a domain name may have, so "example.com" built with
 * it must stay plain text.
 */
const LONG_LABEL = 'a'.repeat(64)

// Many rows are near misses that must come back unchanged. In "2*3*4" each star has a digit before
// it, so none can open; "(example.com)" stays text because a bracket is no boundary.
test.each([
  ['', ''],
  ['a *b* c', 'a b(b) c'],
  ['*b _i_ b* _i_.', 'b(b i(i) b) i(i).'],
  ['2*3*4 ** x*y*', '2*3*4 ** x*y*'],
  ['*a_b_*', 'b(a_b_)'],
  ['*open _closed_', '*open _closed_'],
  ['a\n```\n x < y \n```\nb', 'a\n / code(x < y) / \nb'],
  ['a```b```', 'a```b```'],
  ['```a```b ```c', '```a```b ```c'],
  ['see [docs](addr) now', 'see [docs|addr] now'],
  ['x[docs](addr)', 'x[docs](addr)'],
  ['[a] [b](c', '[a] [b](c'],
  ['go to example.com.', `go to ${link('example.com')}.`],
  ['https://example.com/a/b.html?c=%20#d, then', `${link('https://example.com/a/b.html?c=%20#d')}, then`],
  ['http://me:pw@example.com:8080/', link('http://me:pw@example.com:8080/')],
  ['http://aa.bb@c.d', `${link('http://aa.bb')}@c.d`],
  ['سایت example.com، یا نمونه.ایران؟', `سایت ${link('example.com')}، یا ${link('نمونه.ایران')}؟`],
  ['http://example.com/صفحه را ببین', `${link('http://example.com/صفحه')} را ببین`],
  ['10.0.0.1:80 999.1.2.3 a.b 3.14 v1.2', `${link('10.0.0.1:80')} 999.1.2.3 a.b 3.14 v1.2`],
  ['a.bb.c.d aa.bb5 a.bb.c5', `${link('a.bb')}.c.d aa.bb5 ${link('a.bb')}.c5`],
  [`${LONG_LABEL}.com (example.com)`, `${LONG_LABEL}.com (example.com)`],
])('%j is read as %j', (text, expected) => expect(parsed(text)).toBe(expected))

/**
 * Puts both arguments in as they are, so rows must give the address and the title already escaped.
 */
const anchor = (href: string, title: string, target = '_blank') =>
  `<a target="${target}" onClick="window.messenger.handleLinkClick(event)" href="${href}">${title}</a>`
/**
 * The capital and the closing slash are there on purpose: the endpoint has to match in spite of
 * both, while the token "aBc" keeps its case.
 */
const JOIN = 'https://Join.example/j/'

// The row with a lone surrogate matters because encodeURI throws on one; it has to be replaced
// first, which gives %EF%BF%BD.
test.each([
  ['a\n```\nx\n  <y>\n```\nb', '<p>a<br/></p><p><pre><code>x\n  &lt;y&gt;</code></pre></p><p><br/>b</p>'],
  ['*<b>* _"q"_', '<p><b>&lt;b&gt;</b> <i>&quot;q&quot;</i></p>'],
  ['[a<b](example.com/x y)', `<p>${anchor('http://example.com/x%20y', 'a&lt;b')}</p>`],
  ['[m](mailto:ann@example.com)', `<p>${anchor('mailto:ann@example.com', 'm')}</p>`],
  ['example.com:8080/a', `<p>${anchor('http://example.com:8080/a', 'example.com:8080/a')}</p>`],
  ['[s](send:/start%20now é)', `<p>${anchor('send:/start%20now%20%C3%A9', 's')}</p>`],
  ['[f](file:///etc/passwd)', `<p>${anchor('#', 'f')}</p>`],
  ['[x](JavaScript:alert`1`)', `<p>${anchor('#', 'x')}</p>`],
  // An entity would become a colon again where a browser reads it.
  ['[x](javascript&#58;//://%0aalert`1`)', `<p>${anchor('http://javascript&amp;#58;//://%0aalert%601%60', 'x')}</p>`],
  ['[x](example.com/"onclick=1)', `<p>${anchor('http://example.com/%22onclick=1', 'x')}</p>`],
  ['[x](a\ud800)', `<p>${anchor('http://a%EF%BF%BD', 'x')}</p>`],
  ['[j](https://join.EXAMPLE/J/aBc)', `<p>${anchor('#/join/aBc', 'j', '_self')}</p>`],
])('%j becomes %s', (text, html) => expect(renderMarkdownHtml(text, JOIN)).toBe(html))

// An empty endpoint must match nothing, so the address stays whole and opens in a new tab.
test('without a join endpoint links stay links', () => {
  expect(renderMarkdownHtml('[a](http://b.cc/d)')).toBe(`<p>${anchor('http://b.cc/d', 'a')}</p>`)
})

// Each of these takes minutes, and the test's time runs out, when a search starts anew at every character.
test.each(
  [
    '[](',
    '[ ',
    '*a _b ',
    '*[* ',
    ' *a*',
    '```a',
    ' ```',
    'a.',
    'a.bb.c.',
    '1.2.3.',
    ' http://a@',
    'http://a.b@a.',
    ' a.bb/;',
    'a-',
    'a.bb/,',
    ' aa.bb',
    '[a](b) ',
  ].map((piece) => [piece]),
)('%j repeated takes time in proportion to its length', (piece) => {
  // Each piece is repeated to about 300,000 characters, whatever its own length. The expectation
  // is weak, since the time taken is what counts here.
  expect(renderMarkdownHtml(`${piece.repeat(300_000 / piece.length)} `)).not.toBe('')
})
