/*
 * Checks that contents, quotes, messages and items survive the way to the interface and back.
 * Contents go out through toPlain and come home through contentFromPlain; the JSON text of items
 * takes the same trip through itemToInterface and dataFromInterface. Other tests start from
 * records in the interface's own form and compare the members that were read. The cases share the
 * fixtures below and a log handler that is set before each test and given up after it.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { writeJson } from '../../api/exact-json'
import type { ContentArg, JsContent, MessageArg } from '../../api/types'
import type { Content } from '../model/content/content'
import {
  contentFromJson,
  createContactContent,
  createLocationContent,
  createLongPostContent,
  createUserCardContent,
} from '../model/content/create-json'
import {
  createAnimationContent,
  createDocumentContent,
  createPhotoContent,
  createVideoContent,
  createVoiceContent,
} from '../model/content/document'
import { contentFromApi } from '../model/content/factory'
import { createStickerContent } from '../model/content/sticker'
import { summarize } from '../model/content/summary'
import { createTextContent } from '../model/content/text'
import { fileReference } from '../model/file-reference'
import { removedQuote } from '../model/message'
import { encodeSticker } from '../model/sticker'
import { setLogHandler } from '../runtime/log'
import * as api from '../schema'
import { base64Encode } from '../schema/binary'
import { toContent } from './content'
import { extFromJs } from './ext'
import { contentFromPlain, fromJsPeer, messageFromPlain, quoteFromJs, stickerFromPlain } from './from-plain'
import { dataFromInterface, itemToInterface } from './message-data'
import { testContext } from './test-context'

const context = testContext([])
/**
 * Writes the converted item as text again, so that the cases can compare quotes around ids and the
 * order of members, not just values.
 */
const toText = (wire: string) => writeJson(itemToInterface(wire))
// Several cases fail on purpose and reach logError or logWarning, for example the text "[1]", so
// the log is kept silent while they run.
beforeEach(() => setLogHandler(() => {}))
afterEach(() => setLogHandler(null))
const toPlain = (content: Content) => toContent(context, content, 1, undefined)
/**
 * 9007199254740993 is 2^53 + 1, the first whole number that a double can't hold. Were it to pass
 * through Number anywhere, it would come back as 9007199254740992 and the comparison would fail.
 * The hash of -1 does the same for the sign.
 */
const picture = {
  file: fileReference(9007199254740993n, -1n, 'a.jpg', 10),
  fastThumb: { w: 3, h: 2, image: new Uint8Array([1, 2, 3]) },
  caption: createTextContent('Look', null, [5]),
}
/**
 * Its numbers all differ, so the sticker case shows where each one ends up: fileId 1 in "/files/1"
 * and width 5 in w.
 */
const image = api.ImageLocation({ fileLocation: api.FileLocation({ fileId: 1n, accessHash: 2n }), width: 5, height: 6, fileSize: 7 })
const sticker = { record: api.StickerDescriptor({ id: 4, image128: image, image256: image }), packId: 8, packAccessHash: 9n }

// Each row holds the content name expected in the plain form, the engine's content, and some
// members that the plain form must show. The name also serves as the title of the test. The
// preview "AQID" is the base64 text of the bytes 1, 2, 3 in the shared picture.
test.each<[string, Content, Partial<Record<string, unknown>>]>([
  ['text', createTextContent('Hi', null, [5]), { text: 'Hi', mentions: [5] }],
  [
    'photo',
    createPhotoContent({ ...picture, w: 30, h: 20 }),
    { w: 30, preview: 'data:image/jpg;base64,AQID', fileUrl: '/files/9007199254740993' },
  ],
  ['animation', createAnimationContent({ ...picture, w: 30, h: 20 }), { fileExtension: 'jpg', fileSizeText: '10 B' }],
  ['video', createVideoContent({ ...picture, w: 30, h: 20, duration: 4 }), { duration: 4 }],
  ['voice', createVoiceContent({ ...picture, duration: 4 }), { duration: 4, isUploading: false }],
  [
    'document',
    createDocumentContent(picture),
    { fileReference: { fileId: '9007199254740993', accessHash: '-1', fileName: 'a.jpg', fileSize: 10 } },
  ],
  ['sticker', createStickerContent(sticker), { packId: 8, packAccessHash: '9', w: 5, fileUrl: '/files/1' }],
  ['contact', createContactContent('Ann', ['12'], [], 'AAA='), { phones: ['12'], emails: [], photo64: 'AAA=' }],
  ['user', createUserCardContent(5, 'Ann'), { uid: 5, photo64: null }],
  ['location', createLocationContent({ longitude: 51.4, latitude: 35.7, street: 'A', place: 'B' }), { longitude: 51.4, latitude: 35.7 }],
  ['longpost', createLongPostContent({ title: 'News', images: [{ id: 9007199254740993n, hash: 5n, size: 6n }] }), { title: 'News' }],
  ['json', contentFromJson('{"dataType":"task","data":{"_title":"Plan","_sort_key":9007199254740993}}'), { dataType: 'task' }],
])('%s: what the interface hands back is what it got', (kind, content, shown) => {
  const plain = toPlain(content)!
  expect(plain).toMatchObject({ content: kind, ...shown })
  const back = contentFromPlain(plain)!
  // For a long post this is the one check of the way back, since the two stricter ones leave it
  // out: its image starts with size 6n and returns without it.
  expect(back.kind).toBe(content.kind)
  // Sizes of a post's pictures don't reach the interface.
  if (kind !== 'longpost') expect(toPlain(back)).toEqual(plain)
  // Comparing the contents themselves catches a loss that the plain form would hide. toEqual takes
  // a member that is undefined for one that is absent, so optional members may be either.
  if (kind !== 'longpost') expect(back).toEqual(content)
})

