import type { JsGroup } from '../../api'
import { called, text } from '../../app/features/plain-items'
import { changeSetting, setting } from '../../app/peers/group'
import { decimalText, formatText, getLanguage, numberText } from '../../app/texts'

const CURRENCY = 'meta-currency'
const DECIMALS = 'meta-chart-percentage-decimals'

/** By their numbers, in the order in which they are offered. */
export const CURRENCIES = [364, 365, 366, 826, 840, 978, 250, 578, 392, 356, 643, 949, 784, 156] as const
const TOMAN = 365
const POUND = 826

/** Whether somebody has settled what the numbers mean. Until then each language has its usual currency. */
export const hasCurrency = (group: JsGroup | null): boolean => setting(group, CURRENCY, 0) !== 0
export const getCurrency = (group: JsGroup | null): number => setting(group, CURRENCY, 0) || (getLanguage() === 'fa' ? TOMAN : POUND)
export const setCurrency = (gid: number, currency: number): Promise<void> => changeSetting(gid, CURRENCY, currency)

/** Message id of a currency's name. Another program may have chosen one that has none here. */
export const currencyName = (currency: number): string =>
  `modals.currencySelect.currencies.${CURRENCIES.some((known) => known === currency) ? currency : 'other'}`

/**
 * Where nobody has chosen a currency, each person is shown the usual one of their language, and colleagues would read the same number as
 * different money. So a ledger takes that of its first administrator, as long as nothing stands in it.
 */
export function settleCurrency(group: JsGroup): void {
  if (hasCurrency(group) || !group.canEditAdmins) return
  setCurrency(group.id, getCurrency(group)).catch((error) => console.warn('The currency was not settled', error))
}

/** Decimals of the percentages in charts. */
export const getChartNumberPrecision = (group: JsGroup | null): number => Math.min(4, Math.max(0, Math.trunc(setting(group, DECIMALS, 0))))
export const setChartNumberPrecision = (gid: number, decimals: number): Promise<void> => changeSetting(gid, DECIMALS, decimals)

/** In groups of three, with the language's digits. */
export const amountText = (amount: string | number): string => numberText(decimalText(amount))

/** What was paid for, and how much. */
export const paymentText = ({ title, amount }: { title: string; amount: string | number }): string =>
  [title, amountText(amount)].filter(Boolean).join('\n')

/** Decimal text, which no length rounds. */
export const money = called('finance.amount', decimalText, amountText)

/** Whether money came or went. */
export const direction = called('modals.workgroup.workgroupTransactionAddOrUpdate.type', text, (type) =>
  formatText(type === 'IN' ? 'finance.income' : 'finance.expense'),
)
