/*
 * Shows the transactions of one account as a scrolled list, with buttons to filter them and to
 * save them as a spreadsheet. The filter is held here and shared by three users: the dialog that
 * edits it, the query key and loader of the list, and the report. A confirmed change therefore
 * reaches the list and the next report alike. A press on a row opens the details dialog, which
 * gets just the id and reads the rest itself.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import type { JsWalletAccount, JsWalletTransactionItem } from '../../../api'
import { asRead } from '../../../api/direction'
import { openModal } from '../../../app/modals'
import { capital, formatDateByLocale, nameOf } from '../../../app/texts'
import { toXlsx } from '../../../ui/elements/spreadsheet/spreadsheet'
import { Button } from '../../../ui/kit/components/Button'
import { cx } from '../../../ui/kit/components/cx'
import { ArrowDownLeftIcon, ArrowUpRightIcon, ClockIcon, DocumentIcon, DownloadIcon, FilterLinesIcon } from '../../../ui/kit/icons'
import { currencyId, moneyText } from '../accounts'
import { PagedList } from './pages'
import { TransactionFilterDialog } from './TransactionFilterDialog'
import { ALL, allTransactions, isFiltered, loadTransactions, reportOf } from './transactions'

const TEXTS = 'modals.wallet.walletsList.bodies.wallet'

export function TransactionList({ account: { accountNumber } }: { account: JsWalletAccount }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const [filter, setFilter] = useState(ALL)
  const [isFiltering, setFiltering] = useState(false)
  // The account and filter are those of the render in which the button was pressed; a filter
  // changed later doesn't alter a report already opened.
  const report = () =>
    openModal('fileDownload', {
      file: {
        name: 'Report.xlsx',
        typeIconRenderer: () => <DocumentIcon className="w-6" />,
        // Nothing is read until the download dialog calls this. It then goes through the pages of
        // the service by itself, so the report doesn't depend on how far the list was scrolled.
        generateFile: async () => toXlsx(reportOf(await allTransactions(accountNumber, filter)), 'Transactions', 'Wallet export'),
      },
    })
  return (
    <>
      <div className="flex justify-between gap-2 px-4 py-2">
        <Button
          variant={isFiltered(filter) ? 'tonal' : 'text'}
          startIcon={<FilterLinesIcon className="w-5" />}
          onPress={() => setFiltering(true)}
          data-testid="wallet-filter"
        >
          {text('modals.wallet.transactionsFilter.modalTitle')}
        </Button>
        <Button startIcon={<DownloadIcon className="w-5" />} onPress={report} data-testid="wallet-report">
          {text('wallet.report')}
        </Button>
      </div>
      <PagedList
        queryKey={['getWalletTransactions', accountNumber, filter]}
        load={async (offset, limit) => (await loadTransactions(accountNumber, filter, offset, limit)).transactions}
        pageSize={20}
        keyOf={idOf}
        rowHeight={76}
        emptyText={text(`${TEXTS}.noTransaction`)}
        failedTextId={`${TEXTS}.errors.getWalletTransactions`}
      >
        {(transaction) => <Row {...transaction} />}
      </PagedList>
      {isFiltering && <TransactionFilterDialog filter={filter} setFilter={setFilter} onClose={() => setFiltering(false)} />}
    </>
  )
}

/**
 * Kept outside the component so that it stays the same function between renders. PagedList has it
 * among the dependencies of its memo and would otherwise gather the rows anew at each render.
 */
const idOf = ({ id }: JsWalletTransactionItem) => id

function Row({ id, typeCode, stateCode, amount, currencyCode, desc, date, person, username }: JsWalletTransactionItem) {
  const intl = useIntl()
  // Used for the sign and for the test against zero. The amount on screen is made from the
  // original value, not from this number, which could be rounded when it is large.
  const value = Number(amount)
  // Without a note, the other side says most about it. Money that came from a bank or went there has none.
  const isOwn = person !== '' && person === username
  // With 'u1' as person and 'u2' as username, an amount of 500 shows 'u1' and one of -500 shows
  // 'u2'. If both are equal and not empty, the row says charge or withdraw instead. If both are
  // empty, this is empty too, and the title falls back to the name of the type, unless there is a
  // note.
  const other = isOwn ? capital(intl.formatMessage({ id: value > 0 ? 'wallet.charge' : 'wallet.withdraw' })) : value > 0 ? person : username
  // The state comes before the sign: 'UPD' gets the clock whichever way the money goes. An amount
  // of zero in another state lands in the last pair, but the markup below then shows neither the
  // mark nor the colour. `as const` makes pairs of these, so that each half keeps its own type.
  const [color, Mark] =
    stateCode === 'UPD'
      ? (['text-warning', ClockIcon] as const)
      : value > 0
        ? (['text-success', ArrowDownLeftIcon] as const)
        : (['text-error', ArrowUpRightIcon] as const)
  return (
    <button
      type="button"
      onClick={() => openModal('transactionDetails', { id })}
      data-testid="wallet-transaction"
      className="flex h-full w-full items-center gap-3 border-divider border-b px-6 text-start outline-offset-[-2px] hover:bg-background-backgroundLight"
    >
      {value !== 0 && <Mark color="secondary" className="w-5 shrink-0" />}
      <span className="min-w-0 flex-1">
        <bdi className="block truncate text-sm text-typo-primary leading-6">
          {asRead(desc || other || intl.formatMessage({ id: nameOf('wallet.transactionTypes', typeCode) }))}
        </bdi>
        <span className="block truncate text-typo-secondary text-xs leading-5">
          {intl.formatMessage({ id: nameOf('wallet.transactionStates', stateCode) })} ·{' '}
          {formatDateByLocale(date, 'HH:mm, YYYY/MM/DD', 'HH:mm، jYYYY/jMM/jDD')}
        </span>
      </span>
      <span className={cx('shrink-0 font-medium text-sm', value !== 0 && color)}>
        <span dir="ltr">{moneyText(amount)}</span>{' '}
        <span className="font-normal text-xs">{intl.formatMessage({ id: currencyId(currencyCode) })}</span>
      </span>
    </button>
  )
}
