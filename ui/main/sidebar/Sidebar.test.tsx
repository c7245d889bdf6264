// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { MemoryRouter, useLocation } from 'react-router'
import { afterEach, expect, test } from 'vitest'
import { applyOperations, type JsPeerResult, type Operations } from '../../../api'
import { getMessages, loadTexts } from '../../../app/texts'
import { show } from '../../kit/testing'
import { Sidebar } from './Sidebar'

afterEach(cleanup)

const person = (id: number, title: string) =>
  ({ peerInfo: { peer: { type: 'user', id, key: `u${id}` }, title, placeholder: 'blue' } }) as unknown as JsPeerResult
/**
 * Puts the path on the page, where the test can read what was opened.
 */
const Place = () => <output data-testid="place">{useLocation().pathname}</output>

test('Enter opens who was typed, not who was found for the first letters', async () => {
  // Holds the resolver of the latest search, so the test decides when the service answers.
  let answer = (_people: JsPeerResult[]) => {}
  const binding = () => ({ unbind() {} })
  applyOperations({
    findPeers: () => new Promise((resolve) => (answer = resolve)),
    bindContacts: binding,
    bindUpdateProcessor: binding,
    bindConnectState: binding,
    getUid: () => 1,
    preferencesGetString: () => '',
    getGroup: () => null,
    getUser: () => null,
    getGroupsByType: () => [],
  } as unknown as Partial<Operations>)
  await loadTexts('en')
  show(
    <MemoryRouter initialEntries={['/im']}>
      <Sidebar />
      <Place />
    </MemoryRouter>,
    getMessages(),
  )
  const field = screen.getByTestId('search-input')
  // Comes back only once a new search has replaced the resolver, so the next `answer` belongs to
  // this text.
  const type = async (text: string) => {
    const before = answer
    fireEvent.change(field, { target: { value: text } })
    await waitFor(() => expect(answer).not.toBe(before))
  }
  await type('Ka')
  answer([person(2, 'Kamran'), person(3, 'Kazem')])
  await screen.findByText('Kazem')
  await type('Kazem')
  // The answer for "Kazem" is still out. Rows the service found for "Ka" don't count until then,
  // so nothing opens yet.
  fireEvent.keyDown(field, { key: 'Enter' })
  // Already for the conversation.
  fireEvent.change(field, { target: { value: 'Kazem, hello' } })
  // The words typed after Enter are kept apart from the query, so this still answers the search
  // that Enter was pressed for.
  answer([person(3, 'Kazem')])
  await waitFor(() => expect(screen.getByTestId('place').textContent).toBe('/im/u3'))

  // Whoever goes on elsewhere while the service looks stays there.
  field.focus()
  await type('Kam')
  fireEvent.keyDown(field, { key: 'Enter' })
  // Now another element is the active one, which makes the top bar drop what was entered.
  act(() => field.blur())
  await act(async () => answer([person(2, 'Kamran')]))
  await screen.findByText('Kamran')
  // Checked only once Kamran is drawn: had Enter still counted, his row would have led to /im/u2.
  expect(screen.getByTestId('place').textContent).toBe('/im/u3')
})
