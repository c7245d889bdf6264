// @vitest-environment jsdom
import { cleanup } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { applyOperations, type Operations } from '../../../api'
import { SAID } from '../../../api/items'
import { toUiContent } from '../../../app/messages/content'
import type { UiMessage } from '../../../app/messages/message'
import { getMessages, setTexts } from '../../../app/texts'
import texts from '../../../app/texts/en.json'
import english from '../../../engine/facade/text/AppText.json'
import arabic from '../../../engine/facade/text/AppText_Ar.json'
import persian from '../../../engine/facade/text/AppText_Fa.json'
import turkish from '../../../engine/facade/text/AppText_Tr.json'
import { RIGHTS } from '../../../gateway/rights'
import { show } from '../../kit/testing'
import { isBare } from '../row/look'
import { CARDS } from './cards/cards'
import { MessageContent } from './MessageContent'
import { summarize } from './summary'

const stored: Record<string, unknown> = {
  photo: { content: 'photo', w: 300, h: 200, fileReference: { fileId: '1', accessHash: '2', fileName: 'a.jpg', fileSize: 3 }, fileUrl: '' },
  words: { content: 'text', text: 'At the lake' },
}

globalThis.IntersectionObserver ??= class {
  observe() {}
  disconnect() {}
} as unknown as typeof IntersectionObserver

beforeEach(() => {
  localStorage.setItem('prefs_language', 'en')
  setTexts(texts, 'en')
  applyOperations({
    getUid: () => 1,
    getGroup: () => null,
    contentFromBase64: (text: string) => stored[text] ?? null,
    getFileUrl: async () => '',
  } as unknown as Partial<Operations>)
})
afterEach(cleanup)

test('what has a card can be found in the list of conversations, too', () => {
  // An album shows there without a word; submissions have the name that they had first.
  const kinds = Object.keys(CARDS).flatMap((kind) => (kind === 'album' ? [] : kind === 'wg_form' ? 'form' : kind))
  for (const { content } of [english, persian, arabic, turkish]) expect(Object.keys(content)).toEqual(expect.arrayContaining(kinds))
})

test('whose a kind of message is has been decided: in a workgroup everybody could rewrite it otherwise', () => {
  const decided = [...SAID, ...Object.values(RIGHTS).flatMap((kinds) => Object.keys(kinds))]
  expect(decided).toEqual(expect.arrayContaining(Object.keys(CARDS)))
})

const NOT_SUPPORTED = texts.messages.notSupported

// As other programs write them: numbers where the record has numbers, and no field that needn't be there.
test.each([
  ['contact', '{"contact":{"name":"Reza","phones":["+98912"],"emails":["r@office.test"]}}', ['Reza', '+98912', 'r@office.test'], 'Reza'],
  ['contact', '{"contact":{"name":"","phones":[],"emails":[]}}', ['No name'], 'Contact'],
  ['user', '{"user":{"uid":7,"complete_name":"Sara"}}', ['Sara'], 'Sara'],
  ['location', '{"location":{"latitude":35.7,"longitude":51.4}}', ['35.70000, 51.40000'], 'Location'],
  ['location', '{"location":{"latitude":"35.7","longitude":"51.4","street":"Vali Asr","place":""}}', ['Vali Asr'], 'Location'],
  ['longpost', '{"title":"Plans","summary":"In short","body":"<p>Long</p>","source":"","source_link":""}', ['Plans', 'In short'], 'Plans'],
  [
    'longpost',
    '{"title":"With pictures","imageMap":{"9223372036854775807":{"id":9223372036854775807,"fast_thumb_data":"AA=="}}}',
    ['With pictures'],
    'With pictures',
  ],
  [
    'voucher',
    '{"name":"Lunch","reference":"77","userId":3,"amounts":[5000],"currency":"365","createDate":1700000000000}',
    ['Lunch', '5,000'],
    'Voucher, Lunch',
  ],
  ['task', '{"_title":"Paint","_status":"DOING","num":4,"_list_id":9223372036854775807}', ['Paint', 'Doing', '4'], 'Task, Paint'],
  ['task', '{"_status":""}', ['Task'], 'Task'],
  ['transaction', '{"type":"OUT","amount":1500000.5,"title":"Rent","category_id":1}', ['1,500,000.5', 'Rent'], 'Transaction, Rent'],
  ['time_track', '{"start_date":1700000000000,"end_date":1700003600000,"miscellaneous_duration":0}', ['01:00'], 'work time'],
  ['admin_list', '{"title":"Next week","sort_key":1}', ['Next week'], 'Next week'],
  ['admin_tag', '{"title":"Urgent","color":"#ff0000","sort_key":1}', ['Urgent'], 'Urgent'],
  ['admin_source', '{"title":"Cash","icon":2,"sort_key":1}', ['Cash'], 'Cash'],
  ['forwarded_form', '{"form":{"name":"Leave","data":{"a":1},"schema":[]}}', ['Leave'], 'form, Leave'],
  ['wg_form', '{"content":{"fields":[]}}', ['form'], 'form'],
  ['present', '{"end_date":1700000000000}', [NOT_SUPPORTED], 'json'],
  ['poll', '{"text":"Where to?"}', ['Where to?'], 'Where to?'],
  ['poll', '{"options":[1,2]}', [NOT_SUPPORTED], 'json'],
  ['album', '{"album":{"album_items":{"0":"photo"},"caption":"words"}}', ['Photo'], 'Album'],
  ['album', '{"album_items":{"0":"photo"}}', ['Photo'], 'Album'],
  ['album', '{"album":{"album_items":{"0":"unreadable"}}}', [NOT_SUPPORTED], 'Album'],
])('%s %s', (dataType, data, expected, quoted) => {
  const complaint = vi.spyOn(console, 'error').mockImplementation(() => {})
  const content = toUiContent({ header: 4, rawJson: `{"dataType":"${dataType}","data":${data}}` }, {} as never)
  const { container } = show(
    <MemoryRouter>
      <MessageContent content={content} />
    </MemoryRouter>,
    getMessages(),
  )
  const shown =
    container.textContent + [...container.querySelectorAll('[aria-label]')].map((one) => one.getAttribute('aria-label')).join(' ')
  for (const text of expected) expect(shown).toContain(text)
  expect(summarize(content, (id) => getMessages()[id] ?? id)).toBe(quoted)
  expect(complaint).not.toHaveBeenCalled()
  // Without a bubble, what can't be drawn would be a time and nothing else.
  if (expected[0] === NOT_SUPPORTED) expect(isBare({ content, quote: null } as UiMessage)).toBe(false)
})
