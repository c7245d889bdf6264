import { type UiMessage, withOwnReaction, withText } from './message'

// What the own user has asked of the service and has no answer to yet. Messages are shown as they will be then.

/** Each says how something is to be, so asking twice or late does no harm. */
export type RequestName =
  | 'addReaction'
  | 'removeReaction'
  | 'editMessage'
  | 'editDocumentMessage'
  | 'addMessageExt'
  | 'removeMessageExt'
  | 'seenMessages'
  | 'pinMessage'
  | 'unpinMessage'
  | 'editGroupTitle'
  | 'editGroupAbout'
  | 'editMyName'
  | 'editMyNick'
  | 'editMyAbout'
  | 'editContactName'
  | 'addContact'
  | 'editJsonMessage'

/** What somebody wrote, and the preference where it is found again when the service refuses it: nobody else has it. */
export interface Written {
  readonly key: string
  readonly text: string
  /** The part of it to read and copy, should another text be waiting there. */
  readonly words: string
  /** What its writer replaced. */
  readonly from: readonly string[]
}

/** For a text that others may have changed by the time that this one arrives. */
export interface Replaced {
  /** What stood there, and what its writer has made of it since. */
  readonly seen: readonly string[]
  /** The new one. */
  readonly words: string
  /** The preference that holds it until the service does. */
  readonly draft?: string
}

export interface Request {
  readonly name: RequestName
  readonly args: readonly unknown[]
  readonly written: Written | null
  readonly replaced?: Replaced
  /** Of the message that is pinned for everybody: what stood there, and what its person has made of it since. */
  readonly over?: readonly string[]
}

let waiting: readonly Request[] = []

export const waitingRequests = (): readonly Request[] => waiting

export const setWaitingRequests = (requests: readonly Request[]): void => {
  waiting = requests
}

/** Requests about a message begin with a conversation, and then name it. */
export const messageOf = ({ name, args: [peer, message] }: Request): string | null =>
  typeof peer !== 'object' || name === 'seenMessages'
    ? null
    : name === 'editDocumentMessage'
      ? (message as UiMessage).rid
      : (message as string)

/** A message as it will be once the service has agreed to what was asked. */
export function withOwnRequests(message: UiMessage): UiMessage {
  let shown = message
  for (const request of waiting) {
    if (messageOf(request) !== message.rid) continue
    const { name, args } = request
    const value = args[2]
    if (name === 'addReaction' || name === 'removeReaction') {
      shown = { ...shown, reactions: withOwnReaction(shown.reactions, value as string, name === 'addReaction') }
    } else if (name === 'editMessage' || name === 'editDocumentMessage') {
      shown = { ...shown, content: withText(shown.content, value as string) }
    }
  }
  return shown
}
