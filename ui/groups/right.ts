import { useEffect, useRef } from 'react'
import { Api, type JsGroup } from '../../api'
import { tell } from '../../app/notices'

/** The own user may change name, description and picture. */
export const mayEdit = (group: JsGroup): boolean => group.ownerId === Api.getUid() || group.canEditInfo

/** Ends a dialog when the right that it needs is taken away while it is open. Where something could be changed, its author is told. */
export function useRight(has: boolean, onClose: () => void, isTold = true): void {
  const had = useRef(has)
  useEffect(() => {
    if (had.current && !has) {
      if (isTold) tell('rights.taken')
      onClose()
    }
    had.current = has
  }, [has, onClose, isTold])
}
