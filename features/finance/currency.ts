import type { JsGroup } from '../../api'
import type { Data } from '../../app/features/fields'
import { type ItemRules, Refusal, writtenWords } from '../../app/features/judge'
import { changeSetting, setting } from '../../app/peers/group'
import { decimalText, getLanguage, numberText } from '../../app/texts'

const CURRENCY = 'meta-currency'
const DECIMALS = 'meta-chart-percentage-decimals'

/** By their numbers, in the order in which they are offered. */
export const CURRENCIES = [364, 365, 366, 826, 840, 978, 250, 578, 392, 356, 643, 949, 784, 156] as const
const TOMAN = 365
const POUND = 826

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
  if (setting(group, CURRENCY, 0) || !group.canEditAdmins) return
  setCurrency(group.id, getCurrency(group)).catch((error) => console.warn('The currency was not settled', error))
}

/** Decimals of the percentages in charts. */
export const getChartNumberPrecision = (group: JsGroup | null): number => Math.min(4, Math.max(0, Math.trunc(setting(group, DECIMALS, 0))))
export const setChartNumberPrecision = (gid: number, decimals: number): Promise<void> => changeSetting(gid, DECIMALS, decimals)

/** In groups of three, with the language's digits. */
export const amountText = (amount: string | number): string => numberText(decimalText(amount))

/** What somebody wrote of money: how much, and for what. */
export const moneyWords = (to: Data, from: Data): string => {
  const { amount } = to
  const isNew = ![undefined, null, '', from.amount].includes(amount)
  // Of several amounts that were refused, nobody would know whose each was.
  const about = writtenWords(to, from) || (isNew && from.title)
  return [isNew ? amountText(String(amount)) : '', about].filter(Boolean).join('\n')
}

/**
 * How entries are changed. Of two amounts for one entry the second would silently take the place of the first, also one that was typed
 * long before, without a network: its author is told instead, and decides anew.
 */
export const moneyRules: Omit<ItemRules, 'fields'> = {
  words: moneyWords,
  admit: ({ data }, change, { from }) =>
    'amount' in change && 'amount' in from && decimalText(from.amount) !== decimalText(data.amount)
      ? new Refusal('finance.amountChanged')
      : change,
}
