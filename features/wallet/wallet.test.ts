/*
 * Checks the wallet logic without drawing any dialog: the terms of a voucher, the life of a
 * payment and the paging of a report. Operations of the service are replaced through
 * applyOperations, which holds until the next call, so a test can change the answers halfway. The
 * payment tests read the stored preferences directly, because what outlives a restart is the point
 * there.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { applyOperations } from '../../api'
import { TestMessenger } from '../../engine/facade/test-messenger'
import { TestClock } from '../../engine/runtime/test-surroundings'
import { startGateway } from '../../gateway'
import { EMPTY, mistakesOf, type VoucherTerms, voucherOf } from './actions/voucher-terms'
import { ALL, allTransactions, typesOf } from './lists/transactions'
import { checkPayments, type Payment, pay } from './payments'

/**
 * Valid as it stands, so each case below changes only what it is about.
 */
const terms = (changes: Partial<VoucherTerms>): VoucherTerms => ({ ...EMPTY, title: 'Lunch', fixedPrice: '200', ...changes })

// The last column names the one field that must be reported, or null for none. The limits 30 and 4
// show that amounts are compared as numbers: as text, '4' would come after '30' and the reversed
// range would pass. Likewise '200' and '0200' are the same amount.
test.each<[string, Partial<VoucherTerms>, string | null]>([
  ['one amount', {}, null],
  ['no name', { title: ' ' }, 'title'],
  ['no amount', { fixedPrice: '0' }, 'fixedPrice'],
  ['one amount to choose from', { priceType: 'determinate', prices: ['200', ''] }, 'prices'],
  ['the same amount twice', { priceType: 'determinate', prices: ['200', '0200'] }, 'prices'],
  ['a maximum below the minimum', { priceType: 'indeterminate', minPrice: '30', maxPrice: '4' }, 'maxPrice'],
  ['any amount', { priceType: 'indeterminate', fixedPrice: '' }, null],
  ['one amount in place of a range', { minPrice: '30', maxPrice: '4' }, null],
  ['a range', { priceType: 'indeterminate', minPrice: '4', maxPrice: '30' }, null],
  ['a minimum alone', { priceType: 'indeterminate', minPrice: '30' }, null],
  ['a maximum alone', { priceType: 'indeterminate', maxPrice: '4' }, null],
  ['two amounts to choose from', { priceType: 'determinate', prices: ['200', '300'] }, null],
  ['an end before its beginning', { expirationType: 'limited', from: 2, until: 1 }, 'until'],
  ['one day', { expirationType: 'limited', from: 1, until: 1 }, null],
  ['a beginning alone', { expirationType: 'limited', from: 1 }, null],
  ['an end alone', { expirationType: 'limited', until: -1 }, null],
  ['days that no longer count', { from: 2, until: 1 }, null],
])('a voucher with %s', (_, changes, wrong) => {
  // Keeps the names of the fields that have a mistake, so an additional, unexpected one fails the
  // case too.
  const mistakes = Object.entries(mistakesOf(terms(changes))).flatMap(([name, mistake]) => (mistake ? [name] : []))
  expect(mistakes).toEqual(wrong ? [wrong] : [])
})

test('what was typed for another kind of price is not sent', () => {
  // Every call carries a range of 5 to 9 and a maxPayment of 20, left over from other choices. The
  // slice takes the eight arguments from index 2 to 9.
  const sent = (changes: Partial<VoucherTerms>) =>
    voucherOf(terms({ minPrice: '5', maxPrice: '9', maxPayment: '20', ...changes }), 'IRR', '1').slice(2, 10)
  // The fixed price goes out as the only amount and the range is dropped. The leading '1' shows
  // that the typed 20 is ignored as well.
  expect(sent({})).toEqual(['1', null, null, null, ['200'], 'IRR', null, null])
  // Neither the days nor the 20 are sent for an unlimited voucher.
  expect(sent({ expirationType: 'unlimited', from: 1, until: 1 })).toEqual([null, null, null, null, ['200'], 'IRR', null, null])
  expect(sent({ expirationType: 'limited', maxPayment: '' })[0]).toBeNull()
  // Now the 20 counts, the fixed price of 200 gives way to an empty list, and the maximum comes
  // before the minimum.
  expect(sent({ priceType: 'indeterminate', expirationType: 'limited' })).toEqual(['20', null, null, null, [], 'IRR', '9', '5'])
})

const asked: unknown[][] = []
// Emptied in place, since the mocks hold on to this same array.
beforeEach(() => asked.splice(0))

