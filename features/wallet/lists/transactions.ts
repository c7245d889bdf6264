/*
 * Holds the transaction filter and turns it into requests and a spreadsheet. The list on screen
 * reads single pages through loadTransactions; the report gathers its pages through the same
 * function, so both apply the filter alike. reportOf then makes the rows, headings first.
 */
import { Api, type JsWalletTransactionItem } from '../../../api'
import { formatDateByLocale, formatText } from '../../../app/texts'
import { dateCell } from '../../../ui/elements/spreadsheet/cells'
import type { SheetCell } from '../../../ui/elements/spreadsheet/spreadsheet'

export const GROUPS = {
  IN: ['JID', 'DPS', 'RDP', 'ICC', 'INR', 'CDP'],
  OUT: ['CWT', 'FEE', 'AIW', 'DCC', 'WTD', 'IWD', 'RWD'],
  WAIT: ['INFPCH'],
} as const
export type Group = keyof typeof GROUPS

export interface TransactionFilter {
  from: number | null
  /**
   * The chosen day; loadTransactions extends it to 23:59:59.999 local time.
   */
  until: number | null
  groups: readonly Group[]
  voucherReference: string
}

export const ALL: TransactionFilter = { from: null, until: null, groups: ['IN', 'OUT', 'WAIT'], voucherReference: '' }

/** One group restricts the list; two or all of them don't. */
export const typesOf = (groups: readonly Group[]): readonly string[] => (groups.length === 1 ? GROUPS[groups[0]!] : [])

/**
 * Two groups don't count as a filter, since typesOf sends no codes for them either.
 */
export const isFiltered = ({ from, until, groups, voucherReference }: TransactionFilter): boolean =>
  from !== null || until !== null || voucherReference !== '' || groups.length < 2

export const loadTransactions = (
  account: string,
  { from, until, groups, voucherReference }: TransactionFilter,
  offset: number,
  limit: number,
) =>
  // The day that was chosen as the last one is part of the range.
  Api.getWalletTransactions(
    ...([offset, limit, account, false, true, true, true] as const),
    from,
    until === null ? null : new Date(until).setHours(23, 59, 59, 999),
    voucherReference,
    typesOf(groups),
  )

const PAGE = 50

/** Every transaction that the filter lets through. */
export async function allTransactions(account: string, filter: TransactionFilter): Promise<JsWalletTransactionItem[]> {
  // Read alone first, because its count tells how many pages follow.
  const first = await loadTransactions(account, filter, 0, PAGE)
  // A count of 120 makes three pages, so 50 and 100 remain. A count of 0 would give -1, which
  // becomes 0.
  const offsets = Array.from({ length: Math.max(0, Math.ceil(Number(first.count) / PAGE) - 1) }, (_, index) => (index + 1) * PAGE)
  // The pages are read side by side but keep the order of their offsets. If one fails, the whole
  // report fails rather than lacking rows.
  const others = await Promise.all(offsets.map((offset) => loadTransactions(account, filter, offset, PAGE)))
  // One that is made meanwhile moves the others on, and the last of a page begins the next.
  return [...new Map([first, ...others].flatMap(({ transactions }) => transactions.map((one) => [one.id, one]))).values()]
}

/**
 * The order must match the cells in reportOf.
 */
const COLUMNS = ['reference', 'createDate', 'createTime', 'type', 'status', 'amount', 'payer', 'recipient', 'description'] as const

export const isCancelled = (state: string): boolean => ['CNL', 'INA'].includes(state)

/**
 * A state that isn't listed counts as pending.
 */
const statusOf = (state: string) => (state === 'DON' ? 'successful' : isCancelled(state) ? 'unsuccessful' : 'pending')

export const reportOf = (transactions: readonly JsWalletTransactionItem[]): SheetCell[][] => [
  COLUMNS.map((name) => formatText(`modals.wallet.walletsList.bodies.wallet.export.${name}`)),
  ...transactions.map(({ reference, date, typeCode, stateCode, amount, person, username, desc }) => [
    reference,
    dateCell(date),
    formatDateByLocale(date, 'HH:mm', 'HH:mm'),
    formatText(`modals.wallet.transactionsFilter.${(GROUPS.IN as readonly string[]).includes(typeCode) ? 'in' : 'out'}`),
    formatText(`modals.transaction.status.${statusOf(stateCode)}`),
    Number(amount),
    person,
    username,
    desc,
  ]),
]
