/*
 * Adds the finance dialogs to the app's `Modals` by declaration merging, so that opening one is
 * checked against its props.
 */
import type { UiPeer } from '../../app/peers/peer'
import type { TransactionDirection } from './book'

declare module '../../app/modals' {
  interface Modals {
    /** A stored transaction, or a new one of this direction. */
    transaction: { peer: UiPeer; rid?: string; type?: TransactionDirection }
    /**
     * Null stands for nobody, both in what is chosen and in the answer.
     */
    transactionAssignee: { peer: UiPeer; chosen: number | null; onChoose(uid: number | null): void }
    financeCategories: { peer: UiPeer }
    financeCategoryAddOrUpdate: { peer: UiPeer; rid?: string }
    financeSources: { peer: UiPeer }
    financeSourceAddOrUpdate: { peer: UiPeer; rid?: string }
    financeTags: { peer: UiPeer }
    financeTagAddOrUpdate: { peer: UiPeer; rid?: string }
    /**
     * The currency shown at first, which the group need not have stored.
     */
    currencySelect: { peer: UiPeer; selectedCurrency: number }
    chartNumberPrecision: { peer: UiPeer }
    financeReport: { peer: UiPeer }
  }
}
