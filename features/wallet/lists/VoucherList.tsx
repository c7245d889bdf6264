/*
 * Shows the vouchers of one account as a scrolled list, with a filter above it and a button below
 * that opens the wallet actions on 'receive' for the same account. The filter in force is held by
 * the list, while its dialog edits a copy and gives it back on submit. The new filter changes the
 * query key, so PagedList reads from the first page again. A card hands its reference to the
 * details dialog, and the same reference serves as the key of its row.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { Api, type JsVoucherItem, type JsWalletAccount } from '../../../api'
import { asRead } from '../../../api/direction'
import { openModal } from '../../../app/modals'
import { capital, formatDateByLocale, localizeDigits } from '../../../app/texts'
import { Button } from '../../../ui/kit/components/Button'
import { cx } from '../../../ui/kit/components/cx'
import { CodeField } from '../../../ui/kit/components/fields/CodeField'
import { DateField } from '../../../ui/kit/components/fields/DateField'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { ModalFoot, ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { AddIcon, FilterLinesIcon } from '../../../ui/kit/icons'
import { PagedList } from './pages'

const TEXTS = 'modals.wallet.walletsList.bodies.wallet'

/**
 * A field that doesn't restrict anything is null or an empty string. Both are falsy, and the test
 * for an active filter relies on that, so a new field needs an unset value of the same kind.
 */
interface VoucherFilter {
  from: number | null
  /**
   * The day as it was chosen. Its last moment is worked out for the request alone, so the date
   * field gets back the value it gave.
   */
  until: number | null
  title: string
  reference: string
}

/**
 * The starting filter, with which the button is drawn as inactive.
 */
const ALL: VoucherFilter = { from: null, until: null, title: '', reference: '' }

/** What was asked of others. */
export function VoucherList({ account: { accountNumber } }: { account: JsWalletAccount }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const [filter, setFilter] = useState(ALL)
  // The dialog is mounted only while this is true, which is why its draft begins anew at each
  // opening.
  const [isFiltering, setFiltering] = useState(false)
  const { from, until, title, reference } = filter
  // The last day belongs to the range: a day chosen as 5 March, 00:00 becomes 5 March,
  // 23:59:59.999 in local time. setHours changes the new Date and returns its milliseconds, so
  // `until` itself stays as it was. Null is kept apart, since `new Date(null)` would be a day in
  // 1970.
  const end = until === null ? null : new Date(until).setHours(23, 59, 59, 999)
  // One filled field is enough to mark the button, so people can see that the list may be short
  // because of the filter.
  const isFiltered = Object.values(filter).some(Boolean)
  return (
    <>
      <div className="px-4 py-2">
        <Button
          variant={isFiltered ? 'tonal' : 'text'}
          startIcon={<FilterLinesIcon className="w-5" />}
          onPress={() => setFiltering(true)}
          data-testid="vouchers-filter"
        >
          {text('modals.wallet.vouchersFilter.modalTitle')}
        </Button>
      </div>
      <PagedList
        queryKey={['getVouchers', accountNumber, filter]}
        load={async (offset, limit) => (await Api.getVouchers(offset, limit, reference, title, from, end, accountNumber)).vouchers}
        pageSize={10}
        keyOf={keyOf}
        rowHeight={100}
        emptyText={text('modals.userSelection.nothingToShow')}
        failedTextId={`${TEXTS}.errors.getVouchers`}
      >
        {(voucher) => <VoucherCard {...voucher} />}
      </PagedList>
      <ModalFoot>
        <Button
          variant="contained"
          startIcon={<AddIcon className="w-5" />}
          onPress={() => openModal('walletActions', { accountNumber, initialSelectedChip: 'receive' })}
          data-testid="new-voucher"
        >
          {text(`${TEXTS}.newVoucher`)}
        </Button>
      </ModalFoot>
      {isFiltering && <FilterDialog filter={filter} setFilter={setFilter} onClose={() => setFiltering(false)} />}
    </>
  )
}

/**
 * References must differ within an account's list, since PagedList merges rows with equal keys.
 * Being outside the component, it stays the same function between renders.
 */
const keyOf = ({ reference }: JsVoucherItem) => reference

/**
 * A voucher in a state other than 'ACTIVE' gets a darker background but can still be opened. The
 * card fills the fixed row height of 100, so its texts are cut off rather than wrapped where they
 * may be long.
 */
function VoucherCard({ reference, name, description, statusType, createDate }: JsVoucherItem) {
  const intl = useIntl()
  return (
    <div className="h-full px-6 pb-2">
      <button
        type="button"
        onClick={() => openModal('voucherDetails', { reference })}
        data-testid="voucher-card"
        className={cx(
          'flex h-full w-full flex-col justify-center rounded-xl border border-dividerBorder px-4 text-start text-typo-secondary text-xs leading-5 transition-colors hover:bg-background-backgroundLight',
          statusType !== 'ACTIVE' && 'bg-background-backgroundDark',
        )}
      >
        <bdi className="w-full truncate font-medium text-sm text-typo-primary">{asRead(name)}</bdi>
        <span>
          {capital(intl.formatMessage({ id: `${TEXTS}.voucher.voucherNumber` }))}: {localizeDigits(reference)}
        </span>
        <span>{formatDateByLocale(Number(createDate), 'HH:mm  D/MM/YYYY', 'HH:mm  jYYYY/jMM/jD')}</span>
        <bdi className="w-full truncate">{asRead(description)}</bdi>
      </button>
    </div>
  )
}

function FilterDialog({
  filter,
  setFilter,
  onClose,
}: {
  filter: VoucherFilter
  setFilter: (filter: VoucherFilter) => void
  onClose: () => void
}) {
  // A copy to edit: typing here doesn't send a request for each letter, because the list sees the
  // fields on submit alone.
  const [fields, set] = useState(filter)
  // Builds on the latest fields, so two changes before the next render are both kept.
  const change = (changes: Partial<VoucherFilter>) => set((before) => ({ ...before, ...changes }))
  return (
    <ModalFrame
      onClose={onClose}
      width="xs"
      titleFormattedMessageId="modals.wallet.vouchersFilter.modalTitle"
      submitTextId="button.confirm"
      onSubmit={() => {
        // The object replaces the old filter as a whole, which is why the draft carries the
        // untouched fields too.
        setFilter(fields)
        onClose()
      }}
      testId="vouchers-filter-modal"
    >
      <TextField labelId="modals.wallet.vouchersFilter.title" value={fields.title} onChange={(title) => change({ title })} autoFocus />
      <CodeField
        labelId="modals.wallet.vouchersFilter.reference"
        value={fields.reference}
        onChange={(reference) => change({ reference })}
      />
      <div className="flex gap-3">
        <DateField labelId="moment.from" value={fields.from} onChange={(from) => change({ from })} className="flex-1" />
        <DateField labelId="moment.until" value={fields.until} onChange={(until) => change({ until })} className="flex-1" />
      </div>
    </ModalFrame>
  )
}
