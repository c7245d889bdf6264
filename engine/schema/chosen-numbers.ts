/*
 * Declares what wallet records, vouchers and a set of request, answer and update bodies look like
 * on the wire. Declarations made with `struct` are complete records that can be built, read and
 * written; the bare tables of fields get a reader and a writer only when a maker such as `rpc` or
 * `update` takes them. A field is known on the wire by its number alone, so renaming a key leaves
 * the bytes unchanged, while renumbering breaks the exchange with peers that use the old numbers.
 * The imported types go to `of` while this module loads, so `./structs` has to be evaluated first.
 */
import { bool, bytes, i32, i64, list, ms, type Of, of, str, struct } from './codec'
import {
  Avatar,
  Config,
  DeviceType,
  Dialog,
  FileLocation,
  Group,
  GroupOutPeer,
  MessageContainer,
  MessageSearchItem,
  Pair,
  Peer,
  UpdateContainer,
  User,
  UserCredentials,
  UserOutPeer,
} from './structs'

/**
 * No field here is a list or `.opt`, so `decode` throws if a single number from 1 to 11 is
 * missing. `balance` is text, which the codec neither parses nor rounds.
 */
export const WalletAccount = struct('WalletAccount', {
  tenantCode: str(1),
  username: str(2),
  accountNumber: str(3),
  currencyCode: str(4),
  status: str(5),
  balance: str(6),
  tenantName: str(7),
  description: str(8),
  type: str(9),
  isVirtual: bool(10),
  typeCode: str(11),
})
/**
 * Shares its name with the record, so one import serves as constructor and as static type.
 */
export type WalletAccount = Of<typeof WalletAccount>
export const WalletTenant = struct('WalletTenant', { code: str(1), name: str(2), desc: str(3), isCurrent: bool(4) })
export type WalletTenant = Of<typeof WalletTenant>
/**
 * 'hidden' only keeps `userId` and `personId` out of the log line: both still travel and must be
 * present. `postDate` alone may be missing and then reads as undefined.
 */
export const WalletTransaction = struct('WalletTransaction', {
  id: i64(1),
  accountNumber: str(2),
  currencyCode: str(3),
  date: ms(4),
  desc: str(5),
  amount: str(6),
  balance: str(7),
  reference: str(8),
  typeCode: str(9),
  stateCode: str(10),
  entryDate: ms(11),
  postDate: ms(12).opt,
  username: str(13),
  currency: str(14),
  state: str(15),
  typeTitle: str(16),
  person: str(17),
  userId: i32(18).as('hidden'),
  personId: i32(19).as('hidden'),
})
export type WalletTransaction = Of<typeof WalletTransaction>
/**
 * Not an extension of `WalletTransaction`: the numbers part ways at 8. Bytes of this record read
 * as the other would put `typeCode` (8) into `reference` without complaint, and fail only at 10,
 * where a number stands in place of text.
 */
export const WalletTransactionInfo = struct('WalletTransactionInfo', {
  id: i64(1),
  accountNumber: str(2),
  currencyCode: str(3),
  date: ms(4),
  desc: str(5),
  amount: str(6),
  balance: str(7),
  typeCode: str(8),
  stateCode: str(9),
  entryDate: ms(10),
  postDate: ms(11).opt,
  currency: str(12),
  state: str(13),
  typeTitle: str(14),
  person: str(15),
  mediaId: i64(16),
  mediaSerialNumber: str(17).as('masked'),
  mediaTypeId: i64(18),
  mediaTypeCode: str(19),
  mediaTypeDesc: str(20),
  voucherReference: str(21),
  voucherName: str(22),
  iban: str(23),
  ibanOwnerName: str(24),
  fromAccountNumber: str(25),
  fromAccountOwnerId: str(26),
  fromAccountOwnerName: str(27),
  toAccountNumber: str(28),
  toAccountOwnerId: str(29),
  toAccountOwnerName: str(30),
  operation: str(31),
  operationDesc: str(32),
  fromCardNumber: str(33),
  toCardNumber: str(34),
  traceNumber: str(35),
})
export type WalletTransactionInfo = Of<typeof WalletTransactionInfo>
export const Wallpapper = struct('Wallpapper', {
  id: i32(1),
  w: i32(2),
  h: i32(3),
  fileSize: i32(4),
  file: of(5, FileLocation).opt,
  thumb: of(6, FileLocation).opt,
})
export type Wallpapper = Of<typeof Wallpapper>
/**
 * An unset `maximumUsage` is undefined, which differs from 0n: the writer skips only undefined and
 * null, so 0n goes out as `40 00` and comes back as 0n.
 */
