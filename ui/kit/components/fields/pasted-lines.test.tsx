// @vitest-environment jsdom
import { createEvent, fireEvent, render } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { pastedLines } from './pasted-lines'

// The bar in the second column marks the caret and is taken out before the field is filled. Null
// stands for a paste that is left to the browser.
test.each([
  ['a column of a spreadsheet', '', 'نان\r\nپنیر\r\n', ['نان', 'پنیر']],
  ['into what is written', 'Buy |now', ' milk\n\n tea ', ['Buy  milk', 'tea now']],
  ['a list', '', '•\tChairs\no\tfour of them\n- Tea\n☐ -5 degrees', ['Chairs', 'four of them', 'Tea', '-5 degrees']],
  ['a single line', 'Buy |', 'milk\n', null],
])('pasted lines become entries: %s', (_, written, pasted, entries) => {
  const take = vi.fn()
  const { container } = render(
    <div onPaste={pastedLines(take)}>
      <input defaultValue={written.replace('|', '')} />
    </div>,
  )
  const field = container.querySelector('input')!
  // "Buy |now" gives 4, so the pasted lines land between "Buy " and "now". Without a bar indexOf
  // gives -1, which is raised to 0.
  const caret = Math.max(0, written.indexOf('|'))
  field.setSelectionRange(caret, caret)
  const paste = createEvent.paste(field, { clipboardData: { getData: () => pasted } })
  fireEvent(field, paste)
  expect(paste.defaultPrevented).toBe(entries !== null)
  if (entries) expect(take).toHaveBeenCalledWith(entries)
  else expect(take).not.toHaveBeenCalled()
})
