/*
 * Edits the name and surname of a contact in a draft and sends both together when the form is
 * submitted. The dialog closes once the request has gone through; a failure is shown under the
 * fields.
 */
import { agreed, request } from '../../../app/own-requests'
import { Failure } from '../../kit/components/Failure'
import { useDraft } from '../../kit/components/fields/draft'
import { TextField } from '../../kit/components/fields/TextField'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { useRequest } from '../../kit/hooks/request'
import type { DialogProps } from '../../main/modals/dialog'

/** What the own user calls a contact. Nobody else sees it. */
export default function ContactEditModal({ isOpen, onClose, user }: DialogProps<'contactEdit'>) {
  // A contact without a surname starts with an empty text, so the field has a string from the
  // beginning.
  const { fields, set, hasChanges } = useDraft({ name: user.name, surname: user.surname ?? '' })
  const { isBusy, error, run } = useRequest('The contact was not renamed', async () => {
    // Both names go out trimmed, even if just one was changed. The closing stands behind the
    // await, so a rejected request skips it and what was typed is still there for another try.
    await agreed([request('editContactName', [user.id, fields.name.trim(), fields.surname.trim()])])
    onClose()
  })
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={hasChanges}
      width="xs"
      titleFormattedMessageId="modals.contactEdit.modalTitle"
      onSubmit={() => void run()}
      submitTextId="button.save"
      isBusy={isBusy}
      isSubmitDisabled={!hasChanges || fields.name.trim() === ''}
      testId="contact-edit"
    >
      <TextField
        labelId="modals.editProfile.name"
        value={fields.name}
        onChange={(value) => set('name', value)}
        required
        autoFocus
        testId="contact-name"
      />
      <TextField
        labelId="modals.editProfile.surname"
        value={fields.surname}
        onChange={(value) => set('surname', value)}
        testId="contact-surname"
      />
      <Failure error={error} textId="menu.errors.UNKNOWN_ERROR" />
    </ModalFrame>
  )
}
