import { useEffect } from 'react'
import { useIntl } from 'react-intl'
import { serviceNow } from '../../app/account/service-time'
import { useHandingOver } from '../../ui/elements/use-saving'
import { useDraft } from '../../ui/kit/components/fields/draft'
import { TextField } from '../../ui/kit/components/fields/TextField'
import { ModalFrame } from '../../ui/kit/components/ModalFrame'
import type { DialogProps } from '../../ui/main/modals/dialog'
import { editNoteMessage, sendNoteMessage } from './notes'
import { findNotesGroup, useNoteGroup } from './notes-group'

/** Writes a note for today, or another text for one that is there. */
export default function AddOrUpdateNoteModal({ editingNoteId, initialText, isOpen, onClose }: DialogProps<'note'>) {
  const intl = useIntl()
  const group = useNoteGroup()
  // After a reload it may be open again over another page than that of the notes.
  useEffect(findNotesGroup, [])
  const { fields, set } = useDraft({ text: initialText })
  const { text } = fields
  const isChanged = text.trim() !== initialText.trim()

  const handOver = useHandingOver(onClose)
  const submit = () => {
    if (group.state !== 'found') return
    // It stands in its place at once, also without a connection.
    handOver(
      editingNoteId === null
        ? sendNoteMessage(group.peer, text.trim(), serviceNow(), false)
        : editNoteMessage(group.peer, editingNoteId, { text: text.trim() }, initialText),
    )
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={isChanged}
      width="xs"
      fullScreenBelow="xs"
      titleFormattedMessageId={`workspace.notes.${editingNoteId === null ? 'addNote' : 'editNote'}`}
      onSubmit={submit}
      submitTextId="button.save"
      isSubmitDisabled={!isChanged || !text.trim() || group.state !== 'found'}
      testId="note-modal"
    >
      <TextField
        labelId="workspace.notes.noteText"
        placeholder={intl.formatMessage({ id: 'workspace.notes.newNoteText' })}
        value={text}
        onChange={(next) => set('text', next)}
        lines={4}
        autoFocus
        testId="note-text"
      />
    </ModalFrame>
  )
}
