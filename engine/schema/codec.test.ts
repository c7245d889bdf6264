/*
 * Checks the codec against bytes worked out by hand, then the loaded catalogue of real records,
 * its JSON and its log lines. Small local records cover field kinds, unknown data, damaged input,
 * limits and nesting; records from the index show that the declarations work together. Hex strings
 * stand for wire bytes, and `unhex` drops spaces so that fields can be set apart. The nesting test
 * also depends on state that the codec shares between calls, namely its depth counter.
 */
import { describe, expect, it } from 'vitest'
import {
  BinaryOutput,
  CodecException,
  catalogue,
  DocumentMessage,
  decode,
  encode,
  InviteUrl,
  LoadHistory,
  logLine,
  MessageContentUnion,
  OutPeer,
  parseRpcByHeader,
  parseUpdateByHeader,
  SearchConditionUnion,
  SendMessage,
  SignUp,
  TextMessage,
  toJson,
} from '.'
import { bool, bytes, f64, i32, i64, list, ms, of, str, struct, union, update, wireEnum } from './codec'

const hex = (data: Uint8Array) => Buffer.from(data).toString('hex')
const unhex = (text: string) => new Uint8Array(Buffer.from(text.replace(/ /g, ''), 'hex'))

const Colour = wireEnum({ RED: 1, BLUE: 2 })
/**
 * Keeps unknown fields while `Other` drops them, so the two show both behaviours.
 */
const Inner = struct('Inner', { name: str(1) }, 'keep')
const Other = struct('Other', { n: i32(1) })
const Either = union(() => ({ 3: Inner, 4: Other }))
/**
 * `late` has the highest number but is declared first, which pins down that the writer follows the
 * order of declaration: the output begins with tag 20 × 8 + 0 = 160, or `a001`.
 */
const All = struct(
  'All',
  {
    late: i32(20),
    int: i32(1),
    long: i64(2),
    time: ms(3),
    flag: bool(4),
    ratio: f64(5),
    text: str(6),
    data: bytes(7),
    colour: of(8, Colour),
    inner: of(9, Inner),
    either: of(10, Either),
    maybe: of(11, Colour).opt,
    numbers: list(i32(12)),
    inners: list(of(13, Inner)),
  },
  'keep',
)
/**
 * `maybe` is left out and must leave no trace in the bytes. The union wraps its member twice: `52
 * 07` opens the envelope, `08 04` names `Other`, and `12 03 08 ac 02` holds n = 300.
 */
const sample = All({
  late: 1,
  int: -1,
  long: -9223372036854775808n,
  time: 1_700_000_000_000,
  flag: true,
  ratio: 1.5,
  text: 'سلام 😀',
  data: new Uint8Array([1, 2]),
  colour: 'BLUE',
  inner: Inner({ name: 'a' }),
  either: Other({ n: 300 }),
  numbers: [1, 200],
  inners: [Inner({ name: '' })],
})
// Written by hand from the rules of the encoding.
const sampleBytes =
  'a00101' +
  '08ffffffffffffffffff01' +
  '1080808080808080808001' +
  '1880d095ffbc31' +
  '2001' +
  '293ff8000000000000' +
  '320dd8b3d984d8a7d98520f09f9880' +
  '3a020102' +
  '4002' +
  '4a030a0161' +
  '52070804120308ac02' +
  '6001' +
  '60c801' +
  '6a020a00'

