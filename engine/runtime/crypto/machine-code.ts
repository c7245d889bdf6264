// The inner loops of Kuznyechik and Streebog as WebAssembly, written out by the functions below: two to three times as quick as the
// same in JavaScript, since it has 64- and 128-bit numbers. A page whose content policy forbids it goes on in JavaScript.

import { asError, logWarning } from '../log'

type Code = readonly (number | Code)[]

function unsigned(value: number): number[] {
  const bytes: number[] = []
  for (; value > 127; value >>>= 7) bytes.push((value & 127) | 128)
  return [...bytes, value]
}

function signed(value: number): number[] {
  const bytes: number[] = []
  for (; value < -64 || value > 63; value >>= 7) bytes.push((value & 127) | 128)
  return [...bytes, value & 127]
}

const flat = (code: Code): number[] => (code as readonly unknown[]).flat(Number.POSITIVE_INFINITY) as number[]
const vector = (items: readonly Code[]): Code => [unsigned(items.length), items]
const sized = (code: Code): Code => {
  const bytes = flat(code)
  return [unsigned(bytes.length), bytes]
}
const sections = { types: 1, imports: 2, functions: 3, exports: 7, bodies: 10 }
/** Kinds of imports and exports, and of a memory's limits. */
const [FUNCTION, MEMORY, AT_LEAST] = [0, 2, 0]
const section = (name: keyof typeof sections, code: Code): Code => [sections[name], sized(code)]

const type = { i32: 0x7f, i64: 0x7e, v128: 0x7b, func: 0x60, none: 0x40 }
const { i32: I32, i64: I64, v128: V128 } = type

/** The instructions in use, by the names of the WebAssembly text format. */
const op = {
  loop: 0x03,
  end: 0x0b,
  branchIf: 0x0d,
  call: 0x10,
  localGet: 0x20,
  localSet: 0x21,
  i32Const: 0x41,
  i32LessUnsigned: 0x49,
  i32Add: 0x6a,
  i32WrapI64: 0xa7,
  i64Load: 0x29,
  i64Store: 0x37,
  i64Const: 0x42,
  i64And: 0x83,
  i64Xor: 0x85,
  i64ShiftLeft: 0x86,
  i64ShiftRight: 0x88,
  v128Load: [0xfd, 0],
  v128Store: [0xfd, 11],
  v128Xor: [0xfd, 0x51],
  i64x2ExtractLane: [0xfd, 0x1d],
} satisfies Record<string, Code[number]>

/** Loads and stores promise an address that is a multiple of 8 or 16: 2 to this power. */
const ALIGNED_8 = 3
const ALIGNED_16 = 4
/** The innermost loop around a branch. */
const INNERMOST = 0

const get = (local: number): Code => [op.localGet, unsigned(local)]
const set = (local: number, value: Code): Code => [value, op.localSet, unsigned(local)]
const i32 = (value: number): Code => [op.i32Const, signed(value)]
const i64 = (value: number): Code => [op.i64Const, signed(value)]
const add = (a: Code, b: Code): Code => [a, b, op.i32Add]
const loadWide = (address: Code, offset: number): Code => [address, op.i64Load, ALIGNED_8, unsigned(offset)]
const load = (address: Code, offset: number): Code => [address, op.v128Load, ALIGNED_16, unsigned(offset)]
const store = (address: Code, offset: number, value: Code): Code => [address, value, op.v128Store, ALIGNED_16, unsigned(offset)]
const xor = (a: Code, b: Code): Code => [a, b, op.v128Xor]
/** Runs the body at least once, and again while the condition holds. */
const repeat = (body: Code, condition: Code): Code => [op.loop, type.none, body, condition, op.branchIf, INNERMOST, op.end]
const below = (a: Code, b: Code): Code => [a, b, op.i32LessUnsigned]

/** The address of a table's entry for one byte of a 64-bit number: the byte times the size of an entry. */
const entry = (word: Code, place: number, sizeBits: number): Code => {
  const shift = place * 8 - sizeBits
  const direction = shift < 0 ? op.i64ShiftLeft : op.i64ShiftRight
  return [word, i64(Math.abs(shift)), direction, i64(255 << sizeBits), op.i64And, op.i32WrapI64]
}

// Where everything lies in the memory that both sides see.
export const PLACES = {
  /** Four tables of 64 KB: a round of encryption, the first, a middle and the last step of decryption. */
  rounds: [0, 0x10000, 0x20000, 0x30000],
  streebogTable: 0x40000,
  streebogConstants: 0x44000,
  keys: 0x44400,
  iv: 0x44500,
  hash: 0x44600,
  counter: 0x44640,
  block: 0x44680,
  key: 0x446c0,
  state: 0x44700,
  data: 0x45000,
  dataSize: 0x10000,
  pages: 6,
} as const

interface Compiled {
  /** From the first address up to the second, whole blocks, in place. */
  encrypt(from: number, to: number): void
  decrypt(from: number, to: number): void
  compress(): void
}

