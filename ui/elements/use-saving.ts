import { useState } from 'react'
import { tell } from '../../app/notices'

/** Saves what a dialog holds. It closes once that is done; when it is refused, it stays open with all that was typed. */
export function useSaving(onClose: () => void) {
  const [isBusy, setBusy] = useState(false)
  const save = async (work: () => Promise<unknown> | undefined) => {
    setBusy(true)
    try {
      await work()
      onClose()
    } catch (error) {
      console.error('A change was refused', error)
      tell('message.notSent')
    } finally {
      setBusy(false)
    }
  }
  return { isBusy, save }
}
