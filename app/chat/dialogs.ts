import { Api, type JsDialog } from '../../api'
import { toHost } from '../host'
import { isGroupPeer, type UiPeer } from '../peers/peer'
import { AppDispatcher, dispatchAction, useStoreState } from '../state'

export interface DialogState {
  /** The open conversation. */
  peer: UiPeer | null
  /** The list as it is filtered now. */
  dialogs: readonly JsDialog[]
  /** All conversations. */
  initialDialogs: readonly JsDialog[]
}

declare module '../state/dispatcher' {
  interface DispatcherActions {
    DIALOGS_CHANGED: { dialogs: readonly JsDialog[] }
    DIALOGS_CHANGED_INITIAL: { dialogs: readonly JsDialog[] }
    BIND_DIALOG_PEER: { peer: UiPeer }
    UNBIND_DIALOG_PEER: { peer: UiPeer }
  }
}

const store = AppDispatcher.createStore<DialogState>({
  initial: { peer: null, dialogs: [], initialDialogs: [] },
  reduce(state, action) {
    switch (action.type) {
      case 'DIALOGS_CHANGED':
        return { ...state, dialogs: action.dialogs }
      case 'DIALOGS_CHANGED_INITIAL':
        return { ...state, initialDialogs: action.dialogs }
      case 'BIND_DIALOG_PEER':
        return { ...state, peer: action.peer }
      case 'UNBIND_DIALOG_PEER':
        return { ...state, peer: null }
      default:
        return state
    }
  },
})

export const DialogStore = {
  ...store,
  getDialogs: () => store.getState().dialogs,
  getInitialDialogs: () => store.getState().initialDialogs,
  getCurrentPeer: () => store.getState().peer,
  getDialog: (peerKey: string) => store.getState().initialDialogs.find(({ peer }) => peer.peer.key === peerKey),
  /** Unread messages of a conversation; nothing for one that isn't in the list. */
  getDialogUnreadCounter: (peerKey: string): number | undefined => DialogStore.getDialog(peerKey)?.counter,
}

export const useCurrentPeer = (): UiPeer | null => useStoreState(store, (_, { getState }) => getState().peer)

// The engine may list a group before it has its record.
const isKnown = ({ peer: { peer } }: JsDialog) => !isGroupPeer(peer) || Api.getGroup(peer.id) !== null

export const setDialogs = (dialogs: readonly JsDialog[]): void => dispatchAction('DIALOGS_CHANGED', { dialogs: dialogs.filter(isKnown) })

const unread = (dialogs: readonly JsDialog[]) => dialogs.reduce((sum, { counter }) => sum + counter, 0)

export function setInitialDialogs(dialogs: readonly JsDialog[]): void {
  dispatchAction('DIALOGS_CHANGED_INITIAL', { dialogs: dialogs.filter(isKnown) })
  toHost('update badge count', {
    count: unread(dialogs.filter(({ isNotificationsEnabled, type }) => isNotificationsEnabled && type !== 'showcase')),
    mutedCount: unread(dialogs.filter(({ isNotificationsEnabled }) => !isNotificationsEnabled)),
  })
}
