// Bytes in and out: the cursor and the growing buffer under every record, package and stored value.
// All fixed widths are big-endian.

/** The one failure for everything that damaged, hostile or over-long bytes can cause. */
export class CodecException extends Error {
  override name = 'CodecException'
}

export const MAX_VALUE_BYTES = 2_097_152
export const MAX_VALUES = 1_048_576

const fail = (message?: string): never => {
  throw new CodecException(message)
}

// Two 32-bit halves and a 64-bit integer over the same memory: the quickest way between them.
const halves = new Int32Array(2)
const whole = new BigInt64Array(halves.buffer)
const [LOW, HIGH] = new Uint8Array(new Uint16Array([1]).buffer)[0] === 1 ? [0, 1] : [1, 0]

export class BinaryInput {
  position: number
  end: number
  /** Halves of the number read last, as signed 32-bit values. */
  low = 0
  high = 0

  constructor(
    readonly data: Uint8Array,
    offset = 0,
    length = data.length - offset,
  ) {
    if (offset < 0) fail("Offset can't be negative")
    if (length < 0) fail("Length can't be negative")
    if (offset + length > data.length) fail(`Inconsistent lengths, total: ${data.length}, offset: ${offset}, len: ${length}`)
    this.position = offset
    this.end = offset + length
  }

  get remaining(): number {
    return this.end - this.position
  }

  /** Reads a varint of at most ten bytes into `low` and `high`. */
  varint(): void {
    const { data, end } = this
    let at = this.position
    let byte = at < end ? data[at++]! : fail()
    let low = byte & 0x7f
    let high = 0
    if (byte > 0x7f) {
      let shift = 7
      do {
        byte = at < end && shift < 70 ? data[at++]! : fail()
        const bits = byte & 0x7f
        if (shift < 28) low |= bits << shift
        else if (shift === 28) {
          low |= bits << 28
          high = bits >>> 4
        } else high |= bits << (shift - 32)
        shift += 7
      } while (byte > 0x7f)
    }
    this.position = at
    this.low = low
    this.high = high
  }

  fixed32(): number {
    const at = this.position
    if (at + 4 > this.end) fail()
    this.position = at + 4
    const { data } = this
    return (data[at]! << 24) | (data[at + 1]! << 16) | (data[at + 2]! << 8) | data[at + 3]!
  }

  /** Reads eight bytes into `low` and `high`. */
  fixed64(): void {
    if (this.position + 8 > this.end) fail()
    this.high = this.fixed32()
    this.low = this.fixed32()
  }

  /** Reads a number of the given wire type into `low` and `high`. */
  number(wire: number): void {
    if (wire === 0) this.varint()
    else if (wire === 1) this.fixed64()
    else if (wire === 5) {
      this.low = this.fixed32()
      this.high = 0
    } else fail(`Unknown Wire Type #${wire}`)
  }

  /** The number read last as a 64-bit integer. */
  toBigInt(): bigint {
    if (this.high === 0 && this.low >= 0) return BigInt(this.low)
    halves[LOW!] = this.low
    halves[HIGH!] = this.high
    return whole[0]!
  }

  /** The number read last, held within the safe integers. */
  toNumber(): number {
    const value = this.high * 4_294_967_296 + (this.low >>> 0)
    return Math.max(Number.MIN_SAFE_INTEGER, Math.min(Number.MAX_SAFE_INTEGER, value))
  }

  /** The number read last as a 32-bit integer. */
  toInt32(): number {
    if (this.high !== this.low >> 31) fail(this.high < 0 ? 'Too small value' : 'Too big value')
    return this.low
  }

  /** A varint that says how many bytes follow; they are there when this returns. */
  length(): number {
    this.varint()
    const length = this.low
    if (this.high !== 0 || length < 0 || length > MAX_VALUE_BYTES) fail('Unable to read more than 2 MB')
    if (this.position + length > this.end) fail(`Too many to read, max len: ${this.end}, required len: ${this.position + length}`)
    return length
  }

  readVarint(): bigint {
    this.varint()
    return this.toBigInt()
  }

  readByte(): number {
    return this.position < this.end ? this.data[this.position++]! : fail()
  }

  readInt32(): number {
    return this.fixed32()
  }

  readUInt32(): number {
    return this.fixed32() >>> 0
  }

  readInt64(): bigint {
    this.fixed64()
    return this.toBigInt()
  }

