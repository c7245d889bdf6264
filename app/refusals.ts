import { Api } from '../api'
import { lasting } from '../api/lasting'
import { type Notice, tell } from './notices'
import { isGroupPeer, type UiPeer } from './peers/peer'
import { createValue, type Store } from './state'
import { readStored, removeStored, writeStored } from './storage/local'
import { formatText } from './texts'

export const DELETED = 'message.deletedMeanwhile'
export const NOT_MEMBER = 'compose.notGroupMember'

/** Somebody who is put out of a group is refused everything there, whatever the service calls the reason. */
export const isOutOf = (peer: UiPeer | null): boolean => peer !== null && isGroupPeer(peer) && Api.getGroup(peer.id)?.isMember === false

/** It may hold the only copy of what somebody wrote. */
const STORED = lasting('account', 'told')

const told = createValue('')
/** What somebody has to read and puts away himself. It comes by itself, so it stands beside the page and takes no key. */
export const ToldStore: Store<string> = told

function keep(text: string): void {
  told.set(text)
  if (text) writeStored(STORED, text)
  else removeStored(STORED)
}

let isRead = false
/** Tells again what the last page told, and nobody has put away. */
export function tellAgain(): void {
  if (isRead) return
  isRead = true
  const before = readStored(STORED)
  if (before) keep([before, told.getState()].filter(Boolean).join('\n\n'))
}

/** Shows a text to be read, below others that nobody has put away yet. */
export function tellAtLength(text: string): void {
  tellAgain()
  const before = told.getState()
  if (!before.split('\n\n').includes(text)) keep(before ? `${before}\n\n${text}` : text)
}

export const putAway = (): void => keep('')

/** Why that was refused which was told last. */
let lastReason = ''

/**
 * Tells why something was refused, with what was written in it, to be read and copied. Several may be refused one after the other, also
 * for other reasons: the words of each stay in sight.
 */
export function tellRefusal({ textId, values, words }: { textId: string; values?: Notice['values']; words: string }): void {
  if (!words) {
    tell(textId, values)
    return
  }
  tellAgain()
  const reason = formatText(textId, values)
  const before = told.getState()
  // What is saved twice is refused twice.
  const news = words.split('\n\n').filter((part) => !before.split('\n\n').includes(part))
  if (news.length === 0) return
  const isSame = before.includes(reason) && lastReason === reason
  lastReason = reason
  keep([...(before ? [before] : []), ...(isSame ? [] : [reason]), ...news].join('\n\n'))
}

/**
 * Somebody is writing in an item that is gone, or that he may read no longer, being put out of its group. Nothing is said where nothing was
 * written.
 */
export function tellDeleted(words: string, peer: UiPeer | null = null): void {
  if (words) tellRefusal({ textId: isOutOf(peer) ? NOT_MEMBER : DELETED, words })
}
