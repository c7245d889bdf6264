import { openModal } from '../../../app/modals'
import { isDialogBuilt } from '../../main/modals/registry'

declare module '../../../app/modals' {
  interface Modals {
    /** What can be done with the default wallet. */
    walletActions: {
      initialSelectedChip?: 'charge' | 'withdraw' | 'receive'
      /** Hears the reference of a voucher that was made there. */
      onVoucherCreate?(reference: string): void
    }
  }
}

export const canOpenWallet = (): boolean => isDialogBuilt('walletActions')
export const openWalletActions = (initialSelectedChip: 'charge' | 'withdraw'): void => openModal('walletActions', { initialSelectedChip })
