import { useState } from 'react'
import { FileTooLarge } from '../../app/chat/upload'
import { tell } from '../../app/notices'

/**
 * Saves what a dialog holds. It closes once that is done; when it is refused, a notice says so, and it stays open with all that was
 * typed. Where the dialog itself shows what went wrong, `useRequest` does the same.
 */
export function useSaving(onClose: () => void, refusalId = 'message.notSent') {
  const [isBusy, setBusy] = useState(false)
  const save = async (work: () => Promise<unknown> | undefined) => {
    setBusy(true)
    try {
      await work()
      onClose()
    } catch (error) {
      console.error('A change was refused', error)
      tell(error instanceof FileTooLarge ? 'file.tooLarge' : refusalId)
    } finally {
      setBusy(false)
    }
  }
  return { isBusy, save }
}
