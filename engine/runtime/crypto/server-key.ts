import { ed25519, x25519 } from '@noble/curves/ed25519.js'
import { sha256 } from './mac'

export interface Curve25519KeyPair {
  publicKey: Uint8Array
  privateKey: Uint8Array
}

export function curve25519KeyPair(randomBytes: Uint8Array): Curve25519KeyPair {
  if (randomBytes.length < 32) throw new Error('Random bytes too small')
  const privateKey = sha256(randomBytes)
  privateKey[0]! &= 248
  privateKey[31] = (privateKey[31]! & 127) | 64
  return { privateKey, publicKey: x25519.getPublicKey(privateKey) }
}

export const x25519Agreement = (privateKey: Uint8Array, publicKey: Uint8Array): Uint8Array => x25519.getSharedSecret(privateKey, publicKey)

/** The first 8 bytes of a SHA-256 name a key: the server's public key as well as an agreed master key. */
export const keyId = (key: Uint8Array): bigint => new DataView(sha256(key).buffer).getBigInt64(0)

/**
 * Checks a signature by a key that is made for key agreement. The same point has a form that can sign; the one bit
 * of it that gets lost on the way travels as the highest bit of the signature.
 */
export function verifySignature(serverKey: Uint8Array, message: Uint8Array, signature: Uint8Array): boolean {
  if (signature.length !== 64 || serverKey.length !== 32) return false
  const { Fp } = ed25519.Point
  const u = Fp.create(serverKey.reduceRight((number, byte, i) => (number << 8n) | BigInt(i === 31 ? byte & 127 : byte), 0n))
  const sum = Fp.add(u, Fp.ONE)
  if (Fp.is0(sum)) return false
  const signingKey = Fp.toBytes(Fp.div(Fp.sub(u, Fp.ONE), sum))
  signingKey[31] = (signingKey[31]! & 127) | (signature[63]! & 128)
  const plain = signature.slice()
  plain[63]! &= 127
  try {
    return ed25519.verify(plain, message, signingKey, { zip215: false })
  } catch {
    return false // not a point of the curve
  }
}
