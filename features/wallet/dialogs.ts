import { dialogs } from '../../ui/main/modals/dialog'
import './modals'

export default dialogs({
  walletsList: () => import('./WalletsListModal'),
  walletActions: () => import('./actions/WalletActionsModal'),
  walletAuth: () => import('./identity/WalletIdentityCheck'),
  transactionDetails: () => import('./lists/TransactionDetailsModal'),
  voucherDetails: () => import('./vouchers/VoucherDetailsModal'),
  voucherPayment: () => import('./vouchers/VoucherPaymentModal'),
  editAccountTitle: () => import('./EditAccountTitleModal'),
})
