import { Api } from '../../api'
import { ContentHeader } from '../../api/headers'
import { follow, followEach, type Store, useSelected } from '../state'
import { MessagesDB } from './database'
import { followMessages } from './follow'
import type { MessageRow, UiMessage } from './message'

export interface ThreadCount {
  messages: number
  /** Of others, and not seen by the own user. */
  unseen: number
  files: number
}

const NONE: ThreadCount = { messages: 0, unseen: 0, files: 0 }

/**
 * Something that is counted from everything written under the items of a group, by the group's key: `read` says what one message adds, and
 * `sum` what all come to.
 */
export const followDiscussed = <Part, Value>(
  read: (row: MessageRow) => Part | undefined,
  sum: (parts: readonly Part[]) => Value,
  none: Value,
): ((peerKey: string) => Store<Value>) =>
  followEach<string, Value>((peerKey) =>
    follow<Value>(
      (deliver) => ({ unbind: followMessages(peerKey, 'discussed', read, (parts) => deliver(sum([...parts.values()]))).end }),
      () => none,
      () => true,
    ),
  )

/** What was written under the items of a group, by item. */
export const threadCounts = followDiscussed(
  ({ parentId, isSeenByMe, senderUid, message }) =>
    // The service's own notes on a change are nothing that anybody wrote.
    message.header === ContentHeader.SERVICE
      ? undefined
      : { item: parentId!, isUnseen: !isSeenByMe && senderUid !== Api.getUid(), isFile: message.header === ContentHeader.DOCUMENT },
  (parts) => {
    const counts: Record<string, ThreadCount> = {}
    for (const { item, isUnseen, isFile } of parts) {
      const thread = (counts[item] ??= { ...NONE })
      thread.messages++
      if (isUnseen) thread.unseen++
      if (isFile) thread.files++
    }
    return counts
  },
  {},
)

/** How much was written under an item that no screen counts. */
export const countThread = async (peerKey: string, parentId: string, isCounted = (_message: UiMessage) => true): Promise<number> =>
  (await MessagesDB(peerKey).getThread(parentId)).filter(
    (message) => !/^(service|json)/.test(message.content.content) && isCounted(message),
  ).length

/** What was written under an item of a group: for the numbers on its card. */
export const useThreadCount = (peerKey: string, parentId: string): ThreadCount =>
  useSelected(threadCounts(peerKey), (counts) => counts[parentId] ?? NONE)
