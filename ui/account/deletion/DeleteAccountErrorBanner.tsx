/*
 * Turns the refusal of a deletion into a red alert, or into nothing while there is no error. The
 * tag of the error picks the text, and an empty wallet being the condition for one of them, that
 * case also gets a button to the withdrawal.
 */
import { useIntl } from 'react-intl'
import { Button } from '../../kit/components/Button'
import { ErrorIcon } from '../../kit/icons'
import { openWalletActions } from '../dialogs/wallet'

/**
 * Looked up by own keys, so a tag like 'toString' gets the general text and not something
 * inherited from Object. A missing tag ends there too.
 */
const TEXTS: Record<string, string> = {
  WALLET_BALANCE_NOT_EMPTY: 'wallet.errors.WALLET_BALANCE_NOT_EMPTY',
  PHONE_CODE_INVALID: 'modals.deleteAccount.errors.PHONE_CODE_INVALID',
  PHONE_CODE_EXPIRED: 'modals.deleteAccount.errors.PHONE_CODE_EXPIRED',
  PASSWORD_INVALID: 'login.errors.passwordInvalid',
}

/** Why the account could not be deleted, by the tag of the refusal. */
export function DeleteAccountErrorBanner({ error }: { error: { tag?: string } | null }) {
  const intl = useIntl()
  if (!error) return null
  const { tag = '' } = error
  return (
    <div
      role="alert"
      className="mb-4 flex items-center gap-3 rounded-lg bg-[color-mix(in_oklab,var(--color-error)_10%,transparent)] px-3 py-2.5 text-error text-sm leading-6"
    >
      <ErrorIcon color="error" className="w-5.5 shrink-0" />
      <span className="min-w-0 flex-1">{intl.formatMessage({ id: Object.hasOwn(TEXTS, tag) ? TEXTS[tag] : 'wallet.errors.UNKNOWN' })}</span>
      {/* Emptying the wallet helps against this failure alone. */}
      {tag === 'WALLET_BALANCE_NOT_EMPTY' && (
        <Button size="small" color="error" onPress={() => openWalletActions('withdraw')}>
          {intl.formatMessage({ id: 'modals.deleteAccount.emptyWallet' })}
        </Button>
      )}
    </div>
  )
}
