import { RadioField } from '../../../ui/kit/components/fields/choices'
import { useDraft } from '../../../ui/kit/components/fields/draft'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { type Source, useBook } from '../book'
import { useName } from '../use-name'
import { useEntrySaving } from './use-entry-saving'

const TYPES = ['BANK', 'CASH'] as const

export default function FinanceSourceAddOrUpdateModal({ isOpen, onClose, peer, rid }: DialogProps<'financeSourceAddOrUpdate'>) {
  const named = useName()
  const stored = useBook(peer)?.sources.find((source) => source.rid === rid)
  const { fields, set, changes } = useDraft({
    title: stored?.title ?? '',
    type: stored?.type ?? ('BANK' as Source['type']),
    card_num: stored?.card ?? '',
    account_num: stored?.account ?? '',
  })
  const { isBusy, save } = useEntrySaving(peer, 'admin_source', rid, onClose)
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      titleFormattedMessageId="modals.financeSourceAddOrUpdate.title"
      submitTextId="button.save"
      onSubmit={() => save(fields, changes)}
      isBusy={isBusy}
      isSubmitDisabled={!fields.title.trim()}
      testId="finance-source-modal"
    >
      <TextField
        labelId="modals.financeSourceAddOrUpdate.titleInput"
        value={fields.title}
        onChange={(title) => set('title', title)}
        required
        autoFocus
        testId="finance-source-title"
      />
      <RadioField
        labelId="modals.financeSourceAddOrUpdate.type"
        isRow
        options={TYPES.map((id) => ({ id, label: named(`modals.financeSourceAddOrUpdate.sourceTypes.${id}`) }))}
        value={fields.type}
        onChange={(type) => type && set('type', type)}
        testId="finance-source-type"
      />
      <TextField
        labelId="modals.financeSourceAddOrUpdate.cardNumber"
        value={fields.card_num}
        onChange={(card) => set('card_num', card)}
        isLatin
        testId="finance-source-card"
      />
      <TextField
        labelId="modals.financeSourceAddOrUpdate.accountNumber"
        value={fields.account_num}
        onChange={(account) => set('account_num', account)}
        isLatin
        testId="finance-source-account"
      />
    </ModalFrame>
  )
}
