/*
 * Shows the user's wallet accounts one at a time, with tabs for actions, transactions and
 * vouchers. useAccounts fills in the stored accounts until the service answers and hides an error
 * while it has a list to give, so the empty screen stands for loading, failure or a user without
 * accounts. The account in view decides which tabs and actions there are. The two lists are keyed
 * by its number and so start afresh when another one is picked.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import type { JsWalletAccount } from '../../api'
import { openModal } from '../../app/modals'
import { capital } from '../../app/texts'
import { Button } from '../../ui/kit/components/Button'
import { EmptyScreen } from '../../ui/kit/components/EmptyScreen'
import { Select } from '../../ui/kit/components/fields/Select'
import { ModalFrame } from '../../ui/kit/components/ModalFrame'
import { Tabs } from '../../ui/kit/components/Tabs'
import { Icon, type IconName } from '../../ui/kit/icons/Icon'
import type { DialogProps } from '../../ui/main/modals/dialog'
import { ACTIONS, canPay, failureText, useAccounts, type WalletAction } from './accounts'
import { TransactionList } from './lists/TransactionList'
import { VoucherList } from './lists/VoucherList'
import { PaymentsUnderWay } from './PaymentsUnderWay'
import { WalletCard } from './WalletCard'
import { WalletQrCodeView } from './WalletQrCodeView'

const TEXTS = 'modals.wallet.walletsList.bodies.wallet'
type Tab = 'actions' | 'transactions' | 'vouchers'

/**
 * As a Record over WalletAction, this stops compiling when an action is added to ACTIONS without
 * an icon.
 */
const ICONS: Record<WalletAction, IconName> = {
  receive: 'ArrowDownLeft',
  withdraw: 'ArrowUpRight',
  transfer: 'SendMoney',
  transferByQrCode: 'QrCode',
  charge: 'WalletAdd',
}

/** The own money: what is there, what can be done with it, and where it went. */
export default function WalletsListModal({ isOpen, onClose }: DialogProps<'walletsList'>) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const { data: accounts, error, refetch } = useAccounts()
  // Holds the number and not the account, so a refetch brings the new balance into view. Null
  // means that nothing has been picked yet.
  const [chosen, setChosen] = useState<string | null>(null)
  const [tab, setTab] = useState<Tab>('actions')
  // Falls back to the first account when none is picked or the picked one is no longer in the
  // list. It is undefined for a list that is empty or not there yet.
  const account = accounts?.find(({ accountNumber }) => accountNumber === chosen) ?? accounts?.[0]
  // Vouchers need an account that can pay and isn't virtual; one in USDT, for instance, fails
  // canPay and gets two tabs.
  const tabs: Tab[] =
    account && canPay(account) && !account.isVirtual ? ['actions', 'transactions', 'vouchers'] : ['actions', 'transactions']
  // The tab state isn't overwritten when the account lacks that tab. With vouchers open, a switch
  // to a virtual account shows actions, and switching back shows vouchers again.
  const shown = tabs.includes(tab) ? tab : 'actions'
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="sm"
      fullScreenBelow="sm"
      height="min(720px, 92vh)"
      isBare
      titleFormattedMessageId="wallet.title"
      testId="wallet-modal"
    >
      {!account ? (
        <EmptyScreen
          isBusy={!accounts && !error}
          text={error ? text(failureText(error)) : accounts && text('wallet.errors.WALLET_NOT_FOUND')}
          action={error && <Button onPress={() => void refetch()}>{text('button.retry')}</Button>}
        />
      ) : (
        <>
          {accounts!.length > 1 && (
            <Select
              className="px-6 pt-2"
              labelId="wallet.walletSelectLabel"
              options={accounts!.map(({ accountNumber, type }) => ({ id: accountNumber, label: type || accountNumber }))}
              value={account.accountNumber}
              onChange={setChosen}
            />
          )}
          <Tabs
            items={tabs.map((id) => ({
              id,
              label: capital(text(`${TEXTS}.${id}Tab`)),
              testId: `wallet-tab-${id}`,
            }))}
            value={shown}
            onChange={setTab}
            isFullWidth
            className="shrink-0"
          />
          <PaymentsUnderWay />
          {shown === 'actions' && <Actions account={account} />}
          {shown === 'transactions' && <TransactionList key={account.accountNumber} account={account} />}
          {shown === 'vouchers' && <VoucherList key={account.accountNumber} account={account} />}
        </>
      )}
    </ModalFrame>
  )
}

/**
 * Draws the card for any account, and below it what can be done. An account that fails canPay gets
 * the card alone; a virtual one that passes gets withdraw as its single button and no QR code; the
 * others get the five buttons and the code view. Pressing a button hands the account number and
 * the action to the walletActions dialog.
 */
function Actions({ account }: { account: JsWalletAccount }) {
  const intl = useIntl()
  const { accountNumber } = account
  return (
    <div className="flex min-h-0 flex-1 flex-col gap-6 overflow-y-auto px-6 py-5">
      <WalletCard account={account} />
      {canPay(account) && (
        <>
          <div className="grid grid-cols-[repeat(auto-fit,minmax(88px,1fr))] gap-2">
            {ACTIONS.filter((action) => !account.isVirtual || action === 'withdraw').map((action) => (
              <button
                key={action}
                type="button"
                onClick={() => openModal('walletActions', { accountNumber, initialSelectedChip: action })}
                data-testid={`wallet-${action}`}
                className="flex flex-col items-center gap-2 rounded-xl px-1 py-2 text-center text-typo-primary text-xs leading-4 transition-colors hover:bg-background-backgroundLight"
              >
                <span className="flex size-12 items-center justify-center rounded-full bg-[color-mix(in_oklab,var(--color-primary)_12%,transparent)] [--icon-color:var(--color-primary)]">
                  <Icon name={ICONS[action]} />
                </span>
                {capital(intl.formatMessage({ id: `wallet.${action}` }))}
              </button>
            ))}
          </div>
          {!account.isVirtual && (
            <div className="flex justify-center">
              <WalletQrCodeView account={account} />
            </div>
          )}
        </>
      )}
    </div>
  )
}
