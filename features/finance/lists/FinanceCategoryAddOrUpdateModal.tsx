import { RadioField } from '../../../ui/kit/components/fields/choices'
import { useDraft } from '../../../ui/kit/components/fields/draft'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { type LabelType, useBook } from '../book'
import { useName } from '../use-name'
import { useEntrySaving } from './use-entry-saving'

export default function FinanceCategoryAddOrUpdateModal({ isOpen, onClose, peer, rid }: DialogProps<'financeCategoryAddOrUpdate'>) {
  const named = useName()
  const stored = useBook(peer)?.categories.find((category) => category.rid === rid)
  const { fields, set, changes } = useDraft({ title: stored?.title ?? '', type: stored?.type ?? ('CAT_IN' as LabelType) })
  const { isBusy, save } = useEntrySaving(peer, 'admin_tag', rid, onClose)
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      titleFormattedMessageId="modals.financeCategoryAddOrUpdate.title"
      submitTextId="button.save"
      onSubmit={() => save(fields, changes)}
      isBusy={isBusy}
      isSubmitDisabled={!fields.title.trim()}
      testId="finance-category-modal"
    >
      <TextField
        labelId="modals.financeCategoryAddOrUpdate.titleInput"
        value={fields.title}
        onChange={(title) => set('title', title)}
        required
        autoFocus
        testId="finance-category-title"
      />
      <RadioField
        labelId="modals.transaction.category"
        isRow
        options={[
          { id: 'CAT_IN', label: named('finance.income') },
          { id: 'CAT_OUT', label: named('finance.expense') },
        ]}
        value={fields.type}
        onChange={(type) => type && set('type', type as LabelType)}
        testId="finance-category-type"
      />
    </ModalFrame>
  )
}
