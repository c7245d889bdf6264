// @vitest-environment jsdom
import { createEditor, type Descendant } from 'slate'
import { expect, test } from 'vitest'
import { imagesOf, type PostBlock, parseLongPostHtml, serializeLongPost, summaryOf } from './codec'

// Texts as other clients write them. What comes back is what went in, or a form that shows the same.
test.each([
  ['marks in the order in which they were set', '<p>a <em><strong>b &lt;i&gt; &amp; c</strong></em> d</p>'],
  ['a link with a mark inside', '<p><a href="https://a.example/?x=1&amp;y=2">a<u>b</u></a></p>'],
  ['lists', '<ul><li>one</li><li><strike>two</strike></li></ul><ol><li>three</li></ol>'],
  ['a list inside an item', '<ul><li>one<ul><li>deeper</li></ul></li></ul>'],
  [
    'a picture between paragraphs',
    '<h2>t</h2><img src="5893274982374982371"><p>x</p>',
    '<h2>t</h2><p><img src="5893274982374982371"></p><p>x</p>',
  ],
  ['bare text around blocks', 'a<p>b</p>c', '<p>a</p><p>b</p><p>c</p>'],
  ['an empty paragraph', '<p></p>'],
  ['nothing at all', '', '<p></p>'],
  ['blanks between items', '<ul>\n <li>a</li>\n</ul>\n', '<ul><li>a</li></ul>'],
  ['a script', '<p>x</p><script>alert(1)</script>', '<p>x</p><p>alert(1)</p>'],
  ['a link that runs something', '<p><a href="javascript:alert(1)">x</a></p>', '<p>x</p>'],
  ['attributes nobody asked for', '<p onclick="alert(1)" style="position:fixed">x</p>', '<p>x</p>'],
])('a post keeps %s', (_, html, expected = html) => {
  // Cases with only two entries have no expected text of their own: expected falls back to html,
  // so they must come back unchanged.
  const nodes = parseLongPostHtml(html)
  expect(serializeLongPost(nodes)).toBe(expected)

  // The editor drops what doesn't fit its rules: nothing of a read post may.
  const editor = createEditor()
  // Same rule as in createPostEditor, without React or history. If links and pictures counted as
  // blocks, normalizing would remove them from between texts.
  editor.isInline = (element) => ['a', 'img'].includes((element as PostBlock).type ?? '')
  editor.isVoid = (element) => (element as { type?: string }).type === 'img'
  editor.children = nodes as Descendant[]
  // The children were assigned directly, so Slate has marked nothing as changed; force makes it
  // check every node.
  editor.normalize({ force: true })
  // Normalizing may put empty texts around links and pictures. They are written as nothing, so the
  // HTML has to stay the same.
  expect(serializeLongPost(editor.children as PostBlock[])).toBe(expected)
})

test('the summary is the beginning of the first block, and pictures are found at any depth', () => {
  const nodes = parseLongPostHtml(`<p><strong>${'ab'.repeat(40)}</strong>${'c'.repeat(40)}</p><ul><li>x<img src="7"></li></ul>`)
  // The first block has 80 letters in bold and 40 behind them; the cut at 100 keeps the 80 and 20
  // of the rest, across the border of the mark.
  expect(summaryOf(nodes)).toBe('ab'.repeat(40) + 'c'.repeat(20))
  expect(imagesOf(nodes)).toEqual(['7'])
  // The bare picture gets a paragraph of its own, which comes first and has no text, so the words
  // below aren't used.
  expect(summaryOf(parseLongPostHtml('<img src="7"><p>below</p>'))).toBe('...')
})

test.each([
  ['deep', `${'<blockquote>'.repeat(300)}end`],
  ['wide', `${'<p>a</p>'.repeat(6000)}end`],
])('an endlessly %s post of another program keeps its words, as a few elements and plain text', (_, html) => {
  const post = serializeLongPost(parseLongPostHtml(html))
  // Opening tags are counted on both sides: some elements must have been given up, while the last
  // word, checked next, is still there.
  expect(post.match(/<[a-z]/g)!.length).toBeLessThan(html.match(/<[a-z]/g)!.length)
  expect(post).toContain('end')
})
