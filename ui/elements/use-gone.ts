import { useContext, useLayoutEffect, useRef } from 'react'
import type { ChatTarget } from '../../app/chat/chat'
import { takeDraft } from '../../app/chat/drafts'
import type { Data } from '../../app/features/fields'
import { writtenWords } from '../../app/features/judge'
import { tellDeleted } from '../../app/refusals'
import { DialogContext } from '../kit/components/fields/draft'

/** Closes the dialog of an item that somebody else has deleted. What was written in it, or in its discussion, stays in sight. */
export function useGone(
  isGone: boolean,
  { isOpen, onClose }: { isOpen: boolean; onClose: () => void },
  discussion?: ChatTarget,
  wordsIn = writtenWords,
): void {
  const dialog = useContext(DialogContext)
  const about = useRef({ discussion, wordsIn })
  about.current = { discussion, wordsIn }
  // Before the form, which leaves with its item, takes along what was typed.
  useLayoutEffect(() => {
    if (!isGone || !isOpen) return
    const typed: Data = Object.assign({}, ...[...(dialog?.written.values() ?? [])].map((part) => part.typed))
    onClose()
    const { discussion, wordsIn } = about.current
    const words = [wordsIn(typed, {}), discussion ? takeDraft(discussion) : '']
    tellDeleted(words.filter(Boolean).join('\n\n'))
  }, [isGone, isOpen, onClose, dialog])
}