describe('records', () => {
  it('writes and reads every kind of field', () => {
    expect(hex(encode(All, sample))).toBe(sampleBytes)
    expect(decode(All, unhex(sampleBytes))).toEqual(sample)
  })

  it('reads fields in any order and keeps what it does not know, members of unions included', () => {
    const newer = `${sampleBytes}f80605f10700000000000000ff` // field 111 = 5; field 126 = 255 in eight bytes
    const read = decode(All, unhex(newer))
    // The spread copies symbol keys too, so the unknown fields survive a changed copy and follow
    // the record's own. Values are kept but not their wire form: 255 arrived in eight bytes under
    // `f107` and leaves as a varint under `f007`.
    expect(hex(encode(All, { ...read, int: 5 }))).toBe(`${sampleBytes.replace('08ffffffffffffffffff01', '0805')}f80605f007ff01`)
    expect(decode(Other, unhex('0801 1005'))).toEqual(Other({ n: 1 }))
    const Holder = struct('Holder', { either: of(1, Either) })
    const unknownMember = '0a0708631203010203'
    const held = decode(Holder, unhex(unknownMember))
    // Header 99 is neither 3 nor 4, so number and body are kept raw, which lets the envelope be
    // written back unchanged.
    expect(held.either).toEqual({ $: 'Unsupported', header: 99, body: new Uint8Array([1, 2, 3]) })
    expect(hex(encode(Holder, held))).toBe(unknownMember)
    // Number 0 can't be written back; a large number comes back as it was.
    expect(hex(encode(Inner, decode(Inner, unhex('0a00 0007 88802005'))))).toBe('0a0088802005')
  })

  it('reads an unknown enum number as unsupported, and 0 in an optional field as unset', () => {
    const S = struct('S', { a: of(1, Colour), b: of(2, Colour).opt })
    // `0809` gives `a` the unknown number 9, and `1000` gives the optional `b` a zero, which
    // counts as unset.
    const read = decode(S, unhex('0809 1000'))
    expect(read).toEqual(S({ a: 'UNSUPPORTED_VALUE' }))
    // The 9 is gone after reading; what goes back is -1, a varint of ten bytes.
    expect(hex(encode(S, read))).toBe('08ffffffffffffffffff01')
  })

  // The length of 2^32 has only zeros in its lower 32 bits, so a reader that looked at that half
  // alone would take it for an empty text.
  it.each([
    ['a required field is missing', '', 'Unable to find field #1'],
    ['a single field occurs twice', '0a0161 0a0162', 'twice'],
    ['text behind the end', '0a05 61', 'Too many'],
    ['a varint that never ends', '0affffffffffffffffffff01', ''],
    ['a length of 2^32 and more', '0a8080808010', 'more than 2 MB'],
    ['a negative length', '0affffffffffffffffff01', 'more than 2 MB'],
    ['an unknown wire type', '0b', 'Wire Type #3'],
    ['a number in place of text', '0801', 'Expected type'],
    ['a byte that begins no character', '0a0180', 'UTF8'],
    ['a cut character', '0a01d8', 'UTF8'],
  ])('refuses %s', (_, data, message) => {
    const Strict = struct('Strict', { name: str(1) })
    const read = () => decode(Strict, unhex(data))
    expect(read).toThrow(CodecException)
    expect(read).toThrow(message)
  })

  it('refuses numbers that do not fit, packed lists, and values over the limit', () => {
    const S = struct('S', { n: list(i32(1)), t: str(2).opt })
    // The varint is 2^32 - 1. It has to be refused rather than wrapped round to -1.
    expect(() => decode(S, unhex('08ffffffff0f'))).toThrow('Too big value')
    expect(() => decode(S, unhex('0a020102'))).toThrow(CodecException)
    for (const n of [1.5, 2 ** 31, Number.NaN]) expect(() => encode(S, S({ n: [n] }))).toThrow(CodecException)
    // One character more than 2 MB, which is 2,097,152 bytes.
    expect(() => encode(S, S({ t: 'x'.repeat(2_097_153) }))).toThrow(CodecException)
  })

  it('ends any depth in one exception', () => {
    // A search condition may hold further ones.
    const nested = (levels: number) => {
      // Built from the inside out, beginning with member 4 and an empty body. Each turn makes the
      // data field 1 of a new member 3, so one level gives `08 03 12 06 0a 04 08 04 12 00`.
      let data = unhex('0804 1200')
      while (levels-- > 0) {
        const inner = new BinaryOutput()
        inner.varint(10, 0)
        inner.writeLengthPrefixedBytes(data)
        const output = new BinaryOutput()
        output.writeBytes(unhex('080312'))
        output.writeLengthPrefixedBytes(inner.toByteArray())
        data = output.toByteArray() as typeof data
      }
      // The outermost condition becomes field 1 of `And`; tag 10 is number 1 with wire type 2.
      const output = new BinaryOutput()
      output.varint(10, 0)
      output.writeLengthPrefixedBytes(data)
      return output.toByteArray()
    }
    const And = struct('And', { query: of(1, SearchConditionUnion) })
    expect(decode(And, nested(20)).query.$).toBe('SearchAndCondition')
    // The codec stops at a depth of 64. With 2,000 levels it must still end in its own exception
    // and not in an overflow of the call stack.
    for (const levels of [100, 2_000]) expect(() => decode(And, nested(levels))).toThrow(CodecException)
    // The same read again, because the depth counter is shared by the whole module: a failed read
    // that didn't count back down would make this one fail.
    expect(decode(And, nested(20)).query.$).toBe('SearchAndCondition')
  })

  it('lets half an emoji through, in short texts and long ones', () => {
    // The usual platform tools change such texts: TextEncoder replaces a lone surrogate, and
    // TextDecoder by default drops a leading U+FEFF.
    for (const text of ['\ud83d', `${'x'.repeat(100)}\ud83d`, '\ufeffa', `\ufeff${'b'.repeat(100)}`]) {
      expect(decode(Inner, encode(Inner, Inner({ name: text }))).name).toBe(text)
    }
  })
})

