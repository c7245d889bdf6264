// The block cipher Kuznyechik (RFC 7801) in CBC mode, by lookup tables.
import { substitution } from './substitution'

const coefficients = [148, 32, 133, 16, 194, 192, 1, 251, 1, 192, 194, 16, 133, 32, 148, 1]

const inverseSubstitution = new Uint8Array(256)
substitution.forEach((to, from) => {
  inverseSubstitution[to] = from
})

function multiply(a: number, b: number): number {
  let product = 0
  for (; b > 0; b >>= 1, a = a & 128 ? (a << 1) ^ 0x1c3 : a << 1) if (b & 1) product ^= a
  return product
}

const weigh = (block: number[]) => block.reduce((sum, byte, i) => sum ^ multiply(byte, coefficients[i]!), 0)

function linear(block: number[]): number[] {
  for (let step = 0; step < 16; step++) block = [weigh(block), ...block.slice(0, 15)]
  return block
}

function inverseLinear(block: number[]): number[] {
  for (let step = 0; step < 16; step++) block = [...block.slice(1), weigh([...block.slice(1), block[0]!])]
  return block
}

// For every place in the block and every byte there: what it adds to the next state, substituted and spread over 16 bytes.
function spread(transform: (block: number[]) => number[], substitute: Uint8Array): Uint32Array {
  const table = new Uint8Array(16 * 256 * 16)
  for (let place = 0; place < 16; place++) {
    const column = transform(Array.from({ length: 16 }, (_, i) => (i === place ? 1 : 0)))
    for (let i = 0; i < 16; i++) {
      const products = Uint8Array.from({ length: 256 }, (_, byte) => multiply(byte, column[i]!))
      for (let byte = 0; byte < 256; byte++) table[(place * 256 + byte) * 16 + i] = products[substitute[byte]!]!
    }
  }
  return new Uint32Array(table.buffer)
}

let tables: { forward: Uint32Array; backward: Uint32Array } | undefined
/** Made on first use: some milliseconds and 128 KB. */
export const kuznyechikTables = () => {
  tables ??= { forward: spread(linear, substitution), backward: spread(inverseLinear, inverseSubstitution) }
  return tables
}

/** state := table(state) for one block of four words. */
function step(table: Uint32Array, state: Uint32Array) {
  let [a, b, c, d] = [0, 0, 0, 0]
  for (let place = 0; place < 16; place++) {
    const at = (place * 256 + ((state[place >> 2]! >>> ((place & 3) * 8)) & 255)) * 4
    a ^= table[at]!
    b ^= table[at + 1]!
    c ^= table[at + 2]!
    d ^= table[at + 3]!
  }
  state[0] = a
  state[1] = b
  state[2] = c
  state[3] = d
}

const xor = (target: Uint32Array, other: Uint32Array) => {
  for (let i = 0; i < 4; i++) target[i]! ^= other[i]!
}

export interface RoundKeys {
  /** Ten keys of four words. */
  encrypt: Uint32Array
  /** The same, all but the first passed through the inverse linear step, in the order in which decryption takes them. */
  decrypt: Uint32Array
}

export function roundKeys(key: Uint8Array): RoundKeys {
  if (key.length !== 32) throw new Error('A Kuznyechik key has 32 bytes')
  const { forward, backward } = kuznyechikTables()
  const words = new Uint32Array(new Uint8Array(key).buffer)
  let [left, right] = [words.slice(0, 4), words.slice(4)]
  const encrypt = new Uint32Array(40)
  encrypt.set(words)
  for (let round = 1; round <= 32; round++) {
    const constant = (15 * 256 + inverseSubstitution[round]!) * 4
    const mixed = left.slice()
    xor(mixed, forward.subarray(constant, constant + 4))
    step(forward, mixed)
    xor(mixed, right)
    ;[left, right] = [mixed, left]
    if (round % 8 === 0) {
      encrypt.set(left, round)
      encrypt.set(right, round + 4)
    }
  }
  const decrypt = new Uint32Array(40)
  for (let i = 0; i < 10; i++) {
    const one = encrypt.slice(36 - i * 4, 40 - i * 4)
    if (i < 9) {
      const bytes = new Uint8Array(one.buffer)
      bytes.forEach((byte, at) => {
        bytes[at] = substitution[byte]!
      })
      step(backward, one)
    }
    decrypt.set(one, i * 4)
  }
  return { encrypt, decrypt }
}

