import { type Modals, openModal } from '../../../app/modals'
import { AppStore } from '../../../app/state'

/** Lets the dialog before go, so that this one begins anew. */
const PAUSE = 400

/** Opens a task again that the service refused, with all that was written in it; once no other one is being edited. */
export function reopen(fields: Modals['task']): void {
  const isFree = () => !AppStore.getState().modal.task?.isOpen
  if (isFree()) {
    openModal('task', fields)
    return
  }
  const end = AppStore.subscribe(() => {
    if (!isFree()) return
    end()
    setTimeout(() => reopen(fields), PAUSE)
  })
}
