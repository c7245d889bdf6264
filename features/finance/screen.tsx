/*
 * Draws the ledger of one group as a page and supplies the commands that its toolbar and info
 * panel offer. The view reads the book and how far it has caught up, then settles on one of three
 * pictures: a loading notice, an empty screen, or the table with the summary above it. It keeps no
 * state of its own. Entering amounts, settings and reports open as modals found by name, most of
 * which are told the peer, while the two exports start straight from their command.
 */
import { useEffect } from 'react'
import { useIntl } from 'react-intl'
import { useUpToDate } from '../../app/history/up-to-date'
import { useUnreadChat } from '../../app/messages/threads'
import { openModal } from '../../app/modals'
import type { FeatureScreen, FeatureViewProps } from '../../ui/conversation/page/feature-screen'
import { CatchingUp } from '../../ui/elements/CatchingUp'
import { StillLoading } from '../../ui/elements/StillLoading'
import { UnreadComments } from '../../ui/elements/UnreadComments'
import { Button } from '../../ui/kit/components/Button'
import { EmptyScreen } from '../../ui/kit/components/EmptyScreen'
import { ArrowDownLeftIcon, ArrowUpRightIcon } from '../../ui/kit/icons'
import { useBook } from './book'
import { getCurrency, settleCurrency } from './currency'
import { exportBook } from './export'
import { LedgerPicture } from './LedgerPicture'
import { FinanceReportSummary } from './report/FinanceReportSummary'
import { FinanceTransactionsTable } from './report/FinanceTransactionsTable'

/**
 * Shared by all three pictures, so the background and the full height stay the same when one gives
 * way to another. The column layout is also what lets the button bar move to the end by
 * `order-last`.
 */
const GROUND = 'flex h-full flex-col bg-background-backgroundPaper'

/**
 * The hooks stand above the early returns because React needs them called in the same order on
 * each render. The loading check has to precede the empty one: `isEmpty` is also true when there
 * is no book yet.
 */
function FinanceView({ peer, group, isGuest }: FeatureViewProps) {
  const intl = useIntl()
  const book = useBook(peer)
  const upToDate = useUpToDate(peer)
  // True for a book that is null as well as for one with zero transactions, so by itself it does
  // not prove that the ledger is empty.
  const isEmpty = !book?.transactions.length
  // An empty book counts as new once it is up to date. While it is still catching up, transactions
  // may yet arrive, and the currency must not be settled before that.
  const isNew = book !== null && isEmpty && upToDate === 'yes'
  useEffect(() => {
    // Runs after the render, and again whenever a new `group` object comes in while the book is
    // still new, so the call can happen more than once for one group.
    if (isNew) settleCurrency(group)
  }, [isNew, group])
  // Sums over half of the book would be wrong.
  if (!book || upToDate === 'loading') {
    return (
      <div className={GROUND}>
        <StillLoading peer={peer} />
      </div>
    )
  }
  // Whoever was removed may still read what is here.
  const buttons = !isGuest && group.isMember && (
    <div className="flex justify-center gap-3">
      <AddButton type="IN" peer={peer} />
      <AddButton type="OUT" peer={peer} />
    </div>
  )
  // `buttons` is false for guests and former members; they get the text that there is nothing to
  // show instead of the invitation to begin.
  if (isEmpty) {
    return (
      <div className={GROUND} data-testid="finance-empty">
        <EmptyScreen
          picture={<LedgerPicture className="w-52" />}
          title={intl.formatMessage({ id: isGuest || !group.isMember ? 'modals.userSelection.nothingToShow' : 'finance.emptyScreenText' })}
          action={buttons}
        />
      </div>
    )
  }
  // A book that is still catching up is shown here too, with a notice above the summary. Unread
  // comments open the same modal as the add buttons, but with the `rid` of an existing transaction
  // and `isTalk` set.
  return (
    <div className={GROUND}>
      {/* By keyboard they come before a table that may be long. */}
      {buttons && <div className="order-last shrink-0 border-dividerBorder border-t px-4 py-3">{buttons}</div>}
      <UnreadComments peer={peer} items={book.transactions} open={(rid) => openModal('transaction', { peer, rid, isTalk: true })} />
      <FinanceTransactionsTable
        transactions={book.transactions}
        group={group}
        header={
          <>
            <CatchingUp isShown={upToDate === 'catching up'} />
            <FinanceReportSummary transactions={book.transactions} group={group} />
          </>
        }
      />
    </div>
  )
}

