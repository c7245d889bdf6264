import { useEffect, useLayoutEffect } from 'react'
import { forgetEarlyKeys, giveLate, isDialogExpected } from '../page/early-keys'
import { WAIT, whenSeen } from '../page/hands'
import { giveBack } from '../page/keyboard'
import { topLayer } from './layers'

function end(): void {
  if (isDialogExpected()) return
  giveBack()
  giveLate()
}

/**
 * Once the caller is gone, the keyboard goes back to where it was, also when the button that opened it has vanished. At once, for
 * somebody who types on; and again when everything has settled, since a menu that closes may take it away once more.
 */
export function useKeyboardReturn(): void {
  // A busy page may hear of the next letter before it gets round to effects. One that went without being closed is still the top layer then.
  useLayoutEffect(() => () => queueMicrotask(() => (!topLayer() || topLayer()?.dialog?.current) && end()), [])
  useEffect(
    () => () => {
      queueMicrotask(end)
      whenSeen(() => {
        end()
        forgetEarlyKeys()
      }, WAIT.settled)
    },
    [],
  )
}
