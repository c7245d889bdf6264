import { isWithheld } from '../../../model/content/withheld'
import { NONE_UNCOUNTED } from '../../../model/conversation-state'
import type { Message } from '../../../model/message'
import { type Peer, peerFromApi } from '../../../model/peer'
import { logDebug, logVerbose, logWarning } from '../../../runtime/log'
import type { DialogGroup } from '../../../schema'
import type { Modules } from '../../container/modules'
import type { LoadedDialog } from '../dialogs/dialog-list'

const TAG = 'RouterActor'

/** The other side has read what is older than this date; what was read has been received too. */
export function onMessageRead(modules: Modules, peer: Peer, date: number): void {
  const { chats, dialogs } = modules.messages
  const { outReadDate, outReceiveDate } = chats.state(peer)
  chats.change(peer, { outReadDate: Math.max(outReadDate, date), outReceiveDate: Math.max(outReceiveDate, date) })
  if (date > outReadDate) dialogs.raise(peer, date, true)
}

export function onMessageReceived(modules: Modules, peer: Peer, date: number): void {
  const { chats, dialogs } = modules.messages
  if (date <= chats.state(peer).outReceiveDate) return
  chats.change(peer, { outReceiveDate: date })
  dialogs.raise(peer, date, false)
}

/** The own user has read up to this date, on any device. */
export function onMessageReadByMe(modules: Modules, peer: Peer, date: number, unreadCount: number): void {
  const { chats } = modules.messages
  if (chats.state(peer).inReadDate > date) return
  chats.change(peer, { unreadCount: Math.max(unreadCount, 0), inReadDate: date, uncounted: NONE_UNCOUNTED, heldBack: 0 })
  modules.notifications.onMessagesRead(peer, date)
}

/** What came while somebody had the conversation open, and he hasn't read by now or before he left, is unread. */
export function countHeldBack(modules: Modules, peer: Peer): void {
  const { chats } = modules.messages
  const { unreadCount, heldBack } = chats.state(peer)
  if (heldBack > 0) chats.change(peer, { unreadCount: unreadCount + heldBack, heldBack: 0 })
}

/** The own user reads here. Without a date: everything. `unreadCount` is what the screen still had below; newer ones may be on their way to it. */
export function markAsRead(modules: Modules, peer: Peer, date: number, unreadCount: number) {
  const { chats } = modules.messages
  const state = chats.state(peer)
  // With a clock that runs ahead, messages that aren't written yet would count as read.
  const newest = Math.max(state.inMaxMessageDate, newestDate(modules, peer))
  const upTo = date === 0 || (newest > 0 && newest < date) ? newest : date
  logDebug(TAG, `trying markAsRead with unreadCount:${state.unreadCount} InReadState:${state.inReadDate} inMaxMessageState:${upTo}`)
  if (state.unreadCount === 0 && state.inReadDate >= upTo) return logVerbose('hideNotification', `peerId: ${peer.peerId}`)
  const inReadDate = Math.max(upTo, state.inReadDate)
  const left = Math.max(unreadCount, knownAfter(modules, peer, inReadDate))
  chats.change(peer, { unreadCount: left, inReadDate, heldBack: 0 })
  logDebug(TAG, 'ReadActor send MarkRead')
  modules.messages.read.send({ type: 'Mark', peer, date: inReadDate })
  modules.notifications.onMessagesRead(peer, inReadDate)
}

/** Others' messages after a date, of those that came since the start. */
function knownAfter(modules: Modules, peer: Peer, date: number): number {
  const isUnread = (message: Message) =>
    message.sortDate > date && message.senderId !== modules.auth.myUid && !message.archived && countsAsUnread(modules, peer, message)
  return [...modules.messages.chats.list(peer).all.values()].filter(isUnread).length
}

export function countsAsUnread(modules: Modules, peer: Peer, { parentId, content }: Message): boolean {
  if (peer.peerType !== 'GROUP') return true
  if (isWithheld(content)) return false
  const group = modules.groups.get(peer.peerId)
  if (!group) {
    logWarning(TAG, `Group not found${peer.peerId}`)
    return false
  }
  // In a mailbox answers belong to their letter.
  return group.groupType !== 'MAILBOX' || !!group.parentId || !parentId
}

function newestDate(modules: Modules, peer: Peer): number {
  const dialog = modules.messages.dialogs.get(peer)
  return dialog && !dialog.pending ? dialog.date : 0
}

/** Somebody, or the own user, has looked at these very messages. */
export function onSeen(modules: Modules, peer: Peer, rids: readonly bigint[], date: number, byMe: boolean): void {
  const { chats } = modules.messages
  const me = modules.auth.myUid
  const seen = rids.flatMap((rid): Message | [] => {
    const message = chats.get(peer, rid)
    if (!message) return []
    const isOwn = message.senderId === me
    if (byMe) return { ...message, seenByMeAt: date, ...(!isOwn && { seenAt: date }) }
    return { ...message, seenAt: date, ...(isOwn && { seenByMeAt: message.date }) }
  })
  if (seen.length > 0) chats.put(peer, seen)
}

/** The service's own count of what is unread, for all conversations. */
export function onChatGroupsChanged(modules: Modules, groups: readonly DialogGroup[]): void {
  const { chats } = modules.messages
  for (const { peer: apiPeer, counter, date } of groups.flatMap((group) => group.dialogs)) {
    const peer = peerFromApi(apiPeer)
    const { unreadCount, inMaxMessageDate } = chats.state(peer)
    const count = modules.messages.isLookedAt(peer) ? unreadCount : counter
    chats.change(peer, { unreadCount: count, inMaxMessageDate: Math.max(inMaxMessageDate, date), uncounted: NONE_UNCOUNTED })
  }
}

/** A page of the first load of the dialog list. */
export function onDialogsLoaded(modules: Modules, loaded: readonly LoadedDialog[]): void {
  const { chats, dialogs } = modules.messages
  const me = modules.auth.myUid
  for (const { peer, unreadCount: unreadThen, date, isRead, isReceived, lastReadAt, firstUnreadDate } of loaded) {
    // Where nothing was ever read, it is read up to the first unread message.
    const readUpTo = lastReadAt ?? (firstUnreadDate && firstUnreadDate - 1)
    const state = chats.state(peer)
    chats.noteCounted(peer, date)
    // Messages that came after the page was made aren't in its count.
    const since = chats.list(peer).ordered.filter(({ senderId, sortDate }) => senderId !== me && sortDate > date)
    const unreadCount = unreadThen + since.length
    chats.change(peer, {
      unreadCount,
      // They are in that count.
      heldBack: 0,
      ...(unreadCount > 0 && { inMaxMessageDate: Math.max(date, state.inMaxMessageDate) }),
      ...(isRead && { outReadDate: date }),
      ...((isRead || isReceived) && { outReceiveDate: date }),
      ...(readUpTo !== undefined && { inReadDate: readUpTo }),
    })
  }
  dialogs.addLoaded(loaded)
}
