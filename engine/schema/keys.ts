import { i32, i64, list, ms, of, rpc, str } from './codec'
import { EncryptedBox, EncryptionKey, EncryptionKeySignature, KeyGroupHolder, KeyGroupId, UserOutPeer } from './structs'

export const LoadPublicKeyGroups = rpc(2601, 'LoadPublicKeyGroups', { userPeer: of(1, UserOutPeer) })
export const LoadPrePublicKeys = rpc(2603, 'LoadPrePublicKeys', { userPeer: of(1, UserOutPeer), keyGroupId: i32(2) })
export const LoadPublicKey = rpc(2605, 'LoadPublicKey', { userPeer: of(1, UserOutPeer), keyGroupId: i32(2), keyIds: list(i64(3)) })
export const CreateNewKeyGroup = rpc(
  2609,
  'CreateNewKeyGroup',
  {
    identityKey: of(1, EncryptionKey),
    supportedEncryptions: list(str(2)),
    keys: list(of(3, EncryptionKey)),
    signatures: list(of(4, EncryptionKeySignature)),
  },
  2610,
  { keyGroupId: i32(1).as('hidden') },
)
export const DeleteKeyGroup = rpc(2611, 'DeleteKeyGroup', { keyGroupId: i32(1) })
export const UploadPreKey = rpc(2612, 'UploadPreKey', {
  keyGroupId: i32(1),
  keys: list(of(2, EncryptionKey).as('count')),
  signatures: list(of(3, EncryptionKeySignature).as('count')),
})
export const DisconnectKeyGroup = rpc(2613, 'DisconnectKeyGroup', { keyGroupId: i32(1) })
export const ConnectKeyGroup = rpc(2614, 'ConnectKeyGroup', { keyGroupId: i32(1) })
export const SendEncryptedPackage = rpc(
  2657,
  'SendEncryptedPackage',
  {
    randomId: i64(1).as('hidden'),
    destinationPeers: list(of(2, UserOutPeer).as('hidden')),
    keyGroupIds: list(of(3, KeyGroupId).as('hidden')),
    encryptedBox: of(4, EncryptedBox).as('hidden'),
  },
  2664,
  {
    date: ms(1).opt.as('hidden'),
    keyGroupIds: list(of(2, KeyGroupId).as('hidden')),
    keyGroupHolders: list(of(3, KeyGroupHolder).as('hidden')),
  },
)
