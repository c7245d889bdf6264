/*
 * Keeps vouchers, which ask for payments to an account, and decides whether a payment fits one.
 * The terms are stored as the encoded request that created them and decoded on reading. How much
 * was paid isn't stored with the voucher but counted from the transactions that carry its
 * reference, so lists, details and checkVoucher rest on the same lines.
 */
import { VoucherItem } from '../../engine/schema/chosen-numbers'
import { decode, encode, type Of } from '../../engine/schema/codec'
import * as rpc from '../../engine/schema/wallet'
import { on } from '../handlers'
import { notEndless } from '../people'
import { type Context, refuse } from '../service'
import { findAccount, holderOf, nameOf, newReference, ownAccount, pageOf, TENANT } from '../wallet'

interface Voucher {
  reference: string
  user: number
  account: string
  created: number
  status: string
  terms: Of<typeof rpc.CreateVoucher>
}
/**
 * As it lies in the table: the terms are still bytes there, and readVoucher turns them into an
 * object.
 */
type VoucherRow = Omit<Voucher, 'terms'> & { terms: Uint8Array }

// The terms are kept as the request that made them.
const readVoucher = (row: VoucherRow): Voucher => ({ ...row, terms: decode(rpc.CreateVoucher, row.terms) })

export const findVoucher = ({ store }: Context, reference: string): Voucher | undefined => {
  const row = store.get<VoucherRow>('SELECT * FROM vouchers WHERE reference = ?', reference)
  return row && readVoucher(row)
}

/**
 * A payment writes a negative line for the payer and a positive one for the payee. Counting the
 * positive ones alone gives each payment once; with both, the sum would cancel out and the count
 * double. Without payments both are 0.
 */
const paidFor = ({ store }: Context, reference: string): { sum: number; count: number } =>
  store.get<{ sum: number; count: number }>(
    'SELECT coalesce(sum(amount), 0) AS sum, count(*) AS count FROM transactions WHERE voucher = ? AND amount > 0',
    reference,
  )!

/** Whether so much may be paid for it now. */
export function checkVoucher(context: Context, { reference, status, terms }: Voucher, amount: number): void {
  // Counted before the new payment is written. With maximumUsage 3, a count of 2 passes and 3 is
  // refused; with a target of 1000 and 900 paid, 100 passes and 101 is refused. Both dates belong
  // to the open time, and a term that is missing sets no bound.
  const paid = paidFor(context, reference)
  const now = context.service.now()
  const isOpen =
    status === 'ACTIVE' &&
    now >= (terms.fromEffectiveDate ?? 0) &&
    now <= (terms.toEffectiveDate ?? Number.POSITIVE_INFINITY) &&
    (terms.maximumUsage === undefined || paid.count < terms.maximumUsage) &&
    (terms.sumAmountTarget === undefined || BigInt(paid.sum + amount) <= terms.sumAmountTarget)
  if (!isOpen) refuse('VOUCHER_CLOSED')
  // A list of fixed amounts overrides the bounds: with amounts [500] and minAmount 100, a payment
  // of 300 is refused. Without maxAmount the amount is compared with itself and passes. The list
  // needs BigInt because includes never equates a number with a bigint.
  const fits =
    terms.amounts.length > 0
      ? terms.amounts.includes(BigInt(amount))
      : amount >= (terms.minAmount ?? 0n) && amount <= (terms.maxAmount ?? BigInt(amount))
  if (!fits) refuse('AMOUNT_INVALID')
}

function itemOf(context: Context, { reference, status, created, account, terms }: Voucher): VoucherItem {
  const paid = paidFor(context, reference)
  return VoucherItem({
    ...{ reference, name: terms.name, statusType: status, createDate: created, description: terms.description, accountNumber: account },
    ...{
      payOffSumAmount: BigInt(paid.sum),
      consumptionCount: BigInt(paid.count),
      maximumUsage: terms.maximumUsage,
      sumAmountTarget: terms.sumAmountTarget,
    },
  })
}

