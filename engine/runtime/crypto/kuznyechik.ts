// The block cipher Kuznyechik (RFC 7801) in CBC mode, by lookup tables.
import { machineCode, PLACES, wordsAt } from './machine-code'
import { substitution } from './substitution'

const coefficients = [148, 32, 133, 16, 194, 192, 1, 251, 1, 192, 194, 16, 133, 32, 148, 1]

const inverseSubstitution = new Uint8Array(256)
substitution.forEach((to, from) => {
  inverseSubstitution[to] = from
})

/** Everything times `factor`, in the field of 256 elements that the cipher works in. */
function multiples(factor: number): Uint8Array {
  const products = new Uint8Array(256)
  for (let n = 1; n < 256; n++) {
    const half = products[n >> 1]!
    products[n] = (half & 128 ? (half << 1) ^ 0x1c3 : half << 1) ^ (n & 1 ? factor : 0)
  }
  return products
}

const weights = coefficients.map(multiples)
const weigh = (block: number[]) => block.reduce((sum, byte, i) => sum ^ weights[i]![byte]!, 0)

function linear(block: number[]): number[] {
  for (let step = 0; step < 16; step++) block = [weigh(block), ...block.slice(0, 15)]
  return block
}

function inverseLinear(block: number[]): number[] {
  for (let step = 0; step < 16; step++) block = [...block.slice(1), weigh([...block.slice(1), block[0]!])]
  return block
}

/**
 * A table with an entry for every byte at every place of the block: its substitution, passed through the linear step.
 * All sixteen entries of a block together are its next state.
 */
function fillTable(place: number, linearStep: (block: number[]) => number[], substitute: (byte: number) => number): Uint32Array {
  const words = wordsAt(place, 16 * 256 * 4)
  const table = new Uint8Array(words.buffer, place, words.byteLength)
  for (let at = 0; at < 16; at++) {
    const column = linearStep(Array.from({ length: 16 }, (_, i) => (i === at ? 1 : 0)))
    for (let i = 0; i < 16; i++) {
      const products = multiples(column[i]!)
      for (let byte = 0; byte < 256; byte++) table[(at * 256 + byte) * 16 + i] = products[substitute(byte)]!
    }
  }
  return words
}

function fillTables() {
  const [forward, first, middle, last] = PLACES.rounds
  return {
    forward: fillTable(forward, linear, (byte) => substitution[byte]!),
    // Decryption begins with the linear step alone and ends with the substitution alone.
    first: fillTable(first, inverseLinear, (byte) => byte),
    middle: fillTable(middle, inverseLinear, (byte) => inverseSubstitution[byte]!),
    last: fillTable(
      last,
      (block) => block,
      (byte) => inverseSubstitution[byte]!,
    ),
  }
}

// Made on first use: it takes some milliseconds.
let filled: ReturnType<typeof fillTables> | undefined
const tables = () => (filled ??= fillTables())

const xor = (target: Uint32Array, other: Uint32Array) => {
  for (let i = 0; i < 4; i++) target[i]! ^= other[i]!
}

export interface RoundKeys {
  /** Ten keys of four words. */
  readonly encrypt: Uint32Array
  /** Eleven, in the order in which decryption takes them, most of them passed through the inverse linear step. */
  readonly decrypt: Uint32Array
}

export function roundKeys(key: Uint8Array): RoundKeys {
  if (key.length !== 32) throw new Error('A Kuznyechik key has 32 bytes')
  const { forward, first } = tables()
  const words = new Uint32Array(new Uint8Array(key).buffer)
  let [left, right] = [words.slice(0, 4), words.slice(4)]
  const encrypt = new Uint32Array(40)
  encrypt.set(words)
  for (let round = 1; round <= 32; round++) {
    const constant = (15 * 256 + inverseSubstitution[round]!) * 4
    const mixed = left.slice()
    rounds(forward, forward.subarray(constant, constant + 4), 0, 1, mixed)
    xor(mixed, right)
    ;[left, right] = [mixed, left]
    if (round % 8 === 0) {
      encrypt.set(left, round)
      encrypt.set(right, round + 4)
    }
  }
  const decrypt = new Uint32Array(44)
  decrypt.set(encrypt.subarray(36, 40))
  for (let i = 2; i < 10; i++) {
    const one = encrypt.slice(40 - i * 4, 44 - i * 4)
    rounds(first, new Uint32Array(4), 0, 1, one)
    decrypt.set(one, i * 4)
  }
  decrypt.set(encrypt.subarray(0, 4), 40)
  return { encrypt, decrypt }
}

// One round adds a key and looks the sum up. Written out: with a loop over the places it takes twice as long.
function rounds(table: Uint32Array, keys: Uint32Array, from: number, count: number, state: Uint32Array) {
  let a = state[0]!
  let b = state[1]!
  let c = state[2]!
  let d = state[3]!
  for (let k = from * 4; k < (from + count) * 4; k += 4) {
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

/** Whole blocks in words, in place. */
export function encryptCbc({ encrypt: keys }: RoundKeys, iv: Uint32Array, data: Uint32Array) {
  const { forward } = tables()
  if (machineCode.compiled) return inMemory(machineCode.compiled.encrypt, keys, iv, data)
  const state = iv.slice()
  for (let at = 0; at < data.length; at += 4) {
    xor(state, data.subarray(at, at + 4))
    rounds(forward, keys, 0, 9, state)
    xor(state, keys.subarray(36))
    data.set(state, at)
  }
}

export function decryptCbc({ decrypt: keys }: RoundKeys, iv: Uint32Array, data: Uint32Array) {
  const { first, middle, last } = tables()
  if (machineCode.compiled) return inMemory(machineCode.compiled.decrypt, keys, iv, data)
  let previous = iv
  for (let at = 0; at < data.length; at += 4) {
    const ciphertext = data.slice(at, at + 4)
    const state = ciphertext.slice()
    rounds(first, keys, 0, 1, state)
    rounds(middle, keys, 1, 8, state)
    rounds(last, keys, 9, 1, state)
    xor(state, keys.subarray(40))
    xor(state, previous)
    data.set(state, at)
    previous = ciphertext
  }
}

/** Machine code sees its own memory only, so the data passes through it in pieces. */
function inMemory(work: (from: number, to: number) => void, keys: Uint32Array, iv: Uint32Array, data: Uint32Array): void {
  const { data: place, dataSize } = PLACES
  wordsAt(PLACES.keys, keys.length).set(keys)
  wordsAt(PLACES.iv, 4).set(iv)
  const room = wordsAt(place, dataSize / 4)
  for (let at = 0; at < data.length; at += room.length) {
    const piece = data.subarray(at, at + room.length)
    room.set(piece)
    work(place, place + piece.byteLength)
    piece.set(room.subarray(0, piece.length))
  }
}
