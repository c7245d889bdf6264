import { type ReactNode, useEffect, useState } from 'react'
import type { Chat, ChatTarget, MessageFilter } from '../../../app/chat/chat'
import { openThread } from '../../../app/chat/conversation'
import { ComposeSection } from '../../composer/compose/section'
import { ChatContext } from '../chat-context'
import type { RenderPinnedMessage } from '../list/MessageList'
import { MessageListSkeleton } from '../list/MessageListSkeleton'
import { MessagesSection } from '../list/MessagesSection'

interface ThreadSectionProps {
  /** The item under discussion, and who takes part. */
  target: ChatTarget & { parentId: string }
  /** Which of its messages are shown; all without it. */
  filter?: MessageFilter
  /** Off where the discussion can only be read. */
  canWrite?: boolean
  /** Somebody's conversation was opened from here: time to close the dialog around it. */
  onLeave?: () => void
  renderPinnedMessage?: RenderPinnedMessage
  /** Said while there are no messages. */
  empty?: ReactNode
}

/** The discussion of an item: the same list and composer as a conversation, with a text, reply and selection of their own. */
export function ThreadSection({ target, filter, canWrite = true, onLeave, renderPinnedMessage, empty }: ThreadSectionProps) {
  const { peer, parentId, isPublic, receiverId, isQuiet } = target
  const [thread, setThread] = useState<Chat | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same item in a new record is the same discussion
  useEffect(() => {
    const opened = openThread(target)
    setThread(opened)
    return () => opened.close()
  }, [peer.key, parentId, isPublic, receiverId, isQuiet])

  if (thread?.target()?.parentId !== parentId) return <MessageListSkeleton />
  return (
    <ChatContext value={thread}>
      <div className="flex h-full min-h-0 flex-1 flex-col" data-testid="thread">
        <MessagesSection
          key={parentId}
          {...(filter && { filter })}
          {...(onLeave && { onLeave })}
          {...(renderPinnedMessage && { renderPinnedMessage })}
          empty={empty}
        />
        {canWrite && <ComposeSection target={target} />}
      </div>
    </ChatContext>
  )
}
