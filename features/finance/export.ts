import { Api } from '../../api'
import { featureState } from '../../app/features/group-items'
import { getConductorId } from '../../app/history/conductor'
import { fullLoadDialog, getDialogStatus } from '../../app/history/load-status'
import { tell } from '../../app/notices'
import type { UiPeer } from '../../app/peers/peer'
import { AppStore } from '../../app/state'
import { formatDate, formatText, getLanguage, LANGUAGE_LOCALES, localizeDigits } from '../../app/texts'
import type { Book, Transaction } from './book'
import { type Cell, offerFile, toSpreadsheet } from './spreadsheet'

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

const toRow = (transaction: Transaction): Cell[] => [
  nameOf(transaction.senderId),
  ...when(transaction.date),
  ...when(transaction.time),
  transaction.type === 'IN' ? transaction.amount : 0,
  transaction.type === 'OUT' ? transaction.amount : 0,
  transaction.category?.title ?? formatText('finance.defaultCategory'),
  transaction.title,
  transaction.source?.title ?? '',
  transaction.tags.map(({ title }) => title).join('\n'),
  nameOf(transaction.memberId),
]

/** A heading, then a row for each transaction. */
export const toRows = (transactions: readonly Transaction[]): Cell[][] => [
  COLUMNS.map((name) => formatText(`finance.export.${name}`)),
  ...transactions.map(toRow),
]

function csvCell(cell: Cell): string {
  if (typeof cell === 'number') return String(cell)
  // Spreadsheets would run what other members wrote as a formula.
  const text = /^[=+\-@\t\r]/.test(cell) ? `'${cell}` : cell
  return /[",\n\r]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}

/** With the mark by which spreadsheets know that the text is UTF-8. */
export const toCsv = (rows: readonly Cell[][]): string => `\uFEFF${rows.map((row) => row.map(csvCell).join(',')).join('\n')}`

/** Waits until a value is there that satisfies. */
const until = <Value>(store: { getState(): Value; subscribe(listener: () => void): () => void }, isRight: (value: Value) => unknown) =>
  new Promise<Value>((resolve) => {
    const end = store.subscribe(() => check())
    const check = () => {
      const value = store.getState()
      if (!isRight(value)) return
      end()
      resolve(value)
    }
    check()
  })

/** The whole book, also of a group that was never opened here. */
async function readBook(peer: UiPeer): Promise<Book> {
  const status = () => getDialogStatus(peer, getConductorId(peer, { loadMode: 'forward' }).id)
  if (!status()?.loadComplete) {
    if (!status()?.isLoading) fullLoadDialog(peer)
    await until(AppStore, () => !status()?.isLoading)
    if (!status()?.loadComplete) throw new Error('The transactions could not be loaded')
  }
  return (await until(featureState<Book>(peer.id), Boolean))!
}

/** Offers all transactions of a group as a file. */
export async function exportBook(peer: UiPeer, format: 'csv' | 'xlsx'): Promise<void> {
  try {
    const rows = toRows((await readBook(peer)).transactions)
    const content = format === 'csv' ? new Blob([toCsv(rows)], { type: 'text/csv' }) : await toSpreadsheet('Test Sheet', rows)
    offerFile(`export-${Date.now()}.${format}`, content)
  } catch (error) {
    console.error('The transactions were not exported', error)
    tell('loading.locked')
  }
}
