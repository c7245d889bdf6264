import { useEffect, useRef } from 'react'
import { Api, type JsError } from '../../api'
import { parseJson, writeJson } from '../../api/exact-json'
import { lasting } from '../../api/lasting'
import { ask } from '../../app/modals'
import { tell } from '../../app/notices'
import { createValue, useStore } from '../../app/state'
import { formatText } from '../../app/texts'
import { currencyId, moneyText, refreshWallet } from './accounts'

// Money that left is no longer a matter of the dialog it left from: the dialog may be closed, and the program end, before the service
// has answered. Every payment has an id under which the service carries it out once.

export interface Payment {
  rid: string
  /** The person, code or account it goes to. */
  target: string
  /** What people call that. */
  name: string
  amount: string
  currencyCode: string
  /** The service doesn't know of it: nothing was paid. */
  isLost?: boolean
}

const KEY = lasting('unsent', 'wallet-payments')

/** Those without an answer, and those that didn't arrive until the person has seen it. */
const PaymentStore = createValue<readonly Payment[]>([])

const without = (payments: readonly Payment[], gone: string) => payments.filter(({ rid }) => rid !== gone)

function write(payments: readonly Payment[]): void {
  PaymentStore.set(payments)
  Api.preferencesPutString(KEY, payments.length > 0 ? writeJson(payments) : null)
}

const keep = (payment: Payment): void => write([...without(PaymentStore.getState(), payment.rid), payment])

export const usePayments = (): readonly Payment[] => useStore(PaymentStore)
export const forgetPayment = (rid: string): void => write(without(PaymentStore.getState(), rid))

/** "1,000 rials" and whom they are for. */
export const factsOf = ({ amount, currencyCode, name }: Payment): { amount: string; name: string } => ({
  amount: `${moneyText(amount)} ${formatText(currencyId(currencyCode))}`,
  name,
})

/** The tracking code of a payment that the service knows; null when it knows none, undefined when that can't be told now. */
async function askService(rid: string): Promise<string | null | undefined> {
  try {
    return (await Api.getWalletTransaction(rid)).reference
  } catch (error) {
    if ((error as JsError).tag === 'NOT_FOUND') return null
    console.warn('Nobody knows what became of a payment', error)
    return undefined
  }
}

/** Those that somebody waits for already. */
const underWay = new Set<string>()

/** Sends money on its way and gives the tracking code. An answer that was lost is asked for, so that nobody pays again for fear. */
export async function pay(payment: Payment, move: () => Promise<string>): Promise<string> {
  const { rid } = payment
  underWay.add(rid)
  keep(payment)
  try {
    const code = await move()
    forgetPayment(rid)
    return code
  } catch (error) {
    const code = await askService(rid)
    if (code !== undefined) forgetPayment(rid)
    if (code) return code
    // It never left: people read that nothing was recorded.
    const isUnsent = code === null && (error as Partial<JsError>).tag === 'TIMEOUT'
    throw isUnsent ? Object.assign(new Error('The payment found no connection', { cause: error }), { tag: 'NOT_FOUND' }) : error
  } finally {
    underWay.delete(rid)
    refreshWallet()
  }
}

/** The payments that the last run of the program left behind. */
export function loadPayments(): void {
  try {
    // Written here and nowhere else.
    const payments = parseJson(Api.preferencesGetString(KEY) || '[]') as unknown as readonly Payment[]
    PaymentStore.change((known) => payments.reduce((all, payment) => [...without(all, payment.rid), payment], known))
  } catch (error) {
    console.warn("Payments without an answer can't be read", error)
  }
}

/** Asks what became of payments that nobody waits for any more. None is sent again. */
export async function checkPayments(): Promise<void> {
  const open = PaymentStore.getState().filter(({ rid, isLost }) => !isLost && !underWay.has(rid))
  const check = async (payment: Payment) => {
    underWay.add(payment.rid)
    const code = await askService(payment.rid)
    underWay.delete(payment.rid)
    if (code === undefined) return
    if (code === null) keep({ ...payment, isLost: true })
    else forgetPayment(payment.rid)
    tell(code === null ? 'wallet.notPaid' : 'wallet.paid', factsOf(payment))
  }
  await Promise.all(open.map(check))
}

/**
 * The payments of one opened dialog: until the service has answered, the same one keeps its id. Where an equal one is still on its
 * way from another dialog, the person is asked; null when they didn't mean to pay twice, or were told elsewhere that it failed. With
 * `isAsked` they are asked each time, since an Enter behind the amount is soon pressed; with `wasPaid` they read that they paid for it before.
 */
export function usePay({ isAsked = false, wasPaid = false } = {}) {
  const own = useRef<string | null>(null)
  const isOpen = useRef(true)
  useEffect(() => {
    isOpen.current = true
    return () => {
      isOpen.current = false
    }
  }, [])
  return async (details: Omit<Payment, 'rid'>, move: (rid: string) => Promise<string>): Promise<string | null> => {
    const { target, amount, currencyCode } = details
    const equal = PaymentStore.getState().find(
      (one) => !one.isLost && one.target === target && one.amount === amount && one.currencyCode === currencyCode,
    )
    const isOwn = equal !== undefined && equal.rid === own.current
    const isAgain = equal !== undefined && !isOwn
    const questionId = isAgain ? 'wallet.payAgain' : wasPaid ? 'wallet.payOnceMore' : 'wallet.confirmPayment'
    const question = { id: questionId, values: factsOf({ ...details, rid: '' }) }
    if ((isAgain || isAsked || wasPaid) && !(await ask(question, { answerId: 'button.send' }))) return null
    const rid = isOwn ? equal.rid : Api.createRandomId()
    own.current = rid
    const payment = { ...details, rid }
    try {
      const code = await pay(payment, () => move(rid))
      if (!isOpen.current) tell('wallet.paid', factsOf(payment))
      return code
    } catch (error) {
      if (isOpen.current) throw error
      // While nobody knows, the wallet shows it as being on its way.
      if (!PaymentStore.getState().some((one) => one.rid === rid)) tell('wallet.notPaid', factsOf(payment))
      return null
    }
  }
}
