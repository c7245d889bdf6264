/*
 * Draws the input fields of a transaction and writes each change straight into the draft, which
 * its caller owns and saves. The choices for category, source and tags come from the group's book,
 * and the amount carries the group's currency as its unit. The assignee is the one field that
 * opens a further dialog, whose answer lands in the same draft.
 */
import { useIntl } from 'react-intl'
import { Api, type JsGroup } from '../../../api'
import { openModal } from '../../../app/modals'
import { groupPeer } from '../../../app/peers/peer'
import { usePerson } from '../../../ui/elements/Person'
import { useName } from '../../../ui/elements/use-name'
import { Button } from '../../../ui/kit/components/Button'
import { RadioField } from '../../../ui/kit/components/fields/choices'
import { DateField } from '../../../ui/kit/components/fields/DateField'
import type { Draft } from '../../../ui/kit/components/fields/draft'
import { FieldFrame, useField } from '../../../ui/kit/components/fields/field'
import { NumberField } from '../../../ui/kit/components/fields/NumberField'
import { PeerChip } from '../../../ui/kit/components/fields/PeoplePicker'
import { MultiSelect, Select } from '../../../ui/kit/components/fields/Select'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { stripAlpha } from '../../../ui/kit/theme/color'
import type { Book, Transaction, TransactionDirection } from '../book'
import { currencyName, getCurrency } from '../currency'
import { categoriesFor, categoryOf, DAY_TIMES, type DayTime, type Entry } from '../entry'

/** In lists of choices: nothing chosen. */
const OTHER = ''

/**
 * Category depends on type. The draft keeps its categoryId when the type is switched, but the list
 * and the shown value follow the new type: with an income category chosen, a switch to OUT shows
 * the default, and a switch back to IN shows the category again. fieldsOf looks the category up
 * with the same categoryOf on saving, so what is stored agrees with what is shown. A cleared date,
 * day time or direction is ignored, so these three keep their last value.
 */
export function TransactionFields({
  draft: { fields, set },
  book,
  group,
  isReadOnly,
  stored,
  showError,
}: {
  draft: Draft<Entry>
  /**
   * Must be the book that stored was taken from. categoriesFor compares the stored category with
   * the book's labels by identity, so a copied label would drop out of the list once it belongs to
   * the other direction.
   */
  book: Book
  group: JsGroup
  /**
   * Disables each field, and takes the buttons for choosing and removing an assignee away
   * altogether.
   */
  isReadOnly: boolean
  /** Null for a new one. */
  stored: Transaction | null
  /**
   * False until the first attempt to save. The error text of the amount exists as soon as the
   * amount is empty, as it is in a new entry, so this flag keeps the form from opening with a
   * complaint.
   */
  showError: boolean
}) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const named = useName()
  // Stands for null in both the category and the source list. Null becomes OTHER on the way in
  // through ??, and OTHER becomes null on the way out through ||, which works only while OTHER is
  // falsy.
  const other = { id: OTHER, label: named('modals.transaction.defaultCategory') }
  const common = { disabled: isReadOnly }
  return (
    <div className="grid gap-x-4 tablet:grid-cols-2">
      <RadioField<TransactionDirection>
        {...common}
        isRow
        className="tablet:col-span-2"
        options={[
          { id: 'IN', label: named('finance.income') },
          { id: 'OUT', label: named('finance.expense') },
        ]}
        value={fields.type}
        onChange={(type) => type && set('type', type)}
        testId="transaction-type"
      />
      <NumberField
        {...common}
        labelId="modals.transaction.amount"
        value={fields.amount}
        onChange={(amount) => set('amount', amount)}
        groupBy={3}
        stored={stored?.amount}
        unit={text(currencyName(getCurrency(group)))}
        required
        error={fields.amount === '' ? text('modals.transaction.errors.number') : null}
        showError={showError}
        autoFocus={!stored}
        testId="transaction-amount"
      />
      <Select
        {...common}
        labelId="modals.transaction.category"
        options={[other, ...categoriesFor(fields.type, book.categories, stored).map(({ rid, title }) => ({ id: rid, label: title }))]}
        value={categoryOf(fields, book.categories, stored)?.rid ?? OTHER}
        onChange={(id) => set('categoryId', id || null)}
        testId="transaction-category"
      />
      <TextField
        {...common}
        className="tablet:col-span-2"
        labelId="modals.transaction.description"
        value={fields.title}
        onChange={(title) => set('title', title)}
        lines={2}
        testId="transaction-description"
      />
      <DateField
        {...common}
        labelId="modals.transaction.date"
        value={fields.day}
        onChange={(day) => day !== null && set('day', day)}
        clearable={false}
        testId="transaction-date"
      />
      <Select<DayTime>
        {...common}
        labelId="modals.transaction.time"
        options={DAY_TIMES.map((id) => ({ id, label: named(`modals.transaction.dayTimes.${id}`) }))}
        value={fields.dayTime}
        onChange={(dayTime) => dayTime && set('dayTime', dayTime)}
        testId="transaction-time"
      />
      <Select
        {...common}
        labelId="modals.transaction.source"
        options={[other, ...book.sources.map(({ rid, title }) => ({ id: rid, label: title }))]}
        value={fields.sourceId ?? OTHER}
        onChange={(id) => set('sourceId', id || null)}
        testId="transaction-source"
      />
      <MultiSelect
        {...common}
        labelId="modals.transaction.tags"
        options={book.tags.map(({ rid, title, color }) => ({
          id: rid,
          label: title,
          picture: <span className="size-4 shrink-0 rounded-full" style={{ backgroundColor: stripAlpha(color) }} />,
        }))}
        value={fields.tagIds}
        onChange={(ids) => set('tagIds', ids)}
        testId="transaction-tags"
      />
      <AssigneeField
        group={group}
        value={fields.memberId}
        onChange={(uid) => set('memberId', uid)}
        disabled={isReadOnly}
        className="tablet:col-span-2"
      />
    </div>
  )
}

