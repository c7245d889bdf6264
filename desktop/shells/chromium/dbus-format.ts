// The bytes of the desktop's message bus.

export interface Message {
  /**
   * Decides which way a message goes once it is read: only a 'call' gets a reply, and 'answer' and
   * 'error' settle a call of ours.
   */
  type: 'call' | 'answer' | 'error' | 'signal'
  serial: number
  path?: string
  interface?: string
  member?: string
  error?: string
  /**
   * The serial of the call that this message replies to.
   */
  answers?: number
  to?: string
  from?: string
  signature?: string
  /**
   * One value for each type that `signature` lists. Without a signature nothing of it is written,
   * and a message read without one has an empty list here.
   */
  body: unknown[]
}

/**
 * The order counts: the place in the list plus one is the number in the message, so 'answer' is 2.
 */
const TYPES = ['call', 'answer', 'error', 'signal'] as const
// The number and type of each header field.
const FIELDS = {
  path: [1, 'o'],
  interface: [2, 's'],
  member: [3, 's'],
  error: [4, 's'],
  answers: [5, 'u'],
  to: [6, 's'],
  from: [7, 's'],
  signature: [8, 'g'],
} as const
/**
 * The fixed part takes 16 bytes: four single ones, the body's length at 4, the serial at 8 and the
 * length of the fields at 12. `readMessage` relies on these places.
 */
const HEADER = 'yyyyuua(yv)'
/**
 * 134,217,728 bytes, header and body together.
 */
const MOST = 1 << 27

// ---- Types -----------------------------------------------------------------------------------------------------------

interface Type {
  code: string
  /**
   * The item type of an array or the parts of a struct, and empty for all else.
   */
  inner: readonly Type[]
}

/** The types that a signature lists: "a{sv}" is one, "su" are two. */
function parseSignature(signature: string): Type[] {
  let at = 0
  const one = (): Type => {
    const code = signature[at++]
    if (!code || !'ybnqiuxtdsogav({'.includes(code)) throw new Error(`"${signature}" is no signature`)
    if (code === 'a') return { code, inner: [one()] }
    if (code !== '(' && code !== '{') return { code, inner: [] }
    const inner: Type[] = []
    // A missing bracket can't keep this going: past the end of the signature `one` finds no code
    // and throws.
    while (signature[at] !== (code === '(' ? ')' : '}')) inner.push(one())
    at++
    // A dictionary entry is laid out like a struct, so from here on both have the code '('.
    return { code: '(', inner }
  }
  const types: Type[] = []
  while (at < signature.length) types.push(one())
  return types
}

/**
 * What isn't listed aligns to 4, such as 'u', but also 's' and 'a', which begin with a length of
 * four bytes. The length of a signature is a single byte, so 'g' and 'v' may start anywhere.
 */
const SIZES: Record<string, number> = { y: 1, g: 1, v: 1, n: 2, q: 2, x: 8, t: 8, d: 8, '(': 8 }
const alignment = ({ code }: Type) => SIZES[code] ?? 4

// ---- Values: structs, dictionary entries and arrays are arrays, a variant is [signature, value] ---------------------------

class Writer {
  bytes = Buffer.alloc(256)
  at = 0

  private room(size: number): number {
    const from = this.at
    this.at += size
    // Grows to twice the need. The new bytes are zeros, which the padding and the end of each text
    // rely on.
    if (this.at > this.bytes.length) this.bytes = Buffer.concat([this.bytes], this.at * 2)
    return from
  }

  private put(size: number, write: (bytes: Buffer, at: number) => unknown): void {
    const at = this.room(size) // may move the bytes
    write(this.bytes, at)
  }

  pad(step: number): void {
    // The outer remainder makes a full step none: with a step of 8, position 13 skips 3 bytes and
    // position 16 skips 0.
    this.room((step - (this.at % step)) % step)
  }

  all(signature: string, values: readonly unknown[]): void {
    for (const [index, type] of parseSignature(signature).entries()) this.value(type, values[index])
  }

