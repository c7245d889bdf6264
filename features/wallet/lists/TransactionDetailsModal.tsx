/*
 * Looks up one wallet transaction by its id and shows it in a dialog as a list of labelled facts.
 * The query has three outcomes: a busy screen while nothing has come, the text of the failure once
 * there is an error, and the facts once there is data. Codes for type, state and currency are
 * turned into text ids before they are translated, while account, card and reference numbers get
 * the digits of the current locale.
 */
import { useQuery } from '@tanstack/react-query'
import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import { formatDateByLocale, localizeDigits, nameOf } from '../../../app/texts'
import { EmptyScreen } from '../../../ui/kit/components/EmptyScreen'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { currencyId, failureText, moneyText } from '../accounts'
import { Facts } from '../Facts'

const TEXTS = 'modals.transaction'

/**
 * The id comes from whoever opens the dialog, as the `transactionDetails` entry of Modals declares
 * it; a row of the transaction list passes its own.
 */
export default function TransactionDetailsModal({ isOpen, onClose, id }: DialogProps<'transactionDetails'>) {
  const intl = useIntl()
  const text = (textId: string) => intl.formatMessage({ id: textId })
  // The id is part of the key, so two transactions don't share a cached answer. Below, the data is
  // looked at before the error: if a later refetch fails, the facts that were already read stay on
  // screen.
  const { data: info, error } = useQuery({ queryKey: ['getWalletTransactionInfo', id], queryFn: () => Api.getWalletTransactionInfo(id) })
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      titleFormattedMessageId={`${TEXTS}.transaction`}
      testId="transaction-details-modal"
    >
      {!info ? (
        <EmptyScreen isBusy={!error} text={error ? text(failureText(error)) : undefined} />
      ) : (
        <Facts
          facts={[
            [`${TEXTS}.amount`, `${moneyText(info.amount)} ${text(currencyId(info.currencyCode))}`],
            ['wallet.transactionTypes.title', text(nameOf('wallet.transactionTypes', info.typeCode))],
            ['modals.workgroup.workgroupTaskAddOrUpdate.status', text(nameOf('wallet.transactionStates', info.stateCode))],
            [`${TEXTS}.date`, formatDateByLocale(info.date, 'HH:mm, YYYY/MM/DD', 'HH:mm، jYYYY/jMM/jDD')],
            [`${TEXTS}.number`, localizeDigits(info.traceNumber)],
            [`${TEXTS}.payer`, info.fromAccountOwnerName],
            [`${TEXTS}.originWallet`, localizeDigits(info.fromAccountNumber)],
            [`${TEXTS}.receiver`, info.toAccountOwnerName],
            [`${TEXTS}.destinationWallet`, localizeDigits(info.toAccountNumber)],
            [`${TEXTS}.shebaNumber`, localizeDigits(info.iban)],
            [`${TEXTS}.originCardNumber`, localizeDigits(info.fromCardNumber)],
            [`${TEXTS}.destinationCardNumber`, localizeDigits(info.toCardNumber)],
            ['modals.wallet.voucherPayment.reference', localizeDigits(info.voucherReference)],
            [`${TEXTS}.description`, info.desc],
          ]}
        />
      )}
    </ModalFrame>
  )
}
