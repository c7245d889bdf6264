import { type ConversationMessages, MessagesDB } from './database'

const READ_EVERY = 200

/**
 * Shows what is read from the messages of a conversation, and reads it again when they have changed, at most every 200 ms.
 * `again` reads it for another reason, and `show` is then told that the messages are the same.
 */
export function followMessages<Value>(
  peerKey: string,
  read: (messages: ConversationMessages) => Promise<Value>,
  show: (value: Value, hasChanged: boolean) => void,
): { again(): void; end(): void } {
  const messages = MessagesDB(peerKey)
  let due: ReturnType<typeof setTimeout> | undefined
  let hasChanged = true
  let isEnded = false
  const readNow = async () => {
    const isNew = hasChanged
    due = undefined
    hasChanged = false
    try {
      const value = await read(messages)
      if (!isEnded) show(value, isNew)
    } catch (error) {
      console.warn(`What stands in the messages of ${peerKey} could not be read`, error)
    }
  }
  const again = () => {
    if (!isEnded) due ??= setTimeout(() => void readNow(), READ_EVERY)
  }
  const unwatch = messages.watch(() => {
    hasChanged = true
    again()
  })
  void readNow()
  return {
    again,
    end() {
      isEnded = true
      clearTimeout(due)
      unwatch()
    },
  }
}
