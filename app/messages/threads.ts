import { Api } from '../../api'
import { follow, followEach, useSelected } from '../state'
import { MessagesDB } from './database'

export interface ThreadCount {
  messages: number
  /** Of others, and not seen by the own user. */
  unseen: number
  files: number
}

type ThreadCounts = Readonly<Record<string, ThreadCount>>

const NONE: ThreadCount = { messages: 0, unseen: 0, files: 0 }
const DOCUMENT = 3
const COUNT_EVERY = 300

async function count(peerKey: string): Promise<ThreadCounts> {
  const counts: Record<string, ThreadCount> = {}
  for (const { parentId, isSeenByMe, senderUid, message } of await MessagesDB(peerKey).getDiscussed()) {
    if (!parentId) continue
    const thread = (counts[parentId] ??= { ...NONE })
    thread.messages++
    if (!isSeenByMe && senderUid !== Api.getUid()) thread.unseen++
    if (message.header === DOCUMENT) thread.files++
  }
  return counts
}

const threadCounts = followEach<string, ThreadCounts>((peerKey) =>
  follow<ThreadCounts>(
    (deliver) => {
      let due: ReturnType<typeof setTimeout> | undefined
      const recount = () => {
        due = undefined
        void count(peerKey).then(deliver)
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
    () => ({}),
  ),
)

/** What was written under an item of a group: for the numbers on its card. */
export const useThreadCount = (peerKey: string, parentId: string): ThreadCount =>
  useSelected(threadCounts(peerKey), (counts) => counts[parentId] ?? NONE)

/** The same for all items of a group. */
export const threadCountStore = threadCounts
