import { randomBytes } from 'node:crypto'
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { ed25519 } from '@noble/curves/ed25519.js'
import { keyId, x25519Agreement } from '../engine/runtime/crypto/server-key'

/**
 * What the gateway must remember so that clients with a stored key can go on after a restart:
 * the seed of its own key, and the key agreed with every client.
 */
export interface KeyStore {
  /** 32 bytes from which the server's key pair is made. */
  readonly seed: Uint8Array
  masterKey(authId: bigint): Uint8Array | undefined
  remember(authId: bigint, masterKey: Uint8Array): void
}

export function memoryKeys(seed: Uint8Array = randomBytes(32)): KeyStore {
  const keys = new Map<bigint, Uint8Array>()
  return { seed, masterKey: (authId) => keys.get(authId), remember: (authId, key) => void keys.set(authId, key) }
}

interface StoredKeys {
  seed: string
  clients: Record<string, string>
}

/** A plain array: a Buffer shares its memory, and slices of it do too. */
const bytesOf = (hex: string): Uint8Array => new Uint8Array(Buffer.from(hex, 'hex'))

/** Keeps the keys in one file that only its owner can read. */
export function fileKeys(path: string, seed: Uint8Array = randomBytes(32)): KeyStore {
  const stored: StoredKeys = existsSync(path)
    ? (JSON.parse(readFileSync(path, 'utf8')) as StoredKeys) // our own file
    : { seed: Buffer.from(seed).toString('hex'), clients: {} }
  const save = () => {
    // Written beside and moved into place: a crash must not leave half a file, which would lock everyone out.
    writeFileSync(`${path}.new`, JSON.stringify(stored), { mode: 0o600 })
    renameSync(`${path}.new`, path)
  }
  if (!existsSync(path)) save()
  return {
    seed: bytesOf(stored.seed),
    masterKey(authId) {
      const key = stored.clients[`${authId}`]
      return key === undefined ? undefined : bytesOf(key)
    },
    remember(authId, masterKey) {
      stored.clients[`${authId}`] = Buffer.from(masterKey).toString('hex')
      save()
    },
  }
}

export interface ServerKey {
  readonly id: bigint
  readonly publicKey: Uint8Array
  agree(clientKey: Uint8Array): Uint8Array
  sign(message: Uint8Array): Uint8Array
}

/** One seed gives a key that agrees secrets and, as the same point in another form, signs. */
export function serverKey(seed: Uint8Array): ServerKey {
  const signingKey = ed25519.getPublicKey(seed)
  const publicKey = ed25519.utils.toMontgomery(signingKey)
  const privateKey = ed25519.utils.toMontgomerySecret(seed)
  return {
    id: keyId(publicKey),
    publicKey,
    agree: (clientKey) => x25519Agreement(privateKey, clientKey),
    sign(message) {
      const signature = ed25519.sign(message, seed)
      // The agreement key doesn't hold the sign of the point, so it travels here.
      signature[63]! |= signingKey[31]! & 128
      return signature
    },
  }
}
