// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { onlineManager } from '@tanstack/react-query'
import { cleanup, configure, fireEvent, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { applyOperations, type Operations } from '../../../api'
import { completeDialogLoad } from '../../../app/history/load-status'
import { groupPeer, type UiPeer } from '../../../app/peers/peer'
import { SharedDB } from '../../../app/storage/shared'
import { getMessages, loadTexts } from '../../../app/texts'
import { queryClient } from '../../kit/query'
import { show } from '../../kit/testing'
import { AnswerText } from './AnswerText'
import { FormFieldType } from './element'
import { FormField } from './FormField'
import { FormPlaceContext } from './place'

// The library waits one second by default. What is awaited here passes through a database and
// several queries first.
configure({ asyncUtilTimeout: 10_000 })

/**
 * How often the history was loaded, by which the tests tell one request from several.
 */
let asked = 0
beforeEach(async () => {
  await loadTexts('en')
  await SharedDB.delete()
  asked = 0
  applyOperations({
    loadMoreHistory: async (peer: UiPeer, _filter: unknown, _isWhole: unknown, conductorId: string) => {
      asked++
      // Must be stored before the load is reported as complete: the end of loading changes the key
      // of the queries, and the read that follows has to find this row.
      await SharedDB.addOrUpdateBulkCountryDivisionData([{ id: 7, value: 'Fars', parentId: 103, type: 2 }])
      completeDialogLoad(peer, conductorId)
    },
  } as unknown as Partial<Operations>)
})
afterEach(cleanup)

const element = { tag: 'f1', type: FormFieldType.COUNTRY_DIVISION, title: 'Address' }

test('answers to a field that a form has gained since it was loaded say their places', async () => {
  show(
    <FormPlaceContext value={{ peer: groupPeer(6) }}>
      {['[103,7]', '[103, 7, 8]'].map((value) => (
        <p key={value}>
          <AnswerText element={element} value={value} />
        </p>
      ))}
    </FormPlaceContext>,
    getMessages(),
  )
  // The leading 103 is left out of the names, and 8 isn't stored and drops out, so both answers
  // read as the name of 7.
  await waitFor(() => expect(screen.getAllByText('Fars')).toHaveLength(2))
  // Both answers miss their names, but the first request notes the group's key in `fetched`, and
  // the second one stops there.
  expect(asked).toBe(1)
})

// Takes another group than the test above, since `fetched` outlives a test and would keep group 6
// from being loaded again.
test('a field that a form gained while it was open asks once for the provinces, and offers them', async () => {
  show(
    <FormPlaceContext value={{ peer: groupPeer(5) }}>
      <FormField element={element} value={null} onChange={() => {}} />
    </FormPlaceContext>,
    getMessages(),
  )
  await waitFor(() => expect(asked).toBe(1))
  // The last digit is the level: 1 holds the provinces, and level 0, the country, has no select.
  fireEvent.click(await screen.findByTestId('field-f1-1'))
  expect(await screen.findByRole('option', { name: 'Fars' })).toBeTruthy()
  expect(asked).toBe(1)

  // What is stored here is offered without a network, too.
  cleanup()
  // Otherwise the provinces could come from the query cache, which would prove nothing about the
  // database.
  queryClient.clear()
  onlineManager.setOnline(false)
  show(<FormField element={element} value={null} onChange={() => {}} />, getMessages())
  await waitFor(() => expect(screen.getByTestId('field-f1-1')).toBeTruthy())
  fireEvent.click(screen.getByTestId('field-f1-1'))
  expect(await screen.findByRole('option', { name: 'Fars' })).toBeTruthy()
})