export const VoucherItem = struct('VoucherItem', {
  reference: str(1),
  name: str(2),
  statusType: str(3),
  createDate: ms(4),
  description: str(5),
  payOffSumAmount: i64(6),
  consumptionCount: i64(7),
  maximumUsage: i64(8).opt,
  sumAmountTarget: i64(9).opt,
  accountNumber: str(10),
})
export type VoucherItem = Of<typeof VoucherItem>
/**
 * `invites` and `relatedTeams` stay undecoded: each element is handed over as the raw bytes
 * between its length and its end.
 */
export const inviteListAnswer = {
  invites: list(bytes(1)),
  relatedUsers: list(of(2, UserOutPeer)),
  relatedGroups: list(of(3, GroupOutPeer)),
  relatedTeams: list(bytes(4)),
}
export const authAnswer = { user: of(1, User).opt.as('set'), config: of(2, Config).opt, userCredentials: of(3, UserCredentials).opt }
export const messageSearchResponseAnswer = {
  searchResults: list(of(1, MessageSearchItem)),
  users: list(of(2, User)),
  groups: list(of(3, Group)),
  userOutPeers: list(of(4, UserOutPeer)),
  groupOutPeers: list(of(5, GroupOutPeer)),
}
/**
 * Not interchangeable with `loadDialogsAnswer`: 4 is an offset here and a user peer there. Both
 * travel behind a length, so the check of wire types can't tell them apart.
 */
export const loadArchivedAnswer = {
  dialogs: list(of(1, Dialog)),
  groupPeers: list(of(2, GroupOutPeer)),
  groups: list(of(3, Group)),
  nextOffset: bytes(4).opt,
  userPeers: list(of(5, UserOutPeer)),
  users: list(of(6, User)),
}
/**
 * `zippedBody` is passed on as it came; the codec doesn't unpack it or merge it into the lists
 * beside it.
 */
export const loadDialogsAnswer = {
  dialogs: list(of(1, Dialog)),
  groupPeers: list(of(2, GroupOutPeer)),
  groups: list(of(3, Group)),
  userPeers: list(of(4, UserOutPeer)),
  users: list(of(5, User)),
  zippedBody: bytes(6).opt,
}
export const loadGroupedDialogsAnswer = { dialogs: list(of(1, Dialog)), users: list(of(2, User)), groups: list(of(3, Group)) }
/**
 * `hasMore` has three states: true, false, and undefined when the field is absent. A comparison
 * with false misses the last.
 */
export const loadHistoryAnswer = {
  groupPeers: list(of(1, GroupOutPeer)),
  groups: list(of(2, Group)),
  hasMore: bool(3).opt,
  history: list(of(4, MessageContainer)),
  userPeers: list(of(5, UserOutPeer)),
  users: list(of(6, User)),
  zippedBody: bytes(7).opt,
}
export const createGroupAnswer = { group: of(1, Group).opt, users: list(of(2, User)), seq: i32(3).opt, state: bytes(4).opt }
/**
 * `users` holds peers here, whereas in `createGroupAnswer` the same key holds full `User` records
 * under another number.
 */
export const joinGroupAnswer = { group: of(1, Group).opt, seq: i32(2).opt, users: list(of(3, UserOutPeer)), state: bytes(4).opt }
export const editGroupAvatarAnswer = { avatar: of(1, Avatar).opt, seq: i32(2).opt, state: bytes(3).opt }
export const importContactsAnswer = { seq: i32(1).opt, state: bytes(2).opt, users: list(of(3, User)), userPeers: list(of(4, UserOutPeer)) }
export const getFileUrlAnswer = { url: str(1).opt, timeout: i32(2).opt }
export const getFileUrlBuilderAnswer = { timeout: i32(1).opt }
/**
 * Building the request checks nothing at run time; a field left unset makes `encode` throw. An
 * empty string counts as set and is written.
 */
export const walletTransferByQRCodeRequest = {
  tenantCode: str(1),
  username: str(2),
  amount: str(3),
  toQRCode: str(4),
  desc: str(5),
  rid: i64(6),
}
/**
 * `rid` is 7 here, 6 in the transfer by QR code and 4 in the one to a bank, so these tables can't
 * share a common head of fields.
 */
