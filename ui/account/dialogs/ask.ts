import { openModal } from '../../../app/modals'
import { AppStore } from '../../../app/state'

// Whoever may have to ask has the question at hand, also when the connection is gone by then.
void import('./ConfirmModal').catch((error) => console.warn('The question could not be fetched', error))

/** Asks a question with two answers. Turning away from it means no, and so does a question that could not be shown. */
export const ask = (textID: string): Promise<boolean> =>
  new Promise((resolve) => {
    const onConfirm = () => resolve(true)
    openModal('confirm', { textID, onConfirm })
    const end = AppStore.subscribe(() => {
      const { confirm } = AppStore.getState().modal
      if (confirm?.isOpen && confirm.onConfirm === onConfirm) return
      end()
      resolve(false)
    })
  })
