/*
 * Declares what each finance dialog is opened with and ties its name to the module that draws it.
 * The declaration merges into the app-wide Modals interface, so a caller such as openModal in the
 * editor has its arguments checked by dialog name. The map below uses the same names as keys, so a
 * new dialog needs an entry in both places.
 */
import type { UiPeer } from '../../app/peers/peer'
import { dialogs } from '../../ui/main/modals/dialog'
import type { TransactionDirection } from './book'

declare module '../../app/modals' {
  interface Modals {
    /** A stored transaction, or a new one of this direction. */
    transaction: { peer: UiPeer; rid?: string; type?: TransactionDirection /** Begins with its comments. */; isTalk?: boolean }
    /**
     * A chosen of null means that nobody is assigned, and onChoose may hand null back to clear the
     * assignee.
     */
    transactionAssignee: { peer: UiPeer; chosen: number | null; onChoose(uid: number | null): void }
    financeCategories: { peer: UiPeer }
    financeCategoryAddOrUpdate: { peer: UiPeer; rid?: string }
    financeSources: { peer: UiPeer }
    financeSourceAddOrUpdate: { peer: UiPeer; rid?: string }
    financeTags: { peer: UiPeer }
    financeTagAddOrUpdate: { peer: UiPeer; rid?: string }
    currencySelect: { peer: UiPeer; selectedCurrency: number }
    chartNumberPrecision: { peer: UiPeer }
    financeReport: { peer: UiPeer }
  }
}

/**
 * Each import sits inside a function, so a dialog's module is loaded when it is first asked for.
 */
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
