import { AppStore } from '../state'
import { type ModalKey, type Modals, openModal } from '.'

/** Lets the dialog before go, so that this one begins anew. */
const PAUSE = 400

/** Opens a dialog again whose work the service refused, with all that was written in it; once no other one of its kind is open. */
export function reopenModal<Key extends ModalKey>(key: Key, fields: Modals[Key]): void {
  const open = openModal as (key: Key, fields: Modals[Key]) => void
  const isFree = () => !AppStore.getState().modal[key]?.isOpen
  if (isFree()) {
    open(key, fields)
    return
  }
  const end = AppStore.subscribe(() => {
    if (!isFree()) return
    end()
    setTimeout(() => reopenModal(key, fields), PAUSE)
  })
}
