/*
 * Creates or changes a category. It looks up the stored one, fills a draft from it and leaves
 * name, checks and saving to the common editor, adding just the choice between income and expense.
 */
import { useName } from '../../../ui/elements/use-name'
import { RadioField } from '../../../ui/kit/components/fields/choices'
import { useDraft } from '../../../ui/kit/components/fields/draft'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { type FinanceTagType, useBook } from '../book'
import { EntryEditor } from './EntryEditor'

export default function FinanceCategoryAddOrUpdateModal(dialog: DialogProps<'financeCategoryAddOrUpdate'>) {
  const named = useName()
  // Finds nothing for a new category, whose id is undefined, and the draft then takes its
  // defaults.
  const stored = useBook(dialog.peer)?.categories.find(({ rid }) => rid === dialog.rid)
  // `type` is more than the direction: it also keeps the item from being a plain tag, which is
  // stored as the same kind. A new category is an expense at first.
  const draft = useDraft({ title: stored?.title ?? '', type: stored?.type ?? ('CAT_OUT' as FinanceTagType) })
  return (
    <EntryEditor
      {...dialog}
      rid={dialog.rid}
      kind="admin_tag"
      draft={draft}
      titleId="modals.financeCategoryAddOrUpdate.title"
      nameId="modals.financeCategoryAddOrUpdate.titleInput"
      testId="finance-category"
      above={
        <RadioField
          labelId="modals.financeSourceAddOrUpdate.type"
          isRow
          options={[
            { id: 'CAT_IN', label: named('finance.income') },
            { id: 'CAT_OUT', label: named('finance.expense') },
          ]}
          value={draft.fields.type}
          onChange={(type) => type && draft.set('type', type as FinanceTagType)}
          testId="finance-category-type"
        />
      }
    />
  )
}
