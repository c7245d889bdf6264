/*
 * Drives a gateway running inside the test process and checks where wallet money may go, who may
 * read of it and what is refused. Each test gets a new gateway with two accounts and a clock that
 * stands still. Money enters through the payment page that `charge` fetches over HTTP, while the
 * wallet requests go through `call`, which returns or throws at once, and `refusal` turns the
 * outcome into a word to compare. Amounts and balances are strings, voucher terms are bigints. The
 * last test leaves the shared gateway aside and runs two of its own, one after the other, over the
 * same folder.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { DeleteAccount, DeleteAccountSendCode } from '../engine/schema/auth'
import { CreateGroup, LeaveAndDelete } from '../engine/schema/groups'
import { UserOutPeer } from '../engine/schema/structs'
import * as rpc from '../engine/schema/wallet'
import { type Account, type Gateway, startGateway } from './gateway'
import { Store } from './store'

let gateway: Gateway
let ali: Account
let sara: Account
/**
 * The validity days of vouchers are set one millisecond either side of this, which works only
 * because the clock never moves.
 */
const now = 1_700_000_000_000

beforeEach(async () => {
  // Started anew before each test, so every balance begins at 0 and no voucher or group is left
  // from the test before.
  gateway = await startGateway({ clock: { now: () => now } })
  ali = gateway.account('0912 000 0001', 'Ali')
  sara = gateway.account('0912 000 0002', 'Sara')
})
afterEach(() => gateway.close())

const accountOf = (who: Account) => who.call(rpc.LoadWalletAccounts({})).accounts[0]!
const balances = () => [ali, sara].map((who) => accountOf(who).balance)
/**
 * Gives 'done' when nothing is thrown, else the tag of the error, which is undefined for an error
 * without one. It sees only what is thrown during the call itself: a promise that is rejected
 * later would count as 'done'.
 */
const refusal = (call: () => unknown) => {
  try {
    call()
    return 'done'
  } catch (error) {
    return (error as { tag?: string }).tag
  }
}
/**
 * Opens a charge, loads its page and answers it as the form would. Both 'pay' and 'cancel' end in
 * the same redirect, so only the balance tells them apart. The address is returned so that a test
 * can try it a second time.
 */
async function charge(who: Account, amount: string, answer = 'pay') {
  const { paymentUrl } = who.call(rpc.WalletCharge({ tenantCode: '', username: '', amount, callbackUrl: 'tavrune://wallets-refresh' }))
  expect((await fetch(paymentUrl)).status).toBe(200)
  // The redirect is left unfollowed because it leads to the program's own scheme, which fetch
  // cannot open; its status and target are what is checked.
  const done = await fetch(paymentUrl, { method: 'POST', body: `answer=${answer}`, redirect: 'manual' })
  expect([done.status, done.headers.get('location')]).toEqual([303, 'tavrune://wallets-refresh'])
  return paymentUrl
}
/**
 * Shared by all tests and never set back. A transfer is known by this number, so each new one must
 * count it up, or it would be taken for a repetition.
 */
let rid = 5000n
/**
 * Builds a transfer to sara without sending it, so one result can be sent twice under the same id.
 * `more` is spread last and may therefore replace the receiver.
 */
const pay = (amount: string, more: object = {}) =>
  rpc.WalletTransferByUser({
    ...{ tenantCode: '', username: '', amount, desc: 'lunch', currencyCode: 'IRR', rid: ++rid },
    toUserPeer: sara.userPeer,
    ...more,
  })

