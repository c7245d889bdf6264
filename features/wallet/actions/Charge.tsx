/*
 * Takes an amount through MoneyForm, has the service make a payment address for it and opens that
 * address. The paying happens on that page, so no receipt follows here; the dialog closes once the
 * page is open.
 */
import { Api, type JsWalletAccount } from '../../../api'
import { urlScheme } from '../../../app/brand'
import { openLatePage } from '../../../app/frame/late-page'
import { isDesktop, isOpenable } from '../../../app/host'
import { expectCharge } from '../charges'
import { MoneyForm } from './MoneyForm'

/** The payment page sends people back to the program, or to the page they came from. */
const returnAddress = () => (isDesktop() ? `${urlScheme()}://wallets-refresh` : window.location.href)

export function Charge({ account, onClose }: { account: JsWalletAccount; onClose: () => void }) {
  const { tenantCode, username } = account
  return (
    <MoneyForm
      account={account}
      submitTextId="wallet.charge"
      send={async (amount) => {
        const address = await Api.newWalletCharge(tenantCode, username, amount, returnAddress())
        if (!isOpenable(address)) throw new Error('The payment page has no address that can be opened')
        // A false answer isn't a failure: the form stays with its amount, and no charge is
        // awaited.
        if (!(await openLatePage(address))) return
        expectCharge(account)
        onClose()
      }}
    />
  )
}
