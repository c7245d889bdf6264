/*
 * Warns what the deletion of an account takes along, and asks for the code that the next dialog
 * needs. The groups that would lose their leader are looked up as soon as the dialog is drawn, and
 * the button to go on waits for them. A press sends the code, closes this dialog and opens the
 * verification. If sending fails, the dialog stays and the banner tells why.
 */
import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import { openModal } from '../../../app/modals'
import { SendButton } from '../../elements/SendButton'
import { Button } from '../../kit/components/Button'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { useRequest } from '../../kit/hooks/request'
import { EmojiText } from '../../kit/text/EmojiText'
import type { DialogProps } from '../../main/modals/dialog'
import { DeleteAccountErrorBanner } from './DeleteAccountErrorBanner'
import { GroupsLeftAlone, useGroupsLeftAlone } from './GroupsLeftAlone'

/** What goes with the account, before a code is sent for it. */
export default function DeleteAccountModal({ isOpen, onClose }: DialogProps<'deleteAccount'>) {
  const intl = useIntl()
  const left = useGroupsLeftAlone()
  const { isBusy, error, run } = useRequest('No code was sent for deleting the account', async () => {
    // A failure here skips the two steps below, so the verification opens only after a code was
    // requested successfully.
    const { hasPassword } = await Api.deleteAccountSendCode()
    onClose()
    // The answer gives the flag as text, and a text 'false' would count as true, hence the
    // comparison.
    openModal('deleteAccountVerification', { hasPassword: hasPassword === 'true' })
  })
  // The warning is one message split at its line breaks. With three paragraphs the first two are
  // shown. Each paragraph is its own key, so no two may be alike.
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      titleFormattedMessageId="modals.deleteAccount.title"
      testId="delete-account"
      foot={
        <>
          <Button color="secondary" onPress={onClose} className="px-4">
            {intl.formatMessage({ id: 'button.cancel' })}
          </Button>
          <SendButton
            textId="button.continue"
            color="error"
            isBusy={isBusy}
            // Nobody goes on before he has read whom he leaves behind.
            disabled={left.isPending}
            onPress={() => void run()}
            data-testid="delete-account-continue"
          />
        </>
      }
    >
      <DeleteAccountErrorBanner error={error} />
      <GroupsLeftAlone left={left.data ?? []} isLoading={left.isPending} />
      {intl
        .formatMessage({ id: 'modals.deleteAccount.warning' })
        .split(/\n+/)
        // The last line asks for a reason, which nobody would receive.
        .slice(0, -1)
        .map((paragraph) => (
          <p key={paragraph} className="pb-3 text-sm text-typo-primary leading-7">
            <EmojiText text={paragraph} />
          </p>
        ))}
    </ModalFrame>
  )
}
