// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { markdownHtml } from './MarkdownText'

// One string mixes allowed Markdown with a script, event handlers, an iframe and an inline style.
test('a text from the console keeps its form and loses everything that runs or loads', () => {
  const html = markdownHtml(
    '# Title\n\n**bold** [site](https://a.example) [trap](javascript:alert(1)) ![logo](https://a.example/logo.png)\n\n<script>alert(1)</script><img src=x onerror=alert(1)><iframe src="https://b.example"></iframe><p onclick="alert(1)" style="position:fixed">text</p>',
  )
  expect(html).toContain('<h1>Title</h1>')
  expect(html).toContain('<a href="https://a.example">site</a>')
  // Other attributes may stand beside the src, so the tag isn't compared as a whole.
  expect(html).toMatch(/<img [^>]*src="https:\/\/a.example\/logo.png"/)
  // The word javascript contains script, so this also shows that the trap link has lost its
  // address.
  expect(html).not.toMatch(/script|onerror|onclick|iframe|style/)
})
