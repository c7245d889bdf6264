/*
 * Turns the transactions of a group into a spreadsheet, as CSV or XLSX. The book is read first,
 * then the names of the people in it are loaded, and only then are the rows built, since
 * chosenName gives its answer at once and cannot wait for a name.
 */
import type { UiPeer } from '../../app/peers/peer'
import { chosenName, loadPeople } from '../../app/peers/people'
import { formatText } from '../../app/texts'
import { momentCells, numberCell } from '../../ui/elements/spreadsheet/cells'
import { offerExport } from '../../ui/elements/spreadsheet/offer'
import { type SheetCell, toCsv, toXlsx } from '../../ui/elements/spreadsheet/spreadsheet'
import { readBook, type Transaction } from './book'

/**
 * Same order as the cells of toRow. Each moment fills three columns, so a row has 1 + 3 + 3 + 7 =
 * 14 cells.
 */
const COLUMNS = [
  'sender',
  'date',
  'dayOfWeek',
  'time',
  'transactionDate',
  'transactionDay',
  'transactionTime',
  'income',
  'expense',
  'category',
  'description',
  'source',
  'tags',
  'assignee',
] as const

/**
 * An amount of 50 with type OUT gives 0 under income and 50 under expense.
 */
const toRow = (transaction: Transaction): SheetCell[] => [
  chosenName(transaction.senderId),
  ...momentCells(transaction.date),
  // Without a date of its own it counts from the moment it was written down.
  ...(transaction.time === transaction.date ? ['', '', ''] : momentCells(transaction.time)),
  transaction.type === 'IN' ? numberCell(transaction.amount) : 0,
  transaction.type === 'OUT' ? numberCell(transaction.amount) : 0,
  transaction.category?.title ?? formatText('finance.defaultCategory'),
  transaction.title,
  transaction.source?.title ?? '',
  transaction.tags.map(({ title }) => title).join('\n'),
  chosenName(transaction.memberId),
]

/** A heading, then a row for each transaction. */
export const toRows = (transactions: readonly Transaction[]): SheetCell[][] => [
  COLUMNS.map((name) => formatText(`finance.export.${name}`)),
  ...transactions.map(toRow),
]

/** Offers all transactions of a group as a file. */
export function exportBook(peer: UiPeer, format: 'csv' | 'xlsx'): Promise<void> {
  // Handed over uncalled, so offerExport decides when the work starts. Without a book the file
  // holds the heading alone.
  const make = async () => {
    const transactions = (await readBook(peer))?.transactions ?? []
    await loadPeople(transactions.flatMap(({ senderId, memberId }) => (memberId === null ? [senderId] : [senderId, memberId])))
    const rows = toRows(transactions)
    return format === 'csv' ? new Blob([toCsv(rows)], { type: 'text/csv' }) : toXlsx(rows, 'Transactions', 'Finance export')
  }
  return offerExport(peer, `export-${Date.now()}.${format}`, make, 'loading.locked')
}
