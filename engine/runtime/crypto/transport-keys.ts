import { BinaryInput, BinaryOutput } from '../../schema/binary'
import { aes, type CbcHmacBox, cbcHmacBox, IntegrityException, kuznyechik } from './cipher-box'
import { sha256 } from './mac'
import { streebog256 } from './streebog'

/** The two layers around everything that goes one way. */
export interface Layers {
  outer: CbcHmacBox
  inner: CbcHmacBox
}

export interface SessionCiphers {
  outgoing: Layers
  incoming: Layers
}

/** Cuts a master key of 256 bytes into the keys of both layers in both directions. */
export function sessionCiphers(masterKey: Uint8Array, side: 'client' | 'server'): SessionCiphers {
  if (masterKey.length !== 256) throw new IntegrityException('A master key has 256 bytes')
  const slice = (i: number) => masterKey.slice(i * 32, i * 32 + 32)
  // Slices by turns: even ones from client to server, odd ones back.
  const layers = (way: 0 | 1): Layers => ({
    outer: cbcHmacBox(aes(slice(2 + way)), sha256, slice(way)),
    inner: cbcHmacBox(kuznyechik(slice(6 + way)), streebog256, slice(4 + way)),
  })
  const [there, back] = [layers(0), layers(1)]
  return side === 'client' ? { outgoing: there, incoming: back } : { outgoing: back, incoming: there }
}

function sealOne(box: CbcHmacBox, seq: number, iv: Uint8Array, data: Uint8Array): Uint8Array {
  const sealed = box.seal(seq, iv, data)
  const output = new BinaryOutput(sealed.length + 32)
  output.writeLengthPrefixedBytes(iv)
  output.writeLengthPrefixedBytes(sealed)
  return output.toByteArray()
}

function openOne(box: CbcHmacBox, seq: number, data: Uint8Array): Uint8Array {
  const input = new BinaryInput(data)
  return box.open(seq, input.readLengthPrefixedBytes(), input.readLengthPrefixedBytes())
}

/** `randomBytes` gives both initialisation vectors at once: the inner one, then the outer one. */
export function sealLayers(layers: Layers, seq: number, data: Uint8Array, randomBytes: (count: number) => Uint8Array): Uint8Array {
  const vectors = randomBytes(32)
  const inner = sealOne(layers.inner, seq, vectors.subarray(0, 16), data)
  return sealOne(layers.outer, seq, vectors.subarray(16), inner)
}

export const openLayers = (layers: Layers, seq: number, data: Uint8Array): Uint8Array =>
  openOne(layers.inner, seq, openOne(layers.outer, seq, data))