// One table step written out: with the loop it takes twice as long.
function rounds(table: Uint32Array, keys: Uint32Array, state: Uint32Array, count: number) {
  let a = state[0]!
  let b = state[1]!
  let c = state[2]!
  let d = state[3]!
  for (let k = 0; k < count * 4; k += 4) {
    a ^= keys[k]!
    b ^= keys[k + 1]!
    c ^= keys[k + 2]!
    d ^= keys[k + 3]!
    const i0 = (a & 255) << 2
    const i1 = 0x400 + ((a >>> 6) & 0x3fc)
    const i2 = 0x800 + ((a >>> 14) & 0x3fc)
    const i3 = 0xc00 + ((a >>> 22) & 0x3fc)
    const i4 = 0x1000 + ((b & 255) << 2)
    const i5 = 0x1400 + ((b >>> 6) & 0x3fc)
    const i6 = 0x1800 + ((b >>> 14) & 0x3fc)
    const i7 = 0x1c00 + ((b >>> 22) & 0x3fc)
    const i8 = 0x2000 + ((c & 255) << 2)
    const i9 = 0x2400 + ((c >>> 6) & 0x3fc)
    const iA = 0x2800 + ((c >>> 14) & 0x3fc)
    const iB = 0x2c00 + ((c >>> 22) & 0x3fc)
    const iC = 0x3000 + ((d & 255) << 2)
    const iD = 0x3400 + ((d >>> 6) & 0x3fc)
    const iE = 0x3800 + ((d >>> 14) & 0x3fc)
    const iF = 0x3c00 + ((d >>> 22) & 0x3fc)
    // biome-ignore format: one word of the state a line
    a = table[i0]! ^ table[i1]! ^ table[i2]! ^ table[i3]! ^ table[i4]! ^ table[i5]! ^ table[i6]! ^ table[i7]! ^ table[i8]! ^ table[i9]! ^ table[iA]! ^ table[iB]! ^ table[iC]! ^ table[iD]! ^ table[iE]! ^ table[iF]!
    // biome-ignore format: one word of the state a line
    b = table[i0 + 1]! ^ table[i1 + 1]! ^ table[i2 + 1]! ^ table[i3 + 1]! ^ table[i4 + 1]! ^ table[i5 + 1]! ^ table[i6 + 1]! ^ table[i7 + 1]! ^ table[i8 + 1]! ^ table[i9 + 1]! ^ table[iA + 1]! ^ table[iB + 1]! ^ table[iC + 1]! ^ table[iD + 1]! ^ table[iE + 1]! ^ table[iF + 1]!
    // biome-ignore format: one word of the state a line
    c = table[i0 + 2]! ^ table[i1 + 2]! ^ table[i2 + 2]! ^ table[i3 + 2]! ^ table[i4 + 2]! ^ table[i5 + 2]! ^ table[i6 + 2]! ^ table[i7 + 2]! ^ table[i8 + 2]! ^ table[i9 + 2]! ^ table[iA + 2]! ^ table[iB + 2]! ^ table[iC + 2]! ^ table[iD + 2]! ^ table[iE + 2]! ^ table[iF + 2]!
    // biome-ignore format: one word of the state a line
    d = table[i0 + 3]! ^ table[i1 + 3]! ^ table[i2 + 3]! ^ table[i3 + 3]! ^ table[i4 + 3]! ^ table[i5 + 3]! ^ table[i6 + 3]! ^ table[i7 + 3]! ^ table[i8 + 3]! ^ table[i9 + 3]! ^ table[iA + 3]! ^ table[iB + 3]! ^ table[iC + 3]! ^ table[iD + 3]! ^ table[iE + 3]! ^ table[iF + 3]!
  }
  state[0] = a
  state[1] = b
  state[2] = c
  state[3] = d
}

/** Both take whole blocks in words (a copy of the caller's bytes) and work in place. */
export function encryptCbc({ encrypt: keys }: RoundKeys, iv: Uint32Array, data: Uint32Array) {
  const { forward } = kuznyechikTables()
  const state = iv.slice()
  for (let at = 0; at < data.length; at += 4) {
    for (let i = 0; i < 4; i++) state[i]! ^= data[at + i]!
    rounds(forward, keys, state, 9)
    for (let i = 0; i < 4; i++) data[at + i] = state[i]! ^= keys[36 + i]!
  }
}

export function decryptCbc({ decrypt: keys }: RoundKeys, iv: Uint32Array, data: Uint32Array) {
  const { backward } = kuznyechikTables()
  const state = new Uint32Array(4)
  const bytes = new Uint8Array(state.buffer)
  const noKey = new Uint32Array(4)
  const previous = iv.slice()
  for (let at = 0; at < data.length; at += 4) {
    // It begins with the inverse linear step alone, so the substitution that the table brings along is undone beforehand.
    for (let i = 0; i < 4; i++) state[i] = data[at + i]!
    for (let i = 0; i < 16; i++) bytes[i] = substitution[bytes[i]!]!
    rounds(backward, noKey, state, 1)
    rounds(backward, keys, state, 8)
    for (let i = 0; i < 4; i++) state[i]! ^= keys[32 + i]!
    for (let i = 0; i < 16; i++) bytes[i] = inverseSubstitution[bytes[i]!]!
    for (let i = 0; i < 4; i++) {
      const ciphertext = data[at + i]!
      data[at + i] = state[i]! ^ keys[36 + i]! ^ previous[i]!
      previous[i] = ciphertext
    }
  }
}
