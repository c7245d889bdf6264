import type { Content } from '../../../model/content/content'
import { isWithheld } from '../../../model/content/withheld'
import { NONE_UNCOUNTED } from '../../../model/conversation-state'
import { isOnServer, type Message, replaceContent } from '../../../model/message'
import type { Peer } from '../../../model/peer'
import { logDebug } from '../../../runtime/log'
import type { Modules } from '../../container/modules'
import { notificationOf } from '../../notifications/pending-notification'
import { loadJsonMembers } from './incoming'
import { onOutgoingMessage } from './outgoing'

/** More than are deleted in the moment before what was told is stored. */
const UNCOUNTED_KEPT = 50

/** `dates` are those of the messages, where the service tells them. */
export function onMessagesDeleted(modules: Modules, peer: Peer, rids: readonly bigint[], dates: readonly number[] = []): void {
  const { chats, dialogs } = modules.messages
  chats.noteChange(peer, rids)
  const me = modules.auth.myUid
  const state = chats.state(peer)
  const top = dialogs.get(peer)
  const found = rids.map((rid) => chats.get(peer, rid))
  const dateAt = (index: number) => found[index]?.date ?? (dates.length === rids.length ? dates[index]! : 0)
  modules.listeners.notifyEvent(peer, { kind: 'messagedelete', rids, dates: rids.map((_, index) => dateAt(index)) })

  // Own messages never count as unread. Whose a message was is known from memory, or else from the list of conversations.
  const isOwn = (rid: bigint, index: number) => (found[index]?.senderId ?? (top?.rid === rid ? top.senderId : 0)) === me
  const isLeftOut = (message: Message | null | undefined) => !!message && (message.archived || isWithheld(message.content))
  const isCounted = (rid: bigint, index: number) => !state.uncounted.includes(rid) && !isLeftOut(found[index]) && !isOwn(rid, index)
  const unread = rids.filter((rid, index) => isCounted(rid, index) && dateAt(index) > state.inReadDate)
  // Those that came while the conversation was open aren't in the count yet.
  const held = Math.min(state.heldBack, unread.filter((rid) => dateAt(rids.indexOf(rid)) >= state.heldFrom).length)
  const unreadCount = Math.max(0, state.unreadCount - (unread.length - held))
  chats.remove(peer, rids)
  // In one record with the count, so that both are stored or neither.
  const uncounted = [...unread, ...state.uncounted].slice(0, Math.max(unread.length, UNCOUNTED_KEPT))
  chats.change(peer, { unreadCount, heldBack: state.heldBack - held, ...(unread.length > 0 && { uncounted }) })
  modules.messages.replaceTop(peer, rids)
  const mentionsMe = found.some((message) => message && namesUser(message, me))
  modules.notifications.onMessagesDeleted(peer, rids, mentionsMe)
}

export function onMessagesArchived(modules: Modules, peer: Peer, rids: readonly bigint[], archived: boolean): void {
  const { chats, dialogs } = modules.messages
  chats.noteChange(peer, rids)
  const { inReadDate, unreadCount } = chats.state(peer)
  const moved = rids.flatMap((rid) => chats.get(peer, rid) ?? []).filter((message) => message.archived !== archived)
  chats.put(
    peer,
    moved.map((message) => ({ ...message, archived })),
  )
  // Archived messages don't count as unread.
  const unread = moved.filter(({ senderId, sortDate }) => senderId !== modules.auth.myUid && sortDate > inReadDate).length
  chats.change(peer, { unreadCount: Math.max(0, unreadCount + (archived ? -unread : unread)) })
  // Archived messages aren't shown in the list. One that was taken out again may be the newest.
  const top = dialogs.get(peer)
  if (archived) modules.messages.replaceTop(peer, rids)
  else if (top) modules.messages.replaceTop(peer, [top.rid])
}

