// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import { applyOperations, type Operations } from '../../../api'
import { groupPeer } from '../../../app/peers/peer'
import { getMessages, loadTexts } from '../../../app/texts'
import { show } from '../../kit/testing'
import { type FormElement, parseStoredValue, FormFieldType as T } from './element'
import { FormField } from './FormField'
import { FormSubmissionView } from './FormSubmissionView'
import { FormPlaceContext } from './place'

/**
 * Indexes start at 0, so the people and files below add 1: `readUserIds` drops every id that isn't
 * above 0.
 */
const many = <Entry,>(count: number, entry: (index: number) => Entry) => Array.from({ length: count }, (_, index) => entry(index))

// Each answer is long in its own way. For the choices, `splitChoices` stops after its one option
// plus 100 unknown ones, so 101 of the 100,000 are left.
test.each<[string, Omit<FormElement, 'tag'>, string]>([
  ['people', { type: T.USER }, JSON.stringify(many(20_000, (id) => id + 1))],
  ['files', { type: T.FILE }, JSON.stringify(many(20_000, (id) => `${id + 1}`))],
  ['rows', { type: T.TABLE, schema: '[{"tag":"c","type":1}]' }, JSON.stringify(many(20_000, () => [{ tag: 'c', value: 'x' }]))],
  [
    'columns',
    { type: T.TABLE, schema: JSON.stringify(many(1000, (id) => ({ tag: `c${id}`, type: 1 }))) },
    JSON.stringify(many(20_000, () => [{ tag: 'c1', value: 'x' }])),
  ],
  ['choices', { type: T.PICKER_MULTI, options: ['a'] }, many(100_000, (id) => `o${id}`).join(', ')],
  ['digits', { type: T.EDITTEXT_NUMBER }, '1'.repeat(900_000)],
])('endless %s that somebody answers keep no reader busy', async (_, given, value) => {
  await loadTexts('en')
  const asked: number[] = []
  // `getUser` knows nobody, so a reader that wants a name has to turn to `loadAndGetUser`, which
  // notes each id it is asked for.
  const operations = {
    getUser: () => null,
    loadAndGetUser: async (id: number) => {
      asked.push(id)
      return null
    },
    bindContacts: () => ({ unbind() {} }),
  }
  applyOperations(operations as unknown as Partial<Operations>)
  // The tag has to be the one in `answers` below, or the view would find no answer to show.
  const element = { tag: 'f1', ...given }
  const { container } = show(
    <FormPlaceContext value={{ peer: groupPeer(5) }}>
      <FormSubmissionView elements={[element]} answers={[{ tag: 'f1', value }]} isAdmin />
      <FormField element={element} value={parseStoredValue(value, element)} onChange={() => {}} />
    </FormPlaceContext>,
    getMessages(),
  )
  // Both the view and the field are in this container. Staying below 20,000 nodes means that they
  // can't draw even one for each person, file or row.
  expect(container.querySelectorAll('*').length).toBeLessThan(20_000)
  expect(asked.length).toBeLessThan(300)
})
