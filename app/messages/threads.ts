import { Api } from '../../api'
import { ContentHeader } from '../../api/headers'
import { serviceNow } from '../account/service-time'
import type { UiPeer } from '../peers/peer'
import { follow, followEach, type Store, useStore } from '../state'
import { MessagesDB } from './database'
import { followMessages } from './follow'
import type { MessageRow } from './message'
import { isNote, isTalk, isTalkRow } from './talk'

export interface ThreadCount {
  messages: number
  /** Of others, and not seen by the own user. */
  unseen: number
  files: number
}

const NONE: ThreadCount = { messages: 0, unseen: 0, files: 0 }

/**
 * Something that is counted from what was written under one item of a group, or under all: `read` says what one message adds, and `sum`
 * what all come to.
 */
export function followDiscussed<Part, Value>(
  read: (row: MessageRow) => Part | undefined,
  sum: (parts: readonly Part[]) => Value,
  none: Value,
): (peerKey: string, item?: string) => Store<Value> {
  const places = followEach<string, Value>((place) => {
    const [peerKey = '', item] = place.split(' ')
    return follow<Value>(
      (deliver) => ({
        unbind: followMessages(peerKey, item !== undefined ? { under: item } : 'discussed', read, (parts) =>
          deliver(sum([...parts.values()])),
        ).end,
      }),
      () => none,
      () => true,
    )
  })
  return (peerKey, item) => places(item !== undefined ? `${peerKey} ${item}` : peerKey)
}

/** What was written under an item. Each that is on the screen is counted by itself: a project has thousands. */
export const threadCount = followDiscussed(
  (row) =>
    isTalkRow(row)
      ? { isUnseen: !row.isSeenByMe && row.senderUid !== Api.getUid(), isFile: row.message.header === ContentHeader.DOCUMENT }
      : undefined,
  (parts): ThreadCount => ({
    messages: parts.length,
    unseen: parts.filter(({ isUnseen }) => isUnseen).length,
    files: parts.filter(({ isFile }) => isFile).length,
  }),
  NONE,
)

/** What nobody has looked at for so long is no news. Without a bound the whole history would be read each time. */
const NEWS_FOR = 30 * 24 * 3_600_000

export const unreadChat = followEach<string, number>((peerKey) =>
  follow<number>(
    (deliver) => ({
      unbind: followMessages(
        peerKey,
        { since: serviceNow() - NEWS_FOR },
        (row) => (isTalkRow(row) ? { date: row.date, isUnread: !row.isSeenByMe && row.senderUid !== Api.getUid() } : undefined),
        (parts) => {
          const said = [...parts.values()]
          // Whoever has read or written something there has seen what stands above it.
          const seenTo = Math.max(0, ...said.filter(({ isUnread }) => !isUnread).map(({ date }) => date))
          deliver(said.filter(({ date }) => date > seenTo).length)
        },
      ).end,
    }),
    () => 0,
    () => true,
  ),
)

/** What was said in the chat beside a group's work, and the own user hasn't seen. */
export const useUnreadChat = (peerKey: string): number => useStore(unreadChat(peerKey))

/** How much was said under an item. All of it goes when the item is deleted. */
export const countComments = async (peer: UiPeer, item: string): Promise<number> =>
  (await MessagesDB(peer.key).getThread(item)).filter(isTalk).length

/**
 * What is named when an item is deleted, since not every service takes along what lies under it: what was said there and the notes of its
 * changes, or only the own ones where somebody may not delete those of others.
 */
export async function removableUnder(peer: UiPeer, item: string): Promise<readonly string[]> {
  const written = (await MessagesDB(peer.key).getThread(item)).filter((message) => isTalk(message) || isNote(message))
  const isLeader = Api.getGroup(peer.id)?.canEditAdmins
  return written.filter(({ sender }) => isLeader || sender.peer.id === Api.getUid()).map(({ rid }) => rid)
}

/** What was written under an item of a group: for the numbers on its card. */
export const useThreadCount = (peerKey: string, parentId: string): ThreadCount => useStore(threadCount(peerKey, parentId))
