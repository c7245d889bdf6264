// @vitest-environment jsdom
import { cleanup, fireEvent, screen, within } from '@testing-library/react'
import { afterEach, beforeAll, expect, test } from 'vitest'
import { getMessages, loadTexts } from '../../../app/texts'
import type { FormElement } from '../../../ui/elements/form/element'
import { show } from '../../../ui/kit/testing'
import { ColumnsEditor } from './ColumnsEditor'

// The texts have to be there before `getMessages()` hands them to the rendered component.
beforeAll(() => loadTexts('en'))
afterEach(cleanup)

test.each([
  ['Size', true],
  ['Colour', false],
])('whether the type of a column stays depends on whether the table was saved with it: %s', async (title, isFixed) => {
  // Both columns have the same type and differ by tag, so the one difference that counts is that
  // `saved` holds Size alone.
  const [size, colour] = ['Size', 'Colour'].map((name) => ({ tag: name, title: name, type: 0 }) as FormElement)
  show(<ColumnsEditor value={[size!, colour!]} saved={[size!]} onChange={() => {}} mayDelete={undefined} />, getMessages())
  // Rows share one test id; the title picks the row, and the edit button is then sought inside it.
  const row = screen.getAllByTestId('form-field-row').find((one) => one.textContent?.includes(title))!
  fireEvent.click(within(row).getByTestId('form-field-edit'))
  expect((await screen.findByTestId<HTMLButtonElement>('form-column-type')).disabled).toBe(isFixed)
})
