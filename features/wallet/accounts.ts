import { useQuery } from '@tanstack/react-query'
import { Api, type JsError, type JsWalletAccount } from '../../api'
import { UpdateHeaderKey } from '../../api/headers'
import { openDatabase } from '../../app/storage/database'
import { decimalText, getLanguage, getMessages, LANGUAGE_LOCALES, localizeDigits, nameOf } from '../../app/texts'
import { useUpdates } from '../../ui/kit/hooks/updates'
import { queryClient } from '../../ui/kit/query'

export const ACTIONS = ['receive', 'withdraw', 'transfer', 'transferByQrCode', 'charge'] as const
export type WalletAction = (typeof ACTIONS)[number]

const MONEY = ['getWalletAccounts', 'getWalletTransactions', 'getVouchers']

/** After money has moved, whatever shows it asks again. */
export const refreshWallet = (): void => {
  for (const key of MONEY) void queryClient.invalidateQueries({ queryKey: [key] })
}

const WalletDB = () =>
  openDatabase<{ wallets: JsWalletAccount }>(
    { wallets: '&accountNumber, currencyCode, balance, tenantCode, username, tenantName' },
    'wallet',
  )

export const getAllWallets = (): Promise<JsWalletAccount[]> => WalletDB().wallets.toArray()

/** Accounts that are no more go with the old list. */
export const setAllWallets = (accounts: readonly JsWalletAccount[]): Promise<void> => {
  const { wallets, transaction } = WalletDB()
  return transaction('rw', wallets, async () => {
    await wallets.clear()
    await wallets.bulkPut([...accounts])
  })
}

/** The own accounts, the default one first. Until the service has answered they are those of the last time. */
export function useAccounts() {
  useUpdates({ [UpdateHeaderKey.WALLET_CHANGED]: refreshWallet })
  const stored = useQuery({ queryKey: ['storedWallets'], queryFn: getAllWallets })
  const { data, error, isPending, refetch } = useQuery({
    queryKey: ['getWalletAccounts'],
    queryFn: async () => {
      const accounts = await Api.getWalletAccounts()
      setAllWallets(accounts).catch((error) => console.warn('The wallets were not stored', error))
      return accounts
    },
    staleTime: 0,
  })
  const accounts = data ?? (stored.data?.length ? stored.data : undefined)
  return { data: accounts, error: accounts ? null : error, isPending: !accounts && isPending, refetch }
}

export const useOwner = () => useQuery({ queryKey: ['getWalletUserInfo'], queryFn: () => Api.getWalletUserInfo(), staleTime: 0 })

/** Points and the like can be looked at, but not paid with. */
export const canPay = ({ typeCode, currencyCode }: JsWalletAccount): boolean => typeCode !== 'M1' && currencyCode !== 'USDT'

export const currencyId = (currencyCode: string): string => nameOf('modals.currencySelect.currencies', currencyCode)

/** What an account holds, as the service writes it, for people to read. One that is overdrawn holds less than nothing. */
export function balanceText(amount: string | number): string {
  if (Number.isNaN(Number(amount))) return localizeDigits(amount)
  const text = decimalText(amount)
  // Of a text every digit is kept.
  return localizeDigits(
    new Intl.NumberFormat(LANGUAGE_LOCALES[getLanguage()], { maximumFractionDigits: 6 }).format(text as Intl.StringNumericLiteral),
  )
}

/** The same without its sign, for lines that tell the way of the money otherwise. */
export const moneyText = (amount: string | number): string => balanceText(String(amount).replace('-', ''))

/** Message id of what the service said when it refused. */
export function failureText(error: unknown): string {
  const id = `wallet.errors.${(error as JsError | undefined)?.tag}`
  return id in getMessages() ? id : 'wallet.errors.UNKNOWN'
}
