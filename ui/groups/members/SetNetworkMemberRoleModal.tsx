/*
 * Edits one short text, the role of a network's member, and stores it as a setting of the group
 * under a key that contains the member's id. The stored text is read once and stays the measure:
 * only when the typed text differs from it does the frame count changes and let the form be sent.
 * Saving goes through useRequest, whose error ends up as a message at the field.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { reasonOf } from '../../../app/failures'
import { changeSetting, setting } from '../../../app/peers/group'
import { useGroup, useUser } from '../../../app/peers/live'
import { useKept } from '../../kit/components/fields/draft'
import { TextField } from '../../kit/components/fields/TextField'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { useRequest } from '../../kit/hooks/request'
import type { DialogProps } from '../../main/modals/dialog'

/** What a member of a network does there; it stands beside the name. */
export default function SetNetworkMemberRoleModal({ isOpen, onClose, gid, uid }: DialogProps<'setNetworkMemberRole'>) {
  const intl = useIntl()
  const group = useGroup(gid)
  const user = useUser(uid)
  const key = `meta-member-pos_${uid}`
  // Held in state so that a setting that changes while somebody types doesn't move what the text
  // is compared with.
  const [stored] = useState(() => setting(group, key) ?? '')
  const [role, setRole] = useKept('role', stored)
  const { isBusy, error, run } = useRequest('The role was not saved', async () => {
    // " Lead " is saved as "Lead", and a text of nothing but spaces as null. A failed call throws
    // before onClose, so the dialog stays open with what was typed.
    await changeSetting(gid, key, role.trim() || null)
    onClose()
  })
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={role !== stored}
      isSubmitDisabled={role === stored}
      width="xs"
      fullScreenBelow="never"
      titleFormattedMessageId="modals.addOrUpdateNetworkMemberRole.modalTitle"
      onSubmit={() => void run()}
      submitTextId="button.save"
      isBusy={isBusy}
      testId="network-member-role-modal"
    >
      <TextField
        labelId="modals.addOrUpdateNetworkMemberRole.role"
        value={role}
        onChange={setRole}
        autoFocus
        maxLength={50}
        hint={user?.completeName}
        error={error && intl.formatMessage({ id: reasonOf(error) })}
        showError
        testId="network-member-role"
      />
    </ModalFrame>
  )
}
