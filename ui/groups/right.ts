import { useEffect, useRef } from 'react'
import { Api, type JsGroup } from '../../api'

/** The own user may change name, description and picture. */
export const mayEdit = (group: JsGroup): boolean => group.ownerId === Api.getUid() || (group.canEditAdmins && group.canEditInfo)

/** Ends a dialog when the right that it needs is taken away while it is open. */
export function useRight(has: boolean, onClose: () => void): void {
  const had = useRef(has)
  useEffect(() => {
    if (had.current && !has) onClose()
    had.current = has
  }, [has, onClose])
}