  readBytes(count: number): Uint8Array {
    if (count < 0) fail("Count can't be negative")
    if (count > MAX_VALUE_BYTES) fail('Unable to read more than 2 MB')
    const from = this.position
    if (from + count > this.end) fail(`Too many to read, max len: ${this.end}, required len: ${from + count}`)
    this.position = from + count
    return this.data.slice(from, from + count)
  }

  readLengthPrefixedBytes(): Uint8Array {
    return this.readBytes(this.length())
  }

  readString(): string {
    const length = this.length()
    const from = this.position
    this.position = from + length
    return decodeText(this.data, from, from + length)
  }

  readLongArray(): bigint[] {
    this.varint()
    const count = this.low
    if (this.high !== 0 || count < 0 || count > MAX_VALUES || count * 8 > this.remaining) fail()
    return Array.from({ length: count }, () => this.readInt64())
  }
}

export class BinaryOutput {
  private data: Uint8Array
  private size = 0

  constructor(capacity = 64) {
    this.data = new Uint8Array(capacity)
  }

  get length(): number {
    return this.size
  }

  private room(count: number): Uint8Array {
    const need = this.size + count
    if (need > this.data.length) {
      let capacity = this.data.length * 2
      while (capacity < need) capacity *= 2
      const grown = new Uint8Array(capacity)
      grown.set(this.data.subarray(0, this.size))
      this.data = grown
    }
    return this.data
  }

  /** A varint from the two halves of an unsigned 64-bit value. */
  varint(low: number, high: number): void {
    const data = this.room(10)
    let at = this.size
    while (high !== 0 || low >>> 0 > 0x7f) {
      data[at++] = (low & 0x7f) | 0x80
      low = (low >>> 7) | (high << 25)
      high >>>= 7
    }
    data[at++] = low
    this.size = at
  }

  writeInt(value: number): void {
    if ((value | 0) !== value) fail(`Not a 32-bit integer: ${value}`)
    this.varint(value, value >> 31)
  }

  writeLong(value: bigint): void {
    whole[0] = value
    if (whole[0] !== value) fail(`Not a 64-bit integer: ${value}`)
    this.varint(halves[LOW!]!, halves[HIGH!]!)
  }

  /** A whole number of up to 53 bits as a 64-bit varint. */
  writeSafe(value: number): void {
    if (!Number.isSafeInteger(value)) fail(`Not a safe integer: ${value}`)
    this.varint(value | 0, Math.floor(value / 4_294_967_296) | 0)
  }

  writeVarint(value: bigint | number): void {
    if (typeof value === 'number') this.writeSafe(value)
    else this.writeLong(value)
  }

  writeByte(value: number): void {
    if (value < 0) fail("Value can't be negative")
    if (value > 255) fail("Value can't be more than 255")
    this.room(1)[this.size++] = value
  }

  writeInt32(value: number): void {
    const data = this.room(4)
    const at = this.size
    data[at] = value >>> 24
    data[at + 1] = value >>> 16
    data[at + 2] = value >>> 8
    data[at + 3] = value
    this.size = at + 4
  }

  writeInt64(value: bigint): void {
    whole[0] = value
    const low = halves[LOW!]!
    this.writeInt32(halves[HIGH!]!)
    this.writeInt32(low)
  }

  writeBytes(bytes: Uint8Array): void {
    if (bytes.length > MAX_VALUE_BYTES) fail('Unable to write more than 2 MB')
    this.room(bytes.length).set(bytes, this.size)
    this.size += bytes.length
  }

  writeLengthPrefixedBytes(bytes: Uint8Array): void {
    if (bytes.length > MAX_VALUE_BYTES) fail('Unable to write more than 2 MB')
    this.varint(bytes.length, 0)
    this.writeBytes(bytes)
  }

  writeString(text: string): void {
    // The platform is quicker with longer texts, but would spoil half an emoji.
    if (text.length > 24 && text.length <= MAX_VALUE_BYTES && text.isWellFormed()) {
      const start = this.open()
      const data = this.room(text.length * 3)
      this.size += encoder.encodeInto(text, data.subarray(start)).written
      this.close(start)
      return
    }
    const length = textLength(text)
    if (length > MAX_VALUE_BYTES) fail('Unable to write more than 2 MB')
    this.varint(length, 0)
    const data = this.room(length)
    let at = this.size
    for (let i = 0; i < text.length; i++) {
      let code = text.charCodeAt(i)
      if (code < 0x80) data[at++] = code
      else if (code < 0x800) {
        data[at++] = 0xc0 | (code >> 6)
        data[at++] = 0x80 | (code & 0x3f)
      } else {
        const next = code >= 0xd800 && code < 0xdc00 ? text.charCodeAt(i + 1) : 0
        if (next >= 0xdc00 && next < 0xe000) {
          i++
          code = 0x10000 + ((code - 0xd800) << 10) + (next - 0xdc00)
          data[at++] = 0xf0 | (code >> 18)
          data[at++] = 0x80 | ((code >> 12) & 0x3f)
        } else data[at++] = 0xe0 | (code >> 12)
        data[at++] = 0x80 | ((code >> 6) & 0x3f)
        data[at++] = 0x80 | (code & 0x3f)
      }
    }
    this.size = at
  }

