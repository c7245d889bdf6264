/*
 * Creates or changes a source of money, a bank account or cash. The stored source fills the draft,
 * the common editor handles the name and saving, and this dialog adds the type and the two numbers
 * below the name.
 */
import { useName } from '../../../ui/elements/use-name'
import { RadioField } from '../../../ui/kit/components/fields/choices'
import { useDraft } from '../../../ui/kit/components/fields/draft'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { type Source, useBook } from '../book'
import { EntryEditor } from './EntryEditor'

const TEXTS = 'modals.financeSourceAddOrUpdate'
/**
 * These are the stored values and at the same time the last part of the text ids for their labels.
 */
const TYPES = ['BANK', 'CASH'] as const

export default function FinanceSourceAddOrUpdateModal(dialog: DialogProps<'financeSourceAddOrUpdate'>) {
  const named = useName()
  const stored = useBook(dialog.peer)?.sources.find(({ rid }) => rid === dialog.rid)
  // The keys are those of the stored item, since the editor writes the draft as it is. The book
  // calls the same values `card` and `account`, so they are renamed here; a draft with the book's
  // names would write fields that aren't read back.
  const draft = useDraft({
    title: stored?.title ?? '',
    type: stored?.type ?? ('BANK' as Source['type']),
    card_num: stored?.card ?? '',
    account_num: stored?.account ?? '',
  })
  const { fields, set } = draft
  return (
    <EntryEditor
      {...dialog}
      rid={dialog.rid}
      kind="admin_source"
      draft={draft}
      titleId={`${TEXTS}.title`}
      nameId={`${TEXTS}.titleInput`}
      testId="finance-source"
    >
      <RadioField
        labelId={`${TEXTS}.type`}
        isRow
        options={TYPES.map((id) => ({ id, label: named(`${TEXTS}.sourceTypes.${id}`) }))}
        value={fields.type}
        onChange={(type) => type && set('type', type)}
        testId="finance-source-type"
      />
      <TextField
        labelId={`${TEXTS}.cardNumber`}
        value={fields.card_num}
        onChange={(card) => set('card_num', card)}
        isLatin
        testId="finance-source-card"
      />
      <TextField
        labelId={`${TEXTS}.accountNumber`}
        value={fields.account_num}
        onChange={(account) => set('account_num', account)}
        isLatin
        testId="finance-source-account"
      />
    </EntryEditor>
  )
}
