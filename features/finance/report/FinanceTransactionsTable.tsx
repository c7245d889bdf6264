/*
 * Lists transactions in one of two layouts, chosen by the measured width of the place they are in:
 * a table with columns, or a virtual list of compact rows. The order is turned round once at the
 * top, and both layouts get the same rows, the same list handle and the same way to open a
 * transaction. Until the first measurement neither layout is drawn. Row heights are fixed in both,
 * so the text inside is clamped to fit them.
 */
import { type ReactNode, type Ref, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import type { JsGroup } from '../../../api'
import { asRead } from '../../../api/direction'
import { openModal } from '../../../app/modals'
import { groupPeer, type UiPeer } from '../../../app/peers/peer'
import { capital, formatDateByLocale } from '../../../app/texts'
import { PersonName, PersonPicture } from '../../../ui/elements/Person'
import { UnderWay } from '../../../ui/elements/UnderWay'
import { UnreadBadge } from '../../../ui/elements/UnreadBadge'
import { useAdded } from '../../../ui/elements/use-added'
import { useName } from '../../../ui/elements/use-name'
import { ChipLabel } from '../../../ui/kit/components/ChipLabel'
import { cx } from '../../../ui/kit/components/cx'
import { type Column, DataTable } from '../../../ui/kit/components/DataTable'
import { DynamicLabels } from '../../../ui/kit/components/DynamicLabels'
import { EmptyScreen } from '../../../ui/kit/components/EmptyScreen'
import { VirtualList, type VirtualListHandle } from '../../../ui/kit/components/VirtualList'
import { textScale } from '../../../ui/kit/hooks/layout'
import { ArrowDownLeftIcon, ArrowUpRightIcon } from '../../../ui/kit/icons'
import { cutOff } from '../../../ui/kit/text/cut-off'
import { EmojiText } from '../../../ui/kit/text/EmojiText'
import { stripAlpha } from '../../../ui/kit/theme/color'
import { personOf, type Transaction } from '../book'
import { amountText, currencyName, getCurrency } from '../currency'

/** A table needs so many px at the usual size of letters; below it each transaction is a row of two lines. */
const TABLE_WIDTH = 720

/**
 * The second pattern has the j tokens of the Jalali calendar, so both patterns must keep the same
 * parts in the same order.
 */
export const dateText = (time: number): string => formatDateByLocale(time, 'YYYY/MM/DD', 'jYYYY/jMM/jDD')

/** Income and expense, told apart at a glance: by an arrow, as on their buttons, since many don't see green from red. */
function Mark({ transaction }: { transaction: Transaction }) {
  // The arrow is a picture to a screen reader, named by the same word that its colour and
  // direction stand for. A type other than IN counts as expense, here as in the colours of the
  // amounts.
  const intl = useIntl()
  const isIncome = transaction.type === 'IN'
  return (
    <span
      role="img"
      aria-label={intl.formatMessage({ id: isIncome ? 'finance.income' : 'finance.expense' })}
      className="inline-flex shrink-0"
    >
      <UnderWay item={transaction} className={isIncome ? 'text-success' : 'text-error'}>
        {isIncome ? <ArrowDownLeftIcon color="success" className="w-5" /> : <ArrowUpRightIcon color="error" className="w-5" />}
      </UnderWay>
    </span>
  )
}

/** The transactions, the latest first, with what stands above them. */
export function FinanceTransactionsTable({
  transactions,
  group,
  header,
}: {
  /**
   * Expected with the oldest first, since the component shows them in reverse.
   */
  transactions: readonly Transaction[]
  group: JsGroup
  /**
   * Sits above the table in the wide layout, but is handed to the virtual list itself in the
   * narrow one.
   */
  header?: ReactNode
}) {
  // The element with this ref is rendered in any case, even before a layout is chosen; the effect
  // below measures it and would fail on null otherwise.
  const place = useRef<HTMLDivElement>(null)
  // Null means not measured yet, which is why the narrow layout is tested with an exact false: a
  // plain negation would mount the list before the width is known.
  const [isWide, setWide] = useState<boolean | null>(null)
  // Measures before the browser paints, so that the wrong layout doesn't flash up. The limit grows
  // with the letters: at a text scale of 1.5 the table needs 1080 px instead of 720. The observer
  // repeats this when the element changes its size, and is disconnected on unmount.
  useLayoutEffect(() => {
    const measure = () => setWide(place.current!.clientWidth >= TABLE_WIDTH * textScale())
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(place.current!)
    return () => observer.disconnect()
  }, [])
  // Copies first, because reverse works in place and would turn round the array that the parent
  // also gives to the summary.
  const rows = useMemo(() => [...transactions].reverse(), [transactions])
  // One handle serves both layouts, as at most one of them is mounted at a time.
  const list = useAdded(rows)
  const nothing = useIntl().formatMessage({ id: 'finance.noTransaction' })
  // Passes on the rid and the group's peer, not the transaction itself.
  const open = ({ rid }: Transaction) => openModal('transaction', { peer: groupPeer(group.id), rid })
  return (
    <div ref={place} className="flex min-h-0 flex-1 flex-col" data-testid="transactions">
      {isWide && (
        <>
          {header}
          <Table ref={list} rows={rows} group={group} open={open} emptyText={nothing} />
        </>
      )}
      {isWide === false && (
        <VirtualList
          ref={list}
          items={rows}
          keyOf={({ rid }) => rid}
          rowHeight={76}
          header={header}
          footer={rows.length === 0 && <EmptyScreen text={nothing} />}
        >
          {(transaction) => <Row transaction={transaction} peer={groupPeer(group.id)} open={open} />}
        </VirtualList>
      )}
    </div>
  )
}

interface RowsProps {
  rows: readonly Transaction[]
  group: JsGroup
  open: (transaction: Transaction) => void
}

/**
 * Describes the columns and leaves the drawing of the rows to DataTable. Person and description
 * get the largest shares of the free width, while amount and date have fixed widths in rem, which
 * grow with the size of letters.
 */
function Table({ ref, rows, group, open, emptyText }: RowsProps & { ref: Ref<VirtualListHandle>; emptyText: string }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const title = useName()
  const columns: Column<Transaction>[] = [
    {
      id: 'person',
      title: title('finance.sender'),
      width: '1.7fr',
      // Goes through personOf, as do the narrow row and the choice of persons in the report's
      // controls, so the same transaction is put down to the same person in each.
      render: (transaction) => (
        <span className="flex items-center gap-2.5">
          <Mark transaction={transaction} />
          <PersonPicture uid={personOf(transaction)} size="xs" />
          <bdi className="truncate">
            <PersonName uid={personOf(transaction)} />
          </bdi>
        </span>
      ),
    },
    {
      id: 'description',
      title: title('finance.description'),
      width: '1.9fr',
      // Two lines of 20 px fit the row height of 56; a longer description is cut there and can be
      // read whole in the title. The bdi keeps its writing direction from disturbing the badge
      // next to it.
      render: (transaction) => (
        <span className="flex items-center gap-2">
          <bdi className="line-clamp-2 min-w-0 whitespace-normal leading-5 [overflow-wrap:anywhere]" title={transaction.title}>
            <EmojiText text={transaction.title} />
          </bdi>
          <UnreadBadge peer={groupPeer(group.id)} rid={transaction.rid} />
        </span>
      ),
    },
    {
      id: 'category',
      title: title('finance.category'),
      width: '0.9fr',
      // A transaction may have no category; it then gets the default name in a quieter colour, so
      // that it doesn't pass for a category of the book.
      render: ({ category }) =>
        category ? (
          <bdi className={cx(cutOff(category.title), 'block')}>{asRead(category.title)}</bdi>
        ) : (
          <span className="text-typo-secondary">{capital(text('finance.defaultCategory'))}</span>
        ),
    },
    {
      id: 'amount',
      title: `${title('finance.amount')} (${text(currencyName(getCurrency(group)))})`,
      width: '7.5rem',
      isNumber: true,
      // The currency stands in the column's heading, so the cells hold the bare amount.
      render: ({ amount, type }) => (
        <span className={cx('font-medium', type === 'IN' ? 'text-success' : 'text-error')}>{amountText(amount)}</span>
      ),
    },
    { id: 'tags', title: title('finance.tags'), width: '1fr', render: ({ tags }) => <Tags tags={tags} /> },
    { id: 'date', title: title('finance.date'), width: '5.5rem', render: ({ time }) => dateText(time) },
  ]
  // Rows are keyed by rid rather than by position, since a new transaction comes in at the top and
  // shifts the others. The height given here has to hold the two lines of a description.
  return (
    <DataTable
      ref={ref}
      columns={columns}
      rows={rows}
      keyOf={({ rid }) => rid}
      onOpen={open}
      rowHeight={56}
      minWidth={TABLE_WIDTH}
      emptyText={emptyText}
      aria-label={text('tooltip.toolbar.transactions')}
    />
  )
}

/**
 * Draws nothing for a transaction without tags. Otherwise each tag becomes a chip of its own
 * colour, and a reminder of 3 becomes a chip that reads +3, with the count in words as its title.
 */
function Tags({ tags }: Pick<Transaction, 'tags'>) {
  const intl = useIntl()
  if (tags.length === 0) return null
  return (
    <DynamicLabels
      items={tags.map((tag) => ({ id: tag.rid, data: tag }))}
      height={24}
      renderItems={({ title, color }) => <ChipLabel text={title} backgroundColor={stripAlpha(color)} className="max-w-24" />}
      renderReminder={({ reminder }) => (
        <ChipLabel
          dir="ltr"
          text={`+${amountText(reminder)}`}
          title={intl.formatMessage({ id: 'modals.meeting.moreTags' }, { count: reminder })}
        />
      )}
    />
  )
}

/**
 * Fills the height of 76 that the list reserves: at most two lines for the title and one below, 60
 * px together. The whole row is one button, so it opens by keyboard as well as by pointer.
 */
function Row({ transaction, peer, open }: { transaction: Transaction; peer: UiPeer; open: RowsProps['open'] }) {
  const intl = useIntl()
  const { type, title, category, amount, time } = transaction
  // Takes the first line when the transaction has no title. The second line then names just the
  // person, so that the category isn't told twice; with a title, the category follows the person
  // there.
  const categoryTitle = category?.title ?? capital(intl.formatMessage({ id: 'finance.defaultCategory' }))
  return (
    <button
      type="button"
      onClick={() => open(transaction)}
      className="flex h-full w-full items-center gap-3 border-divider border-b px-3 text-start outline-offset-[-2px] hover:bg-background-backgroundLight"
    >
      <Mark transaction={transaction} />
      {/* With large print the words need its place. */}
      <span className="flex max-[18rem]:hidden">
        <PersonPicture uid={personOf(transaction)} size="sm" />
      </span>
      <span className="min-w-0 flex-1">
        <bdi className="line-clamp-2 text-sm text-typo-primary leading-5 [overflow-wrap:anywhere]">
          <EmojiText text={title || categoryTitle} />
        </bdi>
        {/* Each is cut at its own end. */}
        <span className="flex gap-1 text-typo-secondary text-xs leading-5">
          <bdi className="max-w-1/2 shrink-0 truncate">
            <PersonName uid={personOf(transaction)} />
          </bdi>
          {title && (
            <>
              <span aria-hidden="true">·</span>
              <bdi className="truncate">{asRead(categoryTitle)}</bdi>
            </>
          )}
        </span>
      </span>
      <UnreadBadge peer={peer} rid={transaction.rid} />
      <span className="min-w-24 shrink-0 text-end tabular-nums rtl:text-start">
        <span className={cx('block font-medium text-sm leading-6', type === 'IN' ? 'text-success' : 'text-error')}>
          {amountText(amount)}
        </span>
        <span className="block text-typo-secondary text-xs leading-5">{dateText(time)}</span>
      </span>
    </button>
  )
}
