// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { show } from '../../../ui/kit/testing'
import { NoteField } from './fields'

// Takes the form of one case out of the document, or the next `getByTestId` would find two fields
// and throw.
afterEach(cleanup)

test.each([
  ['what somebody has pasted stays whole, and is not sent while it is too long', undefined, 0],
  ['a longer text of another program may stay', 'x'.repeat(501), 1],
])('%s', (_, stored, times) => {
  // jsdom cannot really submit a form, so the default is prevented.
  const sent = vi.fn((event: React.FormEvent) => event.preventDefault())
  show(
    <form onSubmit={sent}>
      <NoteField value={'x'.repeat(501)} onChange={() => {}} stored={stored} />
    </form>,
  )
  const field = screen.getByTestId<HTMLTextAreaElement>('description-field')
  // A `maxLength` of -1 means that the attribute is not set, so nothing cuts the text.
  expect([field.value.length, field.maxLength]).toEqual([501, -1])
  fireEvent.submit(field.form!)
  expect(sent).toHaveBeenCalledTimes(times)
})
