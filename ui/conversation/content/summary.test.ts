import { expect, test } from 'vitest'
import type { UiContent } from '../../../app/messages/content'
import { summarize, summarizePinned } from './summary'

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