  value(type: Type, value: unknown): void {
    const { code, inner } = type
    this.pad(alignment(type))
    if (code === 'y') this.put(1, (bytes, at) => bytes.writeUInt8(value as number, at))
    else if (code === 'n') this.put(2, (bytes, at) => bytes.writeInt16LE(value as number, at))
    else if (code === 'q') this.put(2, (bytes, at) => bytes.writeUInt16LE(value as number, at))
    else if (code === 'i') this.put(4, (bytes, at) => bytes.writeInt32LE(value as number, at))
    else if (code === 'u') this.put(4, (bytes, at) => bytes.writeUInt32LE(value as number, at))
    else if (code === 'b') this.put(4, (bytes, at) => bytes.writeUInt32LE(value ? 1 : 0, at))
    else if (code === 'x') this.put(8, (bytes, at) => bytes.writeBigInt64LE(value as bigint, at))
    else if (code === 't') this.put(8, (bytes, at) => bytes.writeBigUInt64LE(value as bigint, at))
    else if (code === 'd') this.put(8, (bytes, at) => bytes.writeDoubleLE(value as number, at))
    else if (code === 'g') this.text(value as string, 1)
    else if (code === 's' || code === 'o') this.text(value as string, 4)
    else if (code === 'v') {
      const [signature, held] = value as [string, unknown]
      this.text(signature, 1)
      this.value(parseSignature(signature)[0]!, held)
    } else if (code === '(') {
      for (const [index, part] of inner.entries()) this.value(part, (value as unknown[])[index])
    } else {
      // The length is known only after the items, so its place is kept and filled in last. The
      // padding before the first item doesn't count, and is there even when the array is empty:
      // "ax" with one item at 0 has its length at 0 and the item from 8 to 16, so 8 is written.
      const length = this.room(4)
      this.pad(alignment(inner[0]!))
      const from = this.at
      if (value instanceof Uint8Array) this.put(value.length, (bytes, at) => bytes.set(value, at))
      else for (const item of value as unknown[]) this.value(inner[0]!, item)
      // Asks for `this.bytes` anew, since writing the items may have replaced the buffer.
      this.bytes.writeUInt32LE(this.at - from, length)
    }
  }

  private text(text: string, lengthSize: 1 | 4): void {
    const bytes = Buffer.from(text)
    this.put(lengthSize, (all, at) => all.writeUIntLE(bytes.length, at, lengthSize))
    // The extra byte stays zero and closes the text. The length before it leaves that byte out and
    // counts bytes, not letters: "é" has 2.
    this.put(bytes.length + 1, (all, at) => all.set(bytes, at))
  }
}

class Reader {
  at = 0
  private readonly view: DataView
  constructor(
    private readonly bytes: Buffer,
    private readonly isLittle: boolean,
  ) {
    // A Buffer is often a window on larger memory. Without the offset the view would read from the
    // start of that memory.
    this.view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  }

  private step(size: number): number {
    const from = this.at
    this.at += size
    return from
  }

  pad(step: number): void {
    // Positions count from the start of this reader's bytes. That works for header and body alike,
    // because both begin on a multiple of 8 in the message.
    this.at = Math.ceil(this.at / step) * step
  }

  all(signature: string): unknown[] {
    return parseSignature(signature).map((type) => this.value(type))
  }