/**
 * Shows the assignee as a chip, with buttons to choose somebody or, while nobody is assigned, to
 * take it on oneself. When disabled, a chip without a remove button or a dash is all that remains.
 */
function AssigneeField({
  group,
  ...props
}: {
  group: JsGroup
  value: number | null
  onChange: (uid: number | null) => void
  disabled: boolean
  className: string
}) {
  const { value, onChange, disabled } = props
  const named = useName()
  const { frame } = useField({ ...props, labelId: 'modals.transaction.assignee' })
  // The dialog gets onChange itself, so its answer, null included, goes into the draft and is
  // stored only when the transaction is saved.
  const choose = () => openModal('transactionAssignee', { peer: groupPeer(group.id), chosen: value, onChoose: onChange })
  return (
    <FieldFrame {...frame}>
      <div className="flex min-h-11 flex-wrap items-center gap-2">
        {value !== null && <Assignee uid={value} {...(!disabled && { onRemove: () => onChange(null) })} />}
        {!disabled && (
          <Button id={frame.id} variant="outlined" color="secondary" onPress={choose} data-testid="transaction-assignee">
            {named('modals.userSelection.modalTitle')}
          </Button>
        )}
        {!disabled && value === null && (
          <Button onPress={() => onChange(Api.getUid())} data-testid="transaction-assign-myself">
            {named('button.assignMyself')}
          </Button>
        )}
        {disabled && value === null && <span className="text-sm text-typo-secondary">–</span>}
      </div>
    </FieldFrame>
  )
}

/**
 * Only the id is at hand, so the name and picture are looked up here. Until the person is known
 * the chip has an empty title. The key is built from the id, so 42 gives u42.
 */
function Assignee({ uid, onRemove }: { uid: number; onRemove?: () => void }) {
  const person = usePerson(uid)
  const peer = { key: `u${uid}`, title: person?.completeName ?? '', avatar: person?.avatar, placeholder: person?.placeholder }
  return <PeerChip peer={peer} {...(onRemove && { onRemove })} />
}
