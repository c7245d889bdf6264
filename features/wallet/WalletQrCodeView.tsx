/*
 * Shows an account's payment code once three answers are in: the tenants, the owner and the code
 * itself. The code is asked for last, since it needs the account's tenant to be a current one and
 * the owner to have a national code; without the latter a button opens walletAuth instead. The
 * early returns depend on their order: the button still appears when the tenants could not be
 * fetched, because errors are looked at after it.
 */
import { useQuery } from '@tanstack/react-query'
import { QRCodeSVG } from 'qrcode.react'
import { useIntl } from 'react-intl'
import { Api, type JsWalletAccount } from '../../api'
import { useOnline } from '../../app/account/online'
import { copyText } from '../../app/clipboard'
import { openModal } from '../../app/modals'
import { tell } from '../../app/notices'
import { Button } from '../../ui/kit/components/Button'
import { Spinner } from '../../ui/kit/components/Spinner'
import { useOwner } from './accounts'

/** The code that others scan to pay into an account. Pressed, it is copied. */
export function WalletQrCodeView({ account: { currencyCode, tenantCode } }: { account: JsWalletAccount }) {
  const intl = useIntl()
  const isOnline = useOnline()
  const owner = useOwner()
  const tenants = useQuery({ queryKey: ['getWalletTenants'], queryFn: () => Api.getWalletTenants() })
  // Undefined until the tenants arrive, which is why the early return also asks for tenants.data:
  // otherwise loading would pass for a tenant that isn't current.
  const isHere = tenants.data?.some(({ code, isCurrent }) => code === tenantCode && isCurrent)
  const code = useQuery({
    queryKey: ['getWalletQRCode', currencyCode],
    queryFn: () => Api.getWalletQRCode(currencyCode),
    enabled: Boolean(isHere && owner.data?.nationalCode),
    staleTime: Number.POSITIVE_INFINITY,
  })
  if (tenants.data && !isHere) return null
  if (owner.data && !owner.data.nationalCode) {
    return (
      <Button variant="tonal" onPress={() => openModal('walletAuth')}>
        {intl.formatMessage({ id: 'wallet.getQrCode' })}
      </Button>
    )
  }
  if (owner.isError || tenants.isError || code.isError) return null
  // Covers the wait for all three queries, as the code isn't fetched until the other two allow it.
  // Offline this gives false, so nothing is drawn instead of a spinner with no end in sight.
  if (!code.data) return isOnline && <Spinner className="my-16 size-6 text-typo-secondary" />
  const copy = async () => (await copyText(code.data)) && tell('contextmenu.projectList.copied')
  return (
    <button
      type="button"
      onClick={() => void copy()}
      className="flex flex-col items-center gap-2 rounded-2xl p-2 text-typo-secondary text-xs"
      data-testid="wallet-qr-code"
    >
      {/* Cameras want dark on light, at night too. */}
      <span className="rounded-xl bg-white p-3">
        <QRCodeSVG value={code.data} size={148} aria-hidden="true" />
      </span>
      {intl.formatMessage({ id: 'wallet.qrCodeText' })}
    </button>
  )
}
