// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { applyOperations, type JsVoucher, type JsVoucherItem, type JsWalletAccount } from '../../../api'
import { userPeer } from '../../../app/peers/peer'
import { setTexts } from '../../../app/texts'
import { queryClient } from '../../../ui/kit/query'
import { show } from '../../../ui/kit/testing'
import { Receive } from '../actions/Receive'
import VoucherPaymentModal from './VoucherPaymentModal'

beforeAll(() => setTexts({ locale: 'en', appName: '', messages: {} }, 'en'))
afterEach(() => {
  cleanup()
  // The query client is shared, so the answers of one test would otherwise be found in the cache
  // by the next.
  queryClient.clear()
})

test('a voucher with endless words and amounts opens as fast as another', async () => {
  const amounts = Array.from({ length: 20_000 }, (_, index) => `${index + 1}`)
  // The description alone has 200,000 characters and there are 20,000 amounts, so drawing
  // everything would break the limits checked below.
  const voucher = { name: 'Cake', description: 'a\n'.repeat(100_000), currency: 'IRR', stateType: 'ACTIVE', reference: '1', amounts }
  applyOperations({
    getVoucher: async () => voucher as unknown as JsVoucher,
    getWalletAccounts: async () => [{ accountNumber: '1', currencyCode: 'IRR', balance: '5', typeCode: 'WAL_BAL' }] as never,
    bindUpdateProcessor: () => ({ unbind() {} }),
  })
  show(<VoucherPaymentModal isOpen onClose={() => {}} reference="1" />, {})
  await screen.findByText('Cake')
  // Only the first 100 of the 20,000 amounts are drawn.
  expect(document.querySelectorAll('input[type=radio]')).toHaveLength(100)
  // One for the description and one for the list of amounts.
  expect(screen.getAllByTestId('show-more')).toHaveLength(2)
  // Guards against the long text being in the document but merely hidden by style.
  expect(document.body.textContent!.length).toBeLessThan(10_000)
})

test('an added price has the keyboard at once', () => {
  applyOperations({})
  show(<Receive account={{ accountNumber: '1', currencyCode: 'IRR' } as JsWalletAccount} onClose={() => {}} />, {})
  fireEvent.click(screen.getByTestId('voucher-price-determinate'))
  fireEvent.click(screen.getByTestId('voucher-newPrice'))
  const prices = document.querySelectorAll('[inputmode=numeric]')
  expect(prices).toHaveLength(3)
  // The third numeric field is the one just added; the focus must be there without another click.
  expect(document.activeElement).toBe(prices[2])
})

test('a request for money whose message could not be sent is sent by the next press, and no second voucher is made', async () => {
  const createVoucher = vi.fn(async () => '4711')
  const sendJsonMessage = vi.fn()
  // Only the first reading fails. The voucher exists by then, so the first press breaks off
  // between making it and sending its message.
  const getVoucher = vi.fn(async () => ({ name: 'Lunch' }) as JsVoucher).mockRejectedValueOnce(new Error('no answer'))
  // The failure is expected to be logged once; this keeps it out of the test output.
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  // Lists the voucher under its title, as a service would after the first press.
  const getVouchers = async () => ({ vouchers: [{ reference: '4711', name: 'Lunch' } as JsVoucherItem], count: '1' })
  applyOperations({ createVoucher, getVoucher, getVouchers, sendJsonMessage })
  const onClose = vi.fn()
  show(<Receive account={{ accountNumber: '1', currencyCode: 'IRR' } as JsWalletAccount} onClose={onClose} peer={userPeer(2)} />, {})
  const fill = (field: string, value: string) => fireEvent.change(screen.getByTestId(field), { target: { value } })
  fill('voucher-title', 'Lunch')
  fill('voucher-amount', '250000')
  fireEvent.click(screen.getByTestId('voucher-create'))
  await screen.findByRole('alert')
  // The dialog has to stay open after the failure, or there would be no button for the second
  // press.
  expect(onClose).not.toHaveBeenCalled()
  fireEvent.click(screen.getByTestId('voucher-create'))
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled())
  // Two presses end in one message and one voucher. A second call of createVoucher would mean a
  // second request for the same money.
  expect(sendJsonMessage).toHaveBeenCalledTimes(1)
  expect(createVoucher).toHaveBeenCalledTimes(1)
})
