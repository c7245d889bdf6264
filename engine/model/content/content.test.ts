/*
 * Follows message contents through their whole life: read from API records or JSON, summed up in a
 * line for the conversation list, stored as bytes, read back and written as JSON. Much of it is
 * about bad input, which has to end as an 'unsupported' content instead of an exception. The small
 * builders at the top wrap test data in records and send it through contentFromApi, as received
 * messages would be. A log handler that is reset before each test shows whether a case counted as
 * an error.
 */
import { gzipSync } from 'fflate'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { parseJson } from '../../../api/exact-json'
import { LARGEST_ITEM_BYTES } from '../../../api/limits'
import { setLogHandler } from '../../runtime/log'
import * as api from '../../schema'
import { base64Encode } from '../../schema/binary'
import { bytes, encode, i32, struct } from '../../schema/codec'
import { entityJson } from '../entity-json'
import { fileReference } from '../file-reference'
import type { Content } from './content'
import { contentJson } from './content-json'
import { contentFromJson, createContactContent, createLocationContent, createLongPostContent, createUserCardContent } from './create-json'
import { createPhotoContent, createVoiceContent, localContent, uploadedContent } from './document'
import { contentFromApi, contentFromBytes, contentToBytes } from './factory'
import { rawJson } from './json-kinds'
import { localPhoto, localVideo, localVoice } from './local-document'
import { compressLongText, expandLongText } from './long-text'
import { summarize } from './summary'
import { createTextContent } from './text'

const log = vi.fn()
// mockReset returns the mock itself, so one call both forgets the earlier entries and installs the
// handler. Without it, the tests that expect exactly one entry would also count those of others.
beforeEach(() => setLogHandler(log.mockReset()))
afterEach(() => setLogHandler(null))

/**
 * Wraps the data in the envelope of dataType and data that JSON messages have.
 */
const json = (dataType: string, data: object) => contentFromApi(api.JsonMessage({ rawJson: JSON.stringify({ dataType, data }) }))
/**
 * Without an extension the content has nothing but its text, which is why 'compat' turns up in the
 * summary.
 */
const service = (ext?: api.ServiceExUnion) => contentFromApi(api.ServiceMessage({ text: 'compat', ext }))
/**
 * The first sheet is the state before, the second the one after. The 5 comes back as relatedUid
 * when the change is summed up as such.
 */
const change = (...sheets: object[]) => {
  const [before, after] = sheets.map((data) => JSON.stringify({ dataType: 'submission', data }))
  return service(api.ServiceExAct({ who: 5, where: 1n, before, after }))
}
/**
 * The defaults are spread over last, so a case names just what matters to it.
 */
const document = (name: string, more: Partial<api.DocumentMessage> = {}) =>
  contentFromApi(api.DocumentMessage({ fileId: 1n, accessHash: 2n, fileSize: 3, name, mimeType: '', ...more }))

