import { useContext, useEffect } from 'react'
import type { Data } from '../../app/features/fields'
import { tellDeleted } from '../../app/features/items'
import { writtenWords } from '../../app/features/outbox'
import { DialogContext } from '../kit/components/fields/draft'

/** Closes the dialog of an item that somebody else has deleted. What was written in it stays in sight. */
export function useGone(isGone: boolean, { isOpen, onClose }: { isOpen: boolean; onClose: () => void }): void {
  const dialog = useContext(DialogContext)
  useEffect(() => {
    if (!isGone || !isOpen) return
    const typed = dialog?.draft.current?.typed
    onClose()
    if (typed) tellDeleted(writtenWords(typed as Data, {}))
  }, [isGone, isOpen, onClose, dialog])
}
