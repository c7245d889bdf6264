// @vitest-environment jsdom
import { cleanup } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { show } from '../../kit/testing'
import { textToHtml } from './html'
import { MessageText, type TextLook } from './MessageText'

// Testing Library registers its own cleanup only where `afterEach` is a global; registered here,
// it doesn't depend on that.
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
  // `draw` wraps drawn parts in spans for their keys; without them the expected HTML shows only
  // the marks that matter.
  expect(container.innerHTML.replaceAll(/<\/?span[^>]*>/g, '')).toContain(expected)
})

/** How a message runs, where its links lead, and what is read where that is something else than was written: bold words between "<" and ">". */
test.each<[text: string, dir: 'rtl' | 'ltr', links?: readonly string[], read?: string]>([
  ['سایت ما «kaj.ir» است', 'rtl', ['http://kaj.ir']],
  ['🌐www.kaj.ir 👉kaj.ir/a👈 (رمز:kaj.ir)', 'ltr', ['http://www.kaj.ir', 'http://kaj.ir/a', 'http://kaj.ir']],
  ['PDF قرارداد رو فرستادم، ببینید: https://kaj.ir/گزارش، ممنون', 'rtl', ['https://kaj.ir/گزارش']],
  ['ابعاد ۱۲۰*۸۰*۷۵ و ۳ * ۴ است؛ هتل ۵*، ۴* یا ۳*', 'rtl'],
  ['گزارش_فروش_.pdf و photos.zip و list.new.xlsx رو بفرست', 'rtl'],
  ['این *مهم*، فردا بیا. آیا *فردا*؟', 'rtl', [], 'این <مهم>، فردا بیا. آیا <فردا>؟'],
  ['[پیوست](۲ صفحه) را ببین', 'rtl'],
  ['[لیست قیمت](https://kaj.ir/prices) جدید است', 'rtl', ['https://kaj.ir/prices']],
  ['۱.ایران ۲.عراق، 1.ایران', 'rtl'],
  ['عالی بود *_* ¯\\_(ツ)_/¯', 'rtl'],
  ['به sara@kaj.ir یا ایمیلali.r@kaj.ir بنویس.', 'rtl', ['mailto:sara@kaj.ir', 'mailto:ali.r@kaj.ir']],
  ['ملف Excel جاهز، شكرًا! www.kaj.com.sa', 'rtl', ['http://www.kaj.com.sa']],
  ['WhatsApp مغلق اليوم؛ راجع https://مثال.السعودية/a', 'rtl', ['https://xn--mgbh0fb.xn--mgberp4a5d4ar/a']],
  ['See Wikipedia.org, please. KAJ.IR works, too. Thanks.Me too', 'ltr', ['http://wikipedia.org/', 'http://kaj.ir/']],
  [
    'See kaj.ir. (And https://Example.com/Plans/A3.pdf), [https://a.com/b]',
    'ltr',
    ['http://kaj.ir', 'https://example.com/Plans/A3.pdf', 'https://a.com/b'],
  ],
  [
    'https://docs.Example.com/d/1AbC/edit?user=ali@gmail.com&usp=sharing',
    'ltr',
    ['https://docs.example.com/d/1AbC/edit?user=ali@gmail.com&usp=sharing'],
  ],
  [
    '(https://www.tiktok.com/@kaj.shop) docs.kaj.com/x?to=ali@a.com&b=1',
    'ltr',
    ['https://www.tiktok.com/@kaj.shop', 'http://docs.kaj.com/x?to=ali@a.com&b=1'],
  ],
  [
    'https://talk.studio.lan/join/a http://NAS/share https://git.dev.intern',
    'ltr',
    ['https://talk.studio.lan/join/a', 'http://nas/share', 'https://git.dev.intern'],
  ],
  ['The shelf is 120 * 80 * 75 cm, 5 * 3 * 2 = 30', 'ltr'],
  ['* glue\n* boards\n* screws', 'ltr'],
  ['\tMay\tJune\nSales\t12\t13', 'ltr'],
  ['**Note** for Dr.Karimi: us...and Resume.pdf, e.g. a_b_c', 'ltr'],
  ['This is *important*, come at *8*!', 'ltr', [], 'This is <important>, come at <8>!'],
  [
    'Yarın *saat 10*’da? Bkz. https://www.ünal.com.tr/plan',
    'ltr',
    ['https://www.xn--nal-goa.com.tr/plan'],
    'Yarın <saat 10>’da? Bkz. https://www.ünal.com.tr/plan',
  ],
  ['İstanbul.com adresi; Word ve Excel dosyaları', 'ltr', ['http://istanbul.com']],
])('%s runs %s and leads to %j', (text, dir, links = [], read = text) => {
  const { container } = show(<MessageText text={text} />)
  // `textContent` loses bold, so the words get visible brackets: "*important*" has to come out as
  // "<important>", while "120 * 80" has to keep its signs.
  for (const bold of container.querySelectorAll('strong')) bold.textContent = `<${bold.textContent}>`
  // Emoji are drawn as images, which have no text of their own. This has to happen before the text
  // is compared, or "🌐" would be missing from it.
  for (const emoji of container.querySelectorAll('img')) emoji.replaceWith(emoji.alt)
  expect(container.textContent).toBe(read)
  const plain = (address: string) => new URL(address).href
  // Order and number count as well: a text whose row lists no links, such as the one with
  // "photos.zip", must hold no anchor.
  expect([...container.querySelectorAll('a')].map(({ href }) => plain(href))).toEqual(links.map(plain))
  // Links have a `dir` of their own, but the first match in document order is the element around
  // the whole text.
  expect(container.querySelector('[dir]')!.getAttribute('dir')).toBe(dir)
})

test('as HTML a text keeps its marks, and what it says stays text', () => {
  // Unlike in `MessageText`, the asterisks and backticks stay beside the tags here. The `replace`
  // puts a no-break space after the code, written as an escape because it would look like an
  // ordinary space in the expected string.
  expect(textToHtml('*bold <b>*\n`code` <img src=x onerror=alert(1)>')).toBe(
    '<b>*bold &lt;b&gt;*</b><br><code class="text-entity-code">`code`</code> &lt;img src=x onerror=alert(1)&gt;'.replace(
      '</code> ',
      '</code>\u00A0',
    ),
  )
})
