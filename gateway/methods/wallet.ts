/*
 * Moves money between accounts, starts charges, lists transactions and looks after the accounts of
 * groups. Transfers run inside once, under the rid of the request: payee and limits are checked
 * first, then move writes the lines and returns the tracking code. The lines of one transfer share
 * a reference, and the sign of the amount tells the paying side from the receiving one; lists and
 * details find the other party that way. The account of a group is also noted in the group's own
 * row, so setGroupAccount must follow when one is opened or closed.
 */
import { WalletTenant, WalletTransaction, WalletTransactionInfo } from '../../engine/schema/chosen-numbers'
import type { Of } from '../../engine/schema/codec'
import { AccountNumberChanged } from '../../engine/schema/updates'
import * as rpc from '../../engine/schema/wallet'
import { tell } from '../changes'
import { findGroup, type GroupRow, memberOf, membersOf } from '../groups'
import { on, once } from '../handlers'
import { notEndless, userNamed } from '../people'
import { type Context, randomToken, refuse } from '../service'
import { listed } from '../store'
import {
  type AccountRow,
  accountRecord,
  accountsOf,
  amountIn,
  CURRENCY,
  findAccount,
  holderOf,
  isOwn,
  move,
  nameOf,
  newReference,
  openAccount,
  ownAccount,
  pageOf,
  TENANT,
  tellWallet,
} from '../wallet'
import { identityOf } from './identity'
import { checkVoucher, findVoucher } from './vouchers'

/**
 * Takes for granted that the user has an account. Transfers to people and codes are paid from it,
 * as the requests name no source.
 */
const firstAccount = ({ service, me }: Context): AccountRow => accountsOf(service, me)[0]!

// ---- Moving money ---------------------------------------------------------------------------------------------------------

const byUser = on(rpc.WalletTransferByUser, (context, request) =>
  once(context, rpc.WalletTransferByUser, request.rid, () => {
    // The rid goes to move as well as to once; GetWalletTransaction later looks up the line by it.
    const { service, me } = context
    // A line of the account names the payee, so numbers of people can't be tried here.
    const payee = userNamed(context, request.toUserPeer)
    // Unknown, deleted and own destinations get one and the same refusal.
    if (!payee || payee.is_deleted || payee.id === me) return refuse('INCORRECT_DESTINATION')
    const [from, to] = [firstAccount(context), accountsOf(service, payee.id)[0]!]
    const trackingCode = move(service, {
      from,
      to,
      amount: amountIn(request.amount),
      text: request.desc,
      rid: request.rid,
      types: { from: 'CWT', to: 'JID' },
    })
    return rpc.WalletTransferByUser.answer({ trackingCode })
  }),
)

/** A code names an account, or a voucher that is to be paid. */
const accountOfCode = (context: Context, code: string): AccountRow | undefined =>
  findAccount(context.service, findVoucher(context, code)?.account ?? code.replace(/^\w+:/, ''))

/**
 * A code is first looked up whole as a voucher, whose account then receives the money. Failing
 * that, a prefix is cut off: "wallet:123", the form that WalletQRCode gives out, leads to account
 * 123.
 */
const byCode = on(rpc.WalletTransferByQRCode, (context, request) =>
  once(context, rpc.WalletTransferByQRCode, request.rid, () => {
    const { service, me } = context
    const amount = amountIn(request.amount)
    const voucher = findVoucher(context, request.toQRCode)
    // Must run before move: the limits count lines already written, so this payment would
    // otherwise count against itself.
    if (voucher) checkVoucher(context, voucher, amount)
    const to = accountOfCode(context, request.toQRCode)
    // Paying into one's own personal account is refused. An account with a group passes even when
    // its user is the caller, which is the case for whoever opened it through CreateThirdAccount.
    if (!to || (to.grp === null && to.user === me)) return refuse('INCORRECT_DESTINATION')
    // The voucher's reference goes along into the movement, because paidFor finds payments by it.
    // For a plain account it is undefined.
    const movement = { from: firstAccount(context), to, amount, text: request.desc, rid: request.rid, voucher: voucher?.reference }
    return rpc.WalletTransferByQRCode.answer({ trackingCode: move(service, { ...movement, types: { from: 'CWT', to: 'JID' } }) })
  }),
)

