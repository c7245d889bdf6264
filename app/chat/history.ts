import { Api } from '../../api'
import { ConnectionStore } from '../account/live'
import { isOnline } from '../account/online'
import { type MessageBinding, MessagesDB } from '../messages/database'
import { loadPage } from '../messages/pages'
import type { UiPeer } from '../peers/peer'
import type { Store } from '../state'
import type { MessageListAction, MessageListState, Way } from './message-list'

/** Messages that a list takes from the device when one of its ends comes near. */
const MORE = 50
/** With no more unread messages than this, the newest page holds them all, and some before them. */
const NEAR_END = 25
/** After so long without an answer the list shows what the device holds. */
const PATIENCE = 3000
const OFFLINE_PATIENCE = 200
const AGAIN_AFTER = 3000
const NEWEST = Number.POSITIVE_INFINITY

export type History = ReturnType<typeof openHistory>

/**
 * Decides which part of a long history a list shows: the first unread message, more at either end, a message of any date, the newest.
 * What the device holds is shown at once; the rest is loaded from the service, one page at a time.
 */
export function openHistory(
  peer: UiPeer,
  binding: MessageBinding,
  list: Store<MessageListState>,
  dispatch: (action: MessageListAction) => void,
) {
  let isOpen = true
  /** The place that was asked for last: an answer for another one comes too late. */
  let wanted: number | 'newest' | null = null
  let busy: Way | null = null
  /** The other end, which came near while the list was busy. A list too short to be scrolled asks for each end only once. */
  let next: Way | null = null

  async function load(way: Way | null, mode: 'backward' | 'forward' | 'both', date: number): Promise<boolean> {
    if (way) dispatch({ type: 'MESSAGES_LOADING', way, hasFailed: false })
    const isLoaded = await loadPage(peer, mode, date)
    if (!isOpen) return false
    dispatch({ type: 'MESSAGES_LOADING', way: null, hasFailed: !isLoaded })
    // With the messages comes how far the others have read; later the service tells of every change.
    const { receiveDate, readDate } = Api.getConversation(peer)
    const known = list.getState()
    if (receiveDate > known.receiveDate || readDate > known.readDate) dispatch({ type: 'MESSAGES_READ', receiveDate, readDate })
    return isLoaded
  }

  /** Shows a place, with the help of the service where the device doesn't hold it. */
  async function show(place: number | 'newest', ask: () => Promise<boolean>): Promise<boolean> {
    wanted = place
    const isHere = await binding.show(place)
    if (isHere || !isOpen || wanted !== place) return isHere
    return (await ask()) && wanted === place && binding.show(place)
  }

  async function begin(): Promise<void> {
    const { readByMeDate, unreadCount } = list.getState()
    // If the list got messages meanwhile, it stays where it is.
    const first = async (mode: 'backward' | 'forward', date: number) => (await load(null, mode, date)) && list.getState().count === 0
    if (unreadCount === 0 || readByMeDate === 0) return void (await show('newest', () => first('backward', NEWEST)))
    const read = Math.round(readByMeDate * 1000)
    if (unreadCount <= NEAR_END && (await show(read + 1, () => first('backward', NEWEST)))) return
    if (list.getState().count === 0) await show(read + 1, () => first('forward', read))
  }

  let isStarting = false
  /** Tries again until the list has messages, or the service says that there are none. */
  async function start(): Promise<void> {
    if (isStarting) return
    isStarting = true
    const late = setTimeout(
      async () => {
        if (!isOpen || list.getState().isLoaded) return
        await binding.show('rest')
      },
      isOnline() ? PATIENCE : OFFLINE_PATIENCE,
    )
    for (;;) {
      await begin()
      // What was unread may have been deleted meanwhile. What was said before shows then, or that nothing is left.
      if (list.getState().count === 0 && !list.getState().hasFailed) await loadMore('older')
      if (!isOpen || !list.getState().hasFailed || list.getState().count > 0) break
      await new Promise((done) => setTimeout(done, AGAIN_AFTER))
    }
    clearTimeout(late)
    isStarting = false
  }

  async function loadMore(way: Way): Promise<void> {
    if (busy && busy !== way) next = way
    if (busy || !isOpen) return
    busy = way
    try {
      const { piece, hasOlder, hasNewer } = list.getState().extent
      const isHere = way === 'older' ? hasOlder : hasNewer
      const date = way === 'older' ? piece.from : piece.to
      if (!isHere && date === (way === 'older' ? Number.NEGATIVE_INFINITY : NEWEST)) return
      if (isHere || (await load(way, way === 'older' ? 'backward' : 'forward', date))) await binding.loadMore(way, MORE)
    } finally {
      busy = null
    }
    const other = next
    next = null
    if (other) await loadMore(other)
  }

  /** When a message was written; null when nobody has it. */
  async function dateOf(rid: string): Promise<number | null> {
    const [row] = await MessagesDB(peer.key).getMessages([rid])
    if (row) return row.date
    try {
      return (await Api.loadPinnedMessage(peer, rid, 0)).fullDate.getTime()
    } catch (error) {
      console.warn(`Message ${rid} was not found`, error)
      return null
    }
  }

  void start()
  const end = ConnectionStore.subscribe(() => {
    // Without the mark of a failure the list loads again by itself.
    if (list.getState().hasFailed && ConnectionStore.getState() === 'online')
      dispatch({ type: 'MESSAGES_LOADING', way: null, hasFailed: false })
  })
  return {
    /** The messages were taken away; the service may have others in their place. */
    refill: (): void => void start(),
    loadMore,
    toNewest(): Promise<boolean> {
      dispatch({ type: 'MESSAGES_CHOOSE_NEWEST' })
      return show('newest', () => load(null, 'backward', NEWEST))
    },
    async toMessage(rid: string): Promise<boolean> {
      const date = await dateOf(rid)
      return date !== null && isOpen && show(date, () => load(null, 'both', date))
    },
    /** Drops a place that was asked for and is still loading. */
    stay(): void {
      wanted = null
    },
    close(): void {
      isOpen = false
      end()
    },
  }
}
