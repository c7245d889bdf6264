/*
 * Shows how one voucher stands and lets the user whose id it bears switch it on or off. The query
 * reads the voucher by its reference, and the stateType it brings decides both the label of the
 * button and the status that the button asks for. A change is followed by a new reading, so the
 * dialog shows what the service answers and not what was requested.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import { checkOnline } from '../../../app/failures'
import { localizeDigits } from '../../../app/texts'
import { Button } from '../../../ui/kit/components/Button'
import { EmptyScreen } from '../../../ui/kit/components/EmptyScreen'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { showSnackBar } from '../../../ui/kit/components/SnackBar'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { currencyId, moneyText, refreshWallet } from '../accounts'
import { VoucherFacts } from './VoucherFacts'

const TEXTS = 'modals.wallet.voucherDetails'

/** An own voucher: what has come of it, and whether it can still be paid. */
export default function VoucherDetailsModal({ isOpen, onClose, reference }: DialogProps<'voucherDetails'>) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const {
    data: voucher,
    error,
    refetch,
  } = useQuery({
    queryKey: ['getVoucher', reference],
    // The payment dialog queries under the same key, so the two share one cache entry. With a
    // staleTime of 0 a cached voucher may appear first, but it is read again on opening.
    queryFn: () => Api.getVoucher(reference),
    staleTime: 0,
  })
  const [isBusy, setBusy] = useState(false)
  const isActive = voucher?.stateType === 'ACTIVE'
  const change = async () => {
    if (!checkOnline()) return
    setBusy(true)
    try {
      // Asks for the opposite of the last reading: 'ACTIVE' becomes 'INACTIVE', and every other
      // state becomes 'ACTIVE'.
      await Api.changeVoucherStatus(reference, isActive ? 'INACTIVE' : 'ACTIVE')
      // Waiting keeps the button busy until isActive can follow the new state. By default refetch
      // doesn't reject, so a failed reading is not reported as a failed change.
      await refetch()
      refreshWallet()
    } catch (failure) {
      console.error('The voucher was not changed', failure)
      showSnackBar({ text: text(`${TEXTS}.errors.changeVoucherStatus`), isError: true })
    } finally {
      setBusy(false)
    }
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      titleFormattedMessageId={`${TEXTS}.modalTitle`}
      testId="voucher-details-modal"
      foot={
        voucher?.userId === Api.getUid() ? (
          <Button color={isActive ? 'error' : 'primary'} isBusy={isBusy} onPress={() => void change()} data-testid="voucher-status">
            {text(`${TEXTS}.${isActive ? 'disable' : 'enable'}`)}
          </Button>
        ) : null
      }
    >
      {!voucher ? (
        <EmptyScreen isBusy={!error} text={error ? text(`${TEXTS}.errors.getVoucher`) : undefined} />
      ) : (
        <VoucherFacts
          voucher={voucher}
          more={[
            [`${TEXTS}.consumptionsCount`, localizeDigits(voucher.consumptionCount ?? 0)],
            [`${TEXTS}.payOffSumAmount`, `${moneyText(voucher.payOffSumAmount)} ${text(currencyId(voucher.currency))}`],
          ]}
        />
      )}
    </ModalFrame>
  )
}
