import { useIntl } from 'react-intl'
import { Api, type JsWalletAccount } from '../../../api'
import { openModal } from '../../../app/modals'
import { localizeDigits } from '../../../app/texts'
import { Button } from '../../../ui/kit/components/Button'
import { EmptyScreen } from '../../../ui/kit/components/EmptyScreen'
import { failureText, pay, useOwner } from '../accounts'
import type { Receipt } from './Done'
import { MoneyForm } from './MoneyForm'

const TEXTS = 'modals.wallet.walletActions.bodies.withdraw'

/** Money for the own bank account; who owns that has to be known first. */
export function Withdraw({ account, onDone }: { account: JsWalletAccount; onDone: (receipt: Receipt) => void }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const { data: owner, error } = useOwner()
  if (!owner) return <EmptyScreen isBusy={!error} text={error ? text(failureText(error)) : undefined} />
  // Points and the like don't go to a bank.
  const isToBank = !account.isVirtual
  if (isToBank && (!owner.nationalCode || !owner.shebaCode)) {
    return (
      <EmptyScreen
        text={text(`${TEXTS}.${owner.nationalCode ? 'completeAuth' : 'auth'}`)}
        action={
          <Button variant="contained" onPress={() => openModal('walletAuth')} data-testid="wallet-open-auth">
            {text('modals.wallet.walletAuth.modalTitle')}
          </Button>
        }
      />
    )
  }
  const { accountNumber, currencyCode } = account
  return (
    <MoneyForm
      account={account}
      isLimited
      hasDescription
      submitTextId="wallet.withdraw"
      send={async (amount, description) => {
        const trackingCode = await pay((rid) => Api.transferToBank(accountNumber, amount, description, rid))
        onDone({ textId: 'modals.wallet.trackingCode.texts.withdraw', trackingCode, amount, currencyCode, description })
      }}
    >
      {isToBank && (
        <p className="mb-5 rounded-lg bg-background-backgroundLight px-3 py-2.5 text-sm text-typo-primary leading-6">
          {text(`${TEXTS}.description`)}
          <bdi dir="ltr" className="block text-typo-secondary rtl:text-right">
            {localizeDigits(owner.shebaCode)}
          </bdi>
        </p>
      )}
    </MoneyForm>
  )
}
