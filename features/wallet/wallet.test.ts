import { beforeEach, expect, test } from 'vitest'
import { applyOperations } from '../../api'
import { pay } from './accounts'
import { EMPTY, mistakesOf, type VoucherTerms, voucherOf } from './actions/voucher-terms'
import { ALL, allTransactions, typesOf } from './lists/transactions'

const terms = (changes: Partial<VoucherTerms>): VoucherTerms => ({ ...EMPTY, title: 'Lunch', fixedPrice: '200', ...changes })

test.each<[string, Partial<VoucherTerms>, string | null]>([
  ['one amount', {}, null],
  ['no name', { title: ' ' }, 'title'],
  ['no amount', { fixedPrice: '0' }, 'fixedPrice'],
  ['one amount to choose from', { priceType: 'determinate', prices: ['200', ''] }, 'prices'],
  ['the same amount twice', { priceType: 'determinate', prices: ['200', '0200'] }, 'prices'],
  ['a maximum below the minimum', { priceType: 'indeterminate', minPrice: '30', maxPrice: '4' }, 'maxPrice'],
  ['any amount', { priceType: 'indeterminate' }, null],
])('a voucher with %s', (_, changes, wrong) => {
  const mistakes = Object.entries(mistakesOf(terms(changes))).flatMap(([name, mistake]) => (mistake ? [name] : []))
  expect(mistakes).toEqual(wrong ? [wrong] : [])
})

test('what was typed for another kind of price is not sent', () => {
  const [, , usage, , , , amounts, , most, least] = voucherOf(terms({ minPrice: '5', maxPrice: '9' }), 'IRR', '1')
  expect([usage, amounts, most, least]).toEqual(['1', ['200'], null, null])
})

const asked: unknown[][] = []
beforeEach(() => asked.splice(0))

test('a payment whose answer was lost counts as made when the service knows it', async () => {
  const lost = () => Promise.reject(new Error('no answer'))
  const createRandomId = () => '7'
  applyOperations({ createRandomId, getWalletTransaction: async () => ({ reference: '4711', stateCode: 'DON' }) })
  await expect(pay(lost)).resolves.toBe('4711')
  applyOperations({ createRandomId, getWalletTransaction: () => Promise.reject(new Error('NOT_FOUND')) })
  await expect(pay(lost)).rejects.toThrow('no answer')
})

test('a report holds every page once', async () => {
  applyOperations({
    getWalletTransactions: async (...args: unknown[]) => {
      asked.push(args)
      return { transactions: [{ id: String(args[0]) }], count: '100' } as never
    },
  })
  expect((await allTransactions('1', ALL)).map(({ id }) => id)).toEqual(['0', '50'])
  expect(asked.map((args) => args.at(-1))).toEqual([[], []])
  expect(typesOf(['WAIT'])).toEqual(['INFPCH'])
})
