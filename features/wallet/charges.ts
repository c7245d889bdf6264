import type { JsWalletAccount } from '../../api'
import { lasting } from '../../api/lasting'
import { openModal } from '../../app/modals'
import { readStoredJson, removeStored, writeStored } from '../../app/storage/local'
import { compareNumbers } from '../../app/texts'

declare module '../../app/modals' {
  interface Modals {
    walletChargeSuccess: object
  }
}

const KEY = lasting('account', 'wallet-charge')

/** The payment page is about to open. It may lead back to another page of the program than this one. */
export const expectCharge = ({ accountNumber, balance }: JsWalletAccount): void => {
  writeStored(KEY, JSON.stringify({ accountNumber, balance }))
}

/** Tells the person once that the money has come. */
export function greetCharge(accounts: readonly JsWalletAccount[]): void {
  const expected = readStoredJson<{ accountNumber: string; balance: string } | null>(KEY, null)
  const account = expected && accounts.find(({ accountNumber }) => accountNumber === expected.accountNumber)
  if (!account || compareNumbers(account.balance, expected.balance) <= 0) return
  removeStored(KEY)
  openModal('walletChargeSuccess')
}
