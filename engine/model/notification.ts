import type { GroupType } from './enums'
import type { Peer } from './peer'

/** What a platform shows for the new messages of one conversation. */
export interface Notification<Message> {
  readonly peer: Peer
  readonly groupType: GroupType
  readonly messages: readonly Message[]
  readonly senderName: string | undefined
  readonly groupName: string | undefined
  /** Pictures come as files of this device or, where they weren't loaded, as addresses. */
  readonly senderAvatarPath: string | undefined
  readonly groupAvatarPath: string | undefined
  readonly senderAvatarURL: string | undefined
  readonly groupAvatarURL: string | undefined
  readonly canReply: boolean
}
