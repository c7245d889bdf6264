import { ModalStore, openModal } from './modals'
import { tell } from './notices'
import { formatText } from './texts'

export const DELETED = 'message.deletedMeanwhile'

/**
 * Tells why something was refused, with what was written in it, to be read and copied. Several may be refused one after the other: the
 * words of each stay in sight.
 */
export function tellRefusal({ textId, words }: { textId: string; words: string }): void {
  if (!words) {
    tell(textId)
    return
  }
  const reason = formatText(textId)
  const { info } = ModalStore.getState()
  const before = info?.isOpen && info.text?.startsWith(reason) ? info.text : reason
  // What is saved twice is refused twice.
  const isNew = (part: string) => !before.split('\n\n').includes(part)
  openModal('info', { text: [before, ...words.split('\n\n').filter(isNew)].join('\n\n') })
}

/** Somebody is writing in an item that is gone. Nothing is said where nothing was written. */
export function tellDeleted(words: string): void {
  if (words) tellRefusal({ textId: DELETED, words })
}
