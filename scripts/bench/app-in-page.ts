// Runs in a real browser, over its real databases: app.bench.ts opens the page and calls these.
import { applyOperations, type EntityEvent, type JsDialog, type Operations } from '../../api'
import { whenHandled } from '../../app/bridge/busy'
import { onEntityEvent } from '../../app/bridge/events'
import { setConversations } from '../../app/chat/dialogs'
import { featureState } from '../../app/features/group-items'
import { MessagesDB } from '../../app/messages/database'
import type { MessageRow } from '../../app/messages/message'
import { groupPeer, type UiPeer, userPeer } from '../../app/peers/peer'
import { closeDatabases } from '../../app/storage/database'
import { setTexts } from '../../app/texts'

/**
 * Dates count from a fixed day, one second for each index, so that a run never depends on today.
 */
const start = Date.UTC(2024, 0, 1)

setTexts({ locale: 'en', appName: '', messages: {} }, 'en')
applyOperations({
  getUid: () => 1,
  getUser: (id: number) => ({ id, completeName: `Person ${id}` }),
  getGroup: (id: number) => ({ id, type: 'note', members: [] }),
  preferencesGetString: () => '',
  preferencesPutString: () => {},
} as unknown as Partial<Operations>)

/**
 * A stored message. Rids start at 5·10^18, far beyond what a number holds exactly, so they are
 * added up as bigints: index 3 gives 5000000000000000003, sender 2 and a date of start + 3000 ms.
 */
const row = (peer: UiPeer, index: number): MessageRow => ({
  rid: String(5_000_000_000_000_000_000n + BigInt(index)),
  peer: { type: 'PRIVATE', id: peer.id },
  senderUid: 1 + (index % 2),
  date: start + index * 1000,
  message: { header: 1, text: `Message ${index}, as long as most of them are in a conversation at work.`, mentions: [] },
  isSeen: false,
  isSeenByMe: true,
  reactions: [],
  state: 'sent',
  isArchived: false,
  views: 0,
})

const loaded = (peer: UiPeer, index: number, message: object): EntityEvent => {
  const rid = `${5_000_000_000_000_000_000n + BigInt(index)}`
  const date = start + index * 1000
  const record = { date, senderId: 2, messageState: 'SENT', content: { contentContainer: { message } }, reactions: [], seen: false }
  // The rid has to stand in the JSON as a bare number with all its digits. JSON.stringify throws
  // on a bigint and a number would be rounded, so the rid is written by hand and slice(1) takes
  // the opening brace off the rest.
  const rawMessage = `{"rid":${rid},${JSON.stringify(record).slice(1)}`
  return { content: 'messageload', peer, rid, senderId: 2, date: new Date(date), message: null, rawMessage }
}

/**
 * Sorts the array it is given. Of 15 times it takes index 7, so a few slow runs don't move it.
 */
const median = (times: number[]) => times.sort((a, b) => a - b)[times.length >> 1]!

/** Milliseconds from the click until the newest messages are there. */
export async function openConversation(stored: number): Promise<number> {
  // The count is also the peer's id, so 100 and 100,000 messages lie under different keys.
  const peer = userPeer(stored)
  for (let index = 0; index < stored; index += 5000) {
    await MessagesDB(peer.key).addMessages(Array.from({ length: Math.min(5000, stored - index) }, (_, at) => row(peer, index + at)))
  }
  await MessagesDB(peer.key).addPiece({ from: -Infinity, to: Infinity }) // nothing is missing between them
  const times: number[] = []
  for (let run = 0; run < 15; run++) {
    closeDatabases() // as after a start
    const from = performance.now()
    // The clock stops at the first setMessages, not when show() is through; later calls of done()
    // change nothing.
    await new Promise<void>((done) => {
      const binding = MessagesDB(peer.key).bindMessages({ page: 100, setMessages: () => done(), setSingleMessage: () => {} })
      void binding.show('newest').then(binding.unbind)
    })
    times.push(performance.now() - from)
  }
  return median(times)
}

export async function load(count: number): Promise<number> {
  const peer = userPeer(7)
  // Made before the clock starts, so that building the events isn't measured.
  const events = Array.from({ length: count }, (_, index) => loaded(peer, index, { header: 1, text: `Message ${index}`, mentions: [] }))
  const from = performance.now()
  for (const event of events) onEntityEvent(event)
  await whenHandled()
  return performance.now() - from
}

/** Items of a group into its feature's tables, and from there into the state of an open view. */
export async function loadItems(count: number): Promise<number> {
  const peer = groupPeer(9)
  const events = Array.from({ length: count }, (_, index) =>
    loaded(peer, index, {
      header: 4,
      rawJson: JSON.stringify({ dataType: 'note', data: { text: `Note ${index}`, date: start, sort_key: index } }),
    }),
  )
  const state = featureState<{ notes: unknown[] }>(peer.id)
  const from = performance.now()
  await new Promise<void>((done) => {
    // Subscribed before the first event is handed in, or the last change could be missed. States
    // with fewer notes, or with none yet, are passed over.
    const end = state.subscribe(() => {
      if (state.getState()?.notes.length !== count) return
      end()
      done()
    })
    for (const event of events) onEntityEvent(event)
  })
  return performance.now() - from
}

export function showDialogs(count: number): number {
  const dialogs = Array.from({ length: count }, (_, id) => ({
    ...{ counter: id % 3, isNotificationsEnabled: true, type: 'group', text: 'The last message', date: '12:30' },
    peer: { title: `Conversation ${id}`, peer: groupPeer(id) },
  })) as unknown as JsDialog[]
  const times = Array.from({ length: 15 }, () => {
    const from = performance.now()
    // A new array each time, since a state may ignore one it already holds; the dialogs in it stay
    // the same objects.
    setConversations([...dialogs])
    return performance.now() - from
  })
  return median(times)
}
