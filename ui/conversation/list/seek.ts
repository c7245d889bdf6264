import type { Chat } from '../../../app/chat/chat'
import { getDialogStatus } from '../../../app/history/load-status'
import { AppStore } from '../../../app/state'

const holds = (chat: Chat, rid: string) => chat.messages.getState().messages.some((message) => message.rid === rid)

const isLoading = (chat: Chat): boolean => {
  const peer = chat.target()?.peer
  const { loadMoreConductorId } = chat.messages.getState()
  return !!peer && !!loadMoreConductorId && !!getDialogStatus(peer, loadMoreConductorId)?.isLoading
}

const whenLoaded = (chat: Chat, isWanted: () => boolean): Promise<void> =>
  new Promise((done) => {
    const check = () => {
      if (isWanted() && isLoading(chat)) return
      end()
      clearInterval(timer)
      done()
    }
    const end = AppStore.subscribe(check)
    // Whether it is still wanted changes without a word.
    const timer = setInterval(check, 300)
    check()
  })

/**
 * Loads older messages, one page after another, until the list holds this one. False when there is no such message, or when
 * nobody wants it any more.
 */
export async function seek(chat: Chat, rid: string, isWanted: () => boolean): Promise<boolean> {
  if (holds(chat, rid) || (await chat.reach(rid))) return isWanted()
  while (isWanted()) {
    const { isAllRendered, firstId } = chat.messages.getState()
    chat.loadMoreMessages()
    if (isLoading(chat)) await whenLoaded(chat, isWanted)
    if (await chat.reach(rid)) return isWanted()
    if (isAllRendered && chat.messages.getState().firstId === firstId && !isLoading(chat)) return false
  }
  return false
}
