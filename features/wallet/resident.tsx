import { useEffect } from 'react'
import type { JsWalletAccount } from '../../api'
import { UpdateHeaderKey } from '../../api/headers'
import { useOnline } from '../../app/account/online'
import { onHost } from '../../app/host'
import { openModal } from '../../app/modals'
import { useUpdates } from '../../ui/kit/hooks/updates'
import { refreshWallet } from './accounts'
import { greetCharge } from './charges'
import { checkPayments, loadPayments } from './payments'

/** Money comes and goes while no dialog is open. */
export default function WalletWatch() {
  const isOnline = useOnline()
  useEffect(loadPayments, [])
  useEffect(() => {
    if (isOnline) void checkPayments()
  }, [isOnline])
  useUpdates({ [UpdateHeaderKey.WALLET_CHANGED]: ({ accounts }) => greetCharge((accounts ?? []) as readonly JsWalletAccount[]) })
  useEffect(
    () =>
      // The payment page leads back to the desktop program: time to look at the wallet.
      onHost('wallets-refresh', () => {
        refreshWallet()
        openModal('walletsList')
      }),
    [],
  )
  return null
}
