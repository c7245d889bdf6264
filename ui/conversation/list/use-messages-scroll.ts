import { type RefObject, useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useLoadRecord } from '../../../app/history/load-status'
import type { UiMessage } from '../../../app/messages/message'
import { useStore } from '../../../app/state'
import { useChat } from '../chat-context'
import { Place } from './place'
import { seek } from './seek'
import { type ListWindow, newerWindow, newestWindow, olderWindow, rangeOf, windowAround } from './window'

const MARKED_FOR = 500
/** After a failed load, the next scroll tries again, but not at once. */
const ASK_AGAIN = 3000
/** Most messages are here sooner, and need no sign that they are looked for. */
const SAY_AFTER = 300
/** Room above a message that was jumped to, so that it doesn't cling to the edge. */
const SPACE = 12

/** What the next drawing brings into view. Without one, the reader's place is kept. */
type Goal = 'start' | 'end' | { rid: string }

export interface Scroll {
  /** The element that scrolls, and the one whose children are the rows; a row carries its message's id as `data-rid`. */
  frame: RefObject<HTMLDivElement | null>
  rows: RefObject<HTMLDivElement | null>
  /** Which of the messages are to be drawn. */
  range: [start: number, end: number]
  isAtEnd: boolean
  isLoadingMore: boolean
  /** A message that isn't here yet is being looked for. */
  isSeeking: boolean
  /** Nothing was written before the first message. */
  isBeginning: boolean
  /** The message that was jumped to, for a moment. */
  marked: string | null
  toEnd(): void
  toMessage(rid: string): void
}

/**
 * Where the reader stands in the list, and which messages are drawn around that place. Opens at the first unread message or at
 * the end; `onView` hears which rows are in view whenever that may have changed.
 */
