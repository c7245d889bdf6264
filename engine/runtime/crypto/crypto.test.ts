/*
 * Checks the ciphers, hashes, key derivation and signatures against fixed answers and against the
 * platform's own crypto, then tests properties that need no outside answer: equal results with and
 * without machine code, boxes that open to what was sealed, and refusal of changed input. Results
 * are mostly compared as hex text. One test switches the shared machine code setting and puts it
 * back afterwards.
 */
import { createHash, createPrivateKey, createPublicKey, diffieHellman, sign } from 'node:crypto'
import { describe, expect, test } from 'vitest'
import { BinaryOutput } from '../../schema/binary'
import { aes, cbcHmacBox, IntegrityException, kuznyechik } from './cipher-box'
import { mac, prf, sha256 } from './mac'
import { machineCode } from './machine-code'
import { curve25519KeyPair, verifySignature, x25519Agreement } from './server-key'
import { streebog256 } from './streebog'
import { openLayers, sealLayers, sessionCiphers } from './transport-keys'

/**
 * Copies into a plain Uint8Array, because a Buffer's `slice` shares memory instead of copying.
 * Buffer.from stops silently at the first character that is not hex, so a mistyped vector comes
 * out shorter.
 */
const bytes = (hex: string) => Uint8Array.from(Buffer.from(hex, 'hex'))
const hex = (data: Uint8Array) => Buffer.from(data).toString('hex')
const ascii = (text: string) => new TextEncoder().encode(text)

// Two libraries that know nothing of each other gave these, or the standards print them.
describe('known answers', () => {
  test('Kuznyechik: the example of RFC 7801, chained over two blocks', () => {
    const cipher = kuznyechik(bytes('8899aabbccddeeff0011223344556677fedcba98765432100123456789abcdef'))
    const block = bytes('1122334455667700ffeeddccbbaa9988')
    const encrypted = bytes('7f679d90bebc24305a468d42b9d4edcd')
    const none = new Uint8Array(16)
    expect(hex(cipher.encrypt(none, block))).toBe(hex(encrypted))
    // CBC adds the previous ciphertext to each block before encrypting it. Adding it here
    // beforehand cancels that out, so the cipher sees the same input twice and must give the same
    // ciphertext twice.
    const second = block.map((byte, i) => byte ^ encrypted[i]!)
    expect(hex(cipher.encrypt(none, Uint8Array.of(...block, ...second)))).toBe(hex(encrypted).repeat(2))
    expect(hex(cipher.decrypt(none, Uint8Array.of(...encrypted, ...encrypted)))).toBe(hex(block) + hex(second))
  })

  test.each([
    [`${'0123456789'.repeat(6)}012`, '9d151eefd8590b89daa6ba6cb74af9275dd051026bb149a452fd84e5e57b5500'],
    ['', '3f539a213e97c802cc229d474c6aa32a825a360b2a933a949fd925208d9ce1bb'],
  ])('Streebog of %j', (text, digest) => {
    const message = ascii(text)
    expect(hex(streebog256(message))).toBe(digest)
    // The same message in two parts must give the same digest, so where the parts are split may
    // not matter. For the empty text both parts are empty.
    expect(hex(streebog256(message.slice(0, 5), message.slice(5)))).toBe(digest)
  })

  test('key derivation', () => {
    const derived = prf(new Uint8Array(32).fill(1), 'master secret', new Uint8Array(64).fill(2))
    // The pattern pins only the first 32 bytes; the hash below covers the whole output.
    expect(hex(derived)).toMatch(/^5905003a2fc9b227475e14e205a7ac057565fd5559189eacbf100963ebde0be3/)
    expect(hex(sha256(derived))).toBe('cb4e40cbb16c168ceb068e9023ea8cfffea96648e5fea13adfbd421375e575d1')
  })

  test('a whole package with both layers', () => {
    const message = new BinaryOutput()
    message.writeInt64(1n)
    message.writeLengthPrefixedBytes(Uint8Array.of(15))
    // The two halves differ so that the result shows where each went: the run of 02 bytes near the
    // start of the package is the second half, in the clear, while no such run of 01 bytes
    // appears.
    const vectors = new Uint8Array(32).fill(1, 0, 16).fill(2, 16)
    const masterKey = Uint8Array.from({ length: 256 }, (_, i) => i)
    const sealed = sealLayers(sessionCiphers(masterKey, 'client').outgoing, 0, message.toByteArray(), () => vectors)
    expect(hex(sealed)).toBe(
      '10020202020202020202020202020202028001' +
        '5edaab1e88f41e55ad7f4c388b13ad676e0aeb69ebbdc53455a7dc3132d0f55a440c155262be7d601ee6070191f8cd0b26f8d85ca72f02ad2b78ae0887aa8707' +
        '3280398c0ac485b6a3d06f1c20bf8b86f659ca21b93f48f6eadca35de06693a39fcd97ead839e8d14bf793d34c144b3e82c1302de0d6b34088c4fba1868e9c3f',
    )
    // Opening takes the server's incoming ciphers, so this also proves that both sides derive
    // matching keys from one master key. The sequence number must be the one used for sealing.
    expect(hex(openLayers(sessionCiphers(masterKey, 'server').incoming, 0, sealed))).toBe(hex(message.toByteArray()))
  })

  test("key agreement and the server's signature, against another library", () => {
    // The platform's own X25519 and Ed25519, given the same keys.
    const ours = curve25519KeyPair(new Uint8Array(32).fill(7))
    // node:crypto imports keys in DER form, so a fixed header goes before the 32 raw bytes. In the
    // other direction, the raw public key is the last 32 bytes of the export.
    const raw = (prefix: string, key: Uint8Array) => Buffer.concat([Buffer.from(prefix, 'hex'), key])
    const theirPrivate = createPrivateKey({
      key: raw('302e020100300506032b656e04220420', sha256(ascii('them'))),
      format: 'der',
      type: 'pkcs8',
    })
    const theirPublic = createPublicKey(theirPrivate).export({ format: 'der', type: 'spki' }).subarray(-32)
    const ourPublic = createPublicKey({ key: raw('302a300506032b656e032100', ours.publicKey), format: 'der', type: 'spki' })
    // Each side combines its own private key with the other's public key, and both must reach the
    // same secret.
    expect(hex(x25519Agreement(ours.privateKey, theirPublic))).toBe(hex(diffieHellman({ privateKey: theirPrivate, publicKey: ourPublic })))

    // Ten seeds, since half of all keys have the sign bit that travels in the signature.
    for (let n = 0; n < 10; n++) {
      const seed = new Uint8Array(32).fill(n)
      const signer = createPrivateKey({ key: raw('302e020100300506032b657004220420', seed), format: 'der', type: 'pkcs8' })
      const signingKey = createPublicKey(signer).export({ format: 'der', type: 'spki' }).subarray(-32)
      // A key made for agreement from the same seed: the clamped first half of its SHA-512.
      const scalar = createHash('sha512').update(seed).digest().subarray(0, 32)
      const agreement = createPrivateKey({ key: raw('302e020100300506032b656e04220420', scalar), format: 'der', type: 'pkcs8' })
      const serverKey = createPublicKey(agreement).export({ format: 'der', type: 'spki' }).subarray(-32)
      const signature = Uint8Array.from(sign(null, ascii('message'), signer))
      // An X25519 public key has no room for the sign of the Ed25519 key, so the sign bit is put
      // into the top bit of the signature's last byte. That bit is free, because the number stored
      // there stays far below 2^255.
      signature[63]! |= signingKey[31]! & 128
      expect(verifySignature(serverKey, ascii('message'), signature)).toBe(true)
      expect(verifySignature(serverKey, ascii('massage'), signature)).toBe(false)
    }
    // A key and signature that no signer made must give false, not an exception.
    expect(verifySignature(new Uint8Array(32).fill(255), ascii(''), new Uint8Array(64))).toBe(false)
  })
})

