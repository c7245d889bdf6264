/*
 * Checks the two compact forms of a peer: the 64-bit key, which folds an encrypted conversation
 * into the plain one, and the stored record, which keeps all three kinds apart.
 */
import { expect, test } from 'vitest'
import { decode, encode } from '../schema/codec'
import { groupPeer, type Peer, peerFromUniqueId, restorePeer, StoredPeer, storePeer, uniqueId, userPeer } from './peer'

test.each<[Peer, bigint, Peer]>([
  [userPeer(12), 12n, userPeer(12)],
  [groupPeer(12), 4294967308n, groupPeer(12)],
  [userPeer(-1), 4294967295n, userPeer(-1)],
  [groupPeer(-1), 8589934591n, groupPeer(-1)],
  // Encrypted conversations share the key of the plain one.
  [{ peerType: 'PRIVATE_ENCRYPTED', peerId: 7 }, 7n, userPeer(7)],
])('%o has the unique id %s', (peer, id, back) => {
  expect(uniqueId(peer)).toBe(id)
  expect(peerFromUniqueId(id)).toEqual(back)
})

test('only 1 in the high word makes a group', () => {
  // 8589934599 is 2 * 2^32 + 7, so its high word is 2, and the next key has -1 there. Neither is
  // exactly 1, so both give user 7.
  expect(peerFromUniqueId(8589934599n)).toEqual(userPeer(7))
  expect(peerFromUniqueId((-1n << 32n) | 7n)).toEqual(userPeer(7))
})

test('a stored peer keeps its kind; an unknown kind is a user', () => {
  const back = (stored: StoredPeer) => restorePeer(decode(StoredPeer, encode(StoredPeer, stored)))
  for (const peer of [userPeer(1), groupPeer(-2), { peerType: 'PRIVATE_ENCRYPTED', peerId: 3 } as const])
    expect(back(storePeer(peer))).toEqual(peer)
  // Kind 2 is none of the written values 1, 3 and 4.
  expect(back(StoredPeer({ peerId: 5, kind: 2 }))).toEqual(userPeer(5))
})
