import { openModal } from '../../../app/modals'
import { isDialogBuilt } from '../../main/modals/registry'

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

export const canOpenWallet = (): boolean => isDialogBuilt('walletActions')
export const openWalletActions = (initialSelectedChip: 'charge' | 'withdraw'): void => openModal('walletActions', { initialSelectedChip })