const vouchers = on(rpc.Vouchers, (context, request) => {
  // The name lies inside the encoded terms, so the filters run here, after decoding. Empty filters
  // let everything through.
  const all = context.store
    .all<VoucherRow>('SELECT * FROM vouchers WHERE user = ? ORDER BY created DESC, reference', context.me)
    .map(readVoucher)
    .filter(
      (one) =>
        (!request.reference || one.reference === request.reference) &&
        (!request.name || one.terms.name.includes(request.name)) &&
        (!request.accountNumber || one.account === request.accountNumber) &&
        one.created >= (request.fromCreateDate ?? 0) &&
        one.created <= (request.toCreateDate ?? Number.POSITIVE_INFINITY),
    )
  // pageOf takes the offset first but returns the limit first.
  const [limit, offset] = pageOf(request.offset, request.limit)
  // The count covers all matches, not the page. itemOf runs after the cut, since it sums up the
  // payments of each voucher with a query of its own.
  return rpc.Vouchers.answer({ vouchers: all.slice(offset, offset + limit).map((one) => itemOf(context, one)), count: BigInt(all.length) })
})

/** What somebody learns of a voucher before paying it. */
function shownVoucher(context: Context, reference: string) {
  const voucher = findVoucher(context, reference) ?? refuse('NOT_FOUND')
  // Takes out the type tag and the fields that the answer names differently or sets itself; the
  // remaining terms are passed on unchanged.
  const { $: _, currencyCode, accountNumber, ...terms } = voucher.terms
  // When the account isn't found, the name of the voucher's maker stands in for its holder.
  const account = findAccount(context.service, voucher.account)
  return {
    ...terms,
    username: account ? holderOf(context, account) : nameOf(context, voucher.user),
    currency: currencyCode,
    accountNumber,
    tenant: TENANT,
    stateType: voucher.status,
    createDate: voucher.created,
    reference,
    userId: voucher.user,
  }
}

export const voucherMethods = [
  on(rpc.CreateVoucher, (context, request) => {
    // Comes first, so that a voucher is made for an account of the caller alone.
    const account = ownAccount(context, request.accountNumber)
    const reference = newReference()
    // They stand in each line about a payment, too.
    notEndless(request.name)
    notEndless(request.description)
    // No status is given, so the table's default applies; checkVoucher accepts payments only while
    // it is ACTIVE.
    context.store.run(
      'INSERT INTO vouchers (reference, user, account, created, terms) VALUES (?, ?, ?, ?, ?)',
      ...[reference, context.me, account.number, context.service.now(), encode(rpc.CreateVoucher, request)],
    )
    return rpc.CreateVoucher.answer({ result: reference })
  }),
  on(rpc.ChangeVoucherStatus, (context, request) => {
    // An unknown voucher gives undefined, which differs from the caller's id as well. Missing and
    // foreign vouchers thus get the same answer.
    if (findVoucher(context, request.reference)?.user !== context.me) refuse('NOT_FOUND')
    context.store.run('UPDATE vouchers SET status = ? WHERE reference = ?', request.statusType, request.reference)
    return rpc.ChangeVoucherStatus.answer({})
  }),
  vouchers,
  on(rpc.GetVoucher, (context, request) => {
    // An unknown reference gives zeros here; the refusal comes from shownVoucher below.
    const paid = paidFor(context, request.reference)
    return rpc.GetVoucher.answer({
      ...shownVoucher(context, request.reference),
      consumptionCount: BigInt(paid.count),
      payOffSumAmount: BigInt(paid.sum),
    })
  }),
  on(rpc.GetInfoByQrCode, (context, request) => {
    // The maker's id is dropped here, while GetVoucher gives it out; his name stays in username.
    const { userId: _, ...voucher } = shownVoucher(context, request.reference)
    return rpc.GetInfoByQrCode.answer({ ...voucher, voucherType: 'VOUCHER' })
  }),
]
