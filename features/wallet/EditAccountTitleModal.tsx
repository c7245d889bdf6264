import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { Api } from '../../api'
import { accountKey } from '../../ui/groups/manage/account'
import { TextField } from '../../ui/kit/components/fields/TextField'
import { ModalFrame } from '../../ui/kit/components/ModalFrame'
import { queryClient } from '../../ui/kit/query'
import type { DialogProps } from '../../ui/main/modals/dialog'

/** Renames the account of a group. */
export default function EditAccountTitleModal({ isOpen, onClose, gid, accountNumber }: DialogProps<'editAccountTitle'>) {
  const intl = useIntl()
  const { data: accounts } = useQuery({ queryKey: accountKey(gid), queryFn: () => Api.getThirdAccounts(String(gid)) })
  const stored = accounts?.find((account) => account.accountNumber === accountNumber)?.description ?? ''
  const [typed, setTyped] = useState<string | null>(null)
  const [isBusy, setBusy] = useState(false)
  const [hasFailed, setFailed] = useState(false)
  const title = typed ?? stored
  const save = async () => {
    setBusy(true)
    setFailed(false)
    try {
      await Api.changeAccountDescription(accountNumber, title)
      await queryClient.invalidateQueries({ queryKey: accountKey(gid) })
      onClose()
    } catch (error) {
      console.error('The account was not renamed', error)
      setFailed(true)
    } finally {
      setBusy(false)
    }
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      titleFormattedMessageId="modals.editAccountTitle.modalTitle"
      submitTextId="button.save"
      onSubmit={() => void save()}
      isBusy={isBusy}
      testId="edit-account-title-modal"
    >
      <TextField
        labelId="modals.editAccountTitle.label"
        value={title}
        onChange={setTyped}
        error={hasFailed ? intl.formatMessage({ id: 'commonErrors.UNKNOWN' }) : null}
        showError
        autoFocus
        testId="edit-account-title"
      />
    </ModalFrame>
  )
}
