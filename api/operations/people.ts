import type { AcceptanceCode, FileArg, GroupTypeArg, JsGroup, JsPeer, JsUser, LongArg, LongText, OptionalLong, PeerArg } from '../types'

/** Lookups read what is stored and never load. Promises reject with a `JsError`. An id that is no number throws. */
export interface PeopleOperations {
  /** 0 while nobody is logged in. */
  getUid: () => number
  /** Null for a user that isn't stored. */
  getUser: (uid: number) => JsUser | null
  getGroup: (gid: number) => JsGroup | null
  /** Resolves with the stored user, or loads it first. */
  loadAndGetUser: (uid: number) => Promise<JsUser>
  loadAndGetGroup: (gid: number) => Promise<JsGroup>
  getGroupsByType: (type: GroupTypeArg) => readonly JsGroup[]
  /** Up to a second old. */
  getGroupsByParentId: (parentId: LongArg) => readonly JsGroup[]
  /** A new id for a message or an upload. */
  createRandomId: () => LongText
  /** The unique id is one number for a user or group. */
  getPeerFromUniqueId: (uniqueId: LongArg) => JsPeer
  getUniqueIdFromPeer: (peer: PeerArg) => LongText
  getUserPeer: (uid: number) => JsPeer
  /** Resolves once the whole profile is here, also when it could not be had. */
  loadUserFromServer: (uid: number) => Promise<void>
  addContact: (uid: number, phone?: OptionalLong) => Promise<void>
  removeContact: (uid: number) => Promise<void>
  /** The name under which the own user knows this one. */
  editContactName: (uid: number, name: string, surname: string) => Promise<void>
  blockUser: (uid: number) => Promise<void>
  unblockUser: (uid: number) => Promise<void>
  loadBlockedUsers: () => Promise<readonly JsUser[]>
  editMyName: (name: string, surname: string) => Promise<void>
  editMyNick: (nick: string) => Promise<void>
  editMyAbout: (about: string) => Promise<void>
  /** Locales such as "fa-IR". */
  editMyPreferredLanguages: (languages: readonly string[]) => Promise<void>
  /** Accepted means queued: the new picture arrives as an update. */
  changeMyAvatar: (file: FileArg) => AcceptanceCode
  removeMyAvatar: () => void

  // ---- For other programs: no screen calls these.

  /** Throws for a group that isn't stored. */
  getGroupFromDb: (gid: number) => JsGroup
  getGroupPeer: (gid: number) => JsPeer
  /** Loads those of the users and groups that aren't stored. */
  loadRequiredPeers: (uniqueIds: readonly LongArg[]) => Promise<void>
}
