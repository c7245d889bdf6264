// The hash function Streebog with 256 bits (RFC 6986). The RFC prints numbers, so its bytes stand here in reverse.
import { machineCode, PLACES, wordsAt } from './machine-code'
import { substitution } from './substitution'

// biome-ignore format: the rows of the linear step's matrix, four a line
const matrix = `
8e20faa72ba0b470 47107ddd9b505a38 ad08b0e0c3282d1c d8045870ef14980e
6c022c38f90a4c07 3601161cf205268d 1b8e0b0e798c13c8 83478b07b2468764
a011d380818e8f40 5086e740ce47c920 2843fd2067adea10 14aff010bdd87508
0ad97808d06cb404 05e23c0468365a02 8c711e02341b2d01 46b60f011a83988e
90dab52a387ae76f 486dd4151c3dfdb9 24b86a840e90f0d2 125c354207487869
092e94218d243cba 8a174a9ec8121e5d 4585254f64090fa0 accc9ca9328a8950
9d4df05d5f661451 c0a878a0a1330aa6 60543c50de970553 302a1e286fc58ca7
18150f14b9ec46dd 0c84890ad27623e0 0642ca05693b9f70 0321658cba93c138
86275df09ce8aaa8 439da0784e745554 afc0503c273aa42a d960281e9d1d5215
e230140fc0802984 71180a8960409a42 b60c05ca30204d21 5b068c651810a89e
456c34887a3805b9 ac361a443d1c8cd2 561b0d22900e4669 2b838811480723ba
9bcf4486248d9f5d c3e9224312c8c1a0 effa11af0964ee50 f97d86d98a327728
e4fa2054a80b329c 727d102a548b194e 39b008152acb8227 9258048415eb419d
492c024284fbaec0 aa16012142f35760 550b8e9e21f7a530 a48b474f9ef5dc18
70a6a56e2440598e 3853dc371220a247 1ca76e95091051ad 0edd37c48a08a6d8
07e095624504536c 8d70c431ac02a736 c83862965601dd1b 641c314b2b8ee083`.trim().split(/\s+/).map((row) => BigInt(`0x${row}`))

/**
 * One line of 128 hex digits for each round, highest byte first. The code below reverses every
 * line on its own, so the lines keep the order of the rounds.
 */
const iterationConstants = `
b1085bda1ecadae9ebcb2f81c0657c1f2f6a76432e45d016714eb88d7585c4fc4b7ce09192676901a2422a08a460d31505767436cc744d23dd806559f2a64507
6fa3b58aa99d2f1a4fe39d460f70b5d7f3feea720a232b9861d55e0f16b501319ab5176b12d699585cb561c2db0aa7ca55dda21bd7cbcd56e679047021b19bb7
f574dcac2bce2fc70a39fc286a3d843506f15e5f529c1f8bf2ea7514b1297b7bd3e20fe490359eb1c1c93a376062db09c2b6f443867adb31991e96f50aba0ab2
ef1fdfb3e81566d2f948e1a05d71e4dd488e857e335c3c7d9d721cad685e353fa9d72c82ed03d675d8b71333935203be3453eaa193e837f1220cbebc84e3d12e
4bea6bacad4747999a3f410c6ca923637f151c1f1686104a359e35d7800fffbdbfcd1747253af5a3dfff00b723271a167a56a27ea9ea63f5601758fd7c6cfe57
ae4faeae1d3ad3d96fa4c33b7a3039c02d66c4f95142a46c187f9ab49af08ec6cffaa6b71c9ab7b40af21f66c2bec6b6bf71c57236904f35fa68407a46647d6e
f4c70e16eeaac5ec51ac86febf240954399ec6c7e6bf87c9d3473e33197a93c90992abc52d822c3706476983284a05043517454ca23c4af38886564d3a14d493
9b1f5b424d93c9a703e7aa020c6e41414eb7f8719c36de1e89b4443b4ddbc49af4892bcb929b069069d18d2bd1a5c42f36acc2355951a8d9a47f0dd4bf02e71e
378f5a541631229b944c9ad8ec165fde3a7d3a1b258942243cd955b7e00d0984800a440bdbb2ceb17b2b8a9aa6079c540e38dc92cb1f2a607261445183235adb
abbedea680056f52382ae548b2e4f3f38941e71cff8a78db1fffe18a1b3361039fe76702af69334b7a1e6c303b7652f43698fad1153bb6c374b4c7fb98459ced
7bcd9ed0efc889fb3002c6cd635afe94d8fa6bbbebab076120018021148466798a1d71efea48b9caefbacd1d7d476e98dea2594ac06fd85d6bcaa4cd81f32d1b
378ee767f11631bad21380b00449b17acda43c32bcdf1d77f82012d430219f9b5d80ef9d1891cc86e71da4aa88e12852faf417d5d9b21b9948bc924af11bd720`

/** The constants of the twelve rounds, 64 bytes each. */
const constants = wordsAt(PLACES.streebogConstants, 12 * 16)
// The view runs to the end of the shared memory, but just 12 * 64 = 768 bytes are written.
new Uint8Array(constants.buffer, constants.byteOffset).set(
  iterationConstants
    .trim()
    .split('\n')
    .flatMap((line) => line.match(/../g)!.reverse())
    .map((pair) => Number.parseInt(pair, 16)),
)

