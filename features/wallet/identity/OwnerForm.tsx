/*
 * Lets a person enter or correct their name, national code, bank account and card, and saves them
 * in one request. The loaded owner supplies the draft's starting values, each render derives the
 * mistakes from the draft, and submit starts the save only when both names are filled and no
 * mistake is left. Until there is an owner, a frame with a busy sign or the failure's text stands
 * in for the form.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import { mustBeOnline } from '../../../app/account/online'
import { EmptyScreen } from '../../../ui/kit/components/EmptyScreen'
import { Failure } from '../../../ui/kit/components/Failure'
import { CodeField } from '../../../ui/kit/components/fields/CodeField'
import { useDraft } from '../../../ui/kit/components/fields/draft'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { useRequest } from '../../../ui/kit/hooks/request'
import { queryClient } from '../../../ui/kit/query'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { failureText, useOwner } from '../accounts'

const TEXTS = 'modals.wallet.walletAuth'

/** Who owns the wallet, and where its money goes when it leaves. */
export function OwnerForm({ isOpen, onClose, shouldCompleteAuthText, onAuthClick }: DialogProps<'walletAuth'>) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const { data: owner, error } = useOwner()
  // The field shows a fixed IR in front, so the draft holds the sheba without it: a stored IR and
  // 24 digits become the 24 digits alone, and saving puts the prefix back.
  const { fields, set, hasChanges } = useDraft({
    firstName: owner?.firstName ?? '',
    lastName: owner?.lastName ?? '',
    nationalCode: owner?.nationalCode ?? '',
    sheba: (owner?.shebaCode ?? '').replace('IR', ''),
    card: owner?.cardNumber ?? '',
  })
  const [wasTried, setTried] = useState(false)
  const { firstName, lastName, nationalCode, sheba, card } = fields
  // What was checked stays; the bank account may change.
  const isChecked = Boolean(owner && owner.status > 0 && owner.nationalCode)
  // Locks a field only if the owner is checked and that very value is there; a checked owner
  // without a last name can still fill it in.
  const isKnown = (name: 'firstName' | 'lastName' | 'nationalCode') => isChecked && Boolean(owner?.[name])
  // Only lengths are tested. The bank account and the card may stay empty, hence the 0 in their
  // lists, but a half-typed card of 12 digits is a mistake; the national code must have its 10.
  const mistakes = {
    nationalCode: nationalCode.length === 10 ? null : 'invalidNationalCode',
    sheba: [0, 24].includes(sheba.length) ? null : 'invalidShebaCode',
    card: [0, 16].includes(card.length) ? null : 'invalidCardNumber',
  }
  // Mistakes exist from the first render on, but show only after a first attempt to save.
  const problem = (name: keyof typeof mistakes) => ({
    error: mistakes[name] && text(`${TEXTS}.errors.${mistakes[name]}`),
    showError: wasTried,
  })
  const saving = useRequest('The identity was not saved', async () => {
    mustBeOnline()
    // An empty sheba stays an empty text here; without the && it would be sent as a bare IR.
    await Api.setWalletUserInfo(firstName.trim(), lastName.trim(), nationalCode, sheba && `IR${sheba}`, card)
    onAuthClick?.()
    // Waiting for the refetch keeps the dialog busy until mounted views of the user info have
    // asked anew. A failed save doesn't get this far, so the dialog stays open with the draft and
    // shows the error.
    await queryClient.invalidateQueries({ queryKey: ['getWalletUserInfo'] })
    onClose()
  })
  const submit = () => {
    setTried(true)
    if (firstName.trim() && lastName.trim() && !Object.values(mistakes).some(Boolean)) void saving.run()
  }
  if (!owner) {
    return (
      <ModalFrame isOpen={isOpen} onClose={onClose} width="xs" titleFormattedMessageId={`${TEXTS}.modalTitle`}>
        <EmptyScreen isBusy={!error} text={error ? text(failureText(error)) : undefined} />
      </ModalFrame>
    )
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={hasChanges}
      width="xs"
      fullScreenBelow="xs"
      titleFormattedMessageId={`${TEXTS}.modalTitle`}
      submitTextId="button.save"
      onSubmit={submit}
      isBusy={saving.isBusy}
      testId="wallet-auth-modal"
    >
      <Failure error={saving.error} textId={failureText(saving.error)} className="pb-3" />
      {shouldCompleteAuthText && <p className="pb-4 text-sm text-typo-secondary leading-6">{shouldCompleteAuthText}</p>}
      <TextField
        labelId={`${TEXTS}.firstName`}
        value={firstName}
        onChange={(name) => set('firstName', name)}
        showError={wasTried}
        required
        disabled={isKnown('firstName')}
        autoFocus={!isChecked}
        testId="wallet-first-name"
      />
      <TextField
        labelId={`${TEXTS}.lastName`}
        value={lastName}
        onChange={(name) => set('lastName', name)}
        showError={wasTried}
        required
        disabled={isKnown('lastName')}
        testId="wallet-last-name"
      />
      <CodeField
        labelId={`${TEXTS}.nationalCode`}
        value={nationalCode}
        onChange={(code) => set('nationalCode', code)}
        maxLength={10}
        {...problem('nationalCode')}
        required
        disabled={isKnown('nationalCode')}
        testId="wallet-national-code"
      />
      <CodeField
        labelId={`${TEXTS}.shebaCode`}
        value={sheba}
        onChange={(code) => set('sheba', code)}
        maxLength={24}
        start="IR"
        autoFocus={isChecked}
        {...problem('sheba')}
        testId="wallet-sheba"
      />
      <CodeField
        labelId={`${TEXTS}.cardNumber`}
        value={card}
        onChange={(code) => set('card', code)}
        groupBy={4}
        maxLength={16}
        {...problem('card')}
        testId="wallet-card-number"
      />
    </ModalFrame>
  )
}
