import { useContext, useEffect } from 'react'
import { tellDeleted } from '../../app/features/items'
import { DialogContext } from '../kit/components/fields/draft'

/** Closes the dialog of an item that somebody else has deleted. What was written in it stays in sight. */
export function useGone(isGone: boolean, { isOpen, onClose }: { isOpen: boolean; onClose: () => void }): void {
  const dialog = useContext(DialogContext)
  useEffect(() => {
    if (!isGone || !isOpen) return
    const typed = dialog?.draft.current?.typed
    onClose()
    if (typed) tellDeleted(typed)
  }, [isGone, isOpen, onClose, dialog])
}
