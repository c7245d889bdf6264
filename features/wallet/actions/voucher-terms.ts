/**
 * Turns the texts of a voucher form into field mistakes and into the argument list of a request.
 * EMPTY is the blank form, mistakesOf gives null or a message id for each field it checks, and
 * voucherOf builds the ordered tuple. voucherOf repeats none of those checks: a blank fixed price,
 * for instance, would go straight into its result.
 */
export type PriceType = 'indeterminate' | 'fixed' | 'determinate'
export type ExpirationType = 'once' | 'unlimited' | 'limited'

/** A voucher as its form shows it; amounts and counts are texts of digits. */
export interface VoucherTerms {
  title: string
  description: string
  priceType: PriceType
  minPrice: string
  maxPrice: string
  fixedPrice: string
  prices: readonly string[]
  expirationType: ExpirationType
  from: number | null
  until: number | null
  maxPayment: string
}

export const EMPTY: VoucherTerms = {
  title: '',
  description: '',
  priceType: 'fixed',
  minPrice: '',
  maxPrice: '',
  fixedPrice: '',
  prices: ['', ''],
  expirationType: 'once',
  from: null,
  until: null,
  maxPayment: '',
}

/** What keeps a voucher from being made: the message id of each field's mistake. */
export function mistakesOf({ title, priceType, minPrice, maxPrice, fixedPrice, prices, expirationType, from, until }: VoucherTerms) {
  // A blank text counts as 0 and a malformed one as NaN, and neither is above 0, so such rows drop
  // out first. Prices are then compared as numbers: '100' and '0100' are two texts but one Set
  // member, and 1 < 2 reports a duplicate before the count is looked at.
  const given = prices.filter((price) => Number(price) > 0)
  const texts = 'modals.wallet.walletActions.bodies.receive'
  return {
    title: title.trim() ? null : 'formValidation.isRequired',
    fixedPrice: priceType === 'fixed' && !(Number(fixedPrice) > 0) ? 'modals.transaction.errors.number' : null,
    maxPrice:
      priceType === 'indeterminate' && minPrice && maxPrice && Number(maxPrice) < Number(minPrice) ? 'formValidation.invalid' : null,
    prices:
      priceType !== 'determinate'
        ? null
        : new Set(given.map(Number)).size < given.length
          ? `${texts}.duplicatePriceError`
          : given.length < 2
            ? `${texts}.minimumPricesCountError`
            : null,
    until: expirationType === 'limited' && from !== null && until !== null && until < from ? 'formValidation.endDate' : null,
  }
}

/** The arguments with which the service makes the voucher, in its order. */
export function voucherOf(terms: VoucherTerms, currencyCode: string, accountNumber: string) {
  const { title, description, priceType, minPrice, maxPrice, fixedPrice, prices, expirationType, from, until, maxPayment } = terms
  const isLimited = expirationType === 'limited'
  const isOpen = priceType === 'indeterminate'
  // An open price sends no amounts, as its bounds travel in places of their own further down; a
  // choice of prices leaves out blank rows just as mistakesOf does.
  const amounts = isOpen ? [] : priceType === 'fixed' ? [fixedPrice] : prices.filter((price) => Number(price) > 0)
  return [
    title.trim(),
    description.trim(),
    expirationType === 'once' ? '1' : isLimited && Number(maxPayment) > 0 ? maxPayment : null,
    isLimited ? from : null,
    // The last day counts to its end.
    isLimited && until !== null ? new Date(until).setHours(23, 59, 59, 999) : null,
    null,
    amounts,
    currencyCode,
    (isOpen && maxPrice) || null,
    (isOpen && minPrice) || null,
    accountNumber,
  ] as const
}
