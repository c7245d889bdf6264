import { useState } from 'react'
import { useIntl } from 'react-intl'
import { tell } from '../../app/notices'
import { ask } from '../../ui/account/dialogs/ask'
import { TextField } from '../../ui/kit/components/fields/TextField'
import { ModalFrame } from '../../ui/kit/components/ModalFrame'
import { Typography } from '../../ui/kit/components/Typography'
import type { DialogProps } from '../../ui/main/modals/dialog'
import { editNoteMessage, sendNoteMessage } from './notes'
import { useNoteGroup } from './notes-group'

/** Writes a note for today, or another text for one that is there. */
export default function AddOrUpdateNoteModal({ editingNoteId, initialText, isOpen, onClose }: DialogProps<'note'>) {
  const intl = useIntl()
  const group = useNoteGroup()
  const [text, setText] = useState(initialText)
  const [state, setState] = useState<'idle' | 'saving' | 'failed'>('idle')
  const isChanged = text.trim() !== initialText.trim()

  const submit = async () => {
    if (group.state !== 'found') return
    if (editingNoteId === null) {
      // It stands in its place at once, also without a connection.
      sendNoteMessage(group.peer, text.trim(), Date.now(), false).catch((error) => {
        console.error('The note was refused', error)
        tell('message.notSent')
      })
      return onClose()
    }
    setState('saving')
    try {
      await editNoteMessage(group.peer, editingNoteId, { text: text.trim() })
      onClose()
    } catch (error) {
      console.error('The note was not changed', error)
      setState('failed')
    }
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      canClose={() => state === 'saving' || !isChanged || ask('modals.editProfile.discard')}
      width="xs"
      fullScreenBelow="xs"
      titleFormattedMessageId={`workspace.notes.${editingNoteId === null ? 'addNote' : 'editNote'}`}
      onSubmit={() => void submit()}
      submitTextId="button.save"
      isBusy={state === 'saving'}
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
      {state === 'failed' && (
        <Typography role="alert" variant="body2" color="error">
          {intl.formatMessage({ id: 'common.simpleError' })}
        </Typography>
      )}
    </ModalFrame>
  )
}
