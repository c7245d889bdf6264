import type { ConversationState } from '../../model/conversation-state'
import { type Live, live, refresh } from '../container/live-record'

const valuesOf = ({ isLoaded, isEmpty, unreadCount, inReadDate, outReadDate, outReceiveDate, inMaxMessageDate }: ConversationState) => ({
  isLoaded,
  isEmpty,
  unreadCount,
  inReadDate,
  outReadDate,
  outReceiveDate,
  inMaxMessageDate,
})

/** How far a conversation has been loaded and read, as values that can be followed. */
export interface ConversationVM extends Live<ReturnType<typeof valuesOf>> {
  update(state: ConversationState): void
}

export function makeConversationVM(state: ConversationState): ConversationVM {
  const values = live(valuesOf(state))
  return { ...values, update: (next) => void refresh(values, valuesOf(next)) }
}
