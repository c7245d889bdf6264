// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, beforeAll, expect, test } from 'vitest'
import { applyOperations, type JsVoucher, type JsWalletAccount } from '../../../api'
import { setTexts } from '../../../app/texts'
import { queryClient } from '../../../ui/kit/query'
import { show } from '../../../ui/kit/testing'
import { Receive } from '../actions/Receive'
import VoucherPaymentModal from './VoucherPaymentModal'

beforeAll(() => setTexts({ locale: 'en', appName: '', messages: {} }, 'en'))
afterEach(() => {
  cleanup()
  queryClient.clear()
})

test('a voucher with endless words and amounts opens as fast as another', async () => {
  const amounts = Array.from({ length: 20_000 }, (_, index) => `${index + 1}`)
  const voucher = { name: 'Cake', description: 'a\n'.repeat(100_000), currency: 'IRR', stateType: 'ACTIVE', reference: '1', amounts }
  applyOperations({
    getVoucher: async () => voucher as unknown as JsVoucher,
    getWalletAccounts: async () => [{ accountNumber: '1', currencyCode: 'IRR', balance: '5', typeCode: 'WAL_BAL' }] as never,
    bindUpdateProcessor: () => ({ unbind() {} }),
  })
  show(<VoucherPaymentModal isOpen onClose={() => {}} reference="1" />, {})
  await screen.findByText('Cake')
  expect(document.querySelectorAll('input[type=radio]')).toHaveLength(100)
  expect(screen.getAllByTestId('show-more')).toHaveLength(2)
  expect(document.body.textContent!.length).toBeLessThan(10_000)
})

test('an added price has the keyboard at once', () => {
  applyOperations({})
  show(<Receive account={{ accountNumber: '1', currencyCode: 'IRR' } as JsWalletAccount} onClose={() => {}} />, {})
  fireEvent.click(screen.getByTestId('voucher-price-determinate'))
  fireEvent.click(screen.getByTestId('voucher-newPrice'))
  const prices = document.querySelectorAll('[inputmode=numeric]')
  expect(prices).toHaveLength(3)
  expect(document.activeElement).toBe(prices[2])
})
