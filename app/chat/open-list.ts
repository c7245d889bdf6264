import { loadWhole } from '../history/load-status'
import { type MessageBindings, MessagesDB } from '../messages/database'
import type { UiMessage } from '../messages/message'
import type { UiPeer } from '../peers/peer'
import type { Store } from '../state'
import type { ChatTarget } from './chat'
import { type History, openHistory } from './history'
import { isBeginning, isGone, isNewest, type MessageListAction, type MessageListState } from './message-list'

/** Messages that a list begins with: more than a screen shows, so that the first scrolling needs no wait. */
const PAGE = 100

/** Loads the whole discussion of an item: it is short. */
const loadThread = (peer: UiPeer, parentId: string) =>
  loadWhole(peer, { loadMode: 'backward', parentIds: [parentId], loadChildren: true }).catch((error) =>
    console.warn(`The discussion of ${parentId} could not be loaded`, error),
  )

export interface OpenList {
  /** Only where the list holds a part of a long history. */
  history: History | null
  /** The first messages are in the list, if those are all. */
  ready: Promise<void>
  close(): void
}

/**
 * Fills the list of a chat from the device, and lets it follow. `isLazy`: a part of a long history, more of which comes as it is scrolled
 * to; otherwise all that the device holds. `lose` hears which messages are gone, and `empty` what stood there when all went at once.
 */
export function openList(
  { peer, parentId = null }: ChatTarget,
  isLazy: boolean,
  list: Store<MessageListState>,
  dispatch: (action: MessageListAction) => void,
  { lose, empty }: { lose(isLost: (message: UiMessage) => boolean): void; empty(messages: readonly UiMessage[]): void },
): OpenList {
  let history: History | null = null
  const bindings: MessageBindings = {
    setMessages(messages, extent) {
      const before = list.getState().messages
      const isEmptied = before.length > 0 && messages.length === 0
      if (isEmptied) empty(before)
      dispatch({ type: 'MESSAGES_CHANGED', messages, extent })
      lose((message) => isEmptied || isGone(list.getState(), message))
      if (isEmptied && !isBeginning(list.getState())) history?.refill()
    },
    addMessages(messages, extent, news) {
      dispatch({ type: 'MESSAGES_ADDED', messages, extent, news })
      // After sending, the list jumps to the new message.
      if (news.some(({ state }) => state === 'pending') && !isNewest(list.getState())) void history?.toNewest()
    },
    removeMessages(rids) {
      dispatch({ type: 'MESSAGES_REMOVED', rids })
      lose(({ rid }) => rids.includes(rid))
    },
    setSingleMessage: (rid, parts) => dispatch({ type: 'SINGLE_MESSAGE_CHANGED', rid, parts }),
    parentId,
    ...(isLazy && { page: PAGE }),
  }
  const binding = MessagesDB(peer.key).bindMessages(bindings)
  if (isLazy) history = openHistory(peer, binding, list, dispatch)
  else if (parentId) void loadThread(peer, parentId)
  return {
    history,
    ready: binding.ready,
    close() {
      history?.close()
      binding.unbind()
    },
  }
}
