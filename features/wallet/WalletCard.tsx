/*
 * Shows one account as a card: its tenant and currency, the balance and the account number.
 * Balance and number are set left to right even in a right-to-left interface, so that a minus sign
 * and the groups of digits keep their places; the bdi keeps a tenant name in another script from
 * shifting the currency in brackets.
 */
import { useIntl } from 'react-intl'
import type { JsWalletAccount } from '../../api'
import { localizeDigits } from '../../app/texts'
import { balanceText, currencyId } from './accounts'

/** What an account holds, and which one it is. */
export function WalletCard({ account }: { account: JsWalletAccount }) {
  const intl = useIntl()
  const currency = intl.formatMessage({ id: currencyId(account.currencyCode) })
  return (
    <section className="rounded-2xl bg-primary px-5 py-4 text-primary-contrastText" data-testid="wallet-card">
      <div className="text-sm leading-5 opacity-90">
        <bdi>{account.tenantName}</bdi> ({currency})
      </div>
      <div className="mt-3 truncate font-bold text-2xl leading-8">
        <span dir="ltr" data-testid="wallet-balance">
          {balanceText(account.balance)}
        </span>
        &nbsp;<span className="font-normal text-base">{currency}</span>
      </div>
      <div dir="ltr" className="mt-3 select-text text-sm leading-5 opacity-90 rtl:text-right">
        {localizeDigits(account.accountNumber)}
      </div>
    </section>
  )
}