test('money comes from the payment page, once, and moves once for each id', async () => {
  const url = await charge(ali, '1000')
  expect((await fetch(url, { method: 'POST', body: 'answer=pay' })).status).toBe(404)
  await charge(ali, '500', 'cancel')
  expect(balances()).toEqual(['1000', '0'])
  expect(ali.updates.at(-1)).toMatchObject({ $: 'WalletChanged', accounts: [{ balance: '1000' }] })

  const transfer = pay('400')
  // The same object goes out twice, as when a client repeats a request whose answer was lost. The
  // second call gets the first answer, and 400 moves once: 1000 becomes 600, not 200.
  expect(ali.call(transfer)).toEqual(ali.call(transfer))
  expect(balances()).toEqual(['600', '400'])
  // 601 is one more than ali has left. The others are no positive whole number in plain digits,
  // and '1e3' must not be read as 1000.
  for (const amount of ['601', '-5', '0', '1e3', '']) expect(refusal(() => ali.call(pay(amount)))).not.toBe('done')
  expect(refusal(() => sara.call(pay('1')))).toBe('INCORRECT_DESTINATION')
  // Nobody learns names by trying all ids.
  const stranger = { toUserPeer: UserOutPeer({ uid: sara.id, accessHash: 0n }) }
  expect(refusal(() => ali.call(pay('1', stranger)))).toBe('INCORRECT_DESTINATION')
  expect(balances()).toEqual(['600', '400'])

  const list = (who: Account, more: object = {}) =>
    who.call(rpc.WalletTransactionsEx({ offset: 0n, limit: 20n, ascending: false, includeDone: true, ...more }))
  // The newest comes first. The list must have exactly these two entries, so neither the cancelled
  // charge nor the repeated transfer left a trace.
  expect(list(ali).transactions).toMatchObject([
    { typeCode: 'CWT', amount: '-400', balance: '600', person: 'Ali', username: 'Sara' },
    { typeCode: 'DPS', amount: '1000', balance: '1000' },
  ])
  expect(list(ali, { transactionTypes: ['DPS'] }).count).toBe(1n)
  // Each side has its own entry for a transfer. The one in sara's list is hers, so ali is told
  // NOT_FOUND for its id although he sent the money.
  const [received] = list(sara).transactions
  expect(sara.call(rpc.GetWalletTransactionInfo({ id: received!.id })).transactionInfo).toMatchObject({ fromAccountOwnerName: 'Ali' })
  expect(refusal(() => ali.call(rpc.GetWalletTransactionInfo({ id: received!.id })))).toBe('NOT_FOUND')
  const begin = (callbackUrl: string) =>
    refusal(() => ali.call(rpc.WalletCharge({ tenantCode: '', username: '', amount: '1', callbackUrl })))
  expect(['javascript:alert(1)', 'https://office.test/'].map(begin)).toEqual(['ADDRESS_INVALID', 'done'])
})

test('a voucher is paid within its terms', async () => {
  await charge(ali, '100000')
  const { accountNumber } = accountOf(sara)
  const terms = { name: 'Ticket', description: '', currencyCode: 'IRR', accountNumber }
  const code = (more: object) => sara.call(rpc.CreateVoucher({ ...terms, ...more })).result
  const buy = (toQRCode: string, amount: string) =>
    refusal(() => ali.call(rpc.WalletTransferByQRCode({ tenantCode: '', username: '', amount, toQRCode, desc: '', rid: ++rid })))
  expect(refusal(() => code({ name: 'x'.repeat(10_001) }))).toMatch(/LONG|INVALID/)
  const fixed = code({ amounts: [100n, 200n], maximumUsage: 2n })
  // The calls run in order against one voucher. 150 is not among its amounts and uses nothing up;
  // 100 and 200 take the two uses, so the second 100 comes too late.
  expect(['150', '100', '200', '100'].map((amount) => buy(fixed, amount))).toEqual(['AMOUNT_INVALID', 'done', 'done', 'VOUCHER_CLOSED'])
  const free = code({ minAmount: 10n, maxAmount: 50n, sumAmountTarget: 60n })
  // 9 and 51 lie just outside the limits. After the first 50, another would make 100, above the
  // target of 60, and is refused; 10 still fits, since it makes exactly 60.
  expect(['9', '51', '50', '50', '10'].map((amount) => buy(free, amount))).toEqual([
    'AMOUNT_INVALID',
    'AMOUNT_INVALID',
    'done',
    'VOUCHER_CLOSED',
    'done',
  ])
  expect(sara.call(rpc.GetVoucher({ reference: fixed }))).toMatchObject({
    name: 'Ticket',
    consumptionCount: 2n,
    payOffSumAmount: 300n,
    userId: sara.id,
  })
  sara.call(rpc.ChangeVoucherStatus({ reference: free, statusType: 'INACTIVE' }))
  // The used-up voucher still counts as ACTIVE: its limit is checked when somebody pays, not
  // written into its status. The one refused for its long name is not listed at all.
  expect(
    sara
      .call(rpc.Vouchers({ offset: 0n, limit: 10n }))
      .vouchers.map((one) => one.statusType)
      .sort(),
  ).toEqual(['ACTIVE', 'INACTIVE'])
  // Both ends belong to the period: a voucher that begins and ends at this very moment can be
  // paid, one that begins a millisecond later or ended a millisecond earlier cannot.
  const [on, from, to] = [{ fromEffectiveDate: now, toEffectiveDate: now }, { fromEffectiveDate: now + 1 }, { toEffectiveDate: now - 1 }]
  const ended = code({ amounts: [10n] })
  sara.call(rpc.ChangeVoucherStatus({ reference: ended, statusType: 'INACTIVE' }))
  expect([ended, ...[on, from, to].map((days) => code({ amounts: [10n], ...days }))].map((one) => buy(one, '10'))).toEqual([
    'VOUCHER_CLOSED',
    'done',
    'VOUCHER_CLOSED',
    'VOUCHER_CLOSED',
  ])
  // Neither an unknown number nor the payer's own account is a destination.
  expect(['0000', accountOf(ali).accountNumber].map((to) => buy(to, '10'))).toEqual(['INCORRECT_DESTINATION', 'INCORRECT_DESTINATION'])
  // Only the accepted payments count: 100 + 200 for the first voucher, 50 + 10 for the second and
  // 10 for the one valid now make 370, and 100000 - 370 = 99630.
  expect(balances()).toEqual(['99630', '370'])
})

