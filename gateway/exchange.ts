import { randomBytes } from 'node:crypto'
import { keyId } from '../engine/runtime/crypto/server-key'
import { deriveKeys } from '../engine/runtime/net/auth-key'
import type { ProtoStruct } from '../engine/runtime/net/proto-records'
import type { KeyStore, ServerKey } from './keys'

/** Exchanges begun and not known to be finished; the oldest are forgotten, and their clients start over. */
const REMEMBERED = 10_000

export type Exchange = (request: ProtoStruct) => ProtoStruct

/** Agrees keys with clients. By the client's random number, not by connection: after a lost one the client repeats its last question. */
export function answerExchange(server: ServerKey, keys: KeyStore): Exchange {
  const nonces = new Map<bigint, Uint8Array>()
  return (request) => {
    switch (request.$) {
      case 'RequestStartAuth': {
        const { randomId } = request
        const serverNonce = nonces.get(randomId) ?? randomBytes(32)
        nonces.set(randomId, serverNonce)
        if (nonces.size > REMEMBERED) nonces.delete(nonces.keys().next().value!)
        return { $: 'ResponseStartAuth', randomId, keyIds: [server.id], serverNonce }
      }
      case 'RequestGetServerKey':
        if (request.keyId !== server.id) throw new Error('Unknown server key')
        return { $: 'ResponseGetServerKey', keyId: server.id, publicKey: server.publicKey }
      case 'RequestDH': {
        const { randomId, clientNonce, clientKey } = request
        const serverNonce = nonces.get(randomId)
        if (!serverNonce || request.keyId !== server.id || clientNonce.length !== 32) throw new Error('Not an exchange begun here')
        const { masterKey, verify } = deriveKeys(server.agree(clientKey), clientNonce, serverNonce)
        keys.remember(keyId(masterKey), masterKey)
        return { $: 'ResponseDoDH', randomId, verify, signature: server.sign(verify) }
      }
      default:
        throw new Error(`Not a question of the key exchange: ${request.$}`)
    }
  }
}
