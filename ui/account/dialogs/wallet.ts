import { openModal } from '../../../app/modals'
import { isDialogBuilt } from '../../main/modals/registry'

declare module '../../../app/modals' {
  interface Modals {
    /** What can be done with the default wallet. */
    walletActions: { initialSelectedChip?: 'charge' | 'withdraw' }
  }
}

export const canOpenWallet = (): boolean => isDialogBuilt('walletActions')
export const openWalletActions = (initialSelectedChip: 'charge' | 'withdraw'): void => openModal('walletActions', { initialSelectedChip })
