import type { JsDialog, JsPeerInfo } from '../../api/types'
import { type Dialog, dialogJson, ownMessageState } from '../model/dialog'
import { isGroup } from '../model/peer'
import type { PlainContext } from './context'
import { toGroupType } from './group'
import { toState } from './message'
import { placeholder, smallAvatar, toJsPeer, toUserInfo } from './peer-info'

/** A row of the dialog list. A parent group shows the last message of its newest child, under the child's title. */
export function toDialog(context: PlainContext, dialog: Dialog): JsDialog {
  const { texts } = context
  const { peer, child } = dialog
  const shown = child ?? dialog
  const { senderId, messageType, date } = shown
  const inGroup = isGroup(shown.peer)
  return {
    peer: peerInfo(context, dialog),
    text: texts.formatContentText(senderId, messageType, shown.text, shown.relatedUid, inGroup ? shown.groupType : 'OTHER') ?? '',
    header: child?.dialogTitle ?? null,
    date: date === 0 ? '' : texts.formatRelativeTime(date),
    fullDate: new Date(date),
    sender: senderId === 0 ? null : toUserInfo(context, senderId),
    showSender: inGroup && messageType !== 'NONE' && !messageType.startsWith('SERVICE'),
    state: senderId === context.ownUid ? toState(ownMessageState(shown)) : 'unknown',
    counter: dialog.unreadCount + dialog.childUnreadCount,
    parentId: dialog.parentId ?? null,
    type: toGroupType(dialog.groupType),
    isNotificationsEnabled: context.isNotificationsEnabled(peer),
    accessInParent: dialog.accessInParent,
    shortName: dialog.shortName ?? null,
    isMentioned: dialog.mentioned,
    rawDialog: dialogJson(dialog),
  }
}

/** Title and picture are the dialog's own, so that the list shows before users and groups are loaded. */
function peerInfo(context: PlainContext, { peer, dialogTitle, dialogAvatar, shortName }: Dialog): JsPeerInfo {
  const user = isGroup(peer) ? undefined : context.user(peer.peerId)?.user
  const group = isGroup(peer) ? context.group(peer.peerId)?.group : undefined
  const isDeleted = user?.isDeleted ?? false
  return {
    peer: toJsPeer(peer),
    title: user && isDeleted ? user.name : dialogTitle,
    userName: shortName ?? null,
    avatar: isDeleted ? null : smallAvatar(context, dialogAvatar),
    placeholder: placeholder(peer.peerId),
    verifiedInfo: isGroup(peer) ? '' : (user?.verifiedInfo ?? null),
    isVerified: (user ?? group)?.isVerified ?? false,
    isDeleted,
  }
}
