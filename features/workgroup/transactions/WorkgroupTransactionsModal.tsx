/*
 * Lists the payments of a group, each with its title and, at the end, its amount beside an arrow.
 * The list itself is `ItemList`'s work; handed to it are the payments, how a line looks and how
 * the editor is opened.
 */
import { openModal } from '../../../app/modals'
import { numberText } from '../../../app/texts'
import { cx } from '../../../ui/kit/components/cx'
import { ArrowDownLeftIcon, ArrowUpRightIcon } from '../../../ui/kit/icons'
import { EmojiText } from '../../../ui/kit/text/EmojiText'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { ItemList } from '../ItemList'
import { type Payment, work } from '../items'

/**
 * `open` serves stored and new payments alike. Without a `rid` the spread adds no key at all, and
 * the editor starts empty.
 */
export default function WorkgroupTransactionsModal({ peer, ...frame }: DialogProps<'workgroupTransactions'>) {
  return (
    <ItemList<Payment>
      {...frame}
      peer={peer}
      titleId="modals.workgroup.workgroupTransactions.modalTitle"
      items={work.use(peer)?.transaction}
      open={(rid) => openModal('workgroupTransactionAddOrUpdate', { peer, ...(rid && { rid }) })}
      testId="workgroup-transactions-modal"
      end={({ amount, type }) => {
        // Whatever isn't 'IN' is drawn as an expense. The amount carries no sign of its own here,
        // so colour and arrow alone tell the direction.
        const isIncome = type === 'IN'
        const Arrow = isIncome ? ArrowDownLeftIcon : ArrowUpRightIcon
        return (
          <span className={cx('flex items-center gap-1.5 font-medium text-base', isIncome ? 'text-success' : 'text-error')}>
            <span dir="ltr">{numberText(amount)}</span>
            <Arrow color={isIncome ? 'success' : 'error'} className="w-5" />
          </span>
        )
      }}
      line={({ title }) => (
        <bdi className="truncate">
          <EmojiText text={title} />
        </bdi>
      )}
    />
  )
}
