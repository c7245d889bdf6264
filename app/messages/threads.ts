import { Api } from '../../api'
import { follow, followEach, useSelected } from '../state'
import { MessagesDB } from './database'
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
const COUNT_EVERY = 300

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
      (deliver) => {
        let due: ReturnType<typeof setTimeout> | undefined
        const recount = () => {
          due = undefined
          void MessagesDB(peerKey)
            .getDiscussed()
            .then((rows) => deliver(read(rows)))
        }
        const end = MessagesDB(peerKey).watch(() => {
          due ??= setTimeout(recount, COUNT_EVERY)
        })
        recount()
        return {
          unbind() {
            clearTimeout(due)
            end()
          },
        }
      },
      () => none,
    ),
  )

/** What was written under the items of a group, by item. */
export const threadCounts = followDiscussed(count, {})

/** What was written under an item of a group: for the numbers on its card. */
export const useThreadCount = (peerKey: string, parentId: string): ThreadCount =>
  useSelected(threadCounts(peerKey), (counts) => counts[parentId] ?? NONE)
