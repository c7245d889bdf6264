import { useQuery } from '@tanstack/react-query'
import { Api, type JsGroup } from '../../../api'
import { answerNow } from '../../../app/account/online'
import { getWhitebrandValues } from '../../../app/brand'

declare module '../../../app/modals' {
  interface Modals {
    editAccountTitle: { gid: number; accountNumber: string }
  }
}

const CHECKED = [1, 2]

/** Whether the own user has a wallet, and an identity that was checked. */
export function useHasWallet(): boolean {
  const enabled = getWhitebrandValues().hasWallet
  const info = useQuery({ queryKey: ['getWalletUserInfo'], queryFn: () => Api.getWalletUserInfo(), enabled })
  const accounts = useQuery({ queryKey: ['getWalletAccounts'], queryFn: () => Api.getWalletAccounts(), enabled })
  return CHECKED.includes(info.data?.status ?? 0) && (accounts.data?.length ?? 0) > 0
}

export const accountKey = (gid: number) => ['getThirdAccounts', gid]

/** What lies in the accounts of a group, in rials. Where the service doesn't say, nobody is kept from anything. */
export async function moneyOf(gid: number): Promise<number> {
  if (!getWhitebrandValues().hasWallet) return 0
  try {
    const accounts = await answerNow(Api.getThirdAccounts(String(gid)))
    return accounts.reduce((sum, { balance }) => sum + (Number(balance) || 0), 0)
  } catch (error) {
    console.warn(`Nobody knows what lies in the account of group ${gid}`, error)
    return 0
  }
}

/** Opens an account in the group's name. */
export const openAccount = ({ id, name }: JsGroup): Promise<unknown> => Api.createThirdAccount(String(id), name, 'IRR', name)
