import { useEffect, useMemo, useState } from 'react'
import { useIntl } from 'react-intl'
import { isBeginning } from '../../../app/chat/message-list'
import { useLoadStatus } from '../../../app/history/load-status'
import { useGroup } from '../../../app/peers/live'
import { isGroupPeer } from '../../../app/peers/peer'
import { useStore } from '../../../app/state'
import { EmptyScreen } from '../../kit/components/EmptyScreen'
import { useChat } from '../chat-context'
import { type MessageFilter, MessageList, type RenderPinnedMessage } from './MessageList'
import { MessageListSkeleton } from './MessageListSkeleton'
import { Wallpaper } from './Wallpaper'

/** Without a word from the service, what the device holds is all there is to show. */
const PATIENCE = 3000

/** The messages of a chat, or what stands there while there are none. */
export function MessagesSection({
  filter,
  onLeave,
  renderPinnedMessage,
}: {
  filter?: MessageFilter
  onLeave?: () => void
  renderPinnedMessage?: RenderPinnedMessage
}) {
  const chat = useChat()
  const target = chat.target()
  const state = useStore(chat.messages)
  const group = useGroup(target && isGroupPeer(target.peer) ? target.peer.id : null)
  const messages = useMemo(() => filter?.(state.messages) ?? state.messages, [filter, state.messages])
  // A group that carries work is loaded whole when it is opened for the first time.
  const isLoadingWhole = useLoadStatus(target?.peer, { loadMode: 'forward' })?.isLoading
  const isPatient = usePatience()
  const isEmpty = state.isLoaded && state.count === 0
  const isComing = isEmpty && !isBeginning(state)
  useEffect(() => {
    if (isComing) chat.loadMore('older')
  }, [chat, isComing])

  if (!target) return <MessageListSkeleton />
  if (messages.length > 0)
    return <MessageList peer={target.peer} group={group} messages={messages} onLeave={onLeave} renderPinnedMessage={renderPinnedMessage} />
  if (!state.isLoaded || isComing || (isPatient && isEmpty && isLoadingWhole)) return <MessageListSkeleton />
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
