/*
 * Decides what stands in the place of a chat's messages: the list, a skeleton, the last known
 * message or a notice that there are none. It tells the chat which list is shown, narrows the
 * loaded messages by the host's filter and moves the unread mark to a message that this list
 * contains. The choice depends on the target, what is loaded, whether the beginning is reached and
 * whether there is a connection. The checks run from the most to the least certain, so their order
 * matters.
 */
import { type ReactNode, useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import { useOnline } from '../../../app/account/online'
import type { MessageFilter } from '../../../app/chat/chat'
import { useConversation } from '../../../app/chat/dialogs'
import { isBeginning, unreadAmong } from '../../../app/chat/message-list'
import { useLoadStatus } from '../../../app/history/load-status'
import { useGroup } from '../../../app/peers/live'
import { isGroupPeer, type UiPeer } from '../../../app/peers/peer'
import { clockDigits, dayChangeLabels } from '../../../app/texts'
import { cx } from '../../kit/components/cx'
import { EmptyScreen } from '../../kit/components/EmptyScreen'
import { EmojiText } from '../../kit/text/EmojiText'
import { useChat, useListed } from '../chat-context'
import { OTHER, OWN } from '../row/MessageItem'
import { MessageStateIcon } from '../row/MessageStateIcon'
import { DateDivider, OfflineNotice } from './dividers'
import { MessageList, type RenderPinnedMessage } from './MessageList'
import { MessageListSkeleton } from './MessageListSkeleton'
import { Wallpaper } from './Wallpaper'

/** Without a word from the service, what the device holds is all there is to show. */
const PATIENCE = 3000

/** The messages of a chat, or what stands there while there are none. */
export function MessagesSection({
  filter,
  onLeave,
  renderPinnedMessage,
  empty,
}: {
  /**
   * Has to keep its identity between renders: a new function announces the list to the chat again
   * and filters all messages anew. When it returns null or undefined, the messages stay
   * unfiltered.
   */
  filter?: MessageFilter
  onLeave?: () => void
  renderPinnedMessage?: RenderPinnedMessage
  /**
   * Replaces the usual notice, wallpaper included, when the chat turns out to have no messages.
   */
  empty?: ReactNode
}) {
  const chat = useChat()
  const target = chat.target()
  // biome-ignore lint/correctness/useExhaustiveDependencies: another target has another list
  useLayoutEffect(() => chat.showList(filter), [chat, target, filter])
  const state = useListed()
  const group = useGroup(target && isGroupPeer(target.peer) ? target.peer.id : null)
  const messages = useMemo(() => filter?.(state.messages) ?? state.messages, [filter, state.messages])
  // The first unread message may be one that this list doesn't show.
  const { unreadId } = state
  useLayoutEffect(() => {
    // An empty list is passed over, so a chat whose messages haven't come yet isn't marked as
    // read.
    if (!filter || !unreadId || messages.length === 0 || messages.some(({ rid }) => rid === unreadId)) return
    // If message 7 is the first unread but filtered out, and 9 is unread and shown, the mark goes
    // to 9. If nothing shown is unread, the whole chat counts as read. The state is fetched at
    // this moment rather than taken from the render.
    const first = unreadAmong(messages, chat.messages.getState())
    if (first) chat.markMissed(first)
    else chat.markAllRead()
  }, [chat, filter, messages, unreadId])
  // A group that carries work is loaded whole when it is opened for the first time.
  const isLoadingWhole = useLoadStatus(target?.peer)?.isLoading
  // Counts from the mount, not from a change of target. It matters only below, where a list that
  // looks complete and empty may still be filling.
  const isPatient = usePatience()
  const isOnline = useOnline()

  if (!target) return <MessageListSkeleton />
  if (messages.length > 0)
    return <MessageList peer={target.peer} group={group} messages={messages} onLeave={onLeave} renderPinnedMessage={renderPinnedMessage} />
  // Has to come before the skeleton: without a connection the older messages can't arrive, and the
  // skeleton would stand there for as long as that lasts.
  if (state.isLoaded && !isOnline && !target.parentId && !isBeginning(state)) return <LastMessage peer={target.peer} />
  // To pass this line the list must be loaded back to its beginning. If the group is still being
  // loaded whole, the skeleton stays for at most 3000 ms after the mount; then the empty notice
  // shows although loading goes on.
  if (!state.isLoaded || !isBeginning(state) || (isPatient && isLoadingWhole))
    return <MessageListSkeleton isGroup={group !== null && group.type !== 'channel'} />
  return <NoMessages>{empty}</NoMessages>
}

/** Of a conversation that was never opened, the list knows the last message. */
function LastMessage({ peer }: { peer: UiPeer }) {
  const dialog = useConversation(peer)
  if (!dialog?.text) return <MessageListSkeleton />
  const { text, fullDate, sender, showSender, state } = dialog
  // Without a sender this is false, and the message stands on the side of the others.
  const isOut = sender?.peer.id === Api.getUid()
  return (
    <Wallpaper>
      <div className="flex h-full flex-col justify-end p-3" data-testid="last-message">
        <OfflineNotice />
        <DateDivider label={dayChangeLabels([dialog])[0]!} />
        {/* On the side where it will stand in the list. */}
        <div className={cx('flex', !isOut && 'flex-row-reverse @3xl:flex-row')}>
          <div className={cx('max-w-[min(30rem,85%)] rounded-2xl px-3 py-1.5', isOut ? OWN : OTHER)}>
            {showSender && sender && !isOut && <span className="block font-medium text-primary text-xs">{sender.title}</span>}
            <bdi>
              <EmojiText text={text} />
            </bdi>
            <span className="ms-3 inline-flex items-center gap-1 text-typo-secondary text-xs">
              {clockDigits(fullDate.getHours(), fullDate.getMinutes())}
              {isOut && <MessageStateIcon state={state} />}
            </span>
          </div>
        </div>
      </div>
    </Wallpaper>
  )
}

function usePatience(): boolean {
  const [isPatient, setPatient] = useState(true)
  useEffect(() => {
    // The third argument is handed to setPatient, so the timer sets false.
    const timer = setTimeout(setPatient, PATIENCE, false)
    return () => clearTimeout(timer)
  }, [])
  return isPatient
}

function NoMessages({ children }: { children: ReactNode }) {
  const intl = useIntl()
  if (children)
    return (
      <div className="flex h-full" data-testid="no-messages">
        {children}
      </div>
    )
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