const toBank = on(rpc.WalletTransferToBank, (context, request) =>
  once(context, rpc.WalletTransferToBank, request.rid, () => {
    // Here the caller chooses the account; ownAccount checks the number he names.
    const from = ownAccount(context, request.accountNumber)
    if (!identityOf(context).sheba) refuse('BANK_DATA_NOT_FOUND')
    // There is no receiving account, so the movement has no "to" and names a type for the paying
    // side alone. It begins in state UPD, which statesOf counts among the pending ones.
    const movement = { from, amount: amountIn(request.amount), text: request.desc, rid: request.rid, types: { from: 'WTD' }, state: 'UPD' }
    return rpc.WalletTransferToBank.answer({ trackingCode: move(context.service, movement) })
  }),
)

const charge = on(rpc.WalletCharge, (context, request) => {
  const callback = URL.canParse(request.callbackUrl) ? new URL(request.callbackUrl) : refuse('ADDRESS_INVALID')
  // The payment page sends people back there: to a page, or to the program itself.
  if (!/^https?:$/.test(callback.protocol) && callback.host !== 'wallets-refresh') refuse('ADDRESS_INVALID')
  // No money moves yet: the row keeps account, amount and way back under this token, and the
  // answer leads to the payment page with the same token.
  const token = randomToken()
  context.store.run(
    'INSERT INTO charges (token, account, amount, callback) VALUES (?, ?, ?, ?)',
    ...[token, firstAccount(context).number, amountIn(request.amount), callback.href],
  )
  return rpc.WalletCharge.answer({ paymentUrl: `${context.service.address()}/payment/${token}` })
})

// ---- Lists ------------------------------------------------------------------------------------------------------------------

interface TransactionRow {
  id: number
  account: string
  rid: number | bigint | null
  date: number
  type: string
  state: string
  /**
   * Negative on the line of the account that pays, positive on that of the account that receives.
   */
  amount: number
  balance: number
  text: string
  reference: string
  payer: number
  payee: number
  voucher: string | null
}

/** Who got the money. It may have left for a bank. */
function payeeOf(context: Context, { reference, payee }: TransactionRow): string {
  // Looks for the positive line with the same reference, whose account got the money. A transfer
  // to a bank has none, so the name comes from the payee noted in the row.
  const account = context.store.get<AccountRow>(
    'SELECT accounts.* FROM transactions JOIN accounts ON number = account WHERE reference = ? AND amount > 0',
    reference,
  )
  return account ? holderOf(context, account) : nameOf(context, payee)
}

/**
 * Amounts go out as text with their sign. Only a line in state DON has a postDate, and userId is
 * the payee while personId is the payer.
 */
const transactionRecord = (context: Context, row: TransactionRow): WalletTransaction =>
  WalletTransaction({
    id: BigInt(row.id),
    accountNumber: row.account,
    currencyCode: CURRENCY,
    date: row.date,
    desc: row.text,
    amount: `${row.amount}`,
    balance: `${row.balance}`,
    reference: row.reference,
    typeCode: row.type,
    stateCode: row.state,
    entryDate: row.date,
    postDate: row.state === 'DON' ? row.date : undefined,
    username: payeeOf(context, row),
    currency: CURRENCY,
    state: row.state,
    typeTitle: row.type,
    person: nameOf(context, row.payer),
    userId: row.payee,
    personId: row.payer,
  })

/**
 * What both list requests have in common. WalletTransactionsEx adds the states, which statesOf
 * makes from its switches.
 */
interface Wanted {
  offset: bigint
  limit: bigint
  accountNumber?: string | undefined
  ascending: boolean
  fromDate?: number | undefined
  toDate?: number | undefined
  voucherReference?: string | undefined
  transactionTypes?: readonly string[]
  states?: readonly string[]
}