// A few rows show what decides. The extension of a name makes music, in any letter case, but a
// picture is a photo through its ext record and not through its MIME type. 'OUT' is an expense and
// gives '1'; 'out' isn't recognized and gives '0'. The status with valueOf and toString set to 1
// is an object that throws when it is turned into a number, and must count as not handed in.
// 'constructor' would be found in a plain object used as a table.
test.each<[string, Content, string, string, number]>([
  ['a text', createTextContent('Hi'), 'TEXT', 'Hi', 0],
  ['a document', document('report.final.PDF'), 'DOCUMENT', '', 0],
  ['music', document('song.MP3'), 'MUSIC', '', 0],
  ['a picture without its extension', document('a.jpg', { mimeType: 'image/jpeg' }), 'DOCUMENT', '', 0],
  ['a photo', document('a', { ext: api.DocumentExPhoto({ w: 1, h: 1 }) }), 'PHOTO', '', 0],
  ['an animated video', document('a', { ext: api.DocumentExAnimationVid({ w: 1, h: 1, duration: 1 }) }), 'DOCUMENT', '', 0],
  ['an invitation', service(api.ServiceExUserInvited({ invitedUid: 5 })), 'SERVICE_ADD', '', 5],
  ['an end of a meeting', service(api.ServiceExMeetEnded({ uid: 5 })), 'SERVICE_CALL_ENDED', '', 0],
  ['a rejected meeting', service(api.ServiceExMeetRejected({ uid: 5 })), 'SERVICE_CALL_MISSED', '', 0],
  ['a removed picture', service(api.ServiceExChangedAvatar({})), 'SERVICE_AVATAR_REMOVED', '', 0],
  ['archived messages', service(api.ServiceExMessageArchived({ uid: 4, ridSize: 12 })), 'SERVICE_ARCHIVED', '12', 4],
  ['another service message', service(), 'SERVICE', 'compat', 0],
  ['a task', json('task', { _title: 'Plan' }), 'TASK', 'Plan', 0],
  ['an expense', json('transaction', { type: 'OUT' }), 'TRANSACTION', '1', 0],
  ['a category of a ledger', json('admin_tag', { type: 'CAT_IN', sort_key: 1 }), 'ADMIN_TAG', 'CAT_IN', 0],
  ['an income', json('transaction', { type: 'out' }), 'TRANSACTION', '0', 0],
  ['another item', json('poll', {}), 'CUSTOM_JSON_MESSAGE', 'poll', 0],
  ['an exam under way', json('submission', { status: { valueOf: 1, toString: 1 } }), 'CUSTOM_JSON_MESSAGE', 'submission_begun', 0],
  ['an exam that was handed in', json('submission', { status: 1 }), 'CUSTOM_JSON_MESSAGE', 'submission', 0],
  ['an exam that is handed in just now', change({ status: 0 }, { status: 1 }), 'CUSTOM_JSON_MESSAGE', 'submission', 0],
  ['an exam that is marked', change({ status: 1 }, { status: 2 }), 'SERVICE_ACT', '', 5],
  ['an item with another letter case', json('Task', {}), 'CUSTOM_JSON_MESSAGE', 'Task', 0],
  ['an item without a name', json('', { text: 'hi' }), 'TEXT', 'hi', 0],
  ['a name from every object', json('constructor', {}), 'CUSTOM_JSON_MESSAGE', 'constructor', 0],
])('the line of %s', (_, content, contentType, text, relatedUid) => {
  expect(summarize(content)).toEqual({ contentType, text, relatedUid, silent: false })
  // Unknown names and odd values are no errors, so nothing may be logged.
  expect(log).not.toHaveBeenCalled()
})

test('a change whose texts are broken is a change all the same', () => {
  // The text before the change is no valid JSON and there is none after it. The kind of the change
  // can't be told then, and the general type is used.
  expect(summarize(service(api.ServiceExAct({ who: 5, where: 1n, before: '{' })))).toMatchObject({ contentType: 'SERVICE_ACT' })
})

test('only leaving is silent', () => {
  expect(summarize(service(api.ServiceExUserLeft({})))).toMatchObject({ contentType: 'SERVICE_LEAVE', silent: true })
})

// Each row breaks at another step: parsing, the envelope, the fields of a kind or the unpacking.
// The last one packs zeros, one byte more than the limit allows, into very little, so the limit
// has to be applied to the unpacked size.
test.each([
  ['broken JSON', api.JsonMessage({ rawJson: '{' })],
  ['no dataType', api.JsonMessage({ rawJson: '{"data":{}}' })],
  ['no data', api.JsonMessage({ rawJson: '{"dataType":"task"}' })],
  ['a tag without its place', api.JsonMessage({ rawJson: '{"dataType":"admin_tag","data":{"title":"a"}}' })],
  [
    'a phone that is null',
    api.JsonMessage({ rawJson: '{"dataType":"contact","data":{"contact":{"name":"a","phones":[null],"emails":[]}}}' }),
  ],
  ['a picture without an id', api.JsonMessage({ rawJson: '{"dataType":"longpost","data":{"imageMap":{"abc":{}}}}' })],
  ['damaged bytes', api.JsonMessage({ rawJson: '', compress: 'gz', rawBytes: new Uint8Array([1, 2, 3]) })],
  [
    'cut bytes',
    api.JsonMessage({ rawJson: '', compress: 'gz', rawBytes: gzipSync(new Uint8Array(9000).map((_, i) => i * i)).subarray(0, 300) }),
  ],
  [
    'a few bytes that unpack to too many',
    api.JsonMessage({ rawJson: '', compress: 'gz', rawBytes: gzipSync(new Uint8Array(LARGEST_ITEM_BYTES + 1)) }),
  ],
])('%s: a line in the log, and a message that shows as unsupported', (_, message) => {
  // The message stays in the container, so nothing of what arrived is lost.
  expect(contentFromApi(message)).toMatchObject({ kind: 'unsupported', contentContainer: { message } })
  expect(log).toHaveBeenCalledOnce()
})