test('a code to be paid by, and the bank, ask who one is', async () => {
  expect(refusal(() => ali.call(rpc.WalletQRCode({ currencyCode: 'IRR' })))).toBe('NO_IDENTITY_VERIFICATION')
  ali.call(rpc.SetWalletUserInfo({ firstName: 'Ali', lastName: 'A', nationalCode: '0012345679', shebaCode: '', cardNumber: '' }))
  const { qrCode } = ali.call(rpc.WalletQRCode({ currencyCode: 'IRR' }))
  expect(sara.call(rpc.UserInfoByQRCode({ qrCode })).recipientName).toBe('Ali')
  const { accountNumber } = accountOf(ali)
  // The wallet is empty too, yet the answer names the bank data, so these are looked at before the
  // balance.
  expect(refusal(() => ali.call(rpc.WalletTransferToBank({ accountNumber, amount: '5', desc: '', rid: 1n })))).toBe('BANK_DATA_NOT_FOUND')

  sara.call(rpc.WalletStartAuthentication({ nationalCode: '0012345679', birthDate: '1370/01/01' }))
  const { uploadUrl, headers } = sara.call(rpc.CheckPersonalInfo({ serialNumber: '1' }))
  // The upload is a plain HTTP request outside the session, so the header handed out with its
  // address is what admits it.
  const send = (Authorization: string) => fetch(uploadUrl!, { method: 'POST', headers: { Authorization }, body: 'pictures' })
  expect((await send('guess')).status).toBe(403)
  expect((await send(headers[0]!.value)).status).toBe(200)
  // Asking moves the check on: the first call reports a step still under way, the second the
  // acceptance. The calls must stay two, and in this order.
  const steps = [1, 2].map(() => sara.call(rpc.CheckAuthentication({})))
  expect(steps.map((step) => [step.status, step.statusType])).toEqual([
    [false, 'ACQUIRER_STATUS_UPLOAD_SELF_VIDEO'],
    [true, 'ACQUIRER_STATUS_ACCEPT'],
  ])
})

test('a group has an account in an administrator’s hands', () => {
  const thirdId = BigInt(ali.call(CreateGroup({ rid: ++rid, title: 'Office', users: [sara.userPeer] })).group!.id)
  // Being a member is not enough, even while the group has no account yet.
  expect(refusal(() => sara.call(rpc.GetThirdAccounts({ thirdId })))).toBe('NO_PERMISSION')
  const { accountNumber } = ali.call(rpc.CreateThirdAccount({ thirdId, thirdName: 'Office', currency: 'IRR', description: 'Till' }))
  // Members hear of the new account although they may not list it.
  expect(sara.updates.at(-1)).toMatchObject({ $: 'AccountNumberChanged', accountNumber })
  expect(ali.call(rpc.GetThirdAccounts({ thirdId })).accounts).toMatchObject([{ accountNumber, description: 'Till' }])
  const rename = (who: Account) => refusal(() => who.call(rpc.ChangeAccountDescription({ accountNumber, description: 'Cash' })))
  expect([rename(ali), rename(sara)]).toEqual(['done', 'WALLET_NOT_FOUND'])
  ali.call(LeaveAndDelete(ali.group(Number(thirdId)))) // Sara leads it now
  expect([rename(ali), rename(sara)]).toEqual(['WALLET_NOT_FOUND', 'done'])
  sara.call(rpc.CloseAccount({ thirdId }))
  expect(sara.call(rpc.GetThirdAccounts({ thirdId })).accounts).toEqual([])
})

