import { dialogs } from '../../ui/main/modals/dialog'
import './modals'

export default dialogs({
  transaction: () => import('./editor/TransactionModal'),
  transactionAssignee: () => import('./editor/TransactionAssigneeModal'),
  financeCategories: () => import('./lists/FinanceCategoriesModal'),
  financeCategoryAddOrUpdate: () => import('./lists/FinanceCategoryAddOrUpdateModal'),
  financeSources: () => import('./lists/FinanceSourcesModal'),
  financeSourceAddOrUpdate: () => import('./lists/FinanceSourceAddOrUpdateModal'),
  financeTags: () => import('./lists/FinanceTagsModal'),
  financeTagAddOrUpdate: () => import('./lists/FinanceTagAddOrUpdateModal'),
  currencySelect: () => import('./lists/CurrencySelectModal'),
  chartNumberPrecision: () => import('./lists/ChartNumberPrecisionModal'),
  financeReport: () => import('./report/FinanceReportModal'),
})