test('a few bytes that stand for endless cards leave nothing behind', () => {
  // An empty card takes hardly any room in a message but becomes an object in memory, so a small
  // message could grow a hundred thousand times.
  const cards = api.TextModernMessage({ attaches: Array.from({ length: 100_000 }, () => api.TextModernAttach({})) })
  const content = contentFromApi(api.TextMessage({ text: 'Hi', ext: cards }))
  expect(content.kind).toBe('unsupported')
  // Unlike other unsupported contents, this one must not keep its message: written out or stored,
  // the cards would come back. The two limits would be far exceeded by them.
  expect(entityJson(contentJson(content)).length).toBeLessThan(1000)
  expect(contentToBytes(content).length).toBeLessThan(100)
})

test('messages of later versions and kinds without a reader are unsupported, which is no error', () => {
  // Neither is damaged: the first has a header that this schema doesn't know, the second is known
  // but has no content to show. Both have to survive storage unchanged, and without a log entry.
  for (const message of [{ $: 'Unsupported', header: 99, body: new Uint8Array([1]) } as const, api.EmptyMessage({})]) {
    const content = contentFromApi(message)
    expect(content.kind).toBe('unsupported')
    expect(contentFromBytes(contentToBytes(content))).toEqual(content)
  }
  expect(log).not.toHaveBeenCalled()
})

test('long texts travel compressed', () => {
  // 4096 characters are the most that still travel as plain text here.
  const short = 'س'.repeat(4096)
  expect(compressLongText(short)).toMatchObject({ rawJson: short, compress: undefined })
  // One character more leads to compression. The emoji takes two UTF-16 units and four bytes in
  // UTF-8, so it would show a text that was cut or decoded in the wrong place.
  const long = `${short}😀`
  const message = compressLongText(long)
  expect(message).toMatchObject({ rawJson: '', compress: 'gz' })
  expect(expandLongText(message)).toBe(long)
  // The text is unpacked even if the method has another name.
  expect(expandLongText({ ...message, compress: 'other' })).toBe(long)
})

test('a task as people of all versions write it', () => {
  // Numbers come as strings too, and are accepted with a plus sign and leading zeros. An unknown
  // status becomes NOT_STARTED, and text in place of a number becomes 0. An empty list and a spent
  // time of 0 count as missing, but a progress of 0 is kept. The budget is 2 ** 53 + 1, which a
  // double would round to an even number, so it has to be read as a bigint.
  const text = `{"dataType":"task","data":{"_status":"done","member_user_ids":["12",13],"_tag_ids":[],"_budget":9007199254740993,
    "_sort_key":"+0001700000000000000","_spent_time":0,"_progress":0,"admin_accepted":"TRUE","_weight":"1.5","num":"x"}}`
  expect(contentFromJson(text)).toMatchObject({
    _status: 'NOT_STARTED',
    member_user_ids: [12, 13],
    _tag_ids: undefined,
    _budget: 9007199254740993n,
    _sort_key: 1700000000000000n,
    _spent_time: undefined,
    _progress: 0,
    admin_accepted: true,
    _weight: 1.5,
    num: 0,
  })
})

