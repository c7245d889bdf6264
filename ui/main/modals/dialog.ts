import type { ComponentType } from 'react'
import type { ModalKey, Modals } from '../../../app/modals'

/** What the host hands to an open dialog: what it was opened with, and the way to close it. */
export type DialogProps<Key extends ModalKey> = Modals[Key] & { isOpen: boolean; onClose: () => void }

export type DialogTable = { [Key in ModalKey]?: () => Promise<{ default: ComponentType<DialogProps<Key>> }> }

/**
 * What stands in a folder's `dialogs.ts`: the dialogs that are built there, each loaded with its first opening.
 *
 *     export default dialogs({ confirm: () => import('./ConfirmModal') })
 */
export const dialogs = (table: DialogTable): DialogTable => table
