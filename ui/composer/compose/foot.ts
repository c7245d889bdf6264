import type { JsGroup, JsUser } from '../../../api'
import { isGuest } from '../../../app/peers/group'

/** What stands below the messages: the composer, or what fits the conversation in its place. */
export type Foot =
  | 'composer'
  /** Nothing can be written here, and there is nothing to say about it. */
  | 'empty'
  | 'unblock'
  | 'start'
  | 'deleteChat'
  /** Readers of a channel switch its notifications. */
  | 'notifications'
  | 'join'
  | 'notMember'
  /** A member who may not write. */
  | 'readOnly'

export interface FootOptions {
  /** The discussion of an item. */
  isThread?: boolean
  /** The conversation is known to hold no message. */
  isEmpty?: boolean
  hasSelection?: boolean
}

/** Null while the user or group isn't known. */
export function footOf(info: JsUser | JsGroup | null, { isThread, isEmpty, hasSelection }: FootOptions = {}): Foot | null {
  if (!info) return null
  if ('isBlocked' in info) {
    if (info.isBlocked) return 'unblock'
    if (info.isBot && (isEmpty || isThread)) return 'start'
    if (info.isDeleted) return hasSelection ? 'empty' : 'deleteChat'
    return 'composer'
  }
  if (info.isDeleted) return hasSelection ? 'empty' : 'deleteChat'
  const isChannel = info.type === 'channel'
  if (!info.isMember) return isChannel && !isThread ? 'join' : 'notMember'
  if (isChannel && !info.canEditAdmins) return 'notifications'
  return info.canSendMessage && !isGuest(info) ? 'composer' : 'readOnly'
}