test('what the engine writes, it reads', () => {
  // The photo wasn't given and stays undefined, while an empty list of emails stays a list.
  expect(createContactContent('Ann', ['12'], [])).toMatchObject({
    kind: 'contact',
    name: 'Ann',
    photo64: undefined,
    phones: ['12'],
    emails: [],
  })
  expect(createUserCardContent(5, 'Ann Lee', 'AAA=')).toMatchObject({ kind: 'user', uid: 5, completeName: 'Ann Lee', photo64: 'AAA=' })
  // Fields that weren't given are read back with their defaults, here an empty street.
  expect(createLocationContent({ longitude: 51.4, latitude: 35.7 })).toMatchObject({ latitude: 35.7, longitude: 51.4, street: '' })
  // JSON has no NaN, and JSON.stringify would quietly write null. Failing here keeps a place
  // without coordinates from being sent.
  expect(() => createLocationContent({ longitude: Number.NaN, latitude: 1 })).toThrow('Forbidden numeric value: NaN')
  // The id is 2 ** 53 + 1 again. It must come through the JSON exactly, both in the image and as a
  // bigint key of the map.
  const post = createLongPostContent({ title: 'News', images: [{ id: 9007199254740993n, hash: 5n, width: 10 }] })
  expect(post).toMatchObject({ kind: 'longpost', title: 'News', body: '' })
  // The comparison narrows the type for the compiler. For another kind the value would be false,
  // and the match would fail.
  expect(post.kind === 'longpost' && post.imageMap?.get(9007199254740993n)).toMatchObject({ id: 9007199254740993n, hash: 5n, width: 10 })
})

test('a post that the service would refuse fails at once', () => {
  let seed = 1
  // Noise from a fixed seed, so each run gets the same text. The products stay far below 2 ** 53
  // and are exact. The 90 different characters carry about 6.5 bits each, so some 73,000 bytes
  // remain even after good compression; a repeated text would shrink to almost nothing and pass.
  const noise = Array.from({ length: 90_000 }, () => String.fromCharCode(33 + ((seed = (seed * 48271) % 2147483647) % 90))).join('')
  expect(() => createLongPostContent({ body: noise })).toThrow('too big')
})

test('a file still to be sent is stored with its caption; older records lack one', () => {
  // Shared by the three kinds below, which add their own measures.
  const picked = { fileName: 'a.jpg', fileDescriptor: 'file://1', fileSize: 10, caption: api.TextMessage({ text: 'Look', mentions: [5] }) }
  for (const local of [
    localPhoto({ ...picked, w: 3, h: 4 }),
    localVideo({ ...picked, w: 3, h: 4, duration: 5 }),
    localVoice({ ...picked, duration: 6 }),
  ]) {
    const content = localContent(local)
    expect(content.caption).toMatchObject({ text: 'Look', mentions: [5] })
    // Reading the stored bytes has to give an equal content, with caption and mentions.
    expect(contentFromBytes(contentToBytes(content))).toEqual(content)
  }
})

test('an uploaded file keeps what was known of it', () => {
  const local = localContent(
    localPhoto({ fileName: 'a.jpg', fileDescriptor: 'd', fileSize: 1, caption: api.TextMessage({ text: 'Look' }), w: 3, h: 4 }),
  )
  // The size now comes from the file reference, 10 and not the 1 of the picked file. Width,
  // height, MIME type and caption are taken over from the local content.
  const sent = uploadedContent(local, fileReference(7n, 8n, 'a.jpg', 10))
  expect(sent).toMatchObject({
    kind: 'photo',
    w: 3,
    h: 4,
    mimeType: 'image/jpeg',
    caption: { text: 'Look' },
    source: { kind: 'remote', size: 10 },
  })
  // The type of a voice message is fixed and doesn't follow the extension of its file.
  expect(createVoiceContent({ file: fileReference(7n, 8n, 'voice.opus', 1), duration: 3 }).mimeType).toBe('audio/mp3')
})

// What follows the last dot counts, in its own letter case. Without a dot, or with nothing behind
// it, ext is an empty string but the source has undefined.
test.each([
  ['report.final.PDF', 'PDF', 'PDF'],
  ['report', '', undefined],
  ['report.', '', undefined],
])('the extension of %s', (name, ext, fileExtension) => {
  expect(document(name)).toMatchObject({ ext, source: { fileExtension } })
})

