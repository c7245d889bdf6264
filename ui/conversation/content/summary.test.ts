import { expect, test } from 'vitest'
import { searchFor } from '../../../api/search'
import type { UiContent } from '../../../app/messages/content'
import { summarize, summarizeFound, summarizePinned } from './summary'

const caption = { text: 'at noon' }
const json = (dataType: string, data: object) => ({ content: 'json', dataType, data })

test.each([
  [{ content: 'photo', caption }, 'at noon', 'contentTypes.photo، at noon'],
  [{ content: 'voice', caption: null }, 'contentTypes.voice', 'contentTypes.voice'],
  [{ content: 'document', fileName: 'plan.pdf', caption }, 'plan.pdf', 'contentTypes.document، plan.pdf، at noon'],
  [json('task', {}), 'contentTypes.task', 'contentTypes.task'],
  [json('transaction', { amount: 1500 }), 'contentTypes.transaction، ۱٬۵۰۰', 'contentTypes.transaction، ۱٬۵۰۰'],
  [json('constructor', { text: 'an item' }), 'an item', 'an item'],
  [json('album', { text: 'album' }), 'common.album', 'common.album'],
] as const)('%j in one line, in a quote and pinned', (content, quoted, pinned) => {
  const text = (id: string) => (id === 'comma' ? '،' : id)
  expect([summarize(content as never, text), summarizePinned(content as unknown as UiContent, text)]).toEqual([quoted, pinned])
})

test.each([
  [{ content: 'document', fileName: 'plan.pdf', caption }, 'plan', 'plan.pdf'],
  [{ content: 'document', fileName: 'plan.pdf', caption }, 'noon', 'plan.pdf، at noon'],
  [{ content: 'photo', fileName: 'IMG_1.jpg', caption }, 'img 1', 'at noon، IMG_1.jpg'],
  [{ content: 'contact', name: 'Carpenter', phones: ['+98912'], emails: [] }, '98912', 'Carpenter، +۹۸۹۱۲'],
  [{ content: 'location', latitude: 1, longitude: 2, street: 'Riverside', place: null }, 'river', 'contentTypes.location، Riverside'],
  [{ content: 'longpost', title: 'Rules', body: '<p>First</p><p>A <b>week</b>end</p>' }, 'weekend', 'Rules، A weekend'],
  [json('task', { _title: 'Labels', _description: 'on\nboxes', num: 12 }), 'boxes', 'contentTypes.task، Labels، boxes'],
  [json('task', { _title: 'Labels', num: 12 }), '#12', 'contentTypes.task، Labels، #۱۲'],
  [null, 'x', 'deletedRepliedToMessage'],
] as const)('%j shows why it was found under %j', (content, typed, expected) => {
  expect(summarizeFound(content as never, (id) => (id === 'comma' ? '،' : id), searchFor(typed))).toBe(expected)
})
