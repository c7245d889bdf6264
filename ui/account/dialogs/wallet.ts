import { openModal } from '../../../app/modals'

declare module '../../../app/modals' {
  interface Modals {
    /** What can be done with a wallet; with the default one when none is named. */
    walletActions: {
      accountNumber?: string
      initialSelectedChip?: 'receive' | 'withdraw' | 'transfer' | 'transferByQrCode' | 'charge'
      /** Hears the reference of a voucher that was made there. */
      onVoucherCreate?(reference: string): void
    }
  }
}

export const openWalletActions = (initialSelectedChip: 'charge' | 'withdraw'): void => openModal('walletActions', { initialSelectedChip })
