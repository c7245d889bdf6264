/*
 * Turns vouchers and wallet transactions from the schema into plain objects. Both kinds of voucher
 * share `voucherBase` and add their own fields to it. Large numbers leave as text, since a plain
 * number can't hold each bigint exactly and `JSON.stringify` throws on one.
 */
import type { JsQrVoucher, JsVoucher, JsWalletTransaction } from '../../api/types'
import type * as api from '../schema'

/**
 * Compares with undefined instead of testing for truth, so that 0 gives `'0'` and stays distinct
 * from a missing value, null.
 */
const longOrNull = (value: bigint | number | undefined): string | null => (value === undefined ? null : String(value))

/** What both kinds of voucher tell. */
const voucherBase = (voucher: api.Of<typeof api.GetVoucher.answer> | api.Of<typeof api.GetInfoByQrCode.answer>) => ({
  name: voucher.name ?? '',
  description: voucher.description ?? '',
  username: voucher.username ?? '',
  currency: voucher.currency ?? '',
  accountNumber: voucher.accountNumber ?? '',
  tenant: voucher.tenant ?? '',
  maximumUsage: longOrNull(voucher.maximumUsage),
  fromEffectiveDate: longOrNull(voucher.fromEffectiveDate),
  toEffectiveDate: longOrNull(voucher.toEffectiveDate),
  amounts: voucher.amounts.map(String),
  maxAmount: longOrNull(voucher.maxAmount),
  minAmount: longOrNull(voucher.minAmount),
  sumAmountTarget: longOrNull(voucher.sumAmountTarget),
  stateType: voucher.stateType ?? '',
  createDate: String(voucher.createDate ?? 0),
  reference: voucher.reference ?? '',
})

/**
 * Missing values differ by field: no `consumptionCount` gives null, no `payOffSumAmount` gives
 * `'0'`.
 */
export const toVoucher = (voucher: api.Of<typeof api.GetVoucher.answer>): JsVoucher => ({
  ...voucherBase(voucher),
  consumptionCount: longOrNull(voucher.consumptionCount),
  payOffSumAmount: String(voucher.payOffSumAmount ?? 0n),
  userId: voucher.userId ?? 0,
})
export const toQrVoucher = (voucher: api.Of<typeof api.GetInfoByQrCode.answer>): JsQrVoucher => ({
  ...voucherBase(voucher),
  voucherType: voucher.voucherType ?? '',
})

/** A transaction that isn't posted yet has no `postDate` at all. */
export function toWalletTransaction(info: api.WalletTransactionInfo): JsWalletTransaction {
  // Takes out the schema's tag `$` and the fields that change their name or form. What remains in
  // `same` goes through as it is, so a field added to the schema shows up in the result unless it
  // is taken out here.
  const { $: _, id, mediaId, mediaTypeId, mediaTypeDesc, fromAccountOwnerId, toAccountOwnerId, operationDesc, postDate, ...same } = info
  // Spreading `false` adds no key, which is how `postDate` stays away altogether; a date of 0 is
  // still kept.
  return {
    ...same,
    id: String(id),
    mediaId: String(mediaId),
    mediaTypeId: String(mediaTypeId),
    mediaTypeDescription: mediaTypeDesc,
    fromAccountOwnerIdentifier: fromAccountOwnerId,
    toAccountOwnerIdentifier: toAccountOwnerId,
    operationDescription: operationDesc,
    ...(postDate !== undefined && { postDate }),
  }
}
