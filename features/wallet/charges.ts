import { Api, type JsWalletAccount } from '../../api'
import { lasting } from '../../api/lasting'
import { serviceNow } from '../../app/account/service-time'
import { openModal } from '../../app/modals'
import { readStoredJson, removeStored, writeStored } from '../../app/storage/local'

declare module '../../app/modals' {
  interface Modals {
    walletChargeSuccess: object
  }
}

const KEY = lasting('account', 'wallet-charge')
/** Money from a payment page. What colleagues send is of other types. */
const DEPOSIT = ['DPS']

/** The payment page is about to open. It may lead back to another page of the program than this one. */
export const expectCharge = ({ accountNumber }: JsWalletAccount): void => {
  writeStored(KEY, JSON.stringify({ accountNumber, since: serviceNow() }))
}

/** The person has read that the money has come. */
export const forgetCharge = (): void => removeStored(KEY)

/** Tells the person that the money has come, on every page until one was read. */
export async function greetCharge(): Promise<void> {
  const expected = readStoredJson<{ accountNumber: string; since: number } | null>(KEY, null)
  if (!expected) return
  const { accountNumber, since } = expected
  try {
    const { transactions } = await Api.getWalletTransactions(0, 1, accountNumber, false, true, false, false, since, null, '', DEPOSIT)
    if (transactions.length > 0) openModal('walletChargeSuccess')
  } catch (error) {
    console.warn('Whether the wallet was charged is asked again later', error)
  }
}