// These records differ from what the engine makes: a file id may be a number, a sticker keeps its
// file under image, and a post's pictures are a map with fast_thumb_data as a member name. The
// third entry of a row lists the members that must come out of the reading.
test.each<[string, ContentArg & Record<string, unknown>, object]>([
  [
    'a photo without a preview',
    { content: 'photo', fileReference: { fileId: 5, accessHash: '6', fileName: 'a', fileSize: 1 }, w: 1, h: 1, preview: '' },
    { fastThumb: undefined },
  ],
  [
    'a sticker',
    {
      content: 'sticker',
      image: { fileId: '5', accessHash: '6', fileName: 'sticker', fileSize: 1 },
      w: 512,
      h: 500,
      stickerContent: null,
      packId: 8,
      packAccessHash: '9',
    } as never,
    { image512: { width: 512, height: 500 }, collectionId: 8, collectionAccessHash: 9n },
  ],
  [
    'a post with its pictures by id',
    { content: 'longpost', title: 'a', imageMap: { 7: { id: '7', hash: 8, fast_thumb_data: 'AA==' } } },
    { imageMap: new Map([[7n, expect.objectContaining({ id: 7n, hash: 8n, fastThumbData: 'AA==' })]]) },
  ],
  [
    'a change of an item',
    { content: 'servicegroupact', text: 'Ann did something', who: 1 },
    { kind: 'service', compatText: 'Ann did something' },
  ],
  [
    'an item whose data is text',
    { content: 'json', dataType: 'note', data: '{"text":"a"}' },
    { contentType: 'note', contentDescription: 'a' },
  ],
  ['a rich text', { content: 'text_modern', text: 'a' }, { text: 'a', textMessageEx: api.TextExMarkdown({ markdown: 'a' }) }],
])("the interface's own record of %s is read too", (_, given, read) => {
  // Compares the listed members alone, so a row needn't spell out the whole content.
  expect(contentFromPlain(given)).toMatchObject(read)
})

test('a rich text shows its colours', () => {
  // Gives one colour of each form, a number for the paragraph and a name for the background, so
  // both branches of the conversion are seen.
  const color = (rgb: number) =>
    api.ParagraphStyle({ paragraphColor: api.RgbColor({ rgb }), bgColor: api.PredefinedColor({ color: 'GREEN' }) })
  // The outer message has an empty text while this record says "a". The expected text is "a", so
  // it has to come from here.
  const ext = api.TextModernMessage({
    text: 'a',
    style: color(0x0a0b0c),
    attaches: [api.TextModernAttach({ fields: [api.TextModernField({ title: 'b', value: 'c' })] })],
  })
  // Each byte of 0x0a0b0c starts with a zero. Without padding to six digits the number would read
  // "a0b0c", which is another colour or none. Members the attachment doesn't give appear as null,
  // while a field's isShort comes out as true.
  expect(toPlain(contentFromApi(api.TextMessage({ text: '', ext })))).toEqual({
    content: 'text_modern',
    text: 'a',
    paragraphStyle: { showParagraph: false, color: { type: 'hex', hex: '#0a0b0c' }, bgColor: { type: 'named', name: 'green' } },
    attaches: [
      {
        title: null,
        titleUrl: null,
        text: null,
        paragraphStyle: { showParagraph: false, color: null, bgColor: null },
        fields: [{ title: 'b', value: 'c', isShort: true }],
      },
    ],
  } satisfies JsContent)
})

test('a removed quote stays removed, whatever else is missing', () => {
  // The rid is the word "null", which long refuses with an error. The test passes because
  // quoteFromJs looks for a removed quote before it reads the rid.
  const quote = { peer: null, rid: 'null', sender: null, content: null }
  expect(quoteFromJs({ ...quote, isRemoved: true })).toEqual(removedQuote)
  // With a peer and a proper rid the quote counts as present, even though nobody is known as its
  // sender: uid falls back to 0 and the name to an empty text.
  expect(quoteFromJs({ ...quote, peer: { type: 'group', id: 3 }, rid: '5' })).toMatchObject({ uid: 0, senderName: '', removed: false })
})

