/*
 * Builds the chat-level calls the interface makes on a core: changes to a chat, the archived list,
 * pinned messages, history paging and the notices that a chat was opened or closed. Many methods
 * turn the plain peer into a model peer and give it to run with an action, which receives the
 * modules and the converted arguments; others use the account's modules directly. The core's
 * openPeer is shared state: opening a chat sets it, and closing clears it only while it still
 * names that chat.
 */
import type { ChatOperations, JsArchivedDialog, PeerArg } from '../../../api'
import { groupPeer, type Peer, peerFromApi, samePeer } from '../../model/peer'
import { pinMessage, pinnedMessage, unpinMessage } from '../../modules/messages/pinned-message'
import { fromJsPeer, long, messageFromPlain, optionalLong } from '../../plain/from-plain'
import { toMessage } from '../../plain/message'
import { buildPeerInfo } from '../../plain/peer-info'
import { logVerbose } from '../../runtime/log'
import { historyFilter } from '../args'
import type { Core } from '../core'
import { account } from '../request'

export function chatOperations(core: Core): ChatOperations {
  // openPeer is not unpacked here: it is reassigned over time, so it has to be read and written on
  // core itself.
  const { modules, run, context } = core

  // No cursor is held here. The flag alone tells the loader whether to begin again or to go on
  // from where it was.
  const archived = (fromStart: boolean) =>
    run('loadArchivedDialogs', async ({ messages }): Promise<JsArchivedDialog[]> => {
      const { dialogs } = await messages.archivedDialogs.load(fromStart)
      return dialogs.map(({ peer, unreadCount }) => ({ peer: buildPeerInfo(context, peerFromApi(peer)), counter: unreadCount }))
    })

  return {
    deleteChat: (peer) => run('deleteChat', ({ messages }, to) => messages.deleteChat(to), fromJsPeer(peer)),
    clearChat: (peer) => run('clearChat', ({ messages }, to) => messages.clearChat(to), fromJsPeer(peer)),
    favoriteChat: (peer) => run('favouriteChat', ({ messages }, to) => messages.favoriteChat(to), fromJsPeer(peer)),
    unfavoriteChat: (peer) => run('unfavouriteChat', ({ messages }, to) => messages.unfavoriteChat(to), fromJsPeer(peer)),
    archiveChat: (peer) => run('archiveChat', ({ messages }, to) => messages.archiveChat(to), fromJsPeer(peer)),
    loadArchivedDialogs: () => archived(true),
    loadMoreArchivedDialogs: () => archived(false),
    dialogLastMessage: (peer, message, unreadCount = -1) =>
      run(
        'dialogLastMessage',
        ({ messages }, to, last) => {
          // Without a last message nothing is passed on, and the call still resolves to null.
          if (last) messages.dialogLastMessage(to, last, unreadCount)
          return null
        },
        fromJsPeer(peer),
        message && messageFromPlain(message),
      ),

    pinMessage: (peer, json) => run('pinMessage', (all, to) => pinMessage(all, to, json), fromJsPeer(peer)),
    unpinMessage: (peer) => run('unpinMessage', (all, to) => unpinMessage(all, to), fromJsPeer(peer)),
    loadPinnedMessage: (peer, rid, date) => {
      long(date)
      return run(
        'loadPinnedMessage',
        async ({ messages }, from: Peer, id) => toMessage(context, await messages.loadPinnedMessage(from, id), from),
        fromJsPeer(peer),
        long(rid),
      )
    },
    getRawJsonPinnedMessage: (peer) => pinnedMessage(account(modules), fromJsPeer(peer)),

    loadMoreHistory(peer, filter, loadFull = false, conductorId = null) {
      // A missing filter is only logged: the request goes ahead and the missing value is handed on
      // as it is.
      if (!filter) logVerbose('loadMoreHistory', 'loadFilterModel is null! At least set loadMode...')
      const { messages } = account(modules)
      messages.loadMoreHistory(fromJsPeer(peer), filter && historyFilter(filter), loadFull, optionalLong(conductorId) ?? null)
    },
    cancelLoadChat: (peer, conductorId) => account(modules).messages.cancelLoadHistory(fromJsPeer(peer), optionalLong(conductorId) ?? null),
    reloadChat: (peer) =>
      run('reloadChat', async ({ messages }, of: Peer) => void (await messages.history(of).ask({ type: 'Reset' })), fromJsPeer(peer)),

    onConversationOpen(peer) {
      // Set before the event is posted, so a listener that reads openPeer already sees the new
      // chat. Clicks on "send:" links also take their target from it.
      core.openPeer = fromJsPeer(peer)
      modules.events.post({ type: 'peer_chat_opened', peer: core.openPeer })
      userVisible(peer)
    },
    onConversationClosed(peer) {
      const closed = fromJsPeer(peer)
      // When chat B opens before the close of chat A arrives, openPeer is already B and must stay.
      // The closing event for A is posted either way.
      if (core.openPeer && samePeer(core.openPeer, closed)) core.openPeer = null
      modules.events.post({ type: 'peer_chat_closed', peer: closed })
    },
    getConversation(peer) {
      const { isLoaded, outReceiveDate, outReadDate, inReadDate } = account(modules).messages.chats.state(fromJsPeer(peer))
      // The state's dates are divided by 1000 without rounding, so 1500 comes out as 1.5.
      return { isLoaded, receiveDate: outReceiveDate / 1000, readDate: outReadDate / 1000, readByMeDate: inReadDate / 1000 }
    },
    onUserVisible: userVisible,
    onTyping: (peer) => account(modules).typing.onTyping(fromJsPeer(peer)),
  }

  function userVisible({ type, id }: PeerArg): void {
    // Any type other than 'user' is treated as a group.
    if (type === 'user') modules.events.post({ type: 'user_visible', uid: id })
    // Its members, rights and description may not be here yet.
    else modules.events.post({ type: 'peer_info_opened', peer: groupPeer(id) })
  }
}