describe('a payment', () => {
  const payment = (rid: string): Payment => ({ rid, target: 'u2', name: 'Daniel', amount: '1000', currencyCode: 'IRR' })
  // Plays the storage of the device. It lies outside the modules, so it survives when they are
  // loaded anew.
  const stored = new Map<string, string | null>()
  const remembered = () => [...(stored.get('wallet-payments') ?? '').matchAll(/"rid":"(\d+)"/g)].map(([, rid]) => rid)
  /** A service that knows only payment 7. */
  const operations: Parameters<typeof applyOperations>[0] = {
    getWalletTransaction: async (rid) => {
      // A definite answer that there is no such payment, unlike a plain Error, which leaves its
      // fate open.
      if (rid !== '7') throw { tag: 'NOT_FOUND', message: '' }
      return { reference: '4711', stateCode: 'DON' }
    },
    preferencesGetString: (key) => stored.get(key) ?? null,
    preferencesPutString: (key, value) => void stored.set(key, value),
  }
  const lost = () => Promise.reject(new Error('no answer'))

  test('whose answer was lost counts as made when the service knows it, and is settled either way', async () => {
    applyOperations({ ...operations, getWalletTransaction: lost }) // nobody can be asked either
    await expect(pay(payment('8'), lost)).rejects.toThrow('no answer')
    // The transfer and the question about it both failed, so nobody knows the outcome and the
    // payment must stay on record.
    expect(remembered()).toEqual(['8'])
    applyOperations(operations)
    // The transfer itself fails, but the service knows payment 7, so its reference is returned as
    // if the answer had arrived.
    await expect(pay(payment('7'), lost)).resolves.toBe('4711')
    // The service doesn't know payment 8, so the first failure is passed on and the record is
    // dropped.
    await expect(pay(payment('8'), lost)).rejects.toThrow('no answer')
    expect(remembered()).toEqual([])
  })

  test('is still known after the storage had to be emptied', async () => {
    const clock = new TestClock()
    const gateway = await startGateway({ clock, seed: 'small' })
    const engine = await new TestMessenger(gateway, clock, { logHandler: () => {} }).logIn('09121111111')
    applyOperations(engine.api)
    // The transfer never answers, which leaves the payment on record while the engine restarts.
    void pay(payment('7'), () => new Promise<string>(() => {}))
    // A differing version in the storage is what makes the next start empty it.
    engine.api.preferencesPutString('storage_scheme_version', '112')
    engine.stop().start()
    expect(engine.api.preferencesGetString('wallet-payments')).toContain('"rid":"7"')
    engine.stop()
    await gateway.close()
  })

  test('is remembered while nobody has answered, and asked for by the next start, not sent again', async () => {
    applyOperations(operations)
    const move = vi.fn(() => new Promise<string>(() => {}))
    void pay(payment('7'), move)
    void pay(payment('8'), move)
    await checkPayments() // as after each cut of the line
    // Payment 7 stays although the service knows it, because its own transfer is still waiting for
    // an answer.
    expect(remembered()).toEqual(['7', '8'])

    // Loading the modules anew acts as a restart: what they held in memory is gone and only the
    // stored text remains. The api has to be imported again too, since the new payments module
    // uses the new instance.
    vi.resetModules()
    const next = await import('./payments')
    const { applyOperations: offer } = await import('../../api')
    ;(await import('../../app/texts')).setTexts({ locale: 'en', appName: '', messages: {} }, 'en')
    offer({ ...operations, getWalletTransaction: lost })
    next.loadPayments()
    await next.checkPayments()
    // A check that gets no answer settles nothing.
    expect(remembered()).toEqual(['7', '8'])
    offer(operations)
    // Payment 7 is found and leaves the record; payment 8 is not and stays. The two calls of move
    // are those from before the restart, so nothing was sent twice.
    await next.checkPayments()
    // What didn't arrive stays until the person has seen it.
    expect([remembered(), move.mock.calls.length]).toEqual([['8'], 2])
    expect(stored.get('wallet-payments')).toContain('"isLost":true')
  })
})

test('a report holds every transaction once, also when one is made meanwhile', async () => {
  applyOperations({
    getWalletTransactions: async (...args: unknown[]) => {
      asked.push(args)
      // A count of 100 leads to two pages, starting at 0 and 50. Both contain 'moved', like an
      // entry pushed onto the next page by a new transaction, and the result must hold it once.
      return { transactions: [{ id: String(args[0]) }, { id: 'moved' }], count: '100' } as never
    },
  })
  expect((await allTransactions('1', ALL)).map(({ id }) => id)).toEqual(['0', 'moved', '50'])
  expect(asked.map((args) => args.at(-1))).toEqual([[], []])
  expect(typesOf(['WAIT'])).toEqual(['INFPCH'])
})
