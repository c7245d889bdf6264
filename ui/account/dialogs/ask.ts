import { openModal } from '../../../app/modals'

/** Asks a question with two answers. Turning away from it means no. */
export const ask = (textID: string): Promise<boolean> =>
  new Promise((resolve) => openModal('confirm', { textID, onConfirm: () => resolve(true), onReject: () => resolve(false) }))
