/*
 * Lets a person edit a draft of the transaction filter: two days, a voucher reference and the
 * groups of transactions. Changes stay in the dialog's own state until it is submitted, when the
 * whole draft is handed to the owner and the dialog closes. Closing it otherwise drops the draft.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { capital } from '../../../app/texts'
import { CodeField } from '../../../ui/kit/components/fields/CodeField'
import { CheckboxField } from '../../../ui/kit/components/fields/choices'
import { DateField } from '../../../ui/kit/components/fields/DateField'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import type { Group, TransactionFilter } from './transactions'

/**
 * The order here is the order of the checkboxes. The second part ends both the text id and the
 * test id, so 'WAIT' leads to `transactionsFilter.wait` and `transactions-filter-wait`.
 */
const NAMES: [Group, string][] = [
  ['IN', 'in'],
  ['OUT', 'out'],
  ['WAIT', 'wait'],
]

export function TransactionFilterDialog({
  filter,
  setFilter,
  onClose,
}: {
  filter: TransactionFilter
  setFilter: (filter: TransactionFilter) => void
  onClose: () => void
}) {
  const intl = useIntl()
  // The given filter is read at the first render alone. TransactionList mounts the dialog anew at
  // each opening, so the draft starts from the filter in force.
  const [{ from, until, groups, voucherReference }, set] = useState(filter)
  // Merges into the latest draft, so changing one field keeps the others.
  const change = (changes: Partial<TransactionFilter>) => set((before) => ({ ...before, ...changes }))
  return (
    <ModalFrame
      onClose={onClose}
      width="xs"
      titleFormattedMessageId="modals.wallet.transactionsFilter.modalTitle"
      submitTextId="button.confirm"
      onSubmit={() => {
        // The filter is part of the list's query key, which is compared by content: a changed
        // draft starts another list, an unchanged one keeps the present one.
        setFilter({ from, until, groups, voucherReference })
        onClose()
      }}
      testId="transactions-filter"
    >
      <div className="flex gap-3">
        <DateField labelId="moment.from" value={from} onChange={(day) => change({ from: day })} className="flex-1" />
        <DateField labelId="moment.until" value={until} onChange={(day) => change({ until: day })} className="flex-1" />
      </div>
      <CodeField
        labelId="modals.wallet.transactionsFilter.voucherReference"
        value={voucherReference}
        onChange={(reference) => change({ voucherReference: reference })}
      />
      <div className="flex flex-wrap gap-x-6">
        {NAMES.map(([group, name]) => (
          <CheckboxField
            key={group}
            value={groups.includes(group)}
            onChange={(isOn) => change({ groups: isOn ? [...groups, group] : groups.filter((one) => one !== group) })}
            testId={`transactions-filter-${name}`}
          >
            {capital(intl.formatMessage({ id: `modals.wallet.transactionsFilter.${name}` }))}
          </CheckboxField>
        ))}
      </div>
    </ModalFrame>
  )
}