/** `modifier`: who changed it, when that wasn't its sender. */
export function onContentChanged(modules: Modules, peer: Peer, rid: bigint, content: Content, isEdited: boolean, modifier?: number): void {
  const { chats, dialogs } = modules.messages
  chats.noteChange(peer, [rid])
  dialogs.onContentChanged(peer, rid, content)
  const isHidden = isWithheld(content)
  const message = chats.get(peer, rid)
  const next = message && replaceContent(message, content, isEdited)
  if (next) chats.put(peer, [next])
  if (isHidden) {
    // Its words mustn't stay where they were told before.
    modules.messages.replaceTop(peer, [rid])
    modules.notifications.onMessagesDeleted(peer, [rid], false)
  }
  if (!next) return
  loadJsonMembers(modules, content)
  modules.listeners.notifyEvent(peer, { kind: 'messagechange', messages: [next] })
  const me = modules.auth.myUid
  if (isHidden || (modifier ?? message.senderId) === me) return
  // Whoever is named by an edit hears it like a new message.
  const isCalled = namesUser(next, me) && !namesUser(message, me)
  modules.notifications.notify(notificationOf(modules, peer, next), !isCalled)
}

const namesUser = ({ content }: Message, uid: number): boolean => content.kind === 'text' && content.mentions.includes(uid)

/** Changes those that are in memory. */
export function change(modules: Modules, peer: Peer, rids: readonly bigint[], next: (message: Message) => Message): void {
  const { chats } = modules.messages
  chats.noteChange(peer, rids)
  const changed = rids.flatMap((rid) => chats.get(peer, rid) ?? []).map(next)
  if (changed.length > 0) chats.put(peer, changed)
}

/**
 * Nothing of the conversation is left; `dialog` says what becomes of its place in the list. With 'keep' only what the service had is
 * forgotten until it is loaded anew, and own messages that it never got stay; with 'shut' it isn't loaded again, since the own user may read
 * it no longer. What is still on its way will be sent all the same, so it is shown again.
 */
export function empty(modules: Modules, peer: Peer, dialog: 'keep' | 'shut' | 'clear' | 'remove', emptiedAt = 0): void {
  const { chats, dialogs } = modules.messages
  if (dialog === 'keep') logDebug('RouterActor', 'onChatReset')
  chats.noteChange(peer)
  const unsent = chats.list(peer).ordered.filter((message) => !isOnServer(message))
  const waiting = unsent.filter(({ messageState }) => messageState === 'PENDING')
  const later = dialog === 'keep' ? [] : chats.sentAfterEmptying(peer, emptiedAt)
  if (dialog !== 'keep') chats.forgetTold(peer)
  chats.clear(peer)
  const keepsUnsent = dialog === 'keep' || dialog === 'shut'
  if (keepsUnsent) chats.put(peer, unsent)
  // Once the service has said so, there is nothing left to load or to read: what others delete of it later counts no more.
  const { inReadDate, inMaxMessageDate } = chats.state(peer)
  // A start after a sudden end may know messages already that the service tells after this, once more.
  const newest = Math.min(inMaxMessageDate, emptiedAt || Number.POSITIVE_INFINITY)
  const read = { unreadCount: 0, heldBack: 0, inReadDate: Math.max(inReadDate, newest), uncounted: NONE_UNCOUNTED }
  chats.change(peer, { isLoaded: dialog !== 'keep', ...(dialog !== 'keep' && read) })
  if (dialog !== 'keep') chats.noteCounted(peer, newest)
  if (dialog !== 'keep') modules.notifications.onMessagesRead(peer, read.inReadDate)
  modules.listeners.notifyEvent(peer, { kind: 'dialogdelete', keepsUnsent, comesBack: dialog === 'keep' })
  if (dialog === 'clear' || dialog === 'shut') dialogs.clear(peer)
  if (dialog === 'remove') dialogs.remove(peer)
  if (later[0]) {
    chats.put(peer, later)
    modules.listeners.notifyEvent(peer, { kind: 'messagereceive', messages: later })
    dialogs.onMessage(peer, later[0])
  }
  for (const message of waiting.toReversed()) onOutgoingMessage(modules, peer, message)
}
