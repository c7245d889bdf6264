import { useEffect, useMemo, useState } from 'react'
import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import { useLoadRecord } from '../../../app/history/load-status'
import { useGroup } from '../../../app/peers/live'
import { isGroupPeer } from '../../../app/peers/peer'
import { useStore } from '../../../app/state'
import { EmptyScreen } from '../../kit/components/EmptyScreen'
import { useChat } from '../chat-context'
import { type MessageFilter, MessageList } from './MessageList'
import { MessageListSkeleton } from './MessageListSkeleton'
import { Wallpaper } from './Wallpaper'

/** With more unread messages than this, the list opens all the same and goes on loading while the person scrolls. */
const ENOUGH = 200
/** Without a word from the service, what the device holds is all there is to show. */
const PATIENCE = 3000

/** The messages of a chat, or what stands there while there are none. */
export function MessagesSection({ filter, onLeave }: { filter?: MessageFilter; onLeave?: () => void }) {
  const chat = useChat()
  const target = chat.target()
  const state = useStore(chat.messages)
  const isThread = Boolean(target?.parentId)
  const group = useGroup(target && isGroupPeer(target.peer) ? target.peer.id : null)
  const messages = useMemo(() => filter?.(state.messages) ?? state.messages, [filter, state.messages])
  const firstLoad = useLoadRecord(target?.peer, state.initialLoadConductorId)
  const moreLoad = useLoadRecord(target?.peer, state.loadMoreConductorId)
  const isPatient = usePatience()

  const isUnanswered = !firstLoad || firstLoad.isLoading
  // All that is here is unread, and there is more of it: the list would open in the middle.
  const lacksUnread = !isThread && state.count > 0 && !state.isUnreadFixed && state.count < Math.min(state.unreadCount, ENOUGH)
  const [isOpen, setOpen] = useState(false)
  const isReady = isOpen || (messages.length > 0 && !(lacksUnread && isPatient && !firstLoad?.loadFailed))
  const isIdle = !isUnanswered && !moreLoad?.isLoading
  const { count } = state
  // biome-ignore lint/correctness/useExhaustiveDependencies: each page that came asks for the next
  useEffect(() => {
    if (lacksUnread && isIdle && !isOpen) chat.loadMoreMessages()
  }, [chat, lacksUnread, isIdle, isOpen, count])
  useEffect(() => {
    // Once it is open it stays: what is read or deleted later doesn't bring the loading picture back.
    if (isReady) setOpen(true)
  }, [isReady])

  useEffect(() => {
    // With the messages comes how far the others have read; later the service tells of every change.
    if (!isIdle || !target) return
    const { receiveDate, readDate } = Api.getConversation(target.peer)
    const known = chat.messages.getState()
    if (receiveDate > known.receiveDate || readDate > known.readDate) chat.setRead({ receiveDate, readDate })
  }, [chat, target, isIdle])

  if (!target) return <MessageListSkeleton />
  if (isReady && messages.length > 0) return <MessageList peer={target.peer} group={group} messages={messages} onLeave={onLeave} />
  if (!state.isLoaded || (isPatient && !isThread && state.count === 0 && isUnanswered)) return <MessageListSkeleton />
  return <NoMessages />
}

function usePatience(): boolean {
  const [isPatient, setPatient] = useState(true)
  useEffect(() => {
    const timer = setTimeout(setPatient, PATIENCE, false)
    return () => clearTimeout(timer)
  }, [])
  return isPatient
}

function NoMessages() {
  const intl = useIntl()
  return (
    <Wallpaper>
      <div className="flex h-full items-center justify-center" data-testid="no-messages">
        <EmptyScreen
          text={intl.formatMessage({ id: 'message.dialog.noMessage' })}
          className="min-h-0 flex-none rounded-2xl bg-background-backgroundPaper/80 px-5 py-3"
        />
      </div>
    </Wallpaper>
  )
}
