import { type Peer, peerFromApi, peerToApi, uniqueId } from '../../model/peer'
import * as updates from '../../schema/updates'
import type { Update } from '../container/update'

type UpdateNamed<N extends Update['$']> = Extract<Update, { $: N }>

/** One step of applying what was missed: an update, or all new messages of a conversation at once. */
export type Step = { readonly update: Update } | { readonly peer: Peer; readonly messages: readonly UpdateNamed<'Message'>[] }

interface Chat {
  readonly peer: Peer
  received?: number
  read?: number
  /** `counter` was right when only the first `seen` of the messages were there. */
  readByMe?: { date: number; counter: number; seen: number }
  readonly messages: UpdateNamed<'Message'>[]
  hasLost?: boolean
}

/**
 * Condenses the updates of a long absence: of all marks in a conversation only the last one matters, and new messages go together.
 * First received and read marks, then conversations that were emptied, the messages that came later, and everything else in its order;
 * the arrangement of the dialogs comes last.
 */
export function combineUpdates(missed: readonly Update[], myUid: number): Step[] {
  const chats = new Map<bigint, Chat>()
  const emptied: Step[] = []
  const others: Update[] = []
  let arrangement: UpdateNamed<'ChatGroupsChanged'> | undefined

  const chatOf = (apiPeer: Parameters<typeof peerFromApi>[0]): Chat => {
    const peer = peerFromApi(apiPeer)
    const known = chats.get(uniqueId(peer))
    if (known) return known
    const chat: Chat = { peer, messages: [] }
    chats.set(uniqueId(peer), chat)
    return chat
  }

  for (const update of missed) {
    switch (update.$) {
      case 'Message':
        chatOf(update.peer).messages.push(update)
        break
      case 'MessageRead': {
        const chat = chatOf(update.peer)
        // What was read was received too.
        if (chat.received !== undefined && chat.received <= update.startDate) delete chat.received
        chat.read = Math.max(chat.read ?? update.startDate, update.startDate)
        break
      }
      case 'MessageReceived': {
        const chat = chatOf(update.peer)
        if (chat.read === undefined || chat.read < update.startDate)
          chat.received = Math.max(chat.received ?? update.startDate, update.startDate)
        break
      }
      case 'MessageReadByMe': {
        const chat = chatOf(update.peer)
        if (!chat.readByMe || update.startDate >= chat.readByMe.date)
          chat.readByMe = { date: update.startDate, counter: update.unreadCounter ?? 0, seen: chat.messages.length }
        // What was deleted or archived before is gone from its counter already, so the last one stands once more behind that.
        if (chat.hasLost) others.push(update)
        break
      }
      case 'MessageDelete':
      case 'MessageArchive':
      case 'MessageUnarchive':
        chatOf(update.peer).hasLost = true
        others.push(update)
        break
      case 'ChatClear':
      case 'ChatDelete': {
        // Takes what came before it, not what comes after.
        const chat = chatOf(update.peer)
        const before = chat.messages.splice(0)
        // They give it the place in the list that outlives them.
        if (update.$ === 'ChatClear' && before.length > 0) emptied.push({ peer: chat.peer, messages: before })
        if (chat.readByMe) chat.readByMe = { date: chat.readByMe.date, counter: 0, seen: 0 }
        emptied.push({ update })
        break
      }
      case 'CountersChanged':
        break
      case 'ChatGroupsChanged':
        arrangement = update
        break
      default:
        others.push(update)
    }
  }

  const ofOthers = (messages: Chat['messages'], from: number) =>
    messages.filter(({ date, senderUid }) => senderUid !== myUid && date > from).length

  /** What is unread at the end, as far as the last reading tells. */
  const unreadIn = (apiPeer: Parameters<typeof peerFromApi>[0]): number | undefined => {
    const { readByMe: mark, messages } = chatOf(apiPeer)
    return mark && mark.counter + ofOthers(messages.slice(mark.seen), mark.date)
  }

  const marks: Update[] = []
  for (const { peer, received } of chats.values())
    if (received !== undefined) marks.push(updates.MessageReceived({ peer: peerToApi(peer), startDate: received, receivedDate: 0 }))
  for (const { peer, read } of chats.values())
    if (read !== undefined) marks.push(updates.MessageRead({ peer: peerToApi(peer), startDate: read, readDate: 0 }))
  for (const { peer, readByMe: mark, messages } of chats.values()) {
    if (!mark) continue
    // The messages are still to come and will be counted then.
    const unreadCounter = Math.max(0, mark.counter - ofOthers(messages.slice(0, mark.seen), mark.date))
    marks.push(updates.MessageReadByMe({ peer: peerToApi(peer), startDate: mark.date, unreadCounter }))
  }
  const rest = others.map(
    (update): Update => (update.$ === 'MessageReadByMe' ? { ...update, unreadCounter: unreadIn(update.peer) } : update),
  )
  if (arrangement) rest.push(withCounters(arrangement, unreadIn))

  return [
    ...marks.map((update) => ({ update })),
    ...emptied,
    ...[...chats.values()].filter(({ messages }) => messages.length > 0).map(({ peer, messages }) => ({ peer, messages })),
    ...rest.map((update) => ({ update })),
  ]
}

/** The arrangement may be older than the last reading, so its counters follow that. */
function withCounters(
  arrangement: UpdateNamed<'ChatGroupsChanged'>,
  counterOf: (peer: Parameters<typeof peerFromApi>[0]) => number | undefined,
): Update {
  const dialogs = arrangement.dialogs.map((group) => ({
    ...group,
    dialogs: group.dialogs.map((dialog) => ({ ...dialog, counter: counterOf(dialog.peer) ?? dialog.counter })),
  }))
  return { ...arrangement, dialogs }
}
