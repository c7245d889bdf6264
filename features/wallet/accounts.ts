import { useQuery } from '@tanstack/react-query'
import { Api, type JsError, type JsWalletAccount, type LongArg } from '../../api'
import { decimalText, getLanguage, getMessages, LANGUAGE_LOCALES, localizeDigits } from '../../app/texts'
import { useUpdates } from '../../ui/kit/hooks/updates'
import { queryClient } from '../../ui/kit/query'

export const ACTIONS = ['receive', 'withdraw', 'transfer', 'transferByQrCode', 'charge'] as const
export type WalletAction = (typeof ACTIONS)[number]

const WALLET_CHANGED = 159
const MONEY = ['getWalletAccounts', 'getWalletTransactions', 'getVouchers']

/** After money has moved, whatever shows it asks again. */
export const refreshWallet = (): void => {
  for (const key of MONEY) void queryClient.invalidateQueries({ queryKey: [key] })
}

/** The own accounts, the default one first. */
export function useAccounts() {
  useUpdates({ [WALLET_CHANGED]: refreshWallet })
  return useQuery({ queryKey: ['getWalletAccounts'], queryFn: () => Api.getWalletAccounts(), staleTime: 0 })
}

export const useOwner = () => useQuery({ queryKey: ['getWalletUserInfo'], queryFn: () => Api.getWalletUserInfo(), staleTime: 0 })

/** Points and the like can be looked at, but not paid with. */
export const canPay = ({ typeCode, currencyCode }: JsWalletAccount): boolean => typeCode !== 'M1' && currencyCode !== 'USDT'

export const currencyId = (currencyCode: string): string => `modals.currencySelect.currencies.${currencyCode}`

/** An amount as the service writes it, for people to read; without its sign. */
export function moneyText(amount: string | number): string {
  if (Number.isNaN(Number(amount))) return localizeDigits(amount)
  const text = decimalText(amount).replace('-', '')
  // Of a text every digit is kept.
  return localizeDigits(
    new Intl.NumberFormat(LANGUAGE_LOCALES[getLanguage()], { maximumFractionDigits: 6 }).format(text as Intl.StringNumericLiteral),
  )
}

/** Message id of what the service said when it refused. */
export function failureText(error: unknown): string {
  const id = `wallet.errors.${(error as JsError | undefined)?.tag}`
  return id in getMessages() ? id : 'wallet.errors.UNKNOWN'
}

/**
 * Moves money and gives the tracking code. When the answer is lost on its way, the service is asked whether the money has moved,
 * so that nobody pays again for fear that it hasn't.
 */
export async function pay(move: (rid: LongArg) => Promise<string>): Promise<string> {
  const rid = Api.createRandomId()
  try {
    return await move(rid)
  } catch (error) {
    const done = await Api.getWalletTransaction(rid).catch(() => null)
    if (!done) throw error
    return done.reference
  } finally {
    refreshWallet()
  }
}
