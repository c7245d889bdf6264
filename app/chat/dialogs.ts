import { Api, type JsDialog } from '../../api'
import { toHost } from '../host'
import { isGroupPeer, type UiPeer } from '../peers/peer'
import { createStore, useSelected } from '../state'

interface DialogState {
  /** The open conversation. */
  peer: UiPeer | null
  /** The list as it is filtered now. */
  dialogs: readonly JsDialog[]
  /** All conversations. */
  initialDialogs: readonly JsDialog[]
}

type DialogAction =
  | { type: 'DIALOGS_CHANGED'; dialogs: readonly JsDialog[] }
  | { type: 'DIALOGS_CHANGED_INITIAL'; dialogs: readonly JsDialog[] }
  | { type: 'BIND_DIALOG_PEER'; peer: UiPeer | null }

const store = createStore<DialogState, DialogAction>({
  initial: { peer: null, dialogs: [], initialDialogs: [] },
  reduce(state, action) {
    switch (action.type) {
      case 'DIALOGS_CHANGED':
        return { ...state, dialogs: action.dialogs }
      case 'DIALOGS_CHANGED_INITIAL':
        return { ...state, initialDialogs: action.dialogs }
      case 'BIND_DIALOG_PEER':
        return { ...state, peer: action.peer }
    }
  },
})

export const DialogStore = {
  getState: store.getState,
  subscribe: store.subscribe,
  addListener: store.addListener,
  getDialogs: () => store.getState().dialogs,
  getInitialDialogs: () => store.getState().initialDialogs,
  getCurrentPeer: () => store.getState().peer,
  getDialog: (peerKey: string) => store.getState().initialDialogs.find(({ peer }) => peer.peer.key === peerKey),
  /** Unread messages of a conversation; nothing for one that isn't in the list. */
  getDialogUnreadCounter: (peerKey: string): number | undefined => DialogStore.getDialog(peerKey)?.counter,
}

export const useCurrentPeer = (): UiPeer | null => useSelected(store, ({ peer }) => peer)

export const setCurrentPeer = (peer: UiPeer | null): void => store.dispatch({ type: 'BIND_DIALOG_PEER', peer })

// The engine may list a group before it has its record. Whole lists come with every message, so each group is asked for once.
const knownGroups = new Set<number>()
function isKnown({ peer: { peer } }: JsDialog): boolean {
  if (!isGroupPeer(peer) || knownGroups.has(peer.id)) return true
  if (!Api.getGroup(peer.id)) return false
  knownGroups.add(peer.id)
  return true
}

export const setDialogs = (dialogs: readonly JsDialog[]): void =>
  store.dispatch({ type: 'DIALOGS_CHANGED', dialogs: dialogs.filter(isKnown) })

const unread = (dialogs: readonly JsDialog[]) => dialogs.reduce((sum, { counter }) => sum + counter, 0)

export function setInitialDialogs(dialogs: readonly JsDialog[]): void {
  store.dispatch({ type: 'DIALOGS_CHANGED_INITIAL', dialogs: dialogs.filter(isKnown) })
  toHost('update badge count', {
    count: unread(dialogs.filter(({ isNotificationsEnabled, type }) => isNotificationsEnabled && type !== 'showcase')),
    mutedCount: unread(dialogs.filter(({ isNotificationsEnabled }) => !isNotificationsEnabled)),
  })
}
