import { useCallback, useEffect, useMemo, useRef } from 'react'
import { Api } from '../../../api'
import { showsMessages } from '../../../app/chat/conversation'
import { isNewest, mayMarkRead, unreadAfter } from '../../../app/chat/message-list'
import { markSeen } from '../../../app/chat/seen'
import { isInSight, onSight } from '../../../app/frame/looked-at'
import type { UiMessage } from '../../../app/messages/message'
import { isTalk } from '../../../app/messages/talk'
import type { UiPeer } from '../../../app/peers/peer'
import { useSelected } from '../../../app/state'
import { useChat } from '../chat-context'
import { createChannelViews } from './channel-views'
import { createReadMarking } from './read-marking'
import { traceScroll } from './use-messages-scroll'

/** What is in view is taken up at most this often. */
const EVERY = 200
/** The counters of a channel go on while its reader stays where he is. */
const VIEWS_EVERY = 300_000
/** The way to the first unread message passes by others; they aren't read. */
const OPENING = 500
/** The unread line goes so long after its reader has come to the end. */
const READ_AFTER = 1000

/** Tells the service what the person reads of the messages that a list shows. Gives what takes the rows in view, and the list. */
export function useReadMarking(
  peer: UiPeer,
  isChannel: boolean,
  shown: readonly UiMessage[],
): (rids: readonly string[], hasJumped: boolean, list: Element | null) => void {
  const chat = useChat()
  const listed = useRef(shown)
  listed.current = shown
  const isThread = Boolean(chat.target()?.parentId)
  const visible = useRef<readonly string[]>([])
  const frame = useRef<Element>(null)
  const due = useRef<ReturnType<typeof setTimeout>>(undefined)
  const openedAt = useRef(performance.now())
  /** What a jump has passed by, as to words that were looked for, is unread until its reader comes back to it, or to the end. */
  const isAhead = useRef(false)

  const marking = useMemo(
    () =>
      createReadMarking((date, unreadCount) => {
        Api.readMessages(peer, String(Math.round(date * 1000)), unreadCount)
        // The service tells the person's other devices; this one knows.
        if (chat.target()?.peer.key === peer.key) chat.setRead({ readByMeDate: date, unreadCount })
      }),
    [peer, chat],
  )
  const showViews = useMemo(() => (isChannel ? createChannelViews(peer) : null), [peer, isChannel])
  const seen = useRef(new Set<string>())

  const take = useCallback(() => {
    if (!frame.current || !isInSight(frame.current)) return
    const state = chat.messages.getState()
    const { messages, readByMeDate } = state
    const inView = new Set(visible.current)
    // What the service hasn't got has no date there.
    const rows = messages.filter(({ rid, state }) => inView.has(rid) && state !== 'pending' && state !== 'error')
    const newest = rows.at(-1)
    if (!newest) return
    showViews?.(rows)
    if (isAhead.current) {
      // Of those that this list shows: nobody can come back to the others.
      const next = listed.current.find(({ isOut, sortDate }) => !isOut && sortDate > readByMeDate)
      const isAtEnd = isNewest(state) && inView.has(listed.current.at(-1)?.rid ?? '')
      isAhead.current = !isAtEnd && next !== undefined && next.sortDate < rows[0]!.sortDate
    }
    if (!isThread && mayMarkRead(state) && !isAhead.current) marking.see(newest.sortDate, readByMeDate, unreadAfter(state, newest.sortDate))
    if (!isThread && showsMessages(peer)) return
    // Of a discussion, and of the chat beside a group's work, each message is marked by itself, and once. The list may show a part of it
    // alone: one student's, or the files.
    const unseen = listed.current
      .filter((message) => !message.isSeenByMe && !message.isOut && message.sortDate <= newest.sortDate && !seen.current.has(message.rid))
      .filter((message) => isThread || isTalk(message))
      .map(({ rid }) => rid)
    if (unseen.length === 0) return
    for (const rid of unseen) seen.current.add(rid)
    void markSeen(peer, unseen)
  }, [chat, peer, isThread, marking, showViews])

  const see = useCallback(
    (rids: readonly string[], hasJumped: boolean, list: Element | null) => {
      visible.current = rids
      frame.current = list
      isAhead.current ||= hasJumped
      due.current ??= setTimeout(
        () => {
          due.current = undefined
          take()
        },
        Math.max(EVERY, openedAt.current + OPENING - performance.now()),
      )
    },
    [take],
  )

  useEffect(() => {
    const end = onSight(() => see(visible.current, false, frame.current))
    return () => {
      end()
      clearTimeout(due.current)
      due.current = undefined
      marking.end()
    }
  }, [see, marking])

  useEffect(() => {
    if (!showViews) return
    const timer = setInterval(take, VIEWS_EVERY)
    return () => clearInterval(timer)
  }, [take, showViews])

  return see
}

/** Lets the unread line go once its reader has been at the end for a moment. */
export function useUnreadLine(isAtEnd: boolean): void {
  const chat = useChat()
  const isShown = useSelected(chat.messages, ({ unreadId }) => unreadId !== null) && !chat.target()?.parentId
  useEffect(() => {
    if (!isShown || !isAtEnd) return
    traceScroll(`User reached bottom, hiding unread divider in ${READ_AFTER}ms`)
    let isOver = false
    const timer = setTimeout(() => {
      isOver = true
      chat.markAllRead()
    }, READ_AFTER)
    return () => {
      if (!isOver) traceScroll('Cancelled unread divider hide timer')
      clearTimeout(timer)
    }
  }, [chat, isShown, isAtEnd])
}
