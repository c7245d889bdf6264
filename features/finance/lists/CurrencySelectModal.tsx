/*
 * Chooses the currency of a group. The draft starts with the currency that the opener passes in,
 * and saving stores the chosen one for the group. The group's own data decides whether an
 * unchanged choice can be saved, and its book whether a note says that existing amounts are not
 * converted.
 */
import { useIntl } from 'react-intl'
import { useUpToDate } from '../../../app/history/up-to-date'
import { useGroup } from '../../../app/peers/live'
import { capital } from '../../../app/texts'
import { useSaving } from '../../../ui/elements/use-saving'
import { useDraft } from '../../../ui/kit/components/fields/draft'
import { Select } from '../../../ui/kit/components/fields/Select'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { Typography } from '../../../ui/kit/components/Typography'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { useBook } from '../book'
import { CURRENCIES, currencyName, hasCurrency, setCurrency } from '../currency'

export default function CurrencySelectModal({ isOpen, onClose, peer, selectedCurrency }: DialogProps<'currencySelect'>) {
  const intl = useIntl()
  // Not read from the group, which may have no currency of its own yet.
  const { fields, set, hasChanges } = useDraft({ currency: selectedCurrency })
  const { isBusy, save } = useSaving(onClose)
  const isLoaded = useUpToDate(peer) !== 'loading'
  // Once the group has a currency, saving the same one again would do nothing. Before that, the
  // one shown can be confirmed as it is.
  const isSettled = hasCurrency(useGroup(peer.id))
  // No book yet, or an empty one while items are still loading, doesn't count as empty. In doubt
  // the note about amounts is shown.
  const isEmpty = useBook(peer)?.transactions.length === 0 && isLoaded
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      titleFormattedMessageId="modals.currencySelect.title"
      submitTextId="button.save"
      onSubmit={() => void save(() => setCurrency(peer.id, fields.currency))}
      isBusy={isBusy}
      hasChanges={hasChanges}
      // What is shown may be the usual currency of this language alone.
      isSubmitDisabled={isSettled && !hasChanges}
      testId="currency-modal"
    >
      <Select<number>
        labelId="modals.transaction.currency"
        options={CURRENCIES.map((id) => ({ id, label: capital(intl.formatMessage({ id: currencyName(id) })) }))}
        value={fields.currency}
        onChange={(chosen) => chosen && set('currency', chosen)}
        isSearchable={false}
        autoFocus
        testId="currency-select"
      />
      {!isEmpty && (
        <Typography variant="body2" color="secondary">
          {intl.formatMessage({ id: 'modals.currencySelect.notConverted' })}
        </Typography>
      )}
    </ModalFrame>
  )
}