test('with and without machine code the results are the same', () => {
  const { compiled } = machineCode
  // Without this, a platform that failed to compile would compare the plain path with itself and
  // pass.
  expect(compiled).not.toBeNull()
  const cipher = kuznyechik(sha256(ascii('key')))
  const iv = new Uint8Array(16).fill(9)
  // The longest takes several pieces.
  for (const length of [0, 16, 48, 200_000]) {
    const data = Uint8Array.from({ length }, (_, i) => (i * i) >> 3)
    const results = [compiled, null].map((mode) => {
      // The ciphers read this setting at each call, so one cipher object can run both ways.
      machineCode.compiled = mode
      const encrypted = cipher.encrypt(iv, data)
      // One byte less gives the hash a length that is not a whole number of blocks; for length 0
      // the view simply stays empty.
      return [encrypted, cipher.decrypt(iv, encrypted), streebog256(data), streebog256(data.subarray(0, length - 1))].map((one) =>
        hex(sha256(one)),
      )
    })
    machineCode.compiled = compiled
    expect(results[0]).toEqual(results[1])
    // Equal results could still be equally wrong, so the decrypted data, second in the list, is
    // also compared with the input.
    expect(results[0]![1]).toBe(hex(sha256(data)))
  }
})

test('a box gives back what went in at every padding, and refuses every change', () => {
  const key = new Uint8Array(32).fill(3)
  const box = cbcHmacBox(aes(key), sha256, key)
  const iv = new Uint8Array(16).fill(4)
  // Length plus 37 is rounded up to a multiple of 32. So 27 and 59 need no padding, 28 and 60 need
  // the longest, 31 bytes, and 0 and 1000 fall between with 27 and 19.
  for (const length of [0, 27, 28, 59, 60, 1000]) {
    const data = Uint8Array.from({ length }, (_, i) => i)
    const sealed = box.seal(9, iv, data)
    expect(sealed.length % 32).toBe(0)
    expect(hex(box.open(9, iv, sealed))).toBe(hex(data))
    // The sequence number is part of what is authenticated, so a box sealed as 9 does not open as
    // 10.
    expect(() => box.open(10, iv, sealed)).toThrow(IntegrityException)
    // Beyond the authentication there is only padding, which protects nothing.
    for (let at = 0; at < length + 36; at += 7) {
      const forged = sealed.slice()
      forged[at]! ^= 1
      expect(() => box.open(9, iv, forged)).toThrow(IntegrityException)
    }
  }
  expect(box.seal(0, iv, new Uint8Array(27)).length).toBe(64)
  expect(box.seal(0, iv, new Uint8Array(28)).length).toBe(96)
  // No bytes at all count as whole blocks, so the box itself has to refuse them as too short; 17
  // bytes already fail at the cipher's size check.
  expect(() => box.open(0, iv, new Uint8Array(0))).toThrow('Broken package!')
  expect(() => box.open(0, iv, new Uint8Array(17))).toThrow('Incorrect data size')
})

test('keys of the message authentication: long ones are hashed, short ones filled up', () => {
  // One byte over 32 is already enough to be hashed. Standard HMAC with SHA-256 hashes only keys
  // longer than 64 bytes, so it would give another result for this key.
  const long = new Uint8Array(33).fill(5)
  const short = new Uint8Array(16).fill(6)
  const message = ascii('message')
  expect(hex(mac(sha256, long)(message))).toBe(hex(mac(sha256, sha256(long))(message)))
  expect(hex(mac(sha256, short)(message))).toBe(hex(mac(sha256, Uint8Array.of(...short, ...new Uint8Array(16)))(message)))
})
