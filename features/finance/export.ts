import { Api } from '../../api'
import { readFeature } from '../../app/features/group-items'
import { loadWhole } from '../../app/history/load-status'
import { tell } from '../../app/notices'
import type { UiPeer } from '../../app/peers/peer'
import { formatDate, formatText, getLanguage, LANGUAGE_LOCALES, localizeDigits } from '../../app/texts'
import { offerFile, type SheetCell, toCsv, toXlsx } from '../../ui/elements/spreadsheet/spreadsheet'
import type { Book, Transaction } from './book'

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

const nameOf = (uid: number | null): string => (uid === null ? '' : (Api.getUser(uid)?.completeName ?? ''))

function when(time: number): [date: string, day: string, clock: string] {
  const locale = LANGUAGE_LOCALES[getLanguage()]
  const day = new Intl.DateTimeFormat(locale, { weekday: 'long' }).format(time)
  return [new Intl.DateTimeFormat(locale).format(time), day, localizeDigits(formatDate(time, 'HH:mm'))]
}

const toRow = (transaction: Transaction): SheetCell[] => [
  nameOf(transaction.senderId),
  ...when(transaction.date),
  // Without a date of its own it counts from the moment it was written down.
  ...(transaction.time === transaction.date ? ['', '', ''] : when(transaction.time)),
  transaction.type === 'IN' ? transaction.amount : 0,
  transaction.type === 'OUT' ? transaction.amount : 0,
  transaction.category?.title ?? formatText('finance.defaultCategory'),
  transaction.title,
  transaction.source?.title ?? '',
  transaction.tags.map(({ title }) => title).join('\n'),
  nameOf(transaction.memberId),
]

/** A heading, then a row for each transaction. */
export const toRows = (transactions: readonly Transaction[]): SheetCell[][] => [
  COLUMNS.map((name) => formatText(`finance.export.${name}`)),
  ...transactions.map(toRow),
]

/** Offers all transactions of a group as a file. */
export async function exportBook(peer: UiPeer, format: 'csv' | 'xlsx'): Promise<void> {
  try {
    // The group may never have been opened here.
    await loadWhole(peer)
    const rows = toRows((await readFeature<Book>(peer.id))?.transactions ?? [])
    const content = format === 'csv' ? new Blob([toCsv(rows)], { type: 'text/csv' }) : await toXlsx(rows, 'Test Sheet')
    offerFile(`export-${Date.now()}.${format}`, content)
  } catch (error) {
    console.error('The transactions were not exported', error)
    tell('loading.locked')
  }
}
