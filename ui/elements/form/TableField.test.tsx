// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { putAway, ToldStore } from '../../../app/refusals'
import { getMessages, loadTexts } from '../../../app/texts'
import { DialogContext } from '../../kit/components/fields/draft'
import { show } from '../../kit/testing'
import { FormFieldType as T } from './element'
import { FormField } from './FormField'

afterEach(cleanup)

test('what is typed in a row can still be read when somebody takes away one of its columns, or the whole table', async () => {
  await loadTexts('en')
  // Stands in for the surrounding dialog. `isLive` returns true, so a row that disappears counts
  // as taken away and not as closed along with its form.
  const form = { written: new Map(), reopen() {}, isLive: () => true }
  const column = (tag: string, title: string) => ({ tag, title, type: T.EDITTEXT_TEXT_SINGLELINE })
  // Called without columns, it leaves out the whole field, as if the table had been deleted from
  // the form.
  const page = (...columns: object[]) => (
    <DialogContext value={form}>
      {columns.length > 0 && (
        <FormField element={{ tag: 't', type: T.TABLE, schema: JSON.stringify(columns) }} value={null} onChange={() => {}} />
      )}
    </DialogContext>
  )
  const [what, cost] = [column('what', 'What'), column('cost', 'Cost')]
  // Paragraphs are parted by blank lines. The first is dropped, and each one after it holds a lost
  // answer.
  const told = () => ToldStore.getState().split('\n\n').slice(1)

  const { rerender } = show(page(what, cost), getMessages())
  const type = (tag: string, value: string) => fireEvent.change(screen.getByTestId(`field-${tag}`), { target: { value } })
  fireEvent.click(screen.getByTestId('field-t'))
  type('what', 'Taxi')
  type('cost', 'Forty')
  rerender(page(what))
  expect(told()).toEqual(['Cost: Forty'])
  putAway()
  rerender(page())
  expect(told()).toEqual(['What: Taxi'])

  // Whoever closes a row himself knows that.
  putAway()
  rerender(page(what))
  fireEvent.click(screen.getByTestId('field-t'))
  type('what', 'Bus')
  fireEvent.click(screen.getByRole('button', { name: 'Save' }))
  // Saving a row is asynchronous, so the table may go only once the dialog has closed; otherwise
  // the row would still count as open.
  await expect.poll(() => screen.queryByTestId('field-what')).toBeNull()
  rerender(page())
  expect(told()).toEqual([])
})
