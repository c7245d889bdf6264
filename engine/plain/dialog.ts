import type { JsDialog, JsPeerInfo } from '../../api/types'
import { type Dialog, dialogJson, ownMessageState } from '../model/dialog'
import { isGroup } from '../model/peer'
import type { PlainContext } from './context'
import { toGroupType } from './group'
import { toState } from './message'
import { placeholder, smallAvatar, toJsPeer, toUserInfo } from './peer-info'

/**
 * A row of the dialog list. A parent group shows the last message of its newest child, under the child's title. All rows are made at once, and
 * few are drawn: what takes the records of people, or words, is made when it is first read, and then stays.
 */
export function toDialog(context: PlainContext, dialog: Dialog): JsDialog {
  const { texts } = context
  const { peer, child } = dialog
  const shown = child ?? dialog
  const { senderId, messageType, date } = shown
  const inGroup = isGroup(shown.peer)
  let text: string | undefined
  let said: string | undefined
  let sender: JsPeerInfo | null | undefined
  return {
    peer: peerInfo(context, dialog),
    get text() {
      text ??= texts.formatContentText(senderId, messageType, shown.text, shown.relatedUid, inGroup ? shown.groupType : 'OTHER') ?? ''
      return text
    },
    header: child?.dialogTitle ?? null,
    get date() {
      said ??= date === 0 ? '' : texts.formatRelativeTime(date)
      return said
    },
    fullDate: new Date(date),
    get sender() {
      if (sender === undefined) sender = senderId === 0 ? null : toUserInfo(context, senderId)
      return sender
    },
    showSender: inGroup && messageType !== 'NONE' && !messageType.startsWith('SERVICE'),
    state: senderId === context.ownUid ? toState(ownMessageState(shown)) : 'unknown',
    counter: dialog.unreadCount + dialog.childUnreadCount,
    parentId: dialog.parentId ?? null,
    type: toGroupType(dialog.groupType),
    isNotificationsEnabled: context.isNotificationsEnabled(peer),
    accessInParent: dialog.accessInParent,
    shortName: dialog.shortName ?? null,
    isMentioned: dialog.mentioned,
    get rawDialog() {
      return dialogJson(dialog)
    },
  }
}

/** Title and picture are the dialog's own, so that the list shows before users and groups are loaded. */
function peerInfo(context: PlainContext, { peer, dialogTitle, dialogAvatar, shortName }: Dialog): JsPeerInfo {
  let made: Pick<JsPeerInfo, 'title' | 'avatar' | 'verifiedInfo' | 'isVerified' | 'isDeleted'> | undefined
  const details = () => {
    if (made) return made
    const user = isGroup(peer) ? undefined : context.user(peer.peerId)?.user
    const group = isGroup(peer) ? context.group(peer.peerId)?.group : undefined
    const isDeleted = user?.isDeleted ?? false
    made = {
      title: user && isDeleted ? user.name : dialogTitle,
      avatar: isDeleted ? null : smallAvatar(context, dialogAvatar),
      verifiedInfo: isGroup(peer) ? '' : (user?.verifiedInfo ?? null),
      isVerified: (user ?? group)?.isVerified ?? false,
      isDeleted,
    }
    return made
  }
  return {
    peer: toJsPeer(peer),
    get title() {
      return details().title
    },
    userName: shortName ?? null,
    get avatar() {
      return details().avatar
    },
    placeholder: placeholder(peer.peerId),
    get verifiedInfo() {
      return details().verifiedInfo
    },
    get isVerified() {
      return details().isVerified
    },
    get isDeleted() {
      return details().isDeleted
    },
  }
}
