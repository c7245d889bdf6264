/*
 * Encrypts whole blocks in CBC mode with one of two block ciphers, and builds an authenticated box
 * on top of either. Sealing lays out length, data, authentication and padding in one block and
 * encrypts it; opening decrypts first, then checks bounds, authentication and padding before it
 * hands out data. Wrong sizes and failed checks end in the same exception type.
 */
import { cbc } from '@noble/ciphers/aes.js'
import { CodecException } from '../../schema/binary'
import { decryptCbc, encryptCbc, roundKeys } from './kuznyechik'
import { equalBytes, type Hash, mac } from './mac'

/** Bytes that were damaged or forged on the way. */
export class IntegrityException extends CodecException {
  override name = 'IntegrityException'
}

/** Chained blocks of 16 bytes, without padding of its own. */
export interface CbcCipher {
  encrypt(iv: Uint8Array, data: Uint8Array): Uint8Array
  decrypt(iv: Uint8Array, data: Uint8Array): Uint8Array
}

/**
 * Guards both ciphers alike. Empty data passes, as 0 is a multiple of 16.
 */
const checked =
  (work: (iv: Uint8Array, data: Uint8Array) => Uint8Array) =>
  (iv: Uint8Array, data: Uint8Array): Uint8Array => {
    if (data.length % 16 !== 0) throw new IntegrityException('Incorrect data size')
    if (iv.length !== 16) throw new IntegrityException('Incorrect iv size')
    return work(iv, data)
  }

export const aes = (key: Uint8Array): CbcCipher => ({
  encrypt: checked((iv, data) => cbc(key, iv, { disablePadding: true }).encrypt(data)),
  decrypt: checked((iv, data) => cbc(key, iv, { disablePadding: true }).decrypt(data)),
})

export function kuznyechik(key: Uint8Array): CbcCipher {
  const keys = roundKeys(key)
  // Copies, since words must lie at whole addresses and the work is done in place. `slice` would not do: Node's Buffer shares its memory.
  const inWords = (work: typeof encryptCbc) =>
    checked((iv, data) => {
      // The whole-block check has already run, so the byte count divides by four, which
      // Uint32Array demands.
      const words = new Uint32Array(new Uint8Array(data).buffer)
      work(keys, new Uint32Array(new Uint8Array(iv).buffer), words)
      return new Uint8Array(words.buffer)
    })
  return { encrypt: inWords(encryptCbc), decrypt: inWords(decryptCbc) }
}

/** One encryption layer: the length, the data and their authentication, padded to 32 bytes and encrypted. */
export interface CbcHmacBox {
  seal(seq: number, iv: Uint8Array, data: Uint8Array): Uint8Array
  open(seq: number, iv: Uint8Array, ciphertext: Uint8Array): Uint8Array
}

const MAC = 32

function seqBytes(seq: number): Uint8Array {
  const bytes = new Uint8Array(8)
  // Big-endian, and BigInt throws for a number that is not whole.
  new DataView(bytes.buffer).setBigInt64(0, BigInt(seq))
  return bytes
}

const checkIv = (iv: Uint8Array) => {
  if (iv.length !== 16) throw new IntegrityException('IV MUST be 16 bytes long!')
}

export function cbcHmacBox(cipher: CbcCipher, hash: Hash, macKey: Uint8Array): CbcHmacBox {
  const authenticate = mac(hash, macKey)
  return {
    seal(seq, iv, data) {
      checkIv(iv)
      const size = 4 + data.length + MAC + 1
      // With 27 bytes of data the size is 64 and the padding 0; with 28 it is 65, so 31 more bytes
      // make 96.
      const padding = (32 - (size % 32)) % 32
      const block = new Uint8Array(size + padding)
      new DataView(block.buffer).setInt32(0, data.length)
      block.set(data, 4)
      // The sequence number is authenticated but not sent in the block, so opening with another
      // number fails. Padding is not covered.
      block.set(authenticate(seqBytes(seq), iv, block.subarray(0, 4 + data.length)), 4 + data.length)
      // Writes padding + 1 bytes, so the last byte tells the padding even when it is 0.
      block.fill(padding, 4 + data.length + MAC)
      return cipher.encrypt(iv, block)
    },
    open(seq, iv, ciphertext) {
      checkIv(iv)
      const block = cipher.decrypt(iv, ciphertext)
      const broken = () => new IntegrityException('Broken package!')
      if (block.length < 4 + MAC + 1) throw broken()
      const length = new DataView(block.buffer, block.byteOffset).getInt32(0)
      const end = 4 + length
      // The length is not authenticated yet, so it must be bounded before it selects any bytes.
      // Read as signed, a huge one turns negative.
      if (length < 0 || end + MAC > block.length) throw broken()
      const expected = authenticate(seqBytes(seq), iv, block.subarray(0, end))
      const padding = block[block.length - 1]!
      let wrong = padding > block.length ? 1 : 0
      // Differences are gathered instead of ending the loop, and bad padding gives the same error
      // as bad authentication.
      for (let i = Math.max(0, block.length - padding); i < block.length; i++) wrong |= block[i]! ^ padding
      if (!equalBytes(expected, block.subarray(end, end + MAC)) || wrong !== 0) throw broken()
      return block.slice(4, end)
    },
  }
}