  value(type: Type): unknown {
    const { code, inner } = type
    this.pad(alignment(type))
    switch (code) {
      case 'y':
        return this.view.getUint8(this.step(1))
      case 'n':
        return this.view.getInt16(this.step(2), this.isLittle)
      case 'q':
        return this.view.getUint16(this.step(2), this.isLittle)
      case 'i':
        return this.view.getInt32(this.step(4), this.isLittle)
      case 'u':
        return this.view.getUint32(this.step(4), this.isLittle)
      case 'b':
        return this.view.getUint32(this.step(4), this.isLittle) === 1
      case 'x':
        return this.view.getBigInt64(this.step(8), this.isLittle)
      case 't':
        return this.view.getBigUint64(this.step(8), this.isLittle)
      case 'd':
        return this.view.getFloat64(this.step(8), this.isLittle)
      case 'g':
        return this.text(this.view.getUint8(this.step(1)))
      case 's':
      case 'o':
        return this.text(this.view.getUint32(this.step(4), this.isLittle))
      case 'v': {
        const signature = this.text(this.view.getUint8(this.step(1)))
        // Keeps the signature beside the value, the same pair that `Writer` takes.
        return [signature, this.value(parseSignature(signature)[0]!)]
      }
      case '(':
        return inner.map((part) => this.value(part))
      default: {
        const length = this.view.getUint32(this.step(4), this.isLittle)
        this.pad(alignment(inner[0]!))
        // Counted from after the padding, as the length is when written.
        const end = this.at + length
        // A view and no copy: it shares its memory with the bytes that were read.
        if (inner[0]!.code === 'y') return this.bytes.subarray(this.step(length), end)
        const items: unknown[] = []
        while (this.at < end) items.push(this.value(inner[0]!))
        return items
      }
    }
  }

  private text(length: number): string {
    // Steps over the closing zero as well, but keeps it out of the text.
    const from = this.step(length + 1)
    return this.bytes.toString('utf8', from, from + length)
  }
}

export function writeMessage(message: Message): Buffer {
  // Written before the header, which has to hold the body's length.
  const body = new Writer()
  if (message.signature) body.all(message.signature, message.body)
  const fields = Object.entries(FIELDS).flatMap(([name, [code, type]]) => {
    const value = message[name as keyof typeof FIELDS]
    // Each field is a struct of its number and a variant, hence the nested pairs. One that is
    // undefined is left out altogether.
    return value === undefined ? [] : [[code, [type, value]]]
  })
  const head = new Writer()
  head.all(HEADER, ['l'.charCodeAt(0), TYPES.indexOf(message.type) + 1, 0, 1, body.at, message.serial, fields])
  // The body must start on a multiple of 8. Neither length counts this padding, so the reader
  // works it out again.
  head.pad(8)
  return Buffer.concat([head.bytes.subarray(0, head.at), body.bytes.subarray(0, body.at)])
}

/** The first message of what has arrived, and its length; undefined while a part of it is missing. */
export function readMessage(bytes: Buffer): { message: Message; length: number } | undefined {
  // Both lengths lie within the first 16 bytes, so nothing can be measured sooner.
  if (bytes.length < 16) return undefined
  const isLittle = bytes[0] === 'l'.charCodeAt(0)
  const sizeAt = (at: number) => (isLittle ? bytes.readUInt32LE(at) : bytes.readUInt32BE(at))
  // With 109 bytes of fields the header ends at 125 and the body starts at 128.
  const bodyAt = Math.ceil((16 + sizeAt(12)) / 8) * 8
  const length = bodyAt + sizeAt(4)
  // Checked before waiting for the rest, so that a huge length fails at once instead of gathering
  // bytes.
  if (length > MOST) throw new Error('A message of the bus is too long')
  if (bytes.length < length) return undefined
  const [, type, , , , serial, fields] = new Reader(bytes.subarray(0, bodyAt), isLittle).all(HEADER)
  // A type outside of the list is taken for a signal, which is never replied to.
  const message: Message = { type: TYPES[(type as number) - 1] ?? 'signal', serial: serial as number, body: [] }
  for (const [code, [, value]] of fields as [number, [string, unknown]][]) {
    const name = Object.keys(FIELDS).find((field) => FIELDS[field as keyof typeof FIELDS][0] === code)
    // Fields with a number that `FIELDS` lacks are passed over.
    if (name) Object.assign(message, { [name]: value })
  }
  if (message.signature) message.body = new Reader(bytes.subarray(bodyAt, length), isLittle).all(message.signature)
  return { message, length }
}