function moduleBytes(): Uint8Array<ArrayBuffer> {
  // Locals of the two ciphers: from, to, key's offset | low and high half | state, previous block, this block.
  const [FROM, TO, KEY, LOW, HIGH, STATE, PREVIOUS, CURRENT] = [0, 1, 2, 3, 4, 5, 6, 7]
  const state = get(STATE)
  const extract = (lane: number): Code => [state, op.i64x2ExtractLane, lane]
  const round = (table: number): Code => [
    set(LOW, extract(0)),
    set(HIGH, extract(1)),
    set(
      STATE,
      Array.from({ length: 16 }, (_, i) => i).reduce<Code>((sum, i) => {
        const one = load(entry(get(i < 8 ? LOW : HIGH), i % 8, 4), table + i * 4096)
        return i === 0 ? one : xor(sum, one)
      }, []),
    ),
  ]
  const addKey = (at: Code, offset = 0) => set(STATE, xor(state, load(at, PLACES.keys + offset)))
  const nextKey = set(KEY, add(get(KEY), i32(16)))
  const eachBlock = (body: Code): Code => [
    set(PREVIOUS, load(i32(0), PLACES.iv)),
    repeat([body, set(FROM, add(get(FROM), i32(16)))], below(get(FROM), get(TO))),
    store(i32(0), PLACES.iv, get(PREVIOUS)),
  ]
  const cipherLocals = vector([
    [1, I32],
    [2, I64],
    [3, V128],
  ])
  const [forward, first, middle, last] = PLACES.rounds
  const encrypt = eachBlock([
    set(STATE, xor(load(get(FROM), 0), get(PREVIOUS))),
    set(KEY, i32(0)),
    repeat([addKey(get(KEY)), round(forward), nextKey], below(get(KEY), i32(144))),
    addKey(i32(0), 144),
    set(PREVIOUS, state),
    store(get(FROM), 0, state),
  ])
  const decrypt = eachBlock([
    set(CURRENT, load(get(FROM), 0)),
    set(STATE, get(CURRENT)),
    addKey(i32(0)),
    round(first),
    set(KEY, i32(16)),
    repeat([addKey(get(KEY)), round(middle), nextKey], below(get(KEY), i32(144))),
    addKey(i32(0), 144),
    round(last),
    addKey(i32(0), 160),
    store(get(FROM), 0, xor(state, get(PREVIOUS))),
    set(PREVIOUS, get(CURRENT)),
  ])

  // target := mixed (a xor b); addresses of 64 bytes, eight words between.
  const word = (i: number) => 3 + i
  const eight = [0, 1, 2, 3, 4, 5, 6, 7]
  const mix: Code = [
    eight.map((i) => set(word(i), [loadWide(get(1), i * 8), loadWide(get(2), i * 8), op.i64Xor])),
    eight.map((i) => [
      get(0),
      eight.map((j) => [loadWide(entry(get(word(j)), i, 3), PLACES.streebogTable + j * 2048), j > 0 ? op.i64Xor : []]),
      op.i64Store,
      ALIGNED_8,
      unsigned(i * 8),
    ]),
  ]
  /** The fourth function of the module. */
  const MIX = 3
  const callMix = (target: number, a: number, b: Code): Code => [i32(target), i32(a), b, op.call, MIX]
  const { hash, counter, block, key, state: text, streebogConstants: constants } = PLACES
  const CONSTANT = 0
  const compress: Code = [
    callMix(key, hash, i32(counter)),
    callMix(text, block, i32(key)),
    callMix(key, key, i32(constants)),
    set(CONSTANT, i32(constants + 64)),
    repeat(
      [callMix(text, text, i32(key)), callMix(key, key, get(CONSTANT)), set(CONSTANT, add(get(CONSTANT), i32(64)))],
      below(get(CONSTANT), i32(constants + 12 * 64)),
    ),
    [0, 16, 32, 48].map((at) =>
      store(
        i32(0),
        hash + at,
        xor(xor(load(i32(0), hash + at), load(i32(0), block + at)), xor(load(i32(0), text + at), load(i32(0), key + at))),
      ),
    ),
  ]

  const name = (text: string) => sized([...text].map((letter) => letter.charCodeAt(0)))
  const body = (locals: Code, code: Code) => sized([locals, code, op.end])
  return Uint8Array.from(
    flat([
      [0, 0x61, 0x73, 0x6d, 1, 0, 0, 0],
      section(
        'types',
        vector([
          [type.func, 2, I32, I32, 0],
          [type.func, 0, 0],
          [type.func, 3, I32, I32, I32, 0],
        ]),
      ),
      section('imports', vector([[name('at'), name('memory'), MEMORY, AT_LEAST, PLACES.pages]])),
      section('functions', vector([[0], [0], [1], [2]])),
      section('exports', vector(['encrypt', 'decrypt', 'compress'].map((text, i) => [name(text), FUNCTION, i]))),
      section(
        'bodies',
        vector([
          body(cipherLocals, encrypt),
          body(cipherLocals, decrypt),
          body(vector([[1, I32]]), compress),
          body(vector([[8, I64]]), mix),
        ]),
      ),
    ]),
  )
}

// Some browsers are set to have no WebAssembly at all.
const memory = typeof WebAssembly === 'undefined' ? null : new WebAssembly.Memory({ initial: PLACES.pages })
const buffer = memory?.buffer ?? new ArrayBuffer(PLACES.pages * 0x10000)

/** Tables and work space of both ciphers, whether they run as machine code or not. */
export const wordsAt = (place: number, count: number) => new Uint32Array(buffer, place, count)

function compile(): Compiled | null {
  if (!memory) return null
  try {
    const instance = new WebAssembly.Instance(new WebAssembly.Module(moduleBytes()), { at: { memory } })
    // The module above exports just these.
    return instance.exports as unknown as Compiled
  } catch (failure) {
    logWarning('Crypto', `Going on without machine code: ${asError(failure).message}`)
    return null
  }
}

/** Tests take it away to see that the rest works without it. */
export const machineCode = { compiled: compile() }
