import type { ServiceContent } from '../model/content/service'
import type { ContentType, GroupType, Sex } from '../model/enums'
import type { FileReference } from '../model/file-reference'
import type { Group } from '../model/group'
import type { Peer } from '../model/peer'
import type { User } from '../model/user'

/** What the engine must know to show its things: everything that the model itself doesn't hold. */
export interface PlainContext {
  readonly ownUid: number
  /** Undefined for somebody whom the engine doesn't know yet; asking may make it load that user. */
  user(uid: number): KnownUser | undefined
  group(gid: number): KnownGroup | undefined
  /** The address of a file; null while it isn't known, then asking starts loading it. */
  fileUrl(file: FileReference): string | null
  isNotificationsEnabled(peer: Peer): boolean
  /** The order in which people are listed. */
  compareNames(one: string, other: string): number
  readonly texts: Texts
}

export interface KnownUser {
  readonly user: User
  readonly isContact: boolean
  readonly presence: Presence
}

export interface KnownGroup {
  readonly group: Group
  readonly onlineCount: number
}

export interface Presence {
  /** 0: nothing known, 1: online, 2: offline. */
  readonly state: number
  /** Seconds since 1970; 0 when the service never told. */
  readonly lastSeen: number
}

/** The engine's texts, in its language. */
export interface Texts {
  getText(key: string, variants: readonly string[]): string | null
  formatTime(time: number): string
  formatRelativeTime(time: number): string
  formatFileSize(bytes: number): string
  formatPresence(presence: Presence, sex: Sex): string | null
  formatGroupMembers(count: number): string
  formatOnlineMembers(count: number): string
  formatContentText(senderId: number, type: ContentType, text: string, relatedUid: number, groupType: GroupType): string | null
  formatServiceMessage(senderId: number, content: ServiceContent, groupType: GroupType): string | null
}

/** Service texts speak of the group by its kind; private conversations have none. */
export const groupTypeOf = (context: PlainContext, peer: Peer | undefined): GroupType =>
  (peer?.peerType === 'GROUP' && context.group(peer.peerId)?.group.groupType) || 'OTHER'
