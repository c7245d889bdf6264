import { randomBytes } from 'node:crypto'
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { ed25519 } from '@noble/curves/ed25519.js'
import { keyId, x25519Agreement } from '../engine/runtime/crypto/server-key'
import type { Store } from './store'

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

/** Exchanges whose client never logged in, as many as are kept. Anybody can begin one. */
const UNUSED = 1000

/** Keeps the keys with the rest of what the gateway remembers. */
export function storedKeys(store: Store, seed: Uint8Array = randomBytes(32)): KeyStore {
  store.run("INSERT OR IGNORE INTO meta (key, value) VALUES ('key seed', ?)", Buffer.from(seed).toString('hex'))
  const stored = store.get<{ value: string }>("SELECT value FROM meta WHERE key = 'key seed'")!.value
  return {
    // A plain array: a Buffer shares its memory, and slices of it do too.
    seed: new Uint8Array(Buffer.from(stored, 'hex')),
    masterKey: (authId) => store.get<{ key: Uint8Array }>('SELECT key FROM keys WHERE auth = ?', authId)?.key,
    remember(authId, masterKey) {
      const { id } = store.run('INSERT OR IGNORE INTO keys (auth, key) VALUES (?, ?)', authId, masterKey)
      if (id % 100 === 0) store.run('DELETE FROM keys WHERE id <= ? AND auth NOT IN (SELECT auth FROM logins)', id - UNUSED)
    },
  }
}

/** An older gateway kept them in a file of their own. */
export function takeOverKeys(store: Store, file: string): void {
  if (!existsSync(file)) return
  const { seed, clients } = JSON.parse(readFileSync(file, 'utf8')) as { seed: string; clients: Record<string, string> } // our own file
  store.transaction(() => {
    store.run("INSERT OR IGNORE INTO meta (key, value) VALUES ('key seed', ?)", seed)
    for (const [authId, key] of Object.entries(clients))
      store.run('INSERT OR IGNORE INTO keys (auth, key) VALUES (?, ?)', BigInt(authId), new Uint8Array(Buffer.from(key, 'hex')))
  })
  rmSync(file)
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
