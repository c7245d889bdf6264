/*
 * Declares the calls about profiles, contacts, blocking and online presence. Each gives a request
 * number, a name and request fields, then either a shared answer shape, an answer number with its
 * own fields, or no answer shape. Many edits answer with the shared Seq, tying the change to the
 * update sequence that sync.ts catches up on.
 */
import { Seq, UserExtResponse } from './answers'
import { importContactsAnswer } from './chosen-numbers'
import { bool, bytes, i32, i64, list, of, rpc, str } from './codec'
import {
  Avatar,
  DeviceType,
  EmailToImport,
  FileLocation,
  FullUser,
  GroupOutPeer,
  MapValueItem,
  PhoneToImport,
  UpdateOptimization,
  User,
  UserOutPeer,
} from './structs'

export const EditName = rpc(53, 'EditName', { name: str(1), surname: str(2).opt }, Seq)
export const EditNickName = rpc(205, 'EditNickName', { nickname: str(1).opt }, Seq)
export const CheckNickName = rpc(206, 'CheckNickName', { nickname: str(1) })
export const EditAbout = rpc(212, 'EditAbout', { about: str(1).opt }, Seq)
/**
 * Needs its own answer because it returns the resulting avatar as well as seq and state;
 * RemoveAvatar has no avatar to return and uses plain Seq.
 */
export const EditAvatar = rpc(31, 'EditAvatar', { fileLocation: of(1, FileLocation).as('set') }, 103, {
  avatar: of(1, Avatar),
  seq: i32(2),
  state: bytes(3),
})
export const RemoveAvatar = rpc(91, 'RemoveAvatar', {}, Seq)
export const EditMyTimeZone = rpc(144, 'EditMyTimeZone', { tz: str(1) })
export const EditMyPreferredLanguages = rpc(145, 'EditMyPreferredLanguages', { preferredLanguages: list(str(1)) }, Seq)
export const AddMyExt = rpc(167, 'AddMyExt', { ext: of(3, MapValueItem) }, UserExtResponse)
/**
 * Removal needs just the key, while AddMyExt sends a whole item; both use field 3 and share one
 * answer shape.
 */
export const RemoveMyExt = rpc(168, 'RemoveMyExt', { key: str(3) }, UserExtResponse)
export const LoadFullUsers = rpc(2649, 'LoadFullUsers', { userPeers: list(of(1, UserOutPeer).as('count')) }, 2650, {
  fullUsers: list(of(1, FullUser)),
})
/**
 * The user is given as uid plus accessHash, so the id alone does not fill the request.
 */
export const EditUserLocalName = rpc(
  96,
  'EditUserLocalName',
  { uid: i32(1), accessHash: i64(2).as('hidden'), name: str(3), surname: str(4).opt },
  Seq,
)
export const BlockUser = rpc(2636, 'BlockUser', { peer: of(1, UserOutPeer) }, Seq)
export const UnblockUser = rpc(2637, 'UnblockUser', { peer: of(1, UserOutPeer) }, Seq)
export const LoadBlockedUsers = rpc(2638, 'LoadBlockedUsers', {}, 2639, { userPeers: list(of(1, UserOutPeer)) })
/**
 * The caller sends a hash of the contacts it holds. Check isNotChanged before using the lists, or
 * an unchanged answer with empty lists would look like having no contacts.
 */
export const GetContacts = rpc(87, 'GetContacts', { contactsHash: str(1), optimizations: list(of(2, UpdateOptimization)) }, 88, {
  users: list(of(1, User)),
  isNotChanged: bool(2),
  userPeers: list(of(3, UserOutPeer)),
})
export const ImportContacts = rpc(
  7,
  'ImportContacts',
  {
    phones: list(of(1, PhoneToImport).as('count')),
    emails: list(of(2, EmailToImport).as('count')),
    optimizations: list(of(3, UpdateOptimization)),
  },
  8,
  importContactsAnswer,
)
export const SearchContacts = rpc(
  112,
  'SearchContacts',
  { request: str(1), optimizations: list(of(2, UpdateOptimization).as('hidden')) },
  113,
  { users: list(of(1, User)), userPeers: list(of(2, UserOutPeer)) },
)
export const AddContact = rpc(
  114,
  'AddContact',
  { uid: i32(1), accessHash: i64(2).as('hidden'), phoneNumber: i64(3).opt.as('hidden') },
  Seq,
)
export const RemoveContact = rpc(89, 'RemoveContact', { uid: i32(1), accessHash: i64(2).as('hidden') }, Seq)
/**
 * The timeout is an i64 with no unit in the shape; the device fields may be left out.
 */
export const SetOnline = rpc(29, 'SetOnline', {
  isOnline: bool(1),
  timeout: i64(2),
  deviceType: of(3, DeviceType).opt,
  deviceCategory: str(4).opt,
})
export const SubscribeToOnline = rpc(32, 'SubscribeToOnline', { users: list(of(1, UserOutPeer).as('count')) })
/**
 * Has the same fields as SubscribeToOnline, so only the number, 33 against 32, separates the two
 * requests.
 */
export const SubscribeFromOnline = rpc(33, 'SubscribeFromOnline', { users: list(of(1, UserOutPeer).as('count')) })
export const SubscribeToGroupOnline = rpc(74, 'SubscribeToGroupOnline', { groups: list(of(1, GroupOutPeer).as('count')) })
export const SubscribeFromGroupOnline = rpc(75, 'SubscribeFromGroupOnline', { groups: list(of(1, GroupOutPeer).as('count')) })
