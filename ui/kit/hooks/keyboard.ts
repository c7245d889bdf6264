import { useEffect } from 'react'
import { forgetEarlyKeys, isDialogExpected } from '../page/early-keys'
import { WAIT, whenSeen } from '../page/hands'
import { giveBack } from '../page/keyboard'

/**
 * Once the caller is gone, the keyboard goes back to where it was, also when the button that opened it has vanished. At once, for
 * somebody who types on; and again when everything has settled, since a menu that closes may take it away once more.
 */
export function useKeyboardReturn(): void {
  useEffect(
    () => () => {
      const end = () => isDialogExpected() || giveBack()
      queueMicrotask(end)
      whenSeen(() => {
        end()
        forgetEarlyKeys()
      }, WAIT.settled)
    },
    [],
  )
}
