/*
 * Maps each wallet dialog's key to a dynamic import, so that its module loads on demand and not
 * together with this one.
 */
import { dialogs } from '../../ui/main/modals/dialog'

/**
 * Merged into the interface of app/modals, so the compiler knows which id or reference these three
 * dialogs need.
 */
declare module '../../app/modals' {
  interface Modals {
    transactionDetails: { id: string }
    voucherDetails: { reference: string }
    voucherPayment: { reference: string }
  }
}

export default dialogs({
  walletsList: () => import('./WalletsListModal'),
  walletActions: () => import('./actions/WalletActionsModal'),
  walletChargeSuccess: () => import('./WalletChargeSuccessModal'),
  walletAuth: () => import('./identity/WalletIdentityCheck'),
  transactionDetails: () => import('./lists/TransactionDetailsModal'),
  voucherDetails: () => import('./vouchers/VoucherDetailsModal'),
  voucherPayment: () => import('./vouchers/VoucherPaymentModal'),
  editAccountTitle: () => import('./EditAccountTitleModal'),
})
