import type { GroupType } from './enums'
import { type Peer, peerText } from './peer'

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

/** For the log. It names the messages and doesn't say what is in them. */
export function notificationText({ peer, messages, ...about }: Notification<{ readonly rid: bigint }>): string {
  const { groupType, senderName, senderAvatarURL, groupName, groupAvatarURL, senderAvatarPath, groupAvatarPath, canReply } = about
  const texts = { senderName, senderAvatarURL, groupName, groupAvatarURL, senderAvatarPath, groupAvatarPath }
  const parts = Object.entries(texts).map(([name, text]) => `${name}='${text ?? null}'`)
  const rids = messages.map(({ rid }) => `#${rid}`).join(', ')
  return `Notification{peer=${peerText(peer)}, groupType=${groupType}, messages=[${rids}], ${parts.join(', ')}, canReply=${canReply}}`
}