/** For every place in a 64-bit word and every byte there: its substitution passed through the matrix. */
const table = wordsAt(PLACES.streebogTable, 8 * 256 * 2)
const entries = new BigUint64Array(table.buffer, table.byteOffset, 8 * 256)
// The matrix is linear, so the product of a whole word is the xor of eight entries, one for each
// of its bytes. The first row belongs to bit 63: bit 0 of place 0 takes row 63, bit 7 of place 7
// takes row 0. Entries must be zero beforehand, since the loop only xors into them.
for (let place = 0; place < 8; place++)
  for (let byte = 0; byte < 256; byte++)
    for (let bit = 0; bit < 8; bit++) if ((substitution[byte]! >> bit) & 1) entries[place * 256 + byte]! ^= matrix[63 - place * 8 - bit]!

// What the compression works on; nothing of it is needed from one hash to the next.
const hash = wordsAt(PLACES.hash, 16)
const counter = wordsAt(PLACES.counter, 16)
const block = wordsAt(PLACES.block, 16)
const key = wordsAt(PLACES.key, 16)
const state = wordsAt(PLACES.state, 16)
/**
 * Keeps the input of `mix`, which overwrites `words` while later results still need bytes of all
 * eight input words.
 */
const mixed = new Uint32Array(16)

/** words := substitute, transpose and multiply (words xor other) */
function mix(words: Uint32Array, other: Uint32Array, at: number) {
  for (let i = 0; i < 16; i++) mixed[i] = words[i]! ^ other[at + i]!
  for (let i = 0; i < 8; i++) {
    // Result i gathers byte i of every 64-bit input word, which is the transposition. For i = 5,
    // half is 1 and shift is 8: bits 8 to 15 of the high half.
    const half = i >> 2
    const shift = (i & 3) * 8
    const i0 = ((mixed[half]! >>> shift) & 255) * 2
    const i1 = 0x200 + ((mixed[2 + half]! >>> shift) & 255) * 2
    const i2 = 0x400 + ((mixed[4 + half]! >>> shift) & 255) * 2
    const i3 = 0x600 + ((mixed[6 + half]! >>> shift) & 255) * 2
    const i4 = 0x800 + ((mixed[8 + half]! >>> shift) & 255) * 2
    const i5 = 0xa00 + ((mixed[10 + half]! >>> shift) & 255) * 2
    const i6 = 0xc00 + ((mixed[12 + half]! >>> shift) & 255) * 2
    const i7 = 0xe00 + ((mixed[14 + half]! >>> shift) & 255) * 2
    const t = table
    words[i * 2] = t[i0]! ^ t[i1]! ^ t[i2]! ^ t[i3]! ^ t[i4]! ^ t[i5]! ^ t[i6]! ^ t[i7]!
    words[i * 2 + 1] = t[i0 + 1]! ^ t[i1 + 1]! ^ t[i2 + 1]! ^ t[i3 + 1]! ^ t[i4 + 1]! ^ t[i5 + 1]! ^ t[i6 + 1]! ^ t[i7 + 1]!
  }
}

/** hash := compression of hash, counter and block */
function compress() {
  // Both ways work on the same places in memory, so nothing needs copying.
  if (machineCode.compiled) return machineCode.compiled.compress()
  key.set(hash)
  mix(key, counter, 0)
  state.set(block)
  for (let round = 0; round < 12; round++) {
    // The state takes the round's key before the key moves on. After the twelfth round `key` holds
    // a thirteenth, which goes into the final xor.
    mix(state, key, 0)
    mix(key, constants, round * 16)
  }
  for (let i = 0; i < 16; i++) hash[i]! ^= state[i]! ^ key[i]! ^ block[i]!
}

/** target += other, as 512-bit numbers */
function add(target: Uint32Array, other: Uint32Array) {
  let carry = 0
  for (let i = 0; i < 16; i++) {
    // At most 0x1ffffffff, which a number holds exactly; storing keeps the low 32 bits. 0xffffffff
    // + 1 stores 0 and carries 1. A carry out of the last word is dropped, so sums are modulo 2 **
    // 512.
    const sum = target[i]! + other[i]! + carry
    target[i] = sum
    carry = sum > 0xffffffff ? 1 : 0
  }
}

/** The hash of all parts in a row. */
export function streebog256(...parts: Uint8Array[]): Uint8Array {
  const sum = new Uint32Array(16)
  const bytes = new Uint8Array(block.buffer, block.byteOffset, 64)
  const length = new Uint32Array(16)
  hash.fill(0x01010101)
  counter.fill(0)
  let filled = 0
  const next = () => {
    // The compression must see the count of bits before this block, so the counter grows
    // afterwards: 0 for the first block, 512 for the second.
    compress()
    length[0] = filled * 8
    add(counter, length)
    add(sum, block)
    filled = 0
  }
  for (const part of parts) {
    for (let at = 0; at < part.length; ) {
      const taken = Math.min(64 - filled, part.length - at)
      bytes.set(part.subarray(at, at + taken), filled)
      filled += taken
      at += taken
      // A full block goes at once, so at most 63 bytes remain at the end and the closing 1 has
      // room. A message of exactly 64 bytes gets a second block of padding alone.
      if (filled === 64) next()
    }
  }
  bytes.fill(0, filled)
  bytes[filled] = 1
  next()
  // The total length must move into the block before the counter is cleared: the last two
  // compressions, of the length and then of the sum, run with a counter of zero.
  block.set(counter)
  counter.fill(0)
  compress()
  block.set(sum)
  compress()
  // The upper 8 of the 16 words are the 256 bits. `slice` copies them into a buffer of their own,
  // so the next hash can't change the result.
  return new Uint8Array(hash.slice(8).buffer)
}