function transactions(context: Context, wanted: Wanted) {
  // A named account must pass ownAccount; without a name all accounts of the caller are searched.
  // Either way the lines are bound to his own numbers.
  const numbers = wanted.accountNumber
    ? [ownAccount(context, wanted.accountNumber).number]
    : accountsOf(context.service, context.me).map((row) => row.number)
  // An empty text or the list '[]' switches its condition off. That way one statement serves any
  // mix of filters, and the numbered parameters keep their places.
  const matching = `account IN (SELECT value FROM json_each(?1)) AND date BETWEEN ?2 AND ?3 AND (?4 = '' OR voucher = ?4)
    AND (?5 = '[]' OR type IN (SELECT value FROM json_each(?5))) AND (?6 = '[]' OR state IN (SELECT value FROM json_each(?6)))`
  // The order must follow ?1 to ?6. The dates use || and not ??, so a 0 from the client also means
  // an open end.
  const values = [
    listed(numbers),
    wanted.fromDate || 0,
    wanted.toDate || Number.MAX_SAFE_INTEGER,
    wanted.voucherReference ?? '',
    listed(wanted.transactionTypes ?? []),
    listed(wanted.states ?? []),
  ]
  // Counts all matches with the same condition as the page below, so the client knows how many
  // pages there are.
  const { count } = context.store.get<{ count: number }>(`SELECT count(*) AS count FROM transactions WHERE ${matching}`, ...values)!
  // pageOf returns limit and offset in this order, which fills ?7 and ?8.
  const rows = context.store.all<TransactionRow>(
    `SELECT * FROM transactions WHERE ${matching} ORDER BY id ${wanted.ascending ? '' : 'DESC'} LIMIT ?7 OFFSET ?8`,
    ...[...values, ...pageOf(wanted.offset, wanted.limit)],
  )
  return { transactions: rows.map((row) => transactionRecord(context, row)), count: BigInt(count) }
}

/** Done, waiting and cancelled ones, as asked; all when nothing is chosen. */
const statesOf = (request: Of<typeof rpc.WalletTransactionsEx>): string[] =>
  [request.includeDone && ['DON'], request.includePending && ['UPD', 'PND'], request.includeCanceled && ['CNL', 'INA']].flatMap(
    (some) => some || [],
  )

/**
 * Both sides of a transfer can carry the same rid, so all rows are read and the caller's own is
 * picked. A foreign line is refused just like an unknown one. The column name comes from two fixed
 * words, never from a request.
 */
function transactionOf(context: Context, column: 'id' | 'rid', value: bigint): TransactionRow {
  const rows = context.store.all<TransactionRow>(`SELECT * FROM transactions WHERE ${column === 'id' ? 'id' : 'rid'} = ?`, value)
  const isMine = ({ account }: TransactionRow) => {
    const row = findAccount(context.service, account)
    return row !== undefined && isOwn(context, row)
  }
  return rows.find(isMine) ?? refuse('NOT_FOUND')
}

const info = on(rpc.GetWalletTransactionInfo, (context, request) => {
  const row = transactionOf(context, 'id', request.id)
  // The other side of the transfer, found by the shared reference. It stays empty for a transfer
  // to a bank, which has no second line.
  const other =
    context.store.get<{ account: string }>('SELECT account FROM transactions WHERE reference = ? AND id != ?', row.reference, row.id)
      ?.account ?? ''
  // A line of -500 on account A means from A to the other one; a line of 500 on A means from the
  // other one to A.
  const [from, to] = row.amount < 0 ? [row.account, other] : [other, row.account]
  // These fields are taken out because they appear below under other names; the shared rest is
  // passed on as it is.
  const { $: _, username, userId, personId, reference, ...shared } = transactionRecord(context, row)
  // Transfers here involve no cards, so these are the same for each line.
  const absent = {
    mediaId: 0n,
    mediaSerialNumber: '',
    mediaTypeId: 0n,
    mediaTypeCode: '',
    mediaTypeDesc: '',
    fromCardNumber: '',
    toCardNumber: '',
  }
  const transactionInfo = WalletTransactionInfo({
    ...shared,
    ...absent,
    voucherReference: row.voucher ?? '',
    voucherName: row.voucher ? (findVoucher(context, row.voucher)?.terms.name ?? '') : '',
    iban: row.type === 'WTD' ? identityOf(context).sheba : '',
    ibanOwnerName: row.type === 'WTD' ? nameOf(context, row.payer) : '',
    fromAccountNumber: from,
    fromAccountOwnerId: `${personId}`,
    fromAccountOwnerName: shared.person,
    toAccountNumber: to,
    toAccountOwnerId: `${userId}`,
    toAccountOwnerName: username,
    operation: row.type,
    operationDesc: row.text,
    traceNumber: reference,
  })
  return rpc.GetWalletTransactionInfo.answer({ transactionInfo })
})

// ---- Accounts of groups -------------------------------------------------------------------------------------------------------

function groupOf(context: Context, id: bigint): GroupRow {
  const group = findGroup(context.service, Number(id))
  // Only administrators of the group get past this; an unknown group gets the same refusal as a
  // lack of rights.
  return group && memberOf(context.service, group.id, context.me)?.is_admin ? group : refuse('NO_PERMISSION')
}

/**
 * Closed accounts don't count, so a group can open a new one after closing the old.
 */
