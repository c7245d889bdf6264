/*
 * Shows a payment of a group for editing, or an empty form for a new one. The draft starts from
 * the stored payment, and its fields, its changes and the values before them go to
 * `useItemSaving`, which picks what to send. Where `isOwn` denies the payment to the user, the
 * same form stands there with its fields disabled.
 */
import { useIntl } from 'react-intl'
import { useGroup } from '../../../app/peers/live'
import { useName } from '../../../ui/elements/use-name'
import { RadioField } from '../../../ui/kit/components/fields/choices'
import { useDraft } from '../../../ui/kit/components/fields/draft'
import { NumberField } from '../../../ui/kit/components/fields/NumberField'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { paymentText } from '../../finance/currency'
import { ItemEditor, isOwn, itemOf } from '../ItemEditor'
import { work } from '../items'
import { useItemSaving } from '../use-item-saving'

const TEXTS = 'modals.workgroup.workgroupTransactionAddOrUpdate'

export default function WorkgroupTransactionModal({ isOpen, onClose, peer, rid }: DialogProps<'workgroupTransactionAddOrUpdate'>) {
  const intl = useIntl()
  const named = useName()
  const text = (id: string) => intl.formatMessage({ id })
  const payments = work.use(peer)?.transaction
  const payment = itemOf(payments, rid)
  // `useGroup` is called within the expression, but at each render and under no condition, as a
  // hook has to be.
  const disabled = !isOwn(payment, useGroup(peer.id))
  // The amount is text, and an empty one means that none was given: both the error of the field
  // and the check on submit compare with ''. A new payment counts as income until another type is
  // chosen.
  const { fields, set, changes, seen, hasChanges } = useDraft({
    amount: payment?.amount ?? '',
    title: payment?.title ?? '',
    type: payment?.type ?? 'IN',
  })
  // `wasTried` keeps a new form from opening with an error about its empty amount. The amount
  // alone decides whether `submit` goes on; a title may stay empty. The old title goes along even
  // if only the amount was changed, and where `seen` has a title too, that one wins because it is
  // spread last.
  const { wasTried, submit } = useItemSaving(peer, 'transaction', rid, onClose)
  return (
    <ItemEditor
      {...{ isOpen, onClose, peer, rid, hasChanges }}
      items={payments}
      texts={TEXTS}
      canDelete
      viewedAs={disabled && 'contentTypes.transaction'}
      what={payment && paymentText(payment)}
      onSubmit={() => submit(fields.amount !== '', fields, changes, { title: payment?.title, ...seen })}
      testId="workgroup-transaction"
    >
      <NumberField
        labelId={`${TEXTS}.amount`}
        value={fields.amount}
        onChange={(amount) => set('amount', amount)}
        groupBy={3}
        decimals={2}
        stored={payment?.amount}
        error={fields.amount === '' ? text(`${TEXTS}.error.amount.required`) : null}
        showError={wasTried}
        required
        disabled={disabled}
        autoFocus
        testId="workgroup-transaction-amount"
      />
      <TextField
        labelId={`${TEXTS}.title`}
        value={fields.title}
        onChange={(title) => set('title', title)}
        lines={2}
        disabled={disabled}
        testId="workgroup-transaction-title"
      />
      <RadioField
        labelId={`${TEXTS}.type`}
        isRow
        disabled={disabled}
        options={[
          { id: 'IN', label: named('finance.income') },
          { id: 'OUT', label: named('finance.expense') },
        ]}
        value={fields.type}
        onChange={(type) => type && set('type', type)}
        testId="workgroup-transaction-type"
      />
    </ItemEditor>
  )
}
