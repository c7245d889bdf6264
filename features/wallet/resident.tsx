import { useEffect } from 'react'
import { onHost } from '../../app/host'
import { openModal } from '../../app/modals'
import { refreshWallet } from './accounts'

/** The payment page leads back to the desktop program: time to look at the wallet. */
export default function WalletReturn() {
  useEffect(
    () =>
      onHost('wallets-refresh', () => {
        refreshWallet()
        openModal('walletsList')
      }),
    [],
  )
  return null
}