describe('the catalogue', () => {
  it('finds records by header, in two spaces', () => {
    expect(parseRpcByHeader(55, unhex('0a060801100518001864')).type.name).toBe('MessageReceived')
    // `updateDate` isn't in the bytes; the 0 is the first value that `update` gives to every
    // record it makes.
    expect(parseUpdateByHeader(46, unhex('0a0408011005')).value).toMatchObject({ $: 'MessageDelete', updateDate: 0 })
    expect(() => parseRpcByHeader(9999, new Uint8Array())).toThrow(CodecException)
    // Header 55 is taken among the updates as well as among the requests. The clash is found
    // before anything is entered, so the counts below stay right.
    expect(() => update(55, 'Second', {})).toThrow('55')
  })

  // A request with an answer of its own counts twice on the request side. Adding or removing a
  // record means changing these numbers.
  it('holds 345 and 109 of them, every one of which can be planned', () => {
    expect(catalogue().requestSide.length).toBe(345)
    expect(catalogue().updateSide.length).toBe(109)
    // Reading `fields` does the work here: it makes the plan, which resolves types declared later
    // and throws if two fields share a number.
    for (const type of [...catalogue().requestSide, ...catalogue().updateSide]) expect(type.fields.length).toBeGreaterThanOrEqual(0)
  })

  it('prints JSON with all digits and a log line without secrets', () => {
    const document = DocumentMessage({
      fileId: 9223372036854775807n,
      accessHash: 3n,
      fileSize: 10,
      name: 'a\u200b"',
      mimeType: 'text/plain',
    })
    const json = toJson(SendMessage, SendMessage({ peer: OutPeer({ type: 'GROUP', id: 7, accessHash: 5n }), rid: 9n, message: document }))
    // This is 2^63 - 1, far above 2^53, so a detour through a number would alter the last digits.
    expect(json).toContain('"fileId":9223372036854775807')
    expect(json).toContain('"name":"a\\u200B\\""')
    expect(json).toContain('"header":3,"unmappedObjects":null}')
    const line = logLine(
      SendMessage,
      SendMessage({ peer: OutPeer({ type: 'GROUP', id: 7, accessHash: 5n }), rid: 9n, message: TextMessage({ text: 'secret' }) }),
    )
    // `id=7}` closes the peer at once, which shows that its access hash was left out.
    expect(line).toMatch(/^rpc SendMessage\{peer=struct OutPeer\{type=GROUP, id=7\}, rid=9/)
    expect(line).not.toContain('secret')
    expect(logLine(LoadHistory.answer, LoadHistory.answer({}))).toBe('tuple LoadHistory{}')
    expect(logLine(InviteUrl, InviteUrl({ url: 'https://example.org/join/secret' }))).toBe('response InviteUrl{}')
    expect(logLine(SignUp, SignUp({ transactionHash: 'secret', name: 'a' }))).toBe(
      'rpc SignUp{name=a, sex=null, password=null, surname=null}',
    )
    expect(MessageContentUnion.form.is).toBe('union')
  })
})

it('a date after the last day of all calendars is read as that day', () => {
  const Moment = struct('Moment', { at: ms(1) })
  // A second record of the same name writes the raw 64 bits under number 1, which `ms` then reads.
  // Without the clamp, Date would be invalid and getTime would give NaN; 5 passes unchanged.
  const read = (at: bigint) => new Date(decode(Moment, encode(struct('Moment', { at: i64(1) }), { $: 'Moment', at })).at).getTime()
  expect([2n ** 63n - 1n, -(2n ** 63n), 5n].map(read)).toEqual([8.64e15, -8.64e15, 5])
})
