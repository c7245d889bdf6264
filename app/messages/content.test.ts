/*
 * Feeds small handmade engine records through toUiContent and compares what would be shown, with
 * stub lookups in place of real people, groups and files. Two tests go to the neighbours instead:
 * the JSON reader and writer, and the decoding of settings. The test of service lines has to set
 * the language and the reader's own uid first, since the conversion takes both from shared state.
 */
import { expect, test } from 'vitest'
import { applyOperations, type Operations } from '../../api'
import { ServiceHeader } from '../../api/headers'
import { setTexts } from '../texts'
import texts from '../texts/en.json'
import { toUiContent } from './content'
import { buildJsonMessage, readJsonMessage } from './json'
import { decodeExt } from './message'

test('a file name reads as what the file is', () => {
  // The mark in the middle would make the end of the name read backwards. No mimeType is given, so
  // the result is a plain document.
  const document = { header: 3, name: 'photo\u202egpj.exe', fileId: '1', accessHash: '2', fileSize: 10 }
  const look = { user: () => null, group: () => null, fileUrl: () => '' }
  expect(toUiContent(document, look)).toMatchObject({ content: 'document', fileName: 'photogpj.exe', fileExtension: 'exe' })
})

test('a place that is on no map is shown as something unknown', () => {
  const place = (latitude: number, longitude: number) => {
    const rawJson = JSON.stringify({ dataType: 'location', data: { location: { latitude, longitude } } })
    return toUiContent({ header: 4, rawJson }, { user: () => null, group: () => null, fileUrl: () => '' }).content
  }
  // The last place fails by its longitude alone, as 181 is beyond 180.
  expect([place(35.7, 51.4), place(1e308, 1e308), place(0, 181)]).toEqual(['location', 'unsupported', 'unsupported'])
})

test('an amount stays a number with all its digits when something else of its item changes', () => {
  // This amount is 2 to the power of 53, plus 1. A plain number would round it to
  // 9007199254740992.
  const { dataType, data } = readJsonMessage('{"dataType":"transaction","data":{"amount":9007199254740993,"title":"a"}}')
  expect(buildJsonMessage(dataType, { ...data, title: 'b' })).toBe(
    '{"dataType":"transaction","data":{"amount":9007199254740993,"title":"b"}}',
  )
})

test('a text whose words stand only in its other form is read all the same', () => {
  const read = (ext: object) => toUiContent({ header: 1, text: '', ext }, { user: () => null, group: () => null, fileUrl: () => '' })
  // The second field has no value, so its line is the title alone, without a colon.
  const attaches = [{ title: 'Order 7', text: null, fields: [{ title: 'Total', value: '500' }, { title: 'Note' }] }]
  // In the third case the text equals the title of the attachment, and the line must not appear
  // twice.
  expect([
    read({ header: 1, markdown: '**Hello**' }),
    read({ header: 2, text: 'Hello', attaches: [] }),
    read({ header: 2, text: 'Order 7', attaches }),
    read({ header: 2, attaches }),
  ]).toMatchObject([{ text: '**Hello**' }, { text: 'Hello' }, { text: 'Order 7\nTotal: 500\nNote' }, { text: 'Order 7\nTotal: 500\nNote' }])
})

test('whoever is invited or removed reads it about himself, and the others by name; calls say what became of them', () => {
  setTexts(texts, 'en')
  applyOperations({ getUid: () => 1 } as Partial<Operations>)
  // The index is the uid, so the reader, uid 1, is Daniel.
  const names = ['', 'Daniel', 'Maryam', 'Reza']
  const said = (senderId: number, ext: object) => {
    const look = {
      user: (uid: number) => ({ completeName: names[uid]! }) as never,
      group: () => ({ type: 'project' }) as never,
      fileUrl: () => '',
    }
    // Header 2 makes it a service message, which throws without the peer and the sender; the
    // header within ext names the event.
    const content = toUiContent({ header: 2, ext }, look, { peer: { type: 'GROUP', id: 5 }, senderId })
    return 'text' in content && content.text
  }
  const invited = (invitedUid: number) => ({ header: ServiceHeader.USER_INVITED, invitedUid })
  const removed = (kickedUid: number) => ({ header: ServiceHeader.USER_KICKED, kickedUid })
  expect([said(2, invited(1)), said(2, removed(1)), said(2, invited(3)), said(1, removed(3))]).toEqual([
    'Maryam invited you',
    'Maryam removed you from the project',
    'Maryam invited Reza',
    'You removed Reza from the project',
  ])
  const { PHONE_MISSED, PHONE_CALL, MEET_STARTED, MEET_REJECTED } = ServiceHeader
  const lines = [PHONE_MISSED, PHONE_CALL, MEET_STARTED, MEET_REJECTED].map((header) => said(2, { header }))
  expect(lines).toEqual(['Missed call', 'Call ended', 'Call started', 'Missed call'])
})

test("a setting's key can't bring others with it", () => {
  // If the key were simply assigned, this value would become the prototype of the result, and
  // is-public would be found there by inheritance.
  const value = { header: 7, items: [{ key: 'is-public', value: { header: 2, value: true } }] }
  expect(decodeExt({ items: [{ key: '__proto__', value }] })?.['is-public']).toBeUndefined()
})
