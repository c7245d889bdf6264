import { Api } from '../../api'
import { follow, followEach, useSelected } from '../state'
import { followMessages } from './follow'
import type { MessageRow } from './message'

export interface ThreadCount {
  messages: number
  /** Of others, and not seen by the own user. */
  unseen: number
  files: number
}

type ThreadCounts = Readonly<Record<string, ThreadCount>>

const NONE: ThreadCount = { messages: 0, unseen: 0, files: 0 }
const SERVICE = 2
const DOCUMENT = 3

function count(rows: readonly MessageRow[]): ThreadCounts {
  const counts: Record<string, ThreadCount> = {}
  for (const { parentId, isSeenByMe, senderUid, message } of rows) {
    // The service's own notes on a change are nothing that anybody wrote.
    if (!parentId || message.header === SERVICE) continue
    const thread = (counts[parentId] ??= { ...NONE })
    thread.messages++
    if (!isSeenByMe && senderUid !== Api.getUid()) thread.unseen++
    if (message.header === DOCUMENT) thread.files++
  }
  return counts
}

/** Something that is counted from everything written under the items of a group, by the group's key. */
export const followDiscussed = <Value>(read: (rows: readonly MessageRow[]) => Value, none: Value) =>
  followEach<string, Value>((peerKey) =>
    follow<Value>(
      (deliver) => ({
        unbind: followMessages(
          peerKey,
          (messages) => messages.getDiscussed(),
          (rows) => deliver(read(rows)),
        ).end,
      }),
      () => none,
    ),
  )

/** What was written under the items of a group, by item. */
export const threadCounts = followDiscussed(count, {})

/** What was written under an item of a group: for the numbers on its card. */
export const useThreadCount = (peerKey: string, parentId: string): ThreadCount =>
  useSelected(threadCounts(peerKey), (counts) => counts[parentId] ?? NONE)
