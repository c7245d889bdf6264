import { useState } from 'react'
import { useIntl } from 'react-intl'
import { tell } from '../../app/notices'
import type { UiPeer } from '../../app/peers/peer'
import { ask } from '../../ui/account/dialogs/ask'
import { Failure } from '../../ui/kit/components/Failure'
import { TextField } from '../../ui/kit/components/fields/TextField'
import { ModalFrame } from '../../ui/kit/components/ModalFrame'
import { useRequest } from '../../ui/kit/hooks/request'
import type { DialogProps } from '../../ui/main/modals/dialog'
import { editNoteMessage, sendNoteMessage } from './notes'
import { useNoteGroup } from './notes-group'

/** Writes a note for today, or another text for one that is there. */
export default function AddOrUpdateNoteModal({ editingNoteId, initialText, isOpen, onClose }: DialogProps<'note'>) {
  const intl = useIntl()
  const group = useNoteGroup()
  const [text, setText] = useState(initialText)
  const isChanged = text.trim() !== initialText.trim()

  const { isBusy, error, run } = useRequest('The note was not changed', async (peer: UiPeer, rid: string) => {
    await editNoteMessage(peer, rid, { text: text.trim() })
    onClose()
  })
  const submit = () => {
    if (group.state !== 'found') return
    if (editingNoteId !== null) return void run(group.peer, editingNoteId)
    // It stands in its place at once, also without a connection.
    sendNoteMessage(group.peer, text.trim(), Date.now(), false).catch((error) => {
      console.error('The note was refused', error)
      tell('message.notSent')
    })
    onClose()
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      canClose={() => isBusy || !isChanged || ask('modals.editProfile.discard')}
      width="xs"
      fullScreenBelow="xs"
      titleFormattedMessageId={`workspace.notes.${editingNoteId === null ? 'addNote' : 'editNote'}`}
      onSubmit={submit}
      submitTextId="button.save"
      isBusy={isBusy}
      isSubmitDisabled={!isChanged || !text.trim() || group.state !== 'found'}
      testId="note-modal"
    >
      <TextField
        labelId="workspace.notes.noteText"
        placeholder={intl.formatMessage({ id: 'workspace.notes.newNoteText' })}
        value={text}
        onChange={setText}
        lines={4}
        autoFocus
        testId="note-text"
      />
      <Failure error={error} />
    </ModalFrame>
  )
}
