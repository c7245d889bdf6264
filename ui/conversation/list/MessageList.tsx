/*
 * Draws the part of a message list that lies near the reader, with the search panel, the pinned
 * message, the unread line and the message menu around it. The scroll hook decides which slice is
 * drawn and reports the rows that come into view; that report feeds the read marking and decides
 * when the unread line may go. Rows get one shared object of actions, and the list's keys and
 * clicks go through the same actions. Selection, unread position and the dates of receipt and
 * reading come from the chat's list state.
 */
import { type ReactNode, useContext, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { Api, type JsGroup } from '../../../api'
import { useOnline } from '../../../app/account/online'
import { selectDialogPeerUser } from '../../../app/chat/conversation'
import { getDisplayState, isBeginning } from '../../../app/chat/message-list'
import type { UiMessage } from '../../../app/messages/message'
import { openModal } from '../../../app/modals'
import type { UiPeer } from '../../../app/peers/peer'
import { dayChangeLabels } from '../../../app/texts'
import { MovingRows } from '../../kit/components/MovingRows'
import { useBreakpoint, useIsTouch } from '../../kit/hooks/layout'
import { useNavigateKeepSearch } from '../../kit/hooks/router'
import { useKitTexts } from '../../kit/texts'
import { MessageMenu, type OpenMessageMenu } from '../actions/MessageMenu'
import { MessageExtrasContext, useChat, useListed } from '../chat-context'
import type { RowActions } from '../row/MessageItem'
import { SearchPanel } from '../search/SearchPanel'
import { onListClick, onListKey, useRowFocus } from './keys'
import { ListRow } from './ListRow'
import { PinnedMessageBar } from './PinnedMessageBar'
import { ScrollToBottomButton } from './ScrollToBottomButton'
import { NewMessages } from './spoken'
import { traceScroll, useMessagesScroll } from './use-messages-scroll'
import { useReadMarking, useUnreadLine } from './use-read-marking'
import { Wallpaper } from './Wallpaper'

/** What stands over the top of a list by the wish of its host. It may lead to a message. */
export type RenderPinnedMessage = (peer: UiPeer, shown: readonly UiMessage[], toMessage: (rid: string) => void) => ReactNode

/** The messages of the conversation or discussion around it, oldest first. Only those near the reader are drawn. */
export function MessageList({
  peer,
  group,
  messages,
  onLeave,
  renderPinnedMessage,
}: {
  peer: UiPeer
  group: JsGroup | null
  /** Those of the chat that belong here. */
  messages: readonly UiMessage[]
  /** Somebody's conversation was opened from here. */
  onLeave?: (() => void) | undefined
  renderPinnedMessage?: RenderPinnedMessage | undefined
}) {
  const chat = useChat()
  const { mark } = useContext(MessageExtrasContext)
  const state = useListed()
  const { selected, unreadId, receiveDate, readDate } = state
  // In a discussion the search panel, the group's pinned bar, the notice at the beginning and
  // forwarding are all left out.
  const isThread = Boolean(chat.target()?.parentId)
  const isMobile = useBreakpoint() === 'mobile'
  // A phone that lies on its side, or a tablet, is used by finger too.
  const isCompact = useIsTouch() || isMobile
  const isOnline = useOnline()
  const [menu, setMenu] = useState<OpenMessageMenu | null>(null)

  // Where the unread messages began. Once they are read it fades, and goes when nobody sees it: nothing moves under the reader.
  const [unreadLine, setUnreadLine] = useState(unreadId)
  // Set during render, so React starts over with the new value before any row is drawn. The
  // comparison with the present line ends the loop. A null unreadId is passed over on purpose: the
  // line has to outlast the reading.
  if (unreadId !== null && unreadId !== unreadLine) setUnreadLine(unreadId)
  /** An own answer has led past what is unread. The line stays until its writer has come back to it: nothing else shows where he was. */
  const [hasPassed, setPassed] = useState(false)
  const see = useReadMarking(peer, group?.type === 'channel' && !isThread, messages)
  // The callback uses scroll, which exists only once this call has returned, so the hook must not
  // run it before then.
  const scroll = useMessagesScroll(
    messages,
    isThread,
    (rids, hasJumped) => {
      see(rids, hasJumped, scroll.frame.current)
      if (unreadLine && rids.includes(unreadLine)) setPassed(false)
      // With the line at message 5 and everything read, a report of 5 and 6 keeps it, while one of
      // 8 and 9 takes it away. As long as unreadId is set it stays in either case.
      if (!unreadLine || unreadId !== null || rids.includes(unreadLine)) return
      traceScroll('Unread divider hidden')
      setUnreadLine(null)
    },
    true,
  )
  useUnreadLine(scroll.isAtEnd && !hasPassed)
  const newest = messages.at(-1)?.rid
  const newestSeen = useRef(newest)
  useLayoutEffect(() => {
    // The effect also runs when only unreadId or the scroll position changes. The ref lets it go
    // on just for a new last message; at mount both are equal, so nothing happens then.
    if (newestSeen.current === newest) return
    newestSeen.current = newest
    // Only an own message, written away from the end while something is unread, counts as passing
    // the line. The flag falls again when the callback above reports the line's message.
    if (unreadId !== null && !scroll.isAtEnd && messages.at(-1)?.isOut) setPassed(true)
    // At the end everything moves with a new message anyway.
    if (unreadId === null && scroll.isAtEnd) setUnreadLine(null)
  }, [newest, messages, unreadId, scroll.isAtEnd])
  const onRowFocus = useRowFocus(scroll.rows)
  const actions = useRowActions(peer, isThread, setMenu, scroll.toMessage, onLeave)

  // Searches the whole list, not only the drawn slice. The rid has to be in it: for any other the
  // result would be undefined in spite of the type.
  const find = (rid: string) => messages.find((message) => message.rid === rid)!
  const keys = {
    openMenu: (rid: string, at: { x: number; y: number }) => actions.openMenu(find(rid), at),
    select: (rid: string) => actions.select(find(rid)),
  }

  const toPinned = (rid: string) => {
    traceScroll(`Setting clickedMessageRid to ${rid} for pinned message`)
    scroll.toMessage(rid)
  }

  // The end is exclusive, and both are indexes into messages. Whatever is counted within shown
  // needs start added to find its place in the whole list.
  const [start, end] = scroll.range
  const shown = useMemo(() => messages.slice(start, end), [messages, start, end])
  const days = useMemo(() => {
    // A day label depends on the message before, so one more is taken in front of the slice and
    // its label dropped. For the range 40 to 60 the labels are made from 39 to 59, and without the
    // first they match the 20 rows shown. At start 0 there is none before, and the first label
    // stays.
    const labels = dayChangeLabels(messages.slice(Math.max(0, start - 1), end))
    return start > 0 ? labels.slice(1) : labels
  }, [messages, start, end])

  const isSafe = !isThread && group?.type !== 'channel'
  // Meant for the first drawn row alone. At the beginning of a conversation that is neither a
  // discussion nor a channel it is 'nothing'. Otherwise 'missing' needs all of these: the slice
  // starts at 0, there is no connection, the beginning isn't reached and the state knows of no
  // older messages.
  const above = scroll.isBeginning
    ? isSafe
      ? 'nothing'
      : null
    : start === 0 && !isOnline && !isBeginning(state) && !state.extent.hasOlder
      ? 'missing'
      : null
  const uid = Api.getUid()
  const kitText = useKitTexts()
  // Each drawn row asks whether it is selected; the set spares it a walk through the whole
  // selection.
  const selectedIds = useMemo(() => new Set(selected.map(({ message }) => message.rid)), [selected])
  return (
    <>
      {!isThread && <SearchPanel onOpen={scroll.toMessage} />}
      {group && !isThread && <PinnedMessageBar peer={peer} group={group} messages={messages} onOpen={toPinned} />}
      <Wallpaper>
        {renderPinnedMessage && <div className="absolute inset-x-0 top-0 z-10">{renderPinnedMessage(peer, shown, scroll.toMessage)}</div>}
        <div
          ref={scroll.frame}
          role="list"
          aria-label={kitText('messages')}
          onKeyDown={(event) => onListKey(event, keys)}
          onClick={(event) => onListClick(event, keys)}
          onFocus={onRowFocus}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: whoever has no mouse scrolls with the keys
          tabIndex={0}
          data-testid="message-list"
          className="scrollable h-full overflow-y-auto overflow-x-hidden -outline-offset-2 [overflow-anchor:none]"
        >
          <MovingRows list={scroll.rows} rows={shown} />
          <div ref={scroll.rows} role="presentation" className="flex min-h-full flex-col justify-end py-2">
            {shown.map((message, index) => (
              <ListRow
                key={message.rid}
                message={message}
                state={getDisplayState(message, uid, receiveDate, readDate)}
                group={group}
                isThread={isThread}
                isCompact={isCompact}
                isSelected={selectedIds.has(message.rid)}
                isSelecting={selectedIds.size > 0}
                isMarked={message.rid === scroll.marked}
                actions={actions}
                above={index === 0 ? above : null}
                unreadLine={message.rid === unreadLine ? (unreadId !== null ? 'shown' : 'faded') : null}
                day={days[index] ?? null}
                isTurn={start + index > 0 && messages[start + index - 1]!.sender.peer.key !== message.sender.peer.key}
                mark={mark}
              />
            ))}
          </div>
        </div>
        {(!scroll.isAtEnd || scroll.isLoading) && <ScrollToBottomButton isLoading={scroll.isLoading} onClick={scroll.toEnd} />}
        <NewMessages messages={messages} group={group} />
        <MessageMenu menu={menu} onClose={() => setMenu(null)} />
      </Wallpaper>
    </>
  )
}

/**
 * Every row receives the object made here, and rows are memoized. A new chat or peer object
 * therefore draws all of them again, so the caller should pass the same peer as long as it means
 * the same one.
 */
function useRowActions(
  peer: UiPeer,
  isThread: boolean,
  setMenu: (menu: OpenMessageMenu) => void,
  toMessage: (rid: string) => void,
  onLeave: (() => void) | undefined,
): RowActions {
  const chat = useChat()
  const navigate = useNavigateKeepSearch()
  // The object stays the same, or every row would be drawn again.
  const latest = useRef({ navigate, toMessage, onLeave })
  // Written at each render and read only when an action runs. A row that wasn't drawn again still
  // reaches the newest functions, and they needn't be among the dependencies below.
  latest.current = { navigate, toMessage, onLeave }
  return useMemo(
    () => ({
      select: chat.toggleSelected,
      // Without a link the member is left out altogether instead of being set to undefined.
      openMenu: (message, anchor, link) => setMenu({ message, anchor, ...(link !== undefined && { link }) }),
      showQuoted({ quote }) {
        if (!quote?.rid) return
        traceScroll(`Setting clickedMessageRid to ${quote.rid} for reply`)
        latest.current.toMessage(quote.rid)
      },
      reply(message) {
        chat.clearSelected()
        chat.openReply(message)
      },
      forward: !isThread ? (message) => openModal('forward', { selectedMessages: [{ message, peer }] }) : null,
      // The host hears of it only after the other conversation has been selected.
      openUser(uid) {
        selectDialogPeerUser(uid, latest.current.navigate)
        latest.current.onLeave?.()
      },
      react: chat.react,
      sendCommand: chat.sendCommand,
    }),
    [chat, peer, isThread, setMenu],
  )
}
