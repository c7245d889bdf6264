import { Api, type BindingHandle } from '../../api'
import { whenOnline } from '../account/online'
import { serviceNow } from '../account/service-time'
import { isInSight, onSight } from '../frame/looked-at'
import { fullLoadDialog, loadAll } from '../history/load-status'
import { isChatType } from '../peers/group'
import { isGroupPeer, type UiPeer } from '../peers/peer'
import { type ChatTarget, createChat } from './chat'
import { conversations, getConversation, getCurrentPeer, setCurrentPeer } from './dialogs'

/** The open conversation. */
export const conversation = createChat()

let following: BindingHandle[] = []

const groupOf = (peer: UiPeer) => (isGroupPeer(peer) ? Api.getGroup(peer.id) : null)

/** Chats load their history as it is scrolled to; groups that carry work need all of it at once. */
const isDialogLazyLoad = (peer: UiPeer): boolean => isChatType(groupOf(peer)?.type)

/** Whether its page is a list of messages. Elsewhere, having it open is all the reading there is. */
export const showsMessages = (peer: UiPeer): boolean => isDialogLazyLoad(peer) || groupOf(peer)?.type === 'workgroup'

const READ_EVERY = 1000

/** Marks all there is as read, and what comes while the page is looked at. */
function readWhileOpen(peer: UiPeer): BindingHandle {
  const newest = () => getConversation(peer.key)?.fullDate.getTime()
  let readTo: number | undefined
  let due: ReturnType<typeof setTimeout> | undefined
  const read = () => {
    due = undefined
    readTo = newest()
    // Right after a start only the device's clock is known, and that may be slow.
    Api.readMessages(peer, String(Math.max(serviceNow(), readTo ?? 0)))
  }
  const look = () => {
    if (isInSight() && newest() !== readTo) due ??= setTimeout(read, READ_EVERY)
  }
  // A page that a browser opens again by itself has nobody before it.
  if (isInSight()) read()
  const end = conversations.subscribe(look)
  const endLook = onSight(look)
  return {
    unbind() {
      end()
      endLook()
      if (due === undefined) return
      clearTimeout(due)
      read()
    },
  }
}

/** Waits for the engine as long as the conversation is open, also through a start without a network. */
async function whenReady(isOpen: () => boolean): Promise<boolean> {
  while (isOpen()) {
    try {
      await Api.onAppReady()
      return isOpen()
    } catch {
      // No connection yet; the engine gives up after half a minute.
      await new Promise((done) => setTimeout(done, 1000))
    }
  }
  return false
}

const AGAIN_AFTER = 5000

/** Loads all of it. When the connection is lost meanwhile, somebody may be looking at a part and wait for the rest. */
async function loadWhileOpen(peer: UiPeer, isOpen: () => boolean): Promise<void> {
  fullLoadDialog(peer)
  while (isOpen()) {
    try {
      return await loadAll(peer)
    } catch {
      await new Promise((done) => setTimeout(done, AGAIN_AFTER))
      await whenOnline()
    }
  }
}

/** Opens a conversation, or closes the open one with `null`. What the device holds shows at once. */
export function selectDialogPeer(peer: UiPeer | null): void {
  const old = getCurrentPeer()
  if (old) {
    conversation.close()
    for (const handle of following.splice(0)) handle.unbind()
    setCurrentPeer(null)
    Api.onConversationClosed(old)
  }
  if (!peer) return

  const isLazy = isDialogLazyLoad(peer)
  const unreadCount = getConversation(peer.key)?.counter ?? 0
  setCurrentPeer(peer)
  // Groups that carry work show other things first.
  conversation.open({ peer }, { hasLongHistory: isLazy, unreadCount, isShown: isLazy })

  let isOpen = true
  following = [{ unbind: () => (isOpen = false) }]
  void whenReady(() => isOpen).then((isReady) => {
    if (!isReady) return
    Api.onConversationOpen(peer)
    if (!showsMessages(peer)) following.push(readWhileOpen(peer))
    if (!isLazy) void loadWhileOpen(peer, () => isOpen)
  })
}

/** Opens the chat with a user. */
export function selectDialogPeerUser(uid: number, navigate: (path: string) => void): void {
  if (uid === Api.getUid()) console.warn("You can't chat with yourself")
  else navigate(`/im/${Api.getUserPeer(uid).key}`)
}

/**
 * Opens the discussion of an item: a chat of its own, beside the conversation and any other discussion. `close` keeps the draft
 * and ends it.
 */
export function openThread(target: ChatTarget & { parentId: string }): ReturnType<typeof createChat> {
  const thread = createChat()
  thread.open(target)
  return thread
}

/**
 * Removes a conversation. Of a group the user first deletes what he may for everybody, then leaves; neither has to succeed for
 * the conversation to go.
 */
export async function deleteChat(peer: UiPeer): Promise<void> {
  if (isGroupPeer(peer)) {
    const log = (error: unknown) => console.warn('The group stays for the others', error)
    Api.deleteGroup(peer.id).catch(log)
    Api.leaveGroup(peer.id).catch(log)
  }
  await Api.deleteChat(peer)
}
