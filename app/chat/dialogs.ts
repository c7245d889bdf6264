import { useMemo } from 'react'
import type { GroupTypeName, JsDialog } from '../../api'
import { toHost } from '../host'
import type { UiPeer } from '../peers/peer'
import { createValue, type Store, useSelected, useStore } from '../state'

const all = createValue<ReadonlyMap<string, JsDialog> | null>(null)
const shown = createValue<readonly JsDialog[] | null>(null)
const open = createValue<UiPeer | null>(null)

/** Every message changes the lists of conversations: of many at once, they are drawn so often. */
export const LISTS_EVERY = 100

/** Every conversation by the key of its peer, wherever it lies, the newest first; null until they came. */
export const conversations: Store<ReadonlyMap<string, JsDialog> | null> = all

/** What the sidebar draws, in the engine's order: one category, or what lies in one network; null until it came. */
export const shownList: Store<readonly JsDialog[] | null> = shown

export const getConversation = (peerKey: string): JsDialog | undefined => all.getState()?.get(peerKey)

export const useConversation = ({ key }: UiPeer): JsDialog | undefined => useSelected(all, (known) => known?.get(key))

/** The groups of a type, wherever they lie. */
export function useConversations(type: GroupTypeName): readonly JsDialog[] {
  const known = useStore(all)
  return useMemo(() => [...(known?.values() ?? [])].filter((dialog) => dialog.type === type), [known, type])
}

/** The open conversation. */
export const getCurrentPeer = open.getState
export const useCurrentPeer = (): UiPeer | null => useStore(open)
export const setCurrentPeer = (peer: UiPeer | null): void => open.set(peer)

export const setShownList = (dialogs: readonly JsDialog[] | null): void => shown.set(dialogs)

export function setConversations(dialogs: readonly JsDialog[]): void {
  const known = new Map(dialogs.map((dialog) => [dialog.peer.peer.key, dialog]))
  all.set(known)
  toHost('update badge count', {
    count: sumUnread(known, ({ isNotificationsEnabled, type }) => isNotificationsEnabled && type !== 'showcase'),
    mutedCount: sumUnread(known, ({ isNotificationsEnabled }) => !isNotificationsEnabled),
  })
}

/**
 * Unread messages, each counted once: the counter of a network or organisation holds those of its groups that aren't muted. A group whose
 * network isn't counted counts by itself.
 */
export function sumUnread(known: ReadonlyMap<string, JsDialog>, isCounted: (dialog: JsDialog) => boolean): number {
  let sum = 0
  for (const dialog of known.values()) {
    const above = dialog.isNotificationsEnabled && dialog.type !== 'network' ? known.get(`g${dialog.parentId}`) : undefined
    const isHeld = above !== undefined && isCounted(above)
    if (!isHeld && isCounted(dialog)) sum += dialog.counter
  }
  return sum
}
