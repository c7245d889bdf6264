/*
 * Checks how messages and quotes are read from the service's records, stored, edited and written
 * as JSON text. The container helper gives a complete record that each test bends to its case, and
 * the results are compared as whole objects or by the fields in question. Round trips through the
 * stored form use values that differ from the defaults, so that a lost field shows.
 */
import { expect, test } from 'vitest'
import { parseJson } from '../../api/exact-json'
import * as api from '../schema'
import { contentFromApi } from './content/factory'
import { createTextContent } from './content/text'
import {
  decodeMessage,
  decodeQuote,
  encodeMessage,
  encodeQuote,
  isForward,
  makeMessage,
  messageFromApi,
  messageJson,
  quoteFromApi,
  removedQuote,
  replaceContent,
} from './message'
import { userPeer } from './peer'

const ext = (key: string, value: api.RawValueUnion) => api.MapValue({ items: [api.MapValueItem({ key, value })] })
/**
 * The rid is 2^53 + 1, the first whole number that a double can't hold, so any detour through a
 * plain number would change it.
 */
const container = (more: Partial<api.MessageContainer> = {}) =>
  api.MessageContainer({
    senderUid: 4,
    rid: 9007199254740993n,
    date: 1000,
    message: api.TextMessage({ text: 'Hello' }),
    state: 'READ',
    ...more,
  })
const quote = { peer: userPeer(3), rid: 8n, uid: 3, senderName: 'Ann', content: createTextContent('Quoted'), removed: false }

test('a message from history', () => {
  // The change at 1001 is later than the date 1000, which is what makes the message edited. The
  // state READ is expected to come out as SENT.
  const message = messageFromApi(container({ modifyDate: 1001, reactions: [api.MessageReaction({ code: '👍', users: [1, 2] })] }), true)
  expect(message).toMatchObject({
    sortDate: 1000,
    messageState: 'SENT',
    isEdited: true,
    archived: true,
    content: { kind: 'text', text: 'Hello' },
  })
  expect(messageFromApi(container({ state: undefined }), false).messageState).toBe('UNKNOWN')
})

test.each([
  ['receiver-id', api.LongValue({ value: 12n }), { receiverUserId: 12 }],
  ['receiver-id', api.LongValue({ value: 0n }), { receiverUserId: undefined }],
  ['is-public', api.BoolValue({ value: true }), { forcePublic: true }],
  ['is-public', api.BoolValue({ value: false }), { forcePublic: undefined }],
  ['is-public', api.LongValue({ value: 1n }), { forcePublic: undefined }],
])('its settings say for whom it is: %s %o', (key, value, flags) => {
  // A zero id, a false flag and a value of the wrong type all end as undefined, the same as no
  // setting at all.
  expect(messageFromApi(container({ ext: ext(key, value) }), false)).toMatchObject(flags)
})

test('a quote tells an answer, a forward and a removed message apart, also when stored', () => {
  // The exclamation mark holds because a message id always comes with a peer here; an id without a
  // peer would give no quote.
  const quoted = (more: Partial<api.QuotedMessage>) =>
    quoteFromApi(api.QuotedMessage({ senderUserId: 3, senderName: 'Ann', messageDate: 5, ...more }))!
  const peer = api.Peer({ type: 'PRIVATE', id: 3 })
  // The three differ by what is left out: the forward lacks the content, the removed one lacks the
  // message id as well.
  const answer = quoted({ messageId: 8n, peer, quotedMessageContent: api.TextMessage({ text: 'Quoted' }) })
  const forward = quoted({ messageId: 8n, peer })
  const removed = quoted({})
  expect([answer, forward, removed].map(isForward)).toEqual([false, true, false])
  expect(removed).toEqual(removedQuote)
  for (const one of [answer, forward, removed]) expect(decodeQuote(encodeQuote(one))).toEqual(one)
})

test('a stored message comes back as it was', () => {
  // sortDate differs from date on purpose: if it were lost, makeMessage would fill in 1000 and the
  // comparison would fail.
  const message = makeMessage({
    rid: -5n,
    date: 1000,
    sortDate: 2000,
    senderId: 4,
    messageState: 'PENDING',
    content: createTextContent('Hello', '**Hello**', [7]),
    reactions: [{ code: '👍', users: [1] }],
    quote,
    parentId: 6n,
    forcePublic: true,
    ext: ext('a', api.StringValue({ text: 'b' })),
  })
  expect(decodeMessage(encodeMessage(message))).toEqual(message)
})

test('an edit counts up in the message and in its content', () => {
  const first = makeMessage({ rid: 1n, date: 1, senderId: 1, messageState: 'SENT', content: createTextContent('a') })
  // Both new contents are fresh, so the 2 can only come from counting on from the content that was
  // replaced: 0, 1, 2.
  const edited = replaceContent(replaceContent(first, createTextContent('b'), true), createTextContent('c'), true)
  expect(edited).toMatchObject({ contentIndex: 2, isEdited: true, content: { text: 'c', updatedCounter: 2 } })
})

test('its JSON text carries the message of the service, from which the interface draws it', () => {
  const item = contentFromApi(api.JsonMessage({ rawJson: '{"dataType":"note","data":{"text":"Hi"}}' }))
  // Taking the content from the quote turns it into a forward, which the JSON has to say.
  const message = { ...messageFromApi(container(), false), content: item, quote: { ...quote, content: undefined } }
  const text = messageJson(message)
  // Looks at the raw text, where the digits of the rid can be compared before any parser touches
  // them.
  expect(text).toContain('"rid":9007199254740993,')
  expect(parseJson(text)).toMatchObject({
    messageState: 'SENT',
    content: {
      contentDescription: 'Hi',
      contentType: 'note',
      updatedCounter: 0,
      contentContainer: { message: { header: 4, rawJson: '{"dataType":"note","data":{"text":"Hi"}}', compress: null } },
    },
    quote: { rid: 8, removed: false, forward: true, content: null },
    quoteId: 8,
    sent: true,
    onServer: true,
    seen: false,
    jsonType: 'note',
    views: null,
  })
})
