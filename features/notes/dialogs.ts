import { dialogs } from '../../ui/main/modals/dialog'

declare module '../../app/modals' {
  interface Modals {
    /** `editingNoteId`: null for a new note. */
    note: { editingNoteId: string | null; initialText: string }
  }
}

export default dialogs({ note: () => import('./AddOrUpdateNoteModal') })
