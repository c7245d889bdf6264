import { useEffect } from 'react'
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
    if (!isOnline) return
    void checkPayments()
    void greetCharge()
  }, [isOnline])
  useUpdates({ [UpdateHeaderKey.WALLET_CHANGED]: () => void greetCharge() })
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
