import { openModal } from '../../../app/modals'
import type { UiPeer } from '../../../app/peers/peer'

declare module '../../../app/modals' {
  interface Modals {
    /** What can be done with a wallet; with the default one when none is named. */
    walletActions: {
      accountNumber?: string
      initialSelectedChip?: 'receive' | 'withdraw' | 'transfer' | 'transferByQrCode' | 'charge'
      /** Where money is asked for: the voucher goes there. */
      peer?: UiPeer
    }
  }
}

export const openWalletActions = (initialSelectedChip: 'charge' | 'withdraw'): void => openModal('walletActions', { initialSelectedChip })