test('a message', () => {
  const message: MessageArg = {
    rid: '-5',
    sortKey: '20',
    fullDate: new Date(10),
    sender: { peer: { type: 'user', id: 3 } },
    state: 'delivered',
    // As another version of the interface may name it.
    content: { content: 'poll' as 'json' },
    isSeen: true,
    isSeenByMe: false,
    isArchived: false,
  }
  // The state "delivered" and the content "poll" have no entry in the reader, yet neither may make
  // it throw: the state becomes UNKNOWN and the content an unsupported one.
  const read = messageFromPlain(message)
  // The interface tells that a message was seen but not when, so seenAt takes the message's own
  // date, 10.
  expect(read).toMatchObject({
    rid: -5n,
    sortDate: 20,
    date: 10,
    messageState: 'UNKNOWN',
    seenAt: 10,
    seenByMeAt: undefined,
    reactions: [],
  })
  expect(summarize(read.content).contentType).toBe('UNKNOWN_CONTENT')
  // BigInt would accept "0x10" and give 16. A rid has to be decimal, so the whole message is
  // refused.
  expect(() => messageFromPlain({ ...message, rid: '0x10' })).toThrow('Not a number: 0x10')
})

test('peers, stickers and settings', () => {
  // A type other than "user" is read as a group, even one that the types don't list.
  expect(fromJsPeer({ type: 'channel' as 'group', id: 5 })).toEqual({ peerType: 'GROUP', peerId: 5 })
  expect(stickerFromPlain({ content: base64Encode(encodeSticker(sticker)), packId: 8, packAccessHash: '9' })).toEqual(sticker)
  // Of three entries one is left: "TRUE" counts whatever its letter case, the null is passed over,
  // and "map" is no kind that can be read from a text.
  expect(extFromJs([{ content: 'bool', key: 'a', value: 'TRUE' }, null, { content: 'map' as 'long', key: 'b', value: '' }])).toEqual(
    api.MapValue({ items: [api.MapValueItem({ key: 'a', value: api.BoolValue({ value: true }) })] }),
  )
  expect(extFromJs([])).toBeUndefined()
})

// Each row gives the wire text and the data part as the interface should see it. Lists are
// converted member by member, so [1,2] becomes ["1","2"], while num and name have no entry and
// stay numbers.
test.each([
  [
    'task._sort_key',
    '{"dataType":"task","data":{"_sort_key":9007199254740993,"_tag_ids":[1,2],"num":5}}',
    '{"_sort_key":"9007199254740993","_tag_ids":["1","2"],"num":5}',
  ],
  [
    'deep members',
    '{"dataType":"admin_row_item","data":{"media":{"file_info":{"id":5,"name":7}}}}',
    '{"media":{"file_info":{"id":"5","name":7}}}',
  ],
  ['unlisted members', '{"dataType":"note","data":{"sort_key":5}}', '{"sort_key":5}'],
  ['null', '{"dataType":"task","data":{"_list_id":null}}', '{"_list_id":null}'],
])('ids in items become text and numbers again: %s', (_, wire, data) => {
  const plain = toText(wire)
  // The 7 is the length of "data": with its quotes and colon. The expected text is the wire text
  // up to the data's value, then the converted data and the closing brace of the envelope.
  expect(plain).toBe(`${wire.slice(0, wire.indexOf('"data":') + 7)}${data}}`)
  expect(dataFromInterface(plain)).toBe(wire)
})

test('sort keys arrive in their plain form, however they were written', () => {
  expect(toText('{"dataType":"task","data":{"_sort_key":"+0000001700000000000"}}')).toContain('"_sort_key":"1700000000000"')
  // The wire form has no quotes around the number, and the sign survives when the zeros go.
  expect(dataFromInterface('{"dataType":"task","data":{"_sort_key":"-0000000000000000005"}}')).toContain('"_sort_key":-5')
})

test('the dates of mails go by text, and come back to the second', () => {
  const text = toText('{"dataType":"mail","data":{"seen_at":1700000000000}}')
  // The hour and even the day depend on the zone of the machine: 22:13:20 UTC on the 14th is the
  // 15th further east. The pattern leaves these open and fixes the seconds, which a zone of whole
  // minutes can't change.
  expect(text).toMatch(/"seen_at":"\w{3} Nov 1\d \d\d:\d\d:20 GMT[+-]\d{3,4} 2023"/)
  expect(dataFromInterface(text)).toBe('{"dataType":"mail","data":{"seen_at":1700000000000}}')
})

test('what is no item stays as it is, and shows as nothing', () => {
  // One text for each way to fail: JSON that is no object, text that is no JSON, and an envelope
  // whose data is no object.
  for (const text of ['[1]', '{', '{"dataType":"task","data":5}']) {
    expect(dataFromInterface(text)).toBe(text)
    expect(itemToInterface(text)).toBeNull()
  }
})