test('forwarded forms bring their attachments, but not without end', () => {
  // Attachments travel as text: the id is the key, and the value is the stored form of a content
  // in base64.
  const form = (attachments: Record<string, string>) =>
    json('forwarded_form', { form: { name: 'Leave', data: {}, schema: [], attachments } })
  const photo = createPhotoContent({ file: fileReference(1n, 2n, 'a.jpg', 3), w: 1, h: 2 })
  // The first id is beyond the exact range of a double. The second attachment can't be read and is
  // left out, without spoiling the form or the other one.
  const content = form({ '9007199254740993': base64Encode(contentToBytes(photo)), 5: 'AAAA' })
  expect(content).toMatchObject({ formName: 'Leave', formData: '{}', attachments: new Map([[9007199254740993n, photo]]) })
  // The keys of the map become strings in the JSON, with the large id still exact.
  expect(parseJson(entityJson(contentJson(content)))).toMatchObject({
    attachments: { '9007199254740993': { w: 1, source: { fileReference: { fileId: 1 } } } },
  })

  let nested = content
  // Wraps the form ten times, each in the next as attachment 1.
  for (let level = 0; level < 10; level++) nested = form({ 1: base64Encode(contentToBytes(nested)) })
  // Counts the forms from the outside in and stops at the first content that is none.
  const depth = (one: Content | undefined): number => (one?.kind === 'forwarded_form' ? 1 + depth(one.attachments?.get(1n)) : 0)
  // Eleven forms were nested, counting the first, but reading stops after five. Without such a
  // limit, a message could drive the recursion as deep as it likes.
  expect(depth(nested)).toBe(5)
})

test('a form keeps its fields, but nothing nested without end', () => {
  // The fields are put in as text, so that a case can hold JSON nested far deeper than would be
  // practical to build as objects.
  const form = (fields: string) =>
    contentFromApi(api.JsonMessage({ rawJson: `{"dataType":"wg_form","data":{"content":{"fields":${fields}}}}` }))
  expect(parseJson(entityJson(contentJson(form('[{"id":5}]'))))).toMatchObject({ fields: [{ id: 5 }], dataType: 'wg_form' })
  // Something other than a list is treated as no fields at all, and the form remains a form.
  expect(form('{}')).toMatchObject({ kind: 'wg_form', fields: undefined })
  // Valid JSON, but nested so deeply that a recursive walk could run out of stack. It has to end
  // as an unsupported content, not as an exception.
  expect(form('['.repeat(100_000) + ']'.repeat(100_000)).kind).toBe('unsupported')
})

test('stored contents of an old format or an unknown kind are refused', () => {
  // The layout is repeated by hand, because contentToBytes writes neither old versions nor unknown
  // kinds.
  const Stored = struct('Content', { version: i32(32), container: bytes(33) })
  const Container = struct('Container', { kind: i32(1), content: bytes(2) })
  const stored = (version: number, kind: number) =>
    encode(Stored, Stored({ version, container: encode(Container, Container({ kind, content: new Uint8Array() })) }))
  // These two throw instead of giving an unsupported content: stored bytes were written by the
  // engine itself. Version 0 is refused as obsolete, while version 1 gets past that and fails at
  // its kind.
  expect(() => contentFromBytes(stored(0, 1))).toThrow('Unsupported obsolete format')
  expect(() => contentFromBytes(stored(1, 2))).toThrow('Unknown type')
})

test('the JSON form of a document and of an item', () => {
  const photo = createPhotoContent({
    file: fileReference(1n, 2n, 'a.jpg', 3),
    w: 1,
    h: 2,
    fastThumb: { w: 1, h: 1, image: new Uint8Array([0]) },
  })
  const write = (content: Content) => entityJson(contentJson(content))
  // Compares the text and not the parsed object, since the order of the fields matters: source
  // must stay in its place although it is converted.
  expect(write(photo)).toMatch(/^\{"w":1,"h":2,"source":\{"fileReference":/)
  // Bytes are written as base64, and a caption that is undefined as null instead of being left
  // out.
  expect(parseJson(write(photo))).toMatchObject({
    fastThumb: { image: 'AA==' },
    caption: null,
    ext: 'jpg',
    contentContainer: { message: { header: 3 } },
  })
  const task = contentFromJson('{"dataType":"task","data":{"_title":"Plan"}}')
  // The budget was never given and still appears, as null. dataType stands in for the kind, and
  // rawJson holds the item as text.
  expect(parseJson(write(task))).toMatchObject({ _title: 'Plan', _budget: null, dataType: 'task', rawJson: rawJson(task) })
  const local = localContent(localPhoto({ fileName: 'a.jpg', fileDescriptor: 'd', fileSize: 1, caption: undefined, w: 3, h: 4 }))
  // A file not yet sent has its local record in the container, under content instead of message.
  expect(parseJson(write(local))).toMatchObject({
    contentContainer: { content: { w: 3, fileDescriptor: 'd', caption: null, unmappedObjects: null } },
  })
})
