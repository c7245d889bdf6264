import type { Avatar } from '../../model/avatar'
import { type ContentSummary, restoreSummary, StoredSummary, storeSummary } from '../../model/content/summary'
import { type GroupType, groupTypeCodes, groupTypeFromCode } from '../../model/enums'
import type { Message } from '../../model/message'
import type { Notification } from '../../model/notification'
import { type Peer, peerFromUniqueId, uniqueId } from '../../model/peer'
import { displayName } from '../../model/user'
import { bool, decode, encode, i32, i64, list, ms, of, str, struct } from '../../schema/codec'
import type { Modules } from '../container/modules'
import { isForMe, summaryFor } from './wanted'

/** A message that nobody has looked at yet, with all that a notification says about it. */
export interface PendingNotification {
  readonly peer: Peer
  readonly senderUid: number
  readonly date: number
  readonly summary: ContentSummary
  /** Not shown yet. */
  readonly isNew: boolean
  readonly rid: bigint
  readonly mentions: readonly number[]
  /** The own user is written to, named, asked or given something. Of items this isn't stored. */
  readonly isForMe: boolean
  /** Said under an item. */
  readonly isComment?: boolean
  readonly senderName: string
  readonly groupName?: string | undefined
  readonly groupType: GroupType
  // Pictures that are on this device already; none is loaded for a notification.
  readonly senderAvatarPath?: string | undefined
  readonly groupAvatarPath?: string | undefined
  readonly canReply: boolean
}

/** No system shows more. Whole texts would fill the storage: a hostile one is as long as a book. */
const LONGEST_TEXT = 500

function short(summary: ContentSummary): ContentSummary {
  // A cut never parts the two halves of an emoji.
  return { ...summary, text: summary.text.slice(0, LONGEST_TEXT).replace(/[\uD800-\uDBFF]$/, '') }
}

export function notificationOf(modules: Modules, peer: Peer, message: Message): PendingNotification {
  const { content, rid, senderId, sortDate, parentId } = message
  const sender = modules.users.get(senderId)
  const group = peer.peerType === 'GROUP' ? modules.groups.get(peer.peerId) : null
  const isGuest = group?.members.some(({ uid, isGuest }) => isGuest && uid === modules.auth.myUid)
  const takesReplies = group?.groupType === 'GROUP' || group?.groupType === 'WORKGROUP'
  return {
    peer,
    senderUid: senderId,
    date: sortDate,
    summary: short(summaryFor(modules, peer, content)),
    isNew: true,
    rid,
    mentions: content.kind === 'text' ? content.mentions : [],
    isForMe: isForMe(modules, peer, content),
    isComment: !!parentId,
    senderName: sender ? displayName(sender) : '',
    groupName: group?.title,
    groupType: group?.groupType ?? 'OTHER',
    senderAvatarPath: localFile(modules, sender?.avatar),
    groupAvatarPath: localFile(modules, group?.avatar),
    canReply: group ? takesReplies && !isGuest : !sender?.isBlocked,
  }
}

function localFile({ files }: Modules, avatar: Avatar | undefined): string | undefined {
  const image = avatar?.largeImage ?? avatar?.smallImage ?? avatar?.fullImage
  return (image && files.getDownloadedDescriptor(image.fileReference.fileLocation.fileId)) ?? undefined
}

/** One for each conversation, oldest message first. */
export function groupNotifications(messages: readonly PendingNotification[]): Notification<PendingNotification>[] {
  const chats = new Map<bigint, PendingNotification[]>()
  for (const message of messages) {
    const known = chats.get(uniqueId(message.peer))
    if (!known) chats.set(uniqueId(message.peer), [message])
    else if (!known.some((other) => other.rid === message.rid && other.summary.text === message.summary.text)) known.push(message)
  }
  return [...chats.values()].map((messages) => {
    const { peer, groupType, senderName, groupName, senderAvatarPath, groupAvatarPath, canReply } = messages[0]!
    const pictures = { senderAvatarPath, groupAvatarPath, senderAvatarURL: undefined, groupAvatarURL: undefined }
    return { peer, groupType, messages, senderName, groupName, ...pictures, canReply }
  })
}

const Stored = struct('PendingNotification', {
  peer: i64(1),
  senderUid: i32(2),
  date: ms(3),
  summary: of(4, StoredSummary),
  isNew: bool(5),
  rid: i64(6),
  mentions: list(i32(7)),
  senderName: str(8),
  senderAvatarPath: str(10).opt,
  groupName: str(11).opt,
  groupAvatarPath: str(13).opt,
  groupType: i32(14),
  canReply: bool(15),
})
const StoredList = struct('NotificationsState', { notifications: list(of(1, Stored)) })

export const encodeNotifications = (notifications: readonly PendingNotification[]): Uint8Array =>
  encode(
    StoredList,
    StoredList({
      notifications: notifications.map((one) =>
        Stored({ ...one, peer: uniqueId(one.peer), summary: storeSummary(one.summary), groupType: groupTypeCodes[one.groupType] }),
      ),
    }),
  )

export const decodeNotifications = (bytes: Uint8Array): PendingNotification[] =>
  decode(StoredList, bytes).notifications.map(({ $: _, ...one }) => ({
    ...one,
    peer: peerFromUniqueId(one.peer),
    summary: restoreSummary(one.summary),
    isForMe: peerFromUniqueId(one.peer).peerType !== 'GROUP',
    groupType: groupTypeFromCode(one.groupType),
    // Addresses of picked files end with the program.
    senderAvatarPath: undefined,
    groupAvatarPath: undefined,
  }))
