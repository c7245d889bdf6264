import { parseJson } from '../../../../api/exact-json'
import type { Content } from '../../../model/content/content'
import { contentFromApi } from '../../../model/content/factory'
import { rawJson } from '../../../model/content/json-kinds'
import { summarize } from '../../../model/content/summary'
import { isWithheld } from '../../../model/content/withheld'
import { isOnServer, type Message, makeMessage, quoteFromApi } from '../../../model/message'
import type { Peer } from '../../../model/peer'
import { asError, logDebug, logWarning } from '../../../runtime/log'
import { UserOutPeer } from '../../../schema'
import type { Of } from '../../../schema/codec'
import type * as updates from '../../../schema/updates'
import type { Modules } from '../../container/modules'
import { notificationOf } from '../../notifications/pending-notification'
import { onMessageSent } from './outgoing'
import { countHeldBack, countsAsUnread } from './receipts'

const TAG = 'RouterActor'

/** So long whoever has the conversation open may take to read what came. Then it counts: he is further up, or elsewhere. */
const READ_WITHIN_MS = 2000

export const messageFromUpdate = (modules: Modules, update: Of<typeof updates.Message>): Message => {
  const { rid, date, senderUid, message, quotedMessage, parentId } = update
  const isOwn = senderUid === modules.auth.myUid
  return makeMessage({
    rid,
    date,
    senderId: senderUid,
    messageState: isOwn ? 'SENT' : 'UNKNOWN',
    seenByMeAt: isOwn ? date : undefined,
    content: contentFromApi(message),
    quote: quoteFromApi(quotedMessage),
    parentId,
  })
}

/** Calls leave a note in the chat with oneself too, where it says nothing. */
export const isStrayCallNote = (modules: Modules, peer: Peer, { content }: Message): boolean =>
  (content.kind === 'serviceCallEnded' || content.kind === 'serviceCallMissed' || content.kind === 'serviceCallStarted') &&
  peer.peerId === modules.auth.myUid

/** New messages of one conversation. Those that are known already, from an update that came twice, change nothing. */
export function onNewMessage(modules: Modules, peer: Peer, messages: readonly Message[]): void {
  const { chats, dialogs } = modules.messages
  const me = modules.auth.myUid
  const fresh: Message[] = []
  for (const message of messages) {
    const known = chats.get(peer, message.rid)
    // An own message that was sent, but whose answer got lost.
    if (known && !isOnServer(known)) onMessageSent(modules, peer, message.rid, message.date)
    else if (!chats.wasTold(peer, message.rid) && !isStrayCallNote(modules, peer, message)) fresh.push(message)
  }
  if (fresh.length === 0) return

  const state = chats.state(peer)
  const others = fresh.filter(({ senderId }) => senderId !== me)
  const unread = others.filter((message) => message.sortDate > state.inReadDate)
  const countedUpTo = chats.countedUpTo(peer)
  const counting = unread.filter((message) => message.sortDate > countedUpTo && countsAsUnread(modules, peer, message))
  const held = modules.messages.isLookedAt(peer) ? counting.length : 0
  const counted = counting.length - held
  // A page of history may have brought some of them before.
  const added = fresh.filter(({ rid }) => !chats.get(peer, rid))
  chats.put(peer, added)
  if (added.length > 0) modules.listeners.notifyEvent(peer, { kind: 'messagereceive', messages: added })
  // Noted before anything that could fail: if the update comes again, the messages don't count twice.
  chats.noteTold(peer, fresh)
  const isFirstHeld = held > 0 && state.heldBack === 0
  const heldFrom = isFirstHeld ? Math.min(...counting.map(({ sortDate }) => sortDate)) : state.heldFrom
  chats.change(peer, {
    unreadCount: state.unreadCount + counted,
    heldBack: state.heldBack + held,
    heldFrom,
    inMaxMessageDate: Math.max(state.inMaxMessageDate, ...others.map(({ sortDate }) => sortDate)),
    // What came before the first new message of a conversation was read, as far as anybody knows.
    inReadDate:
      counted > 0 && state.inReadDate === 0 && state.unreadCount === 0 ? Math.min(...fresh.map(({ date }) => date)) - 1 : state.inReadDate,
  })
  if (isFirstHeld) modules.system.after(READ_WITHIN_MS, () => chats.state(peer).heldFrom === heldFrom && countHeldBack(modules, peer))
  if (unread.length > 0) modules.messages.received.send({ type: 'Mark', peer, date: Math.max(...unread.map(({ sortDate }) => sortDate)) })
  const shown = fresh.filter(({ content }) => !isWithheld(content))
  if (shown.length === 0) return
  const newest = newestOf(shown)
  // "Somebody left" doesn't move a conversation up in the list. The message before it decides the place.
  const lifting = shown.filter(({ content }) => !summarize(content).silent)
  if (lifting.length > 0 && !lifting.includes(newest)) dialogs.onMessage(peer, newestOf(lifting))
  dialogs.onMessage(peer, newest)
  for (const { content } of shown) loadJsonMembers(modules, content)
  for (const message of shown) if (message.senderId !== me) modules.notifications.notify(notificationOf(modules, peer, message))
  logDebug(TAG, `OnNewMessage processed successfully. peer : ${peer.peerId}`)
}

const newestOf = (messages: readonly Message[]): Message => messages.reduce((one, other) => (other.sortDate > one.sortDate ? other : one))

/** Items name the people who work on them; their names are shown with the item. */
export function loadJsonMembers(modules: Modules, content: Content): void {
  if (content.kind !== 'json') return
  const text = rawJson(content) ?? ''
  if (!text.includes('"member_user_ids"')) return
  try {
    const { data } = parseJson(text) as { data?: { member_user_ids?: unknown } }
    const uids = Array.isArray(data?.member_user_ids) ? data.member_user_ids.map(Number).filter(Number.isInteger) : []
    loadUsers(modules, uids)
  } catch (failure) {
    logWarning(TAG, `Members of an item can't be read: ${asError(failure).message}`)
  }
}

function loadUsers(modules: Modules, uids: readonly number[]): void {
  if (uids.every((uid) => modules.users.get(uid))) return
  const peers = uids.map((uid) => UserOutPeer({ uid, accessHash: 0n }))
  modules.updates.loadMissingPeers(peers, []).catch((failure) => logWarning(TAG, `Users did not load: ${asError(failure).message}`))
}

/** Loads the author of a quoted message if he isn't known here. If that fails, the message is shown without the name. */
export async function loadQuotedSender(modules: Modules, { quotedMessage }: Of<typeof updates.Message>): Promise<void> {
  const uid = quotedMessage?.messageId === undefined ? 0 : quotedMessage.senderUserId
  if (uid === 0 || modules.users.get(uid)) return
  try {
    await modules.updates.loadMissingPeers([UserOutPeer({ uid, accessHash: 0n })], [])
  } catch (failure) {
    logWarning(TAG, `The sender of a quote did not load: ${asError(failure).message}`)
  }
}
