import { contentFromApi } from '../../../model/content/factory'
import { withExt } from '../../../model/message'
import { type Peer, peerFromApi } from '../../../model/peer'
import { GroupOutPeer, UserOutPeer } from '../../../schema'
import type { Modules } from '../../container/modules'
import type { Update } from '../../container/update'
import { change, empty, onContentChanged, onMessagesArchived, onMessagesDeleted } from './changes'
import { loadQuotedSender, messageFromUpdate, onNewMessage } from './incoming'
import { onMessageSent } from './outgoing'
import { onChatGroupsChanged, onMessageRead, onMessageReadByMe, onMessageReceived, onSeen } from './receipts'

/** Applies what the service tells about conversations. Null for updates about something else. */
export function applyMessageUpdate(modules: Modules, update: Update): Promise<unknown> | null {
  switch (update.$) {
    case 'Message':
      return loadQuotedSender(modules, update).then(() =>
        onNewMessage(modules, peerFromApi(update.peer), [messageFromUpdate(modules, update)]),
      )
    case 'ChatCreate':
      return createChat(modules, peerFromApi(update.peer))
    case 'ChatGroupsChanged':
      return done(() => onChatGroupsChanged(modules, update.dialogs))
    case 'ClearCacheUpdate':
      return done(() => modules.storage.resetAndRestart({ signOut: false }))
    case 'MessageSent':
    case 'MessageRead':
    case 'MessageReadByMe':
    case 'MessageReceived':
    case 'MessageSeen':
    case 'MessageSeenByMe':
    case 'ChatDelete':
    case 'ChatClear':
    case 'ChatDropCache':
    case 'MessageDelete':
    case 'MessageArchive':
    case 'MessageUnarchive':
    case 'MessageContentChanged':
    case 'ReactionsUpdate':
    case 'MessageExtChanged': {
      const peer = peerFromApi(update.peer)
      return isPeerKnown(modules, peer) ? done(() => applyToChat(modules, peer, update)) : done()
    }
    default:
      return null
  }
}

type ChatUpdate = Extract<Update, { peer: unknown }>

function applyToChat(modules: Modules, peer: Peer, update: ChatUpdate): unknown {
  switch (update.$) {
    case 'MessageSent':
      return onMessageSent(modules, peer, update.rid, update.date)
    case 'MessageRead':
      return onMessageRead(modules, peer, update.startDate)
    case 'MessageReadByMe':
      return onMessageReadByMe(modules, peer, update.startDate, update.unreadCounter ?? 0)
    case 'MessageReceived':
      return onMessageReceived(modules, peer, update.startDate)
    case 'MessageSeen':
      return onSeen(modules, peer, update.rids, update.updateDate, false)
    case 'MessageSeenByMe':
      return onSeen(modules, peer, update.rids, update.updateDate, true)
    case 'ChatDelete':
      empty(modules, peer, 'remove', update.updateDate)
      return modules.messages.history(peer).ask({ type: 'Reset' })
    case 'ChatClear':
      return empty(modules, peer, 'clear', update.updateDate)
    case 'ChatDropCache':
      return modules.messages.history(peer).ask({ type: 'Reset' })
    case 'MessageDelete':
      return onMessagesDeleted(modules, peer, update.rids, update.dates.map(Number))
    case 'MessageArchive':
      return onMessagesArchived(modules, peer, update.rids, true)
    case 'MessageUnarchive':
      return onMessagesArchived(modules, peer, update.rids, false)
    case 'MessageContentChanged':
      return onContentChanged(modules, peer, update.rid, contentFromApi(update.message), true, update.modifierUserId)
    case 'ReactionsUpdate': {
      const reactions = update.reactions.map(({ code, users }) => ({ code, users }))
      return change(modules, peer, [update.rid], (message) => ({ ...message, reactions }))
    }
    case 'MessageExtChanged':
      return change(modules, peer, [update.rid], (message) => withExt(message, update.ext))
    default:
      return undefined
  }
}

/** Conversations of strangers are none of ours, whatever is said about them. */
const isPeerKnown = ({ users, groups }: Modules, { peerType, peerId }: Peer): boolean =>
  (peerType === 'GROUP' ? groups.get(peerId) : users.get(peerId)) !== null

async function createChat(modules: Modules, peer: Peer): Promise<void> {
  if (peer.peerType === 'GROUP') await modules.updates.loadMissingPeers([], [GroupOutPeer({ groupId: peer.peerId, accessHash: 0n })])
  else await modules.updates.loadMissingPeers([UserOutPeer({ uid: peer.peerId, accessHash: 0n })], [])
  modules.messages.dialogs.create(peer)
}

/** A failure reaches whoever waits, so that the change is loaded again. */
async function done(work?: () => unknown): Promise<void> {
  await work?.()
}
