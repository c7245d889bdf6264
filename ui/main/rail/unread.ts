import type { JsDialog } from '../../../api'
import { DialogStore } from '../../../app/chat/dialogs'
import { useSelected } from '../../../app/state'

export interface Unread {
  count: number
  /** Nothing of it would have notified. */
  isMuted: boolean
}

/** Unread messages of all conversations that the list shows. */
export function sumUnread(dialogs: readonly JsDialog[]): Unread {
  const shown = dialogs.filter(({ type, counter }) => counter > 0 && type !== 'mailbox' && type !== 'showcase')
  return {
    count: shown.reduce((sum, { counter }) => sum + counter, 0),
    isMuted: !shown.some(({ isNotificationsEnabled }) => isNotificationsEnabled),
  }
}

export const useUnread = (): Unread => useSelected(DialogStore, ({ initialDialogs }) => sumUnread(initialDialogs))
