/*
 * Measures reading and writing a page of 200 messages under three schemas: the full message, one
 * that knows only two of its fields, and one whose content is a union. The pages and their bytes
 * are made once, outside the timing. The full page's bytes are also read with the smaller schema,
 * which works because the field numbers agree.
 */
import { decode, encode, type Field, i32, i64, list, ms, of, str, struct, type Type, union } from '../../engine/schema'
import { milliseconds, type Row } from './row'

// A page of 200 messages as the history brings it: peers, dates, texts in Persian and English, some with a quote.
const Peer = struct('Peer', { type: i32(1), id: i32(2) })
const Text = struct('Text', { text: str(1), mentions: list(i32(2)) })
const Quote = struct('Quote', { id: i64(1), uid: i32(2), text: of(3, Text) })
const Message = struct('Message', {
  rid: i64(1),
  uid: i32(2),
  date: ms(3),
  state: i32(4),
  peer: of(5, Peer),
  content: of(6, Text),
  quote: of(7, Quote).opt,
})
const Content = union(() => ({ 1: Text, 2: Peer }))
const UnionMessage = struct('UnionMessage', { rid: i64(1), uid: i32(2), content: of(3, Content) })
/**
 * Knows only fields 1 and 2 of a Message, so the date, state, peer, content and any quote are the
 * unknown fields that reading has to keep.
 */
const KeepingMessage = struct('KeepingMessage', { rid: i64(1), uid: i32(2) }, 'keep')
const page = <V>(message: Type<V>) => struct('Page', { messages: list(of(1, message) as Field<V>) })
const Page = page(Message)
const KeepingPage = page(KeepingMessage)
const UnionPage = page(UnionMessage)

const texts = [
  'سلام، جلسه فردا ساعت ده است؟',
  'See you tomorrow at ten 👍',
  'فایل گزارش را فرستادم. لطفاً تا ظهر نگاه کنید و نظرتان را بنویسید.',
  'ok',
]
/**
 * The remainders mix the shapes: every fifth message has a quote and every tenth has mentions.
 * Message 5 has the second text three times, a quote and no mentions.
 */
const messages = Array.from({ length: 200 }, (_, i) =>
  Message({
    rid: 5_893_274_982_374_982n + BigInt(i),
    uid: 1_000_000 + i,
    date: 1_700_000_000_000 + i,
    state: 2,
    peer: Peer({ type: 2, id: 77 }),
    content: Text({ text: texts[i % 4]!.repeat(1 + (i % 3)), mentions: i % 10 ? [] : [5, 6] }),
    quote: i % 5 ? undefined : Quote({ id: 12_345n, uid: 9, text: Text({ text: texts[1]! }) }),
  }),
)

function time(work: () => unknown): number {
  // These calls aren't counted; they let the engine optimise the work first.
  for (let i = 0; i < 300; i++) work()
  const runs = Array.from({ length: 15 }, () => {
    const start = performance.now()
    for (let i = 0; i < 40; i++) work()
    return (performance.now() - start) / 40
  }).sort((a, b) => a - b)
  // The middle of 15 sorted averages, so a few runs disturbed by garbage collection hardly move
  // the result.
  return runs[7]!
}

export async function rows(): Promise<Row[]> {
  const value = Page({ messages })
  const data = encode(Page, value)
  const unions = UnionPage({ messages: messages.map(({ rid, uid, content }) => UnionMessage({ rid, uid, content })) })
  const unionData = encode(UnionPage, unions)
  const row = (name: string, work: () => unknown): Row => ({ name, value: milliseconds(time(work)) })
  return [
    row('read a page of 200 messages', () => decode(Page, data)),
    row('write a page of 200 messages', () => encode(Page, value)),
    row('read it with unknown fields kept', () => decode(KeepingPage, data)),
    row('read a page of unions', () => decode(UnionPage, unionData)),
    row('write a page of unions', () => encode(UnionPage, unions)),
  ]
}