const accountOfGroup = (context: Context, group: GroupRow): AccountRow | undefined =>
  context.store.get<AccountRow>('SELECT * FROM accounts WHERE grp = ? AND is_closed = 0', group.id)

/**
 * Keeps the number in the group's row in step with the accounts table and tells all members. An
 * undefined number takes it away.
 */
function setGroupAccount(context: Context, group: GroupRow, accountNumber: string | undefined): void {
  context.store.run('UPDATE groups SET account = ? WHERE id = ?', accountNumber, group.id)
  tell(context.service, membersOf(context.service, group.id), AccountNumberChanged({ groupId: group.id, accountNumber }))
}

export const walletMethods = [
  on(rpc.LoadWalletAccounts, ({ service, me }) =>
    rpc.LoadWalletAccounts.answer({ accounts: accountsOf(service, me).map((row) => accountRecord(service, row)) }),
  ),
  on(rpc.GetWalletTenants, () =>
    rpc.GetWalletTenants.answer({ tenants: [WalletTenant({ code: TENANT, name: 'کاج', desc: '', isCurrent: true })] }),
  ),
  byUser,
  byCode,
  toBank,
  charge,
  on(rpc.WalletTransactions, (context, request) => rpc.WalletTransactions.answer(transactions(context, request))),
  on(rpc.WalletTransactionsEx, (context, request) =>
    rpc.WalletTransactionsEx.answer(transactions(context, { ...request, states: statesOf(request) })),
  ),
  on(rpc.GetWalletTransaction, (context, request) => {
    const { state, reference } = transactionOf(context, 'rid', request.rid)
    return rpc.GetWalletTransaction.answer({ stateCode: state, reference })
  }),
  info,
  on(rpc.WalletQRCode, (context) => {
    // The code is given out only to somebody whose identity record has one.
    if (!identityOf(context).code) refuse('NO_IDENTITY_VERIFICATION')
    return rpc.WalletQRCode.answer({ qrCode: `wallet:${firstAccount(context).number}` })
  }),
  on(rpc.UserInfoByQRCode, (context, request) => {
    // Accepts the same codes as the transfer, so a client can show the receiver's name before
    // paying.
    const row = accountOfCode(context, request.qrCode) ?? refuse('WALLET_NOT_FOUND')
    return rpc.UserInfoByQRCode.answer({ recipientName: holderOf(context, row) })
  }),
  on(rpc.CreateThirdAccount, (context, request) => {
    const group = groupOf(context, request.thirdId)
    // Keeps a group to one open account, which accountOfGroup relies on when it reads a single
    // row.
    if (accountOfGroup(context, group)) refuse('ACCOUNT_EXISTS')
    // The account is opened in the caller's name with the group's id beside it. An empty
    // description gives way to thirdName.
    const { number } = openAccount(context.service, context.me, notEndless(request.description || request.thirdName), group.id)
    setGroupAccount(context, group, number)
    return rpc.CreateThirdAccount.answer({ accountNumber: number, reference: newReference(), date: `${context.service.now()}` })
  }),
  on(rpc.GetThirdAccounts, (context, request) => {
    const row = accountOfGroup(context, groupOf(context, request.thirdId))
    // The list holds one account at most, so the count is 1 or 0.
    return rpc.GetThirdAccounts.answer({ accounts: row ? [accountRecord(context.service, row)] : [], count: row ? 1n : 0n })
  }),
  on(rpc.ChangeAccountDescription, (context, request) => {
    // ownAccount is evaluated before the statement runs, so a foreign number is refused with
    // nothing changed.
    context.store.run(
      'UPDATE accounts SET description = ? WHERE number = ?',
      notEndless(request.description),
      ownAccount(context, request.accountNumber).number,
    )
    tellWallet(context.service, context.me)
    return rpc.ChangeAccountDescription.answer({})
  }),
  on(rpc.CloseAccount, (context, request) => {
    const group = groupOf(context, request.thirdId)
    const row = accountOfGroup(context, group) ?? refuse('WALLET_NOT_FOUND')
    // The money has to leave first; closing moves nothing.
    if (row.balance > 0) refuse('WALLET_BALANCE_NOT_EMPTY')
    // The row is marked and not deleted. Only after that is the number taken from the group and
    // its members told.
    context.store.run('UPDATE accounts SET is_closed = 1 WHERE number = ?', row.number)
    setGroupAccount(context, group, undefined)
    return rpc.CloseAccount.answer({})
  }),
  // There are no other brands on one machine.
]
