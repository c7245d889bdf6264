// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { applyOperations, type Operations } from '../../../api'
import { setTexts } from '../../../app/texts'
import { queryClient } from '../../../ui/kit/query'
import { show } from '../../../ui/kit/testing'
import VideoCheck from './VideoCheck'

const TEXTS = 'modals.wallet.walletAuth'
/**
 * The same texts go to setTexts and to show, so a lookup by either route finds them.
 */
const messages = { [`${TEXTS}.errors.TOKEN_EXPIRED`]: 'Time is over', [`${TEXTS}.errors.UNKNOWN`]: 'Unknown', 'button.next': 'Next' }

beforeAll(() => setTexts({ locale: 'en', appName: '', messages }, 'en'))
// The query client is shared by the whole module, so an answer or failure cached by one test would
// otherwise be there when the next one opens the dialog.
afterEach(() => {
  cleanup()
  queryClient.clear()
})

const open = (checkAuthentication: Operations['checkAuthentication']) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  applyOperations({
    checkAuthentication,
    getBrandConfigs: async () => ({ authenticationPrice: '0' }) as never,
    getWalletAccounts: async () => [],
    bindUpdateProcessor: () => ({ unbind() {} }),
  })
  // By default a failed query is repeated several times with growing pauses. The error would then
  // come too late for findByText, and in the second test a repeat would fetch the good answer
  // before anybody presses the button.
  queryClient.setDefaultOptions({ queries: { retry: false } })
  show(<VideoCheck isOpen onClose={() => {}} />, messages)
}

test('a check whose time is over begins anew', async () => {
  open(() => Promise.reject({ tag: 'TOKEN_EXPIRED', message: '' }))
  await screen.findByText('Time is over')
  const next = await screen.findByTestId('wallet-check-next')
  // A click on a disabled button doesn't reach its handler, so the press has to wait until the
  // button is enabled.
  await vi.waitFor(() => expect(next.hasAttribute('disabled')).toBe(false))
  fireEvent.click(next)
  await screen.findByTestId('wallet-check-code')
})

test('any other failure can be tried again', async () => {
  let tries = 0
  open(async () => {
    // The first call fails and the second answers REGISTER, which stepOf turns into 'serial'. The
    // serial field therefore proves that the press asked again.
    if (++tries === 1) throw { tag: 'SERVER_FAILED', message: '' }
    return { status: false, statusType: 'ACQUIRER_STATUS_REGISTER' } as never
  })
  fireEvent.click(await screen.findByText('Try again'))
  await screen.findByTestId('wallet-check-serial')
})
