import { createPrivateKey, createPublicKey, sign, verify } from 'node:crypto'

// A program that carries the maker's key takes no update without the maker's word for it: what version it is, and which bytes.

export interface Vouched {
  version: string
  /** Name of the update's file: its ending decides what opens it. */
  file: string
  /** SHA-256 of that file, in lower-case hexadecimal. */
  sha256: string
}

const statement = ({ version, file, sha256 }: Vouched) => Buffer.from(JSON.stringify(['update', version, file, sha256]))

/** The key as a build carries it: 64 hexadecimal digits. */
export const publicKeyOf = (privateKey: string): string =>
  Buffer.from(createPublicKey(createPrivateKey(privateKey)).export({ format: 'jwk' }).x!, 'base64url').toString('hex')

export const signUpdate = (update: Vouched, privateKey: string): string => sign(null, statement(update), privateKey).toString('hex')

export function isVouchedFor(update: Vouched, signature: string, publicKey: string): boolean {
  const x = Buffer.from(publicKey, 'hex').toString('base64url')
  return verify(
    null,
    statement(update),
    createPublicKey({ key: { kty: 'OKP', crv: 'Ed25519', x }, format: 'jwk' }),
    Buffer.from(signature, 'hex'),
  )
}

/** "12.9" is older than "12.11". */
export function isNewer(version: string, than: string): boolean {
  const [a, b] = [version, than].map((text) => text.split('.').map((part) => Number.parseInt(part, 10) || 0))
  const at = Array.from({ length: Math.max(a!.length, b!.length) }, (_, index) => index).find(
    (index) => (a![index] ?? 0) !== (b![index] ?? 0),
  )
  return at !== undefined && (a![at] ?? 0) > (b![at] ?? 0)
}
