/*
 * Shows the categories of a group, income before expense, through the common list. A row has the
 * title and, in green or red, the direction, and the add and edit buttons open the category
 * editor.
 */
import { useIntl } from 'react-intl'
import { asRead } from '../../../api/direction'
import { openModal } from '../../../app/modals'
import { capital } from '../../../app/texts'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { useBook } from '../book'
import { EntryList } from './EntryList'

/**
 * The two filters keep the book's order within each direction. While there is no book the entries
 * stay undefined, as an empty array would claim that there are no categories. `rid` is left out
 * when adding, which is how the editor knows a new one.
 */
export default function FinanceCategoriesModal({ peer, ...frame }: DialogProps<'financeCategories'>) {
  const intl = useIntl()
  const categories = useBook(peer)?.categories
  return (
    <EntryList
      {...frame}
      peer={peer}
      titleId="modals.dialogInfo.group.finance.category"
      questionId="modals.confirm.deleteCategory"
      effect="transactionsOfCategory"
      belongs={({ category }, rid) => category?.rid === rid}
      icon="Category"
      entries={
        categories && [...categories.filter(({ type }) => type === 'CAT_IN'), ...categories.filter(({ type }) => type === 'CAT_OUT')]
      }
      edit={(rid) => openModal('financeCategoryAddOrUpdate', { peer, ...(rid && { rid }) })}
      testId="finance-categories"
    >
      {({ title, type }) => (
        <>
          <bdi className="block truncate leading-5">{asRead(title)}</bdi>
          <span className={`inline-block text-xs leading-4 ${type === 'CAT_IN' ? 'text-success' : 'text-error'}`}>
            {capital(intl.formatMessage({ id: type === 'CAT_IN' ? 'finance.income' : 'finance.expense' }))}
          </span>
        </>
      )}
    </EntryList>
  )
}
