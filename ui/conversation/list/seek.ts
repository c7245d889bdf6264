import { Api } from '../../../api'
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

/** When a message was written that isn't here; null when the service doesn't have it either. */
async function dateOf(chat: Chat, rid: string): Promise<number | null> {
  const peer = chat.target()?.peer
  if (!peer) return null
  try {
    return (await Api.loadPinnedMessage(peer, rid, 0)).fullDate.getTime()
  } catch (error) {
    console.warn(`Message ${rid} was not found`, error)
    return null
  }
}

/**
 * Loads older messages until the list holds this one. False when there is no such message, or when nobody wants it any more: then
 * the load ends, too.
 */
export async function seek(chat: Chat, rid: string, isWanted: () => boolean): Promise<boolean> {
  if (holds(chat, rid) || (await chat.reach(rid))) return isWanted()
  const date = await dateOf(chat, rid)
  if (date === null || !isWanted()) return false
  const cancel = chat.loadSince(date)
  if (!cancel) return false
  await whenLoaded(chat, isWanted)
  if (!isWanted()) cancel()
  return (await chat.reach(rid)) && isWanted()
}
