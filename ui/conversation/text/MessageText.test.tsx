// @vitest-environment jsdom
import { cleanup } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { show } from '../../kit/testing'
import { textToHtml } from './html'
import { MessageText, type TextLook } from './MessageText'

afterEach(cleanup)

test.each<[string, TextLook, string]>([
  ['at *noon* in the yard', {}, '<strong class="font-bold">noon</strong>'],
  ['at *noon* in the yard', { isSimple: true }, 'at noon in the yard'],
  ['at *noon* in the yard', { highlight: 'YARD' }, '>yard</mark>'],
  ['at *noon* in the yard', { focusedQuote: 'noon' }, '>noon</mark></strong>'],
  ['write to a@b.test', { entities: [{ type: 'email', offset: 9, length: 8, inner: 'a@b.test' }] }, 'href="mailto:a@b.test"'],
  ['one of tomorrow', { entities: [{ type: 'spell' as 'hashtag', offset: 0, length: 3, inner: 'one' }] }, 'one of tomorrow'],
])('%s, %j', (text, look, expected) => {
  const { container } = show(<MessageText text={text} {...look} />)
  expect(container.innerHTML.replaceAll(/<\/?span[^>]*>/g, '')).toContain(expected)
})

test('as HTML a text keeps its marks, and what it says stays text', () => {
  expect(textToHtml('*bold <b>*\n`code` <img src=x onerror=alert(1)>')).toBe(
    '<b>*bold &lt;b&gt;*</b><br><code class="text-entity-code">`code`</code> &lt;img src=x onerror=alert(1)&gt;'.replace(
      '</code> ',
      '</code>\u00A0',
    ),
  )
})
