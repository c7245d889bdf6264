/*
 * Shows the account of a group with its number and balance, and offers to rename or close it. The
 * account comes from a query under the key that accountKey makes; until there is one, a
 * placeholder stands for loading, failure or an empty answer. Closing goes through a confirmation,
 * then drops the cached account and leaves the page.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { Api, type JsError } from '../../../api'
import { checkOnline } from '../../../app/failures'
import { ask, openModal } from '../../../app/modals'
import { capital, getMessages, localizeDigits } from '../../../app/texts'
import { Button } from '../../kit/components/Button'
import { EmptyScreen } from '../../kit/components/EmptyScreen'
import { queryClient } from '../../kit/query'
import { CommandRows, Fact, Section } from '../info/rows'
import { accountKey } from './account'

const TEXTS = 'modals.dialogInfo.dialogManagement.financialAccountManagement.'

/** The account that a group has money in: its number, its balance, and the way to close it. */
export function DialogManagementModalFinancialAccountBody({ gid, onDone }: { gid: number; onDone: () => void }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const [isClosing, setClosing] = useState(false)
  // The staleTime of 0 has the balance fetched again when the page opens, even if a cached one can
  // be shown at once.
  const { data, isError, refetch } = useQuery({ queryKey: accountKey(gid), queryFn: () => Api.getThirdAccounts(String(gid)), staleTime: 0 })
  // Expects that the question has been answered already; the row below asks it before calling.
  const close = async () => {
    setClosing(true)
    try {
      await Api.closeAccount(String(gid))
      // Comes before leaving, so that a later visit doesn't begin with the closed account from the
      // cache.
      queryClient.removeQueries({ queryKey: accountKey(gid) })
      onDone()
    } catch (error) {
      console.error('The account was not closed', error)
      // Money left in the account gets its own explanation, as the user can do something about
      // that; other failures share a general text.
      const isFilled = (error as Partial<JsError>).tag === 'WALLET_BALANCE_NOT_EMPTY'
      openModal('info', { textId: `${TEXTS}${isFilled ? 'accountNotEmpty' : 'closeAccountError'}` })
      // Only a failure frees the row again. After a success onDone has left the page.
      setClosing(false)
    }
  }
  // Just the first account is shown. It is undefined while loading, after a failed first load and
  // for an empty list, which the placeholder tells apart by data and isError. If only a reload
  // fails, the earlier data stays and so does the page.
  const account = data?.[0]
  if (!account)
    return (
      <EmptyScreen
        isBusy={!data && !isError}
        text={text(isError ? 'commonErrors.UNKNOWN' : data ? 'modals.userSelection.nothingToShow' : 'common.loading')}
        action={isError && <Button onPress={() => void refetch()}>{text('button.retry')}</Button>}
      />
    )
  const { accountNumber, balance, currencyCode } = account
  // A balance of 0 stands without a currency. Otherwise the translated name is used, or the bare
  // code where the texts have none. Number serves only this comparison; the balance shown goes
  // through BigInt, so large amounts aren't rounded.
  const currency = Number(balance) === 0 ? '' : (getMessages()[`modals.currencySelect.currencies.${currencyCode}`] ?? currencyCode)
  return (
    <div className="min-h-0 flex-1 overflow-y-auto pb-3">
      <div className="px-3 py-2">
        <Fact icon="Wallet" caption={capital(text(`${TEXTS}accountNumber`))}>
          <bdi dir="ltr">{localizeDigits(accountNumber)}</bdi>
        </Fact>
        <Fact icon="Finance" caption={capital(text(`${TEXTS}balance`))}>
          {intl.formatNumber(BigInt(balance))} {currency}
        </Fact>
      </div>
      <Section>
        <CommandRows
          commands={[
            {
              textId: `${TEXTS}editAccountTitle`,
              icon: 'Edit',
              run: () => openModal('editAccountTitle', { gid, accountNumber }),
            },
            {
              textId: `${TEXTS}closeAccount`,
              icon: 'Delete',
              isDanger: true,
              isDisabled: isClosing,
              testId: 'close-account',
              // Being online is checked twice: before the question, so that nobody answers it in
              // vain, and after it, since the connection may go while the question stands open. A
              // falsy answer at any step ends the chain before close.
              run: async () =>
                checkOnline() && (await ask({ id: `${TEXTS}closeAccountWarning`, values: { br: '\n' } })) && checkOnline() && close(),
            },
          ]}
        />
      </Section>
    </div>
  )
}
