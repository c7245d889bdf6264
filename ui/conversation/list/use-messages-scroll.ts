import { type RefObject, useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { isBeginning, isNewest, type Way } from '../../../app/chat/message-list'
import { isAttended } from '../../../app/frame/looked-at'
import type { UiMessage } from '../../../app/messages/message'
import { wasKey } from '../../kit/page/hands'
import { useChat, useListed } from '../chat-context'
import { Place } from './place'
import { type ListWindow, newerWindow, newestWindow, olderWindow, rangeOf, trimmedWindow, windowAround } from './window'

const MARKED_FOR = 500
/** After a failed load, the next scroll tries again, but not at once. */
const ASK_AGAIN = 3000
/** Most messages are here sooner, and need no sign that they are looked for. */
const SAY_AFTER = 300
const silent = () => {}
/** For whoever looks for the reason of a jump: the browser shows it with its detailed messages. */
export const traceScroll = (step: string): void => console.debug(`useMessagesScroll: ${step}`)

/** Room above a message that was jumped to, so that it doesn't cling to the edge. */
const SPACE = 12
/** For a reader at the end, with as many rows and screens above him, most are left out. */
const CROWDED = 100
const FAR = 5

/** What is brought into view as soon as it is there. Without one, the reader's place is kept. */
type Goal = 'start' | 'end' | { rid: string }

export interface Scroll {
  /** The element that scrolls, and the one whose children are the rows; a row carries its message's id as `data-rid`. */
  frame: RefObject<HTMLDivElement | null>
  rows: RefObject<HTMLDivElement | null>
  /** Which of the messages are to be drawn. */
  range: [start: number, end: number]
  isAtEnd: boolean
  /** What isn't here yet is being fetched. */
  isLoading: boolean
  /** Nothing was written before the first message. */
  isBeginning: boolean
  /** The message that was jumped to, for a moment. */
  marked: string | null
  toEnd(): void
  toMessage(rid: string): void
}

/**
 * Where the reader stands in the list, and which messages are drawn around that place. Opens at the first unread message or at
 * the end; `onView` hears which rows are in view whenever that may have changed, and whether a jump has led there.
 */
export function useMessagesScroll(
  messages: readonly UiMessage[],
  isFollowingAll: boolean,
  onView: (rids: readonly string[], hasJumped: boolean) => void,
  debug = false,
): Scroll {
  const trace = debug ? traceScroll : silent
  const chat = useChat()
  const state = useListed()
  const { unreadId, hasFailed } = state
  const hasNewest = isNewest(state)

  const indexOf = (rid: string | null) => (rid ? messages.findIndex((message) => message.rid === rid) : -1)
  const [view, setView] = useState<ListWindow>(() => {
    const unread = indexOf(unreadId)
    return unread < 0 ? newestWindow(messages) : windowAround(messages, unread)
  })
  if (view.from === Number.NEGATIVE_INFINITY && messages[0]?.state !== 'pending') setView(newestWindow(messages))
  const range = rangeOf(messages, view)
  const [isAtEnd, setAtEnd] = useState(true)
  const [marked, setMarked] = useState<string | null>(null)
  const [isSeeking, setSeeking] = useState(false)

  const frame = useRef<HTMLDivElement>(null)
  const rows = useRef<HTMLDivElement>(null)
  const place = useRef<Place>(null)
  const goal = useRef<Goal | null>('start')
  const askedAt = useRef(0)
  const hasJumped = useRef(false)
  /** Date of the newest message that was in view. */
  const seen = useRef(0)

  /** Draws more rows, or loads more messages, where the reader comes near an edge. */
  const extend = () => {
    const here = place.current
    const height = frame.current?.clientHeight
    if (!here || !height) return
    const { above, below } = here.room
    // What comes from the service takes longer than what is only drawn.
    const near = height * 1.5
    const nearForLoading = height * 4
    const newer = below < near ? newerWindow(messages, view) : null
    const older = above < near ? olderWindow(messages, view) : null
    const more = newer ?? older
    if (more) return setView(more)
    if (hasFailed && Date.now() - askedAt.current < ASK_AGAIN) return
    const load = (way: Way) => {
      askedAt.current = Date.now()
      chat.loadMore(way)
    }
    if (range[1] === messages.length && below < nearForLoading && !hasNewest) load('newer')
    if (range[0] === 0 && above < nearForLoading && !isBeginning(state)) {
      trace('Loading more messages (first message visible)')
      load('older')
    }
  }
  const settle = () => {
    const here = place.current
    if (!here) return
    setAtEnd(here.isAtEnd)
    const rids = here.inView.map((row) => (row as HTMLElement).dataset.rid!)
    const newest = messages.findLast(({ rid, state }) => state !== 'pending' && rids.includes(rid))
    if (newest && document.visibilityState !== 'hidden' && isAttended()) seen.current = Math.max(seen.current, newest.sortDate)
    onView(rids, hasJumped.current)
    hasJumped.current = false
  }
  /** The first new message of another, if it has gone out of view at the top before the reader at the end can have seen it. */
  const findMissed = (): string | null => {
    if (seen.current === 0) return null
    const next = messages.findLastIndex(({ sortDate }) => sortDate <= seen.current) + 1
    const missed = messages.slice(next).find(({ isOut }) => !isOut)
    const row = missed && rows.current!.querySelector(`[data-rid="${CSS.escape(missed.rid)}"]`)
    if (!missed || (row && row.getBoundingClientRect().top >= frame.current!.getBoundingClientRect().top)) return null
    return missed.rid
  }
  const latest = useRef({ extend, settle })
  latest.current = { extend, settle }

  useLayoutEffect(() => {
    const element = frame.current!
    const here = new Place(element, rows.current!)
    place.current = here
    const onScroll = () => {
      here.follow()
      latest.current.extend()
      latest.current.settle()
    }
    const onMove = () => {
      // The reader has scrolled: a jump that is still loading is given up.
      goal.current = null
      chat.stay()
    }
    // Pictures and fonts that come late, and a composer that grows.
    const observer = new ResizeObserver(() => {
      here.keep()
      latest.current.settle()
    })
    observer.observe(element)
    observer.observe(rows.current!)
    const onReturn = () => latest.current.settle()
    document.addEventListener('visibilitychange', onReturn)
    element.addEventListener('scroll', onScroll, { passive: true })
    const moves = ['wheel', 'touchmove', 'pointerdown', 'keydown']
    for (const name of moves) element.addEventListener(name, onMove, { passive: true })
    return () => {
      observer.disconnect()
      document.removeEventListener('visibilitychange', onReturn)
      element.removeEventListener('scroll', onScroll)
      for (const name of moves) element.removeEventListener(name, onMove)
      // Frees the rows, also while functions of this list are still held elsewhere.
      place.current = null
    }
  }, [chat])

  // One's own new message is always shown; those of others only to who is at the end.
  const last = messages.at(-1)
  const lastSeen = useRef(last)
  useLayoutEffect(() => {
    const before = lastSeen.current
    lastSeen.current = last
    if (!last || before?.rid === last.rid || !hasNewest) return
    const isOwn = last.isOut && (!before || last.state === 'pending' || messages.at(-2)?.rid === before.rid)
    if (!isOwn && !(isFollowingAll && last.sortDate > (before?.sortDate ?? 0))) return
    trace('Scrolling to bottom on message change')
    goal.current = 'end'
  }, [last, messages, isFollowingAll, hasNewest, trace])

  const first = messages[0]?.rid ?? null
  const firstSeen = useRef(first)
  useEffect(() => {
    // The reader's place moves down by what came above it.
    const index = messages.findIndex(({ rid }) => rid === firstSeen.current)
    firstSeen.current = first
    if (index > 0) trace(`Scrolling to new message at index ${index}`)
  }, [first, messages, trace])

  // After every drawing, before it is painted.
  useLayoutEffect(() => {
    const here = place.current!
    here.hasMoreBelow = range[1] < messages.length || !hasNewest
    const now = goal.current === 'start' ? (unreadId ? { rid: unreadId } : 'end') : goal.current
    const index = typeof now === 'object' && now ? indexOf(now.rid) : -1
    const row = index >= 0 && rows.current!.querySelector(`[data-rid="${CSS.escape(messages[index]!.rid)}"]`)
    if (row) {
      here.toRow(row, goal.current === 'start' ? 0 : SPACE)
      if (goal.current === 'start') trace('Initializing scroll position: Scrolling to unread message')
      else {
        trace(`Scrolling to and highlighting message at index ${index}`)
        setMarked(messages[index]!.rid)
        hasJumped.current = true
        // Whoever follows a quote by keyboard goes on from what was quoted, and hears it; a search keeps the keyboard.
        const focused = document.activeElement
        if (wasKey() && (focused === document.body || rows.current!.contains(focused))) (row as HTMLElement).focus({ preventScroll: true })
      }
      goal.current = null
    } else if (now === 'end' && !here.hasMoreBelow) {
      if (goal.current === 'start') trace('Initializing scroll position: Scrolling to bottom')
      here.toEnd()
      goal.current = null
    } else {
      here.keep()
      // What isn't drawn yet comes with the next drawing, what isn't here yet with a later one.
      if (index >= 0) return setView(windowAround(messages, index))
      if ((now === 'end' && hasNewest) || (range[0] === range[1] && messages.length > 0)) return setView(newestWindow(messages))
      const missed = now === null && here.isAtEnd && !isFollowingAll ? findMissed() : null
      if (missed) {
        // After an absence, or in a window that nobody looked at: as if it were opened now.
        goal.current = 'start'
        return chat.markMissed(missed)
      }
    }
    const { above, below } = here.room
    // Each row that is drawn makes every arrival dearer. The way up brings them back.
    const isIdle = here.isAtEnd && above > FAR * frame.current!.clientHeight
    const trimmed = isIdle && range[1] - range[0] > CROWDED ? newestWindow(messages) : trimmedWindow(messages, view, above > below)
    if (trimmed !== view) return setView(trimmed)
    latest.current.extend()
    latest.current.settle()
  })

  useEffect(() => {
    if (marked === null) return
    const timer = setTimeout(() => {
      trace('Cleared clickedMessageRid after highlight')
      setMarked(null)
    }, MARKED_FOR)
    return () => clearTimeout(timer)
  }, [marked, trace])

  const [, redraw] = useState({})
  const sought = useRef<Goal | null>(null)
  /** Sets a goal and fetches what it needs. */
  const go = useCallback(async (next: Goal, fetch: () => Promise<boolean>) => {
    goal.current = sought.current = next
    const showing = setTimeout(setSeeking, SAY_AFTER, true)
    const isThere = await fetch()
    clearTimeout(showing)
    // Another place may be wanted by now.
    if (sought.current !== next) return
    setSeeking(false)
    if (!isThere && goal.current === next) goal.current = null
    redraw({})
  }, [])
  const toEnd = useCallback(() => void go('end', chat.toNewest), [go, chat])
  const toMessage = useCallback(
    (rid: string) => {
      if (!chat.messages.getState().messages.some((message) => message.rid === rid))
        trace('Loading more messages for clicked message not found')
      void go({ rid }, () => chat.toMessage(rid))
    },
    [go, chat, trace],
  )

  const isLoading = isSeeking || state.loading !== null
  const isFirst = range[0] === 0 && isBeginning(state)
  return useMemo(
    () => ({ frame, rows, range, isAtEnd, isLoading, isBeginning: isFirst, marked, toEnd, toMessage }),
    [range[0], range[1], isAtEnd, isLoading, isFirst, marked, toEnd, toMessage],
  )
}