export function useMessagesScroll(
  messages: readonly UiMessage[],
  isFollowingAll: boolean,
  onView: (rids: readonly string[]) => void,
): Scroll {
  const chat = useChat()
  const { unreadId, firstId, isAllRendered, initialLoadConductorId, loadMoreConductorId } = useStore(chat.messages)
  const peer = chat.target()?.peer
  const firstLoad = useLoadRecord(peer, initialLoadConductorId)
  const moreLoad = useLoadRecord(peer, loadMoreConductorId)
  const isLoadingMore = Boolean(moreLoad?.isLoading)

  const indexOf = (rid: string | null) => (rid ? messages.findIndex((message) => message.rid === rid) : -1)
  const [view, setView] = useState<ListWindow>(() => newestWindow(messages, indexOf(unreadId)))
  const range = rangeOf(messages, view)
  const [isAtEnd, setAtEnd] = useState(true)
  const [marked, setMarked] = useState<string | null>(null)
  const [isSeeking, setSeeking] = useState(false)

  const frame = useRef<HTMLDivElement>(null)
  const rows = useRef<HTMLDivElement>(null)
  const place = useRef<Place>(null)
  const goal = useRef<Goal | null>('start')
  const asked = useRef('')
  const askedAt = useRef(0)
  const wanted = useRef<string | null>(null)

  // One question for each state of things: its answer changes them, or there is nothing older.
  const question = `${firstId} ${isAllRendered}`
  const isBeginning = range[0] === 0 && isAllRendered && asked.current === question && !isLoadingMore && Boolean(moreLoad?.loadComplete)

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
    if (newer) return setView(newer)
    const older = olderWindow(messages, view)
    if (older) return above < near ? setView(older) : undefined
    if (above >= nearForLoading) return
    const isAgain = question === asked.current && !(moreLoad?.loadFailed && Date.now() - askedAt.current > ASK_AGAIN)
    if (isAgain || isLoadingMore || firstLoad?.isLoading) return
    asked.current = question
    askedAt.current = Date.now()
    chat.loadMoreMessages()
  }
  const settle = () => {
    const here = place.current
    if (!here) return
    setAtEnd(here.isAtEnd)
    onView(here.rowsInView().map((row) => (row as HTMLElement).dataset.rid!))
  }
  const latest = useRef({ extend, settle })
  latest.current = { extend, settle }

  useLayoutEffect(() => {
    const element = frame.current!
    const here = new Place(element, rows.current!)
    place.current = here
    const onScroll = () => {
      here.note()
      latest.current.extend()
      latest.current.settle()
    }
    const onMove = () => {
      wanted.current = null
    }
    // Pictures and fonts that come late, and a composer that grows.
    const observer = new ResizeObserver(() => {
      here.keep()
      latest.current.settle()
    })
    observer.observe(element)
    observer.observe(rows.current!)
    element.addEventListener('scroll', onScroll, { passive: true })
    const moves = ['wheel', 'touchmove', 'pointerdown', 'keydown']
    for (const name of moves) element.addEventListener(name, onMove, { passive: true })
    return () => {
      observer.disconnect()
      element.removeEventListener('scroll', onScroll)
      for (const name of moves) element.removeEventListener(name, onMove)
      wanted.current = null
      // Whoever still holds a function of this list doesn't hold its rows.
      place.current = null
    }
  }, [])

  // One's own new message is always shown; those of others only to who is at the end.
  const last = messages.at(-1)
  const lastSeen = useRef(last?.rid)
  useLayoutEffect(() => {
    if (lastSeen.current === last?.rid) return
    const isNew = lastSeen.current === undefined || messages.at(-2)?.rid === lastSeen.current || last?.state === 'pending'
    lastSeen.current = last?.rid
    if (!last || !isNew || !(last.isOut || isFollowingAll)) return
    goal.current = 'end'
    setView((before) => (before.to === Number.POSITIVE_INFINITY ? before : newestWindow(messages)))
  }, [last, messages, isFollowingAll])

  // After every drawing, before it is painted.
  useLayoutEffect(() => {
    const here = place.current!
    const rowOf = (rid: string) => rows.current!.querySelector(`[data-rid="${CSS.escape(rid)}"]`)
    here.hasMoreBelow = range[1] < messages.length
    const now = goal.current
    const rid = now === 'start' ? unreadId : typeof now === 'object' ? now?.rid : null
    const row = rid && rowOf(rid)
    // What isn't drawn yet comes with the next drawing.
    if (now === 'end' ? here.hasMoreBelow : rid && !row && indexOf(rid) >= 0) here.keep()
    else {
      goal.current = null
      if (row) here.toRow(row, now === 'start' ? 0 : SPACE)
      else if (now) here.toEnd()
      else here.keep()
    }
    latest.current.extend()
    latest.current.settle()
  })

  useEffect(() => {
    if (marked === null) return
    const timer = setTimeout(() => setMarked(null), MARKED_FOR)
    return () => clearTimeout(timer)
  }, [marked])

  const all = useRef(messages)
  all.current = messages
  const toEnd = useCallback(() => {
    goal.current = 'end'
    wanted.current = null
    setView({ ...newestWindow(all.current) })
  }, [])
  const toMessage = useCallback(
    async (rid: string) => {
      wanted.current = rid
      const showing = setTimeout(() => wanted.current === rid && setSeeking(true), SAY_AFTER)
      const isFound = await seek(chat, rid, () => wanted.current === rid)
      clearTimeout(showing)
      // Another one may be wanted by now.
      if (wanted.current === null || wanted.current === rid) setSeeking(false)
      if (!isFound) return
      wanted.current = null
      const index = all.current.findIndex((message) => message.rid === rid)
      if (index < 0) return // it isn't among those that are shown here
      goal.current = { rid }
      setMarked(rid)
      setView((before) => {
        const [start, end] = rangeOf(all.current, before)
        return index >= start && index < end ? { ...before } : windowAround(all.current, index)
      })
    },
    [chat],
  )

  return useMemo(
    () => ({ frame, rows, range, isAtEnd, isLoadingMore, isSeeking, isBeginning, marked, toEnd, toMessage: (rid) => void toMessage(rid) }),
    [range[0], range[1], isAtEnd, isLoadingMore, isSeeking, isBeginning, marked, toEnd, toMessage],
  )
}
