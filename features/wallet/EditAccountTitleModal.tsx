/*
 * Lets the title of one account of a group be changed, starting from the stored one. The text
 * shown is what was typed or, until then, the description found in the group's account list;
 * saving sends it, refreshes that list and closes the dialog.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { Api } from '../../api'
import { mustBeOnline } from '../../app/account/online'
import { reasonOf } from '../../app/failures'
import { accountKey } from '../../ui/groups/manage/account'
import { TextField } from '../../ui/kit/components/fields/TextField'
import { ModalFrame } from '../../ui/kit/components/ModalFrame'
import { useRequest } from '../../ui/kit/hooks/request'
import { queryClient } from '../../ui/kit/query'
import type { DialogProps } from '../../ui/main/modals/dialog'

/** Renames the account of a group. */
export default function EditAccountTitleModal({ isOpen, onClose, gid, accountNumber }: DialogProps<'editAccountTitle'>) {
  const intl = useIntl()
  const { data: accounts } = useQuery({ queryKey: accountKey(gid), queryFn: () => Api.getThirdAccounts(String(gid)) })
  const stored = accounts?.find((account) => account.accountNumber === accountNumber)?.description ?? ''
  // Null means untouched, which is not the same as a field that was emptied: '' stays '' and can
  // be submitted, while null shows the stored title and keeps the save button disabled.
  const [typed, setTyped] = useState<string | null>(null)
  const title = typed ?? stored
  const { isBusy, error, run } = useRequest('The account was not renamed', async () => {
    mustBeOnline()
    await Api.changeAccountDescription(accountNumber, title)
    // Waits for the list to be asked for again before closing, so the old title doesn't linger
    // behind the dialog. A rename that fails never gets this far, and the dialog stays open.
    await queryClient.invalidateQueries({ queryKey: accountKey(gid) })
    onClose()
  })
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={typed !== null}
      isSubmitDisabled={typed === null}
      width="xs"
      titleFormattedMessageId="modals.editAccountTitle.modalTitle"
      submitTextId="button.save"
      onSubmit={() => void run()}
      isBusy={isBusy}
      testId="edit-account-title-modal"
    >
      <TextField
        labelId="modals.editAccountTitle.label"
        value={title}
        onChange={setTyped}
        error={error && intl.formatMessage({ id: reasonOf(error, 'commonErrors.UNKNOWN') })}
        showError
        autoFocus
        testId="edit-account-title"
      />
    </ModalFrame>
  )
}
