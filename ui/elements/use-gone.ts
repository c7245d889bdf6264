import { useContext, useLayoutEffect, useRef } from 'react'
import type { ChatTarget } from '../../app/chat/chat'
import { takeDraft } from '../../app/chat/drafts'
import type { Data } from '../../app/features/fields'
import { writtenWords } from '../../app/features/judge'
import { useUpToDate } from '../../app/history/up-to-date'
import { stringToPeer } from '../../app/peers/peer'
import { tellDeleted } from '../../app/refusals'
import { DialogContext } from '../kit/components/fields/draft'

/**
 * Closes the dialog of an item that somebody else has deleted. What was written in it, or in its discussion, stays in sight. An item that
 * is missing may only be on its way to this device: until all is here, the dialog waits, also where a load has failed.
 */
export function useGone(
  isMissing: boolean,
  { isOpen, onClose }: { isOpen: boolean; onClose: () => void },
  discussion?: ChatTarget,
  wordsIn = writtenWords,
): void {
  const dialog = useContext(DialogContext)
  const home = dialog?.home
  const group = isMissing && home ? stringToPeer(home) : null
  const isKnown = useUpToDate(group) !== 'loading'
  const isGone = isMissing && (!group || isKnown)
  const about = useRef({ discussion, wordsIn, group })
  about.current = { discussion, wordsIn, group }
  // Before the form, which leaves with its item, takes along what was typed.
  useLayoutEffect(() => {
    if (!isGone || !isOpen) return
    const typed: Data = Object.assign({}, ...[...(dialog?.written.values() ?? [])].map((part) => part.typed))
    onClose()
    const { discussion, wordsIn, group } = about.current
    const words = [wordsIn(typed, {}), discussion ? takeDraft(discussion) : '']
    tellDeleted(words.filter(Boolean).join('\n\n'), group)
  }, [isGone, isOpen, onClose, dialog])
}
