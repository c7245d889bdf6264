import { Api } from '../api'
import { ModalStore, openModal } from './modals'
import { type Notice, tell } from './notices'
import { isGroupPeer, type UiPeer } from './peers/peer'
import { formatText } from './texts'

export const DELETED = 'message.deletedMeanwhile'
export const NOT_MEMBER = 'compose.notGroupMember'

/** Somebody who is put out of a group is refused everything there, whatever the service calls the reason. */
export const isOutOf = (peer: UiPeer | null): boolean => peer !== null && isGroupPeer(peer) && Api.getGroup(peer.id)?.isMember === false

/** Why that was refused which the dialog names last. */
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
  const reason = formatText(textId, values)
  const { info } = ModalStore.getState()
  const before = (info?.isOpen && info.text) || ''
  // What is saved twice is refused twice.
  const news = words.split('\n\n').filter((part) => !before.split('\n\n').includes(part))
  if (news.length === 0) return
  const isSame = before.includes(reason) && lastReason === reason
  lastReason = reason
  openModal('info', { text: [...(before ? [before] : []), ...(isSame ? [] : [reason]), ...news].join('\n\n') })
}

/**
 * Somebody is writing in an item that is gone, or that he may read no longer, being put out of its group. Nothing is said where nothing was
 * written.
 */
export function tellDeleted(words: string, peer: UiPeer | null = null): void {
  if (words) tellRefusal({ textId: isOutOf(peer) ? NOT_MEMBER : DELETED, words })
}
