/*
 * Finds the account, offers the actions that suit it and shows the form of the chosen one. Forms
 * are mounted when first chosen and afterwards only hidden, so a half-filled transfer survives a
 * look at another tab. A form that moved money hands up a Receipt, which replaces the tabs and
 * forms for good; Receive and Charge close the dialog themselves instead. Until there is an
 * account, the same place shows waiting, the failure or that no wallet was found.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { capital } from '../../../app/texts'
import { cx } from '../../../ui/kit/components/cx'
import { EmptyScreen } from '../../../ui/kit/components/EmptyScreen'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { ACTIONS, canPay, failureText, useAccounts, type WalletAction } from '../accounts'
import { Charge } from './Charge'
import { Done, type Receipt } from './Done'
import { Receive } from './Receive'
import { Transfer } from './Transfer'
import { TransferByCode } from './TransferByCode'
import { Withdraw } from './Withdraw'

/** Asks for money, sends it, or brings it in and out of the wallet. */
export default function WalletActionsModal({
  isOpen,
  onClose,
  accountNumber,
  initialSelectedChip = 'receive',
  peer,
}: DialogProps<'walletActions'>) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const { data: accounts, error } = useAccounts()
  // The prop counts for the first drawing only; from then on the chips decide.
  const [action, setAction] = useState<WalletAction>(initialSelectedChip)
  /** What was opened stays as it was left. */
  const [seen, setSeen] = useState<readonly WalletAction[]>([initialSelectedChip])
  const choose = (next: WalletAction) => {
    setAction(next)
    // Adds and never removes, since removing would unmount a form and lose its input. Going from
    // receive to transfer and back leaves ['receive', 'transfer'].
    setSeen((before) => (before.includes(next) ? before : [...before, next]))
  }
  // Once set it is never cleared, and the forms are unmounted with it, so the same input can't be
  // sent a second time from here.
  const [receipt, setReceipt] = useState<Receipt | null>(null)
  // A given number has to match exactly, with no fallback to another account. Without one the
  // first account that can pay is taken. Either search may find nothing, which leads to the notice
  // that there is no wallet.
  const account = accounts?.find((one) => (accountNumber ? one.accountNumber === accountNumber : canPay(one)))
  // Opened from a conversation it offers vouchers only.
  const actions = peer ? [] : ACTIONS.filter((one) => !account?.isVirtual || one === 'withdraw')
  // Undefined as long as there is no account, so one check covers both and the forms can rely on
  // having an account.
  const form = account && { account, onDone: setReceipt }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      fullScreenBelow="sm"
      height="min(680px, 92vh)"
      isBare
      titleFormattedMessageId="modals.wallet.walletActions.modalTitle"
      testId="wallet-actions-modal"
    >
      {receipt ? (
        <Done receipt={receipt} onClose={onClose} />
      ) : !form ? (
        <EmptyScreen
          isBusy={!accounts && !error}
          text={(error || accounts) && text(error ? failureText(error) : 'wallet.errors.WALLET_NOT_FOUND')}
        />
      ) : (
        <>
          {actions.length > 1 && (
            <div className="flex shrink-0 flex-wrap gap-2 px-6 py-2">
              {actions.map((one) => (
                <button
                  key={one}
                  type="button"
                  aria-pressed={action === one}
                  onClick={() => choose(one)}
                  data-testid={`wallet-chip-${one}`}
                  className="h-9 shrink-0 rounded-full bg-background-backgroundLight px-3 text-sm text-typo-primary aria-pressed:bg-primary aria-pressed:text-primary-contrastText"
                >
                  {capital(text(`wallet.${one}`))}
                </button>
              ))}
            </div>
          )}
          {seen.map((one) => (
            <div key={one} className={cx('flex min-h-0 flex-1 flex-col', one !== action && 'hidden')}>
              {one === 'receive' && <Receive {...form} onClose={onClose} peer={peer} />}
              {one === 'withdraw' && <Withdraw {...form} />}
              {one === 'transfer' && <Transfer {...form} />}
              {one === 'transferByQrCode' && <TransferByCode {...form} isShown={one === action} />}
              {one === 'charge' && <Charge {...form} onClose={onClose} />}
            </div>
          ))}
        </>
      )}
    </ModalFrame>
  )
}
