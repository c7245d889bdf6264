/*
 * Moves money from the wallet to the owner's bank account, or returns virtual money to the tenant
 * that keeps it. Before the form appears, the owner has to be loaded and, for a bank, have both a
 * national code and a sheba code; otherwise a screen says what is lacking and leads to the
 * identity dialog. The form's amount goes through `pay` to Api.transferToBank, and a tracking code
 * becomes the receipt for onDone.
 */
import { useQuery } from '@tanstack/react-query'
import { useIntl } from 'react-intl'
import { Api, type JsWalletAccount } from '../../../api'
import { useOnline } from '../../../app/account/online'
import { getWhitebrandValues } from '../../../app/brand'
import { openModal } from '../../../app/modals'
import { capital, compareNumbers, localizeDigits } from '../../../app/texts'
import { Button } from '../../../ui/kit/components/Button'
import { EmptyScreen } from '../../../ui/kit/components/EmptyScreen'
import { failureText, moneyText, useOwner } from '../accounts'
import { stepOf } from '../identity/steps'
import { usePay } from '../payments'
import type { Receipt } from './Done'
import { MoneyForm } from './MoneyForm'

const TEXTS = 'modals.wallet.walletActions.bodies.withdraw'
const BY_VIDEO = 2

/** Whether somebody is looking at the pictures that this person has sent. */
function useIsChecking(mayBe: boolean): boolean {
  const { data } = useQuery({
    queryKey: ['getWalletUserInfo', 'isChecking'],
    // Asked again on every mount, as staleTime is 0: the state of a check can change while the
    // dialog is closed.
    queryFn: () => Api.checkAuthentication(),
    enabled: mayBe && getWhitebrandValues().authenticationMethod === BY_VIDEO,
    staleTime: 0,
  })
  // While nothing has been answered this is false, so the invitation to identify oneself may show
  // briefly before it gives way to the notice that the check is running.
  return data !== undefined && !data.status && stepOf(data.statusType) === 'waiting'
}

/** Money for the own bank account; who owns that has to be known first. */
export function Withdraw({ account, onDone }: { account: JsWalletAccount; onDone: (receipt: Receipt) => void }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const pay = usePay({ isAsked: true })
  const isOnline = useOnline()
  const { data: owner, error } = useOwner()
  // Points and the like don't go to a bank.
  const isToBank = !account.isVirtual
  // False while the owner is still loading, so the question about the pictures isn't asked too
  // early. With a national code but no sheba code it is true; for a virtual account never.
  const isUnknown = isToBank && owner !== undefined && (!owner.nationalCode || !owner.shebaCode)
  const isChecking = useIsChecking(isUnknown)
  if (!owner) {
    // A failure goes first, then being offline; with neither, the owner is still on the way and
    // the screen shows itself busy.
    const why = error ? failureText(error) : isOnline ? null : 'common.offline'
    return <EmptyScreen isBusy={!why} text={why && text(why)} />
  }
  // Has to come before the next check: it can only be asked about while isUnknown holds, so the
  // other way round this notice would never show.
  if (isChecking) return <EmptyScreen text={capital(text('modals.wallet.walletAuth.authInProgress'))} />
  if (isUnknown) {
    // Someone with a national code lacks just the sheba code and is asked to complete the rest;
    // without one the whole identification is ahead.
    const why = text(`${TEXTS}.${owner.nationalCode ? 'completeAuth' : 'auth'}`)
    return (
      <EmptyScreen
        text={why}
        action={
          <Button
            variant="contained"
            onPress={() => openModal('walletAuth', { shouldCompleteAuthText: why, isAuthenticated: Boolean(owner.nationalCode) })}
            data-testid="wallet-open-auth"
          >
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
        // Points go back to whoever keeps them.
        const name = isToBank ? text('wallet.ownBank') : account.tenantName
        // The target is 'bank' for virtual accounts as well; just the name given to `pay` tells
        // the two apart.
        const trackingCode = await pay({ target: 'bank', name, amount, currencyCode }, (rid) =>
          Api.transferToBank(accountNumber, amount, description, rid),
        )
        const textId = isToBank ? 'modals.wallet.trackingCode.texts.withdraw' : `${TEXTS}.virtual.withdrawVirtualDescriptionFinal`
        if (trackingCode !== null) onDone({ textId, trackingCode, amount, currencyCode, description })
      }}
    >
      {(amount) =>
        isToBank ? (
          <p className={NOTE}>
            {text(`${TEXTS}.description`)}
            <bdi dir="ltr" className="block text-typo-secondary rtl:text-right">
              {localizeDigits(owner.shebaCode)}
            </bdi>
          </p>
        ) : (
          compareNumbers(amount, 0) > 0 && (
            <p className={NOTE}>
              {intl.formatMessage({ id: `${TEXTS}.virtual.withdrawVirtualDescription` }, { amount: moneyText(amount) })}
            </p>
          )
        )
      }
    </MoneyForm>
  )
}

/**
 * Stands below its use, which works because it is read while drawing, after the module has been
 * loaded.
 */
const NOTE = 'mb-5 rounded-lg bg-background-backgroundLight px-3 py-2.5 text-sm text-typo-primary leading-6'
