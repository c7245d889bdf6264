import { ModalStore, openModal } from './modals'
import { type Notice, tell } from './notices'
import { formatText } from './texts'

export const DELETED = 'message.deletedMeanwhile'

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

/** Somebody is writing in an item that is gone. Nothing is said where nothing was written. */
export function tellDeleted(words: string): void {
  if (words) tellRefusal({ textId: DELETED, words })
}
