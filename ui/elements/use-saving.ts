import { useContext, useState } from 'react'
import { tellFailure } from '../../app/failures'
import { tellUndone } from '../../app/features/items'
import { Refusal } from '../../app/features/judge'
import { stringToPeer } from '../../app/peers/peer'
import { DialogContext } from '../kit/components/fields/draft'

/**
 * Saves what a dialog holds, which then closes, unless the work gives false. When that is refused, a notice says so, and the dialog stays
 * open with all that was typed, or opens again if it was closed meanwhile. Where the dialog itself shows what went wrong, `useRequest` does
 * the same.
 */
export function useSaving(onDone: () => void, refusalId = 'message.notSent') {
  const dialog = useContext(DialogContext)
  const [isBusy, setBusy] = useState(false)
  const save = async (work: () => Promise<unknown> | undefined) => {
    setBusy(true)
    try {
      if ((await work()) !== false) onDone()
    } catch (error) {
      tellFailure(error, refusalId)
      if (dialog?.isLive?.() === false && dialog.written.size > 0) dialog.reopen()
    } finally {
      setBusy(false)
    }
  }
  return { isBusy, save }
}

/**
 * Hands over what a dialog holds, and closes it at once: items wait by themselves until the service can have them. What that refuses is
 * open again, with all that was typed.
 */
export function useHandingOver(onClose: () => void) {
  const dialog = useContext(DialogContext)
  return (work?: Promise<unknown>) => {
    onClose()
    work?.catch((error) => {
      tellUndone(error, '', dialog?.home ? stringToPeer(dialog.home) : null)
      if (!(error instanceof Refusal)) dialog?.reopen()
    })
  }
}