/**
 * The type travels unchanged into the modal and picks colour, icon and text here. No `rid` is
 * passed, which is what sets adding apart from opening an existing transaction.
 */
function AddButton({ peer, type }: Pick<FeatureViewProps, 'peer'> & { type: 'IN' | 'OUT' }) {
  const intl = useIntl()
  const isIncome = type === 'IN'
  return (
    <Button
      variant="contained"
      color={isIncome ? 'success' : 'error'}
      startIcon={isIncome ? <ArrowDownLeftIcon className="w-5" /> : <ArrowUpRightIcon className="w-5" />}
      className="min-w-fit shrink basis-34"
      data-testid={`finance-add-${type}`}
      onPress={() => openModal('transaction', { peer, type })}
    >
      {intl.formatMessage({ id: isIncome ? 'finance.income' : 'finance.expense' })}
    </Button>
  )
}

/**
 * `satisfies` checks the object against the screen's contract without widening its own type.
 */
export default {
  View: FinanceView,
  // Named as a hook because it calls one: it must run during a render, and without conditions
  // around it.
  useCommands: ({ peer, group, isAdmin }) => {
    const unread = useUnreadChat(peer.key)
    // The first entry is `false` when a member who is no admin is in a group that hides its
    // notification texts, so whoever reads the list has to skip it.
    return [
      (isAdmin || !group.isNotificationTextHidden) && {
        textId: 'message.rootChat',
        icon: 'Chat',
        testId: 'open-root-chat',
        badge: unread,
        run: () => openModal('rootChat'),
      },
      { textId: 'tooltip.toolbar.report', icon: 'Report', testId: 'open-finance-report', run: () => openModal('financeReport', { peer }) },
    ]
  },
  // Settings and exports are for admins; others get an empty list rather than disabled entries.
  useInfoCommands: ({ peer, group, isAdmin }) =>
    isAdmin
      ? [
          {
            textId: 'modals.dialogInfo.group.finance.currency',
            icon: 'Finance',
            testId: 'finance-currency',
            // The currency is read on the press, not while the list is built.
            run: () => openModal('currencySelect', { peer, selectedCurrency: getCurrency(group) }),
          },
          {
            textId: 'modals.dialogInfo.group.finance.numberPrecision',
            icon: 'Chart',
            testId: 'finance-precision',
            run: () => openModal('chartNumberPrecision', { peer }),
          },
          {
            textId: 'modals.dialogInfo.group.finance.category',
            icon: 'Category',
            testId: 'finance-add-category',
            run: () => openModal('financeCategories', { peer }),
          },
          {
            textId: 'modals.dialogInfo.group.finance.sources',
            icon: 'Wallet',
            testId: 'finance-sources',
            run: () => openModal('financeSources', { peer }),
          },
          {
            textId: 'modals.dialogInfo.group.finance.tags',
            icon: 'Tag',
            testId: 'finance-add-tag',
            run: () => openModal('financeTags', { peer }),
          },
          {
            textId: 'modals.dialogInfo.group.form.exportCsv',
            icon: 'Download',
            testId: 'finance-csv',
            // `void` drops the result, so the command returns at once and does not wait for the
            // file.
            run: () => void exportBook(peer, 'csv'),
          },
          {
            textId: 'modals.dialogInfo.group.form.exportXlsx',
            icon: 'Download',
            testId: 'finance-xlsx',
            run: () => void exportBook(peer, 'xlsx'),
          },
        ]
      : [],
} satisfies FeatureScreen
