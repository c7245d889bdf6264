import { useState } from 'react'
import { FileTooLarge } from '../../app/chat/upload'
import { tell } from '../../app/notices'

/**
 * Saves what a dialog holds, which then closes. When that is refused, a notice says so, and the dialog stays open with all that was
 * typed. Where the dialog itself shows what went wrong, `useRequest` does the same.
 */
export function useSaving(onDone: () => void, refusalId = 'message.notSent') {
  const [isBusy, setBusy] = useState(false)
  const save = async (work: () => Promise<unknown> | undefined) => {
    setBusy(true)
    try {
      await work()
      onDone()
    } catch (error) {
      console.error('A change was refused', error)
      tell(error instanceof FileTooLarge ? 'file.tooLarge' : refusalId)
    } finally {
      setBusy(false)
    }
  }
  return { isBusy, save }
}