test('what came into the account of a group is read by whoever leads the group now', async () => {
  const thirdId = BigInt(ali.call(CreateGroup({ rid: ++rid, title: 'Office', users: [sara.userPeer] })).group!.id)
  const { accountNumber } = ali.call(rpc.CreateThirdAccount({ thirdId, thirdName: 'Office', currency: 'IRR', description: 'Till' }))
  await charge(sara, '400')
  sara.call(
    rpc.WalletTransferByQRCode({ ...{ tenantCode: '', username: '', amount: '400' }, toQRCode: accountNumber, desc: '', rid: ++rid }),
  )
  // It goes to the group, not to whoever once opened its account: he can pay into it himself.
  expect(sara.call(rpc.UserInfoByQRCode({ qrCode: accountNumber })).recipientName).toBe('Office')
  await charge(ali, '5')
  ali.call(rpc.WalletTransferByQRCode({ ...{ tenantCode: '', username: '', amount: '5' }, toQRCode: accountNumber, desc: '', rid: ++rid }))
  const { transactions } = ali.call(rpc.WalletTransactions({ offset: 0n, limit: 9n, accountNumber, ascending: false }))
  // The name shown is the receiver's. Ali's own payment of 5 also reads 'Office', though he opened
  // the account.
  expect(transactions.map(({ username }) => username)).toEqual(['Office', 'Office'])
  const read = (who: Account) => refusal(() => who.call(rpc.GetWalletTransactionInfo({ id: BigInt(transactions[0]!.id) })))
  // The same entry is read before and after ali leaves. The right to it follows the lead of the
  // group at the time of asking, so it passes to sara whole.
  expect([read(ali), read(sara)]).toEqual(['done', 'NOT_FOUND'])
  ali.call(LeaveAndDelete(ali.group(Number(thirdId))))
  expect([read(ali), read(sara)]).toEqual(['NOT_FOUND', 'done'])
})

test('nobody deletes an account with money in its wallet', async () => {
  await charge(ali, '400')
  const leave = () => refusal(() => ali.call(DeleteAccountSendCode({})))
  expect(leave()).toBe('WALLET_BALANCE_NOT_EMPTY')
  ali.call(pay('400'))
  // Paying out all 400 makes the wallet empty. This call also asks for the code with which the
  // account is deleted further down.
  expect(leave()).toBe('done')
  const ask = (accountNumber: string) =>
    ali.call(rpc.CreateVoucher({ name: 'Taxi', description: '', currencyCode: 'IRR', accountNumber, amounts: [1n] })).result
  const thirdId = BigInt(ali.call(CreateGroup({ rid: ++rid, title: 'Office', users: [sara.userPeer] })).group!.id)
  const till = ali.call(rpc.CreateThirdAccount({ thirdId, thirdName: 'Office', currency: 'IRR', description: 'Till' }))
  // One voucher pays into ali's own account, the other into the group's. Both are made before the
  // deletion, as he can ask for nothing afterwards.
  const requests = [accountOf(ali), till].map(({ accountNumber }) => ask(accountNumber))
  ali.call(DeleteAccount({ code: gateway.loginCode }))
  // Nor pays anybody into a deleted one. The till is still the group's.
  expect(refusal(() => sara.call(pay('1', { toUserPeer: ali.userPeer })))).toBe('INCORRECT_DESTINATION')
  const settle = (toQRCode: string) =>
    refusal(() =>
      sara.call(rpc.WalletTransferByQRCode({ ...{ tenantCode: '', username: '', amount: '1' }, toQRCode, desc: '', rid: ++rid })),
    )
  expect(requests.map(settle)).toEqual(['VOUCHER_CLOSED', 'done'])
  // Sara received 400 and paid 1 into the till; the refused payment cost her nothing.
  expect(accountOf(sara).balance).toBe('399')
})

test('nobody pays into an account that somebody deleted while an older version ran', async () => {
  const data = mkdtempSync(path.join(tmpdir(), 'gateway-'))
  const first = await startGateway({ data })
  const omid = first.account('0912 000 0001', 'Omid')
  const { accountNumber } = accountOf(omid)
  const terms = { name: 'Taxi', description: '', currencyCode: 'IRR', accountNumber, amounts: [] }
  const { result } = omid.call(rpc.CreateVoucher(terms))
  omid.call(DeleteAccountSendCode({}))
  omid.call(DeleteAccount({ code: first.loginCode }))
  // Closed before the store opens the same folder, and the store in turn before the next gateway
  // starts.
  await first.close()
  const store = new Store(data)
  // Puts back the state in which the deletion had closed neither vouchers nor accounts. The user
  // stays deleted, and from that alone the next gateway has to refuse.
  store.run("UPDATE vouchers SET status = 'ACTIVE'")
  store.run('UPDATE accounts SET is_closed = 0')
  store.close()

  const next = await startGateway({ data })
  const payer = next.account('0912 000 0002', 'Sara')
  // With 400 at hand, neither refusal below can come from a lack of money.
  await charge(payer, '400')
  const settle = (toQRCode: string) =>
    refusal(() =>
      payer.call(rpc.WalletTransferByQRCode({ ...{ tenantCode: '', username: '', amount: '1' }, toQRCode, desc: '', rid: ++rid })),
    )
  expect([result, accountNumber].map(settle)).toEqual(['VOUCHER_CLOSED', 'INCORRECT_DESTINATION'])
  // The hook after each test closes only the shared gateway, so this one is closed here, before
  // its folder is removed.
  await next.close()
  rmSync(data, { recursive: true })
})