  writeLongArray(values: readonly bigint[]): void {
    if (values.length > MAX_VALUES) fail(`Values can't be more than ${MAX_VALUES}`)
    this.varint(values.length, 0)
    for (const value of values) this.writeInt64(value)
  }

  /** Opens a value whose length is known only once it is written; `close` puts the length in front. */
  open(): number {
    this.room(1)
    return ++this.size
  }

  close(start: number): void {
    const length = this.size - start
    if (length > MAX_VALUE_BYTES) fail('Unable to write more than 2 MB')
    if (length > 0x7f) {
      const extra = length > 0x1fffff ? 3 : length > 0x3fff ? 2 : 1
      this.room(extra).copyWithin(start + extra, start, this.size)
      const end = this.size + extra
      this.size = start - 1
      this.varint(length, 0)
      this.size = end
    } else this.data[start - 1] = length
  }

  /** Ready for the next value. Room for an unusually large one is given back. */
  clear(): void {
    this.size = 0
    if (this.data.length > 1_048_576) this.data = new Uint8Array(4096)
  }

  toByteArray(): Uint8Array {
    return this.data.slice(0, this.size)
  }
}

const encoder = new TextEncoder()

function textLength(text: string): number {
  let length = text.length
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i)
    if (code < 0x80) continue
    length += code < 0x800 ? 1 : 2
    // A pair takes four bytes for its two units, a lone half three.
    if (code >= 0xd800 && code < 0xdc00 && isLowHalf(text.charCodeAt(i + 1))) i++
  }
  return length
}

const isLowHalf = (code: number) => code >= 0xdc00 && code < 0xe000

const strict = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true })

/** Decodes UTF-8. Accepts halves of a cut emoji, which strict decoders refuse: otherwise one of them would make a page of history unreadable. */
export function decodeText(data: Uint8Array, from = 0, to = data.length): string {
  if (to - from > 48) {
    try {
      return strict.decode(data.subarray(from, to))
    } catch {
      // Damaged, or a lone half: the tolerant way below knows which.
    }
  }
  let text = ''
  let at = from
  const more = (): number => {
    const byte = at < to ? data[at++]! : 0
    return (byte & 0xc0) === 0x80 ? byte & 0x3f : fail('Invalid UTF8 sequence')
  }
  while (at < to) {
    const byte = data[at++]!
    if (byte < 0x80) text += String.fromCharCode(byte)
    else if (byte < 0xc0 || byte >= 0xf8) fail('Invalid UTF8 sequence')
    else if (byte < 0xe0) text += String.fromCharCode(((byte & 0x1f) << 6) | more())
    else if (byte < 0xf0) text += String.fromCharCode(((byte & 0x0f) << 12) | (more() << 6) | more())
    else {
      const code = ((byte & 0x07) << 18) | (more() << 12) | (more() << 6) | more()
      text += code > 0x10ffff ? fail('Invalid UTF8 sequence') : String.fromCodePoint(code)
    }
  }
  return text
}

export function encodeText(text: string): Uint8Array {
  return text.isWellFormed() ? encoder.encode(text) : encodeLoosely(text)
}

function encodeLoosely(text: string): Uint8Array {
  const output = new BinaryOutput(text.length * 3 + 5)
  output.writeString(text)
  const input = new BinaryInput(output.toByteArray())
  return input.readLengthPrefixedBytes()
}

export function base64Encode(bytes: Uint8Array): string {
  let text = ''
  for (let at = 0; at < bytes.length; at += 8192) text += String.fromCharCode(...bytes.subarray(at, at + 8192))
  return btoa(text)
}

export function fromBase64(text: string): Uint8Array {
  let raw: string
  try {
    raw = atob(text)
  } catch {
    return fail('Invalid Base64')
  }
  const bytes = new Uint8Array(raw.length)
  for (let i = 0; i < raw.length; i++) bytes[i] = raw.charCodeAt(i)
  return bytes
}
