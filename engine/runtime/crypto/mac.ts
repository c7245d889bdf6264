import { sha256 as sha } from '@noble/hashes/sha2.js'
import { streebog256 } from './streebog'

/** A hash of 32 bytes over all parts in a row. */
export type Hash = (...parts: Uint8Array[]) => Uint8Array

export const sha256: Hash = (...parts) => {
  const hash = sha.create()
  for (const part of parts) hash.update(part)
  return hash.digest()
}

/** Two hash functions chained, so that either of them may break: used wherever keys are derived. */
export const combinedDigest: Hash = (...parts) => sha256(...parts, streebog256(...parts))

/**
 * The transport's own message authentication. Not RFC 2104: the key block is as long as the digest (32 bytes),
 * not as the hash function's inner block, so no library's HMAC gives the same bytes.
 */
export function mac(hash: Hash, key: Uint8Array): Hash {
  const block = new Uint8Array(32)
  block.set(key.length > 32 ? hash(key) : key)
  const inner = block.map((byte) => byte ^ 0x36)
  const outer = block.map((byte) => byte ^ 0x5c)
  return (...parts) => hash(outer, hash(inner, ...parts))
}

/** 256 bytes made from a secret, a label and both sides' nonces. */
export function prf(secret: Uint8Array, label: string, nonces: Uint8Array): Uint8Array {
  const seed = Uint8Array.of(...new TextEncoder().encode(label), ...nonces)
  const authenticate = mac(combinedDigest, secret)
  const output = new Uint8Array(256)
  let link = seed
  for (let at = 0; at < 256; at += 32) {
    link = authenticate(link) as typeof seed
    output.set(combinedDigest(secret, link, seed), at)
  }
  return output
}

/** Looks at every byte whatever the first ones hold, so that the time taken tells nothing. */
export function equalBytes(a: Uint8Array, b: Uint8Array): boolean {
  if (a.length !== b.length) return false
  let difference = 0
  for (let i = 0; i < a.length; i++) difference |= a[i]! ^ b[i]!
  return difference === 0
}