export const walletTransferByUserRequest = {
  tenantCode: str(1),
  username: str(2),
  amount: str(3),
  toUserPeer: of(4, UserOutPeer),
  desc: str(5),
  currencyCode: str(6),
  rid: i64(7),
}
export const walletTransferToBankRequest = { accountNumber: str(1), amount: str(2), desc: str(3), rid: i64(4) }
export const getCallInfoAnswer = {
  peer: of(1, Peer).opt.as('hidden'),
  eventBusId: str(2).opt.as('hidden'),
  isVideoPreferred: bool(3).opt.as('hidden'),
}
export const getDifferenceAnswer = {
  seq: i32(1).opt,
  state: bytes(2).opt,
  users: list(of(3, User)),
  groups: list(of(4, Group)),
  updates: list(of(5, UpdateContainer)),
  needMore: bool(6).opt,
  userRefs: list(of(7, UserOutPeer)),
  groupRefs: list(of(8, GroupOutPeer)),
}
/**
 * The order of `.opt` and `.as` doesn't matter, since each copies the field and changes one
 * property. `list` is different: it takes over number, type and mark, but drops `.opt`.
 */
export const checkAuthenticationAnswer = {
  status: bool(1).opt.as('hidden'),
  firstName: str(2).opt.as('hidden'),
  lastName: str(3).opt.as('hidden'),
  avatarId: i64(4).opt.as('hidden'),
  avatarAccessHash: i64(5).opt.as('hidden'),
  statusType: str(6).opt.as('hidden'),
  orderId: str(7).opt.as('hidden'),
  uploadUrl: str(8).opt.as('hidden'),
  headers: list(of(9, Pair).as('hidden')),
}
export const checkPersonalInfoAnswer = {
  status: bool(1).opt.as('hidden'),
  orderId: str(2).opt.as('hidden'),
  uploadUrl: str(3).opt.as('hidden'),
  headers: list(of(4, Pair).as('hidden')),
}
/**
 * Each amount carries its own tag: 5n and 7n travel as `50 05 50 07`. A packed list would arrive
 * as bytes under number 10 and be refused.
 */
export const getInfoByQrCodeAnswer = {
  name: str(1).opt.as('hidden'),
  description: str(2).opt.as('hidden'),
  username: str(3).opt.as('hidden'),
  currency: str(4).opt.as('hidden'),
  accountNumber: str(5).opt.as('hidden'),
  tenant: str(6).opt.as('hidden'),
  maximumUsage: i64(7).opt.as('hidden'),
  fromEffectiveDate: ms(8).opt.as('hidden'),
  toEffectiveDate: ms(9).opt.as('hidden'),
  amounts: list(i64(10).as('hidden')),
  maxAmount: i64(11).opt.as('hidden'),
  minAmount: i64(12).opt.as('hidden'),
  sumAmountTarget: i64(13).opt.as('hidden'),
  stateType: str(14).opt.as('hidden'),
  createDate: ms(15).opt.as('hidden'),
  reference: str(16).opt.as('hidden'),
  voucherType: str(17).opt.as('hidden'),
}
/**
 * `consumptionCount` at 8 moves the fields after it one up from `getInfoByQrCodeAnswer`:
 * `reference` is 17 here and 16 there. Change the two tables separately.
 */
export const getVoucherAnswer = {
  name: str(1).opt.as('hidden'),
  description: str(2).opt.as('hidden'),
  username: str(3).opt.as('hidden'),
  currency: str(4).opt.as('hidden'),
  accountNumber: str(5).opt.as('hidden'),
  tenant: str(6).opt.as('hidden'),
  maximumUsage: i64(7).opt.as('hidden'),
  consumptionCount: i64(8).opt.as('hidden'),
  fromEffectiveDate: ms(9).opt.as('hidden'),
  toEffectiveDate: ms(10).opt.as('hidden'),
  amounts: list(i64(11).as('hidden')),
  maxAmount: i64(12).opt.as('hidden'),
  minAmount: i64(13).opt.as('hidden'),
  sumAmountTarget: i64(14).opt.as('hidden'),
  stateType: str(15).opt.as('hidden'),
  createDate: ms(16).opt.as('hidden'),
  reference: str(17).opt.as('hidden'),
  payOffSumAmount: i64(18).opt.as('hidden'),
  userId: i32(19).opt.as('hidden'),
}
/**
 * `date` is a field that travels. A record made by `update` gets `updateDate` besides, which
 * starts at 0 and is never written.
 */
export const userLastSeenUpdate = { uid: i32(1), date: ms(2), deviceType: of(3, DeviceType), deviceCategory: str(4) }
