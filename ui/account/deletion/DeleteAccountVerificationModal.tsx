/*
 * Takes the code, and the password where the account has one, and deletes the account with them.
 * The fields live in local state, and the button and the form's submit share one check for
 * completeness and one request. After a successful deletion the program is set to logged out. A
 * refusal ends up in the banner, with the entries still in their fields for another try.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import { setLoggedOut } from '../../../app/account/login'
import { SendButton } from '../../elements/SendButton'
import { Button } from '../../kit/components/Button'
import { CodeField } from '../../kit/components/fields/CodeField'
import { TextField } from '../../kit/components/fields/TextField'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { Typography } from '../../kit/components/Typography'
import { useRequest } from '../../kit/hooks/request'
import type { DialogProps } from '../../main/modals/dialog'
import { DeleteAccountErrorBanner } from './DeleteAccountErrorBanner'

/** The code that came by SMS deletes the account, together with its password where it has one. */
export default function DeleteAccountVerificationModal({ isOpen, onClose, hasPassword }: DialogProps<'deleteAccountVerification'>) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const [code, setCode] = useState('')
  const [password, setPassword] = useState('')
  // The password counts only where the account has one. A code of '12345' is enough without a
  // password, but leaves the form incomplete while hasPassword is true and that field is empty.
  const isIncomplete = code === '' || (hasPassword && password === '')
  const { isBusy, error, run } = useRequest('The account was not deleted', async () => {
    // Without a password the second argument is left out altogether, not sent as an empty text.
    await (hasPassword ? Api.deleteAccount(code, password) : Api.deleteAccount(code))
    // Has to come after the deletion: a refusal throws in the line above, and the user stays
    // logged in. The dialog counts as busy until this is done as well.
    await setLoggedOut(true)
  })
  // While the request runs, canClose and the disabled cancel button keep the dialog open, so its
  // outcome still has a place to appear.
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      canClose={() => !isBusy}
      width="xs"
      titleFormattedMessageId="modals.deleteAccountVerification.title"
      testId="delete-account-verification"
      onSubmit={() => void run()}
      isBusy={isBusy}
      isSubmitDisabled={isIncomplete}
      foot={
        <>
          <Button color="secondary" onPress={onClose} disabled={isBusy} className="px-4">
            {text('button.cancel')}
          </Button>
          <SendButton
            type="submit"
            textId="button.deleteAccount"
            color="error"
            isBusy={isBusy}
            disabled={isIncomplete}
            data-testid="delete-account-submit"
          />
        </>
      }
    >
      <DeleteAccountErrorBanner error={error} />
      <Typography variant="body2" className="pb-4 leading-7">
        {text('modals.deleteAccountVerification.enterCode')}:
      </Typography>
      <CodeField
        labelId="modals.deleteAccountVerification.code"
        value={code}
        onChange={setCode}
        autoFocus
        autoComplete="one-time-code"
        testId="delete-account-code"
      />
      {hasPassword && (
        <TextField
          labelId="login.welcome.password"
          type="password"
          value={password}
          onChange={setPassword}
          autoComplete="current-password"
          testId="delete-account-password"
        />
      )}
    </ModalFrame>
  )
}
