// @vitest-environment jsdom

import { cleanup, fireEvent } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { applyOperations, type JsGroup, type Operations } from '../../../api'
import type { UiMessage } from '../../../app/messages/message'
import { ModalStore } from '../../../app/modals'
import { groupPeer } from '../../../app/peers/peer'
import { show } from '../../kit/testing'
import { PinnedMessageBar } from './PinnedMessageBar'

const TEAM = groupPeer(12)
const text = (content: string) => ({ content: 'text', text: content })
/**
 * Has only the members that the bar reads. With canEditAdmins set, closing takes the path of an
 * administrator: a request for everybody instead of a stored preference.
 */
const group = (pinned: string) => ({ id: 12, canEditAdmins: true, ext: { 'meta-pinned-message': pinned } }) as unknown as JsGroup
const said = (content: string) => [{ rid: '9', content: text(content) } as unknown as UiMessage]
const PIN = '{"rid":"9","date":"5"}'

const store = vi.fn()
/**
 * The pin that Api.getGroup answers with, apart from the one in the bar's props. A test can thus
 * change the group behind the bar's back.
 */
let now = PIN

function showBar(loadPinnedMessage: () => Promise<unknown>) {
  applyOperations({
    getUniqueIdFromPeer: () => '12',
    getGroup: () => group(now),
    preferencesGetLong: () => '0',
    loadPinnedMessage,
    unpinMessage: async () => {},
    preferencesPutString: store,
  } as unknown as Partial<Operations>)
  const bar = (pinned: string, messages: readonly UiMessage[]) => (
    <PinnedMessageBar peer={TEAM} group={group(pinned)} messages={messages} onOpen={() => {}} />
  )
  const page = show(bar(PIN, said('at ten')), { 'messageItem.pinnedMessage': 'Pinned' })
  // Renders the same bar again, so what it remembers as closed lives on between the steps.
  return { ...page, change: (pinned: string, messages: readonly UiMessage[]) => page.rerender(bar(pinned, messages)) }
}
afterEach(cleanup)

test('what an administrator took down can be pinned again', async () => {
  const { getByRole, queryByText, findByText, change } = showBar(async () => null)
  fireEvent.click(getByRole('button', { name: 'Close' }))
  ModalStore.getState().confirm!.onConfirm()
  await vi.waitFor(() => expect(queryByText('at ten')).toBeNull())
  // Also when the program ends before there is a connection.
  expect(store).toHaveBeenCalledWith('own-requests', expect.stringContaining('unpinMessage'))
  // The step without a pin is needed: only then does the bar go back to the stored '0'. Going
  // straight to PIN, it would still hold '9' as closed and stay hidden.
  change('', said('at ten'))
  change(PIN, said('at ten'))
  await findByText('at ten')
})

test('a message that a colleague pins while somebody is asked about the last one stays', async () => {
  const { getByRole } = showBar(async () => null)
  // The mock is shared, and the test before has left calls in it.
  store.mockClear()
  fireEvent.click(getByRole('button', { name: 'Close' }))
  now = '{"rid":"10","date":"6"}'
  ModalStore.getState().confirm!.onConfirm()
  // The answer is handled in promise callbacks. Without this pause the check would pass before
  // they had a chance to run.
  await new Promise((done) => setTimeout(done))
  expect(store).not.toHaveBeenCalled()
  now = PIN
})

test('the bar follows its message when that is edited or deleted', async () => {
  // The rejection plays no part while message 9 is at hand, as nothing is loaded then. Once the
  // list is empty the bar asks for it, fails and disappears.
  const { findByText, container, change } = showBar(() => Promise.reject(new Error('NOT_FOUND')))
  await findByText('at ten')
  change(PIN, said('at eleven'))
  await findByText('at eleven')
  change(PIN, [])
  await vi.waitFor(() => expect(container.querySelector('[data-testid=pinned-bar]')).toBeNull())
})
