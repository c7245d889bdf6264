// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { act, renderHook, waitFor } from '@testing-library/react'
import { IntlProvider } from 'react-intl'
import { MemoryRouter, useLocation } from 'react-router'
import { expect, test } from 'vitest'
import { type FormElement, FormFieldType as T } from '../../../ui/elements/form/element'
import { readSettings } from '../definition'
import { useAnswers } from './use-answers'

const line = (tag: string, more: Partial<FormElement> = {}): FormElement => ({ tag, type: T.EDITTEXT_TEXT_SINGLELINE, ...more })
const address = `/im/g5?category=form&formValues=${encodeURIComponent('{"place":"Attic"}')}`

test('a form begins with what its address gives, and with the defaults of fields that it gains later', async () => {
  let elements = [line('f1', { code: 'place', defaultValue: 'Roof' }), line('f2')]
  const settings = readSettings(undefined)
  const { result, rerender } = renderHook(
    () => ({ form: useAnswers({ elements, settings, edited: null, draft: 'g5' }), place: useLocation() }),
    {
      wrapper: ({ children }) => (
        <IntlProvider locale="en">
          <MemoryRouter initialEntries={[address]}>{children}</MemoryRouter>
        </IntlProvider>
      ),
    },
  )
  await waitFor(() => expect(result.current.form.answers).toEqual({ f1: 'Attic' }), { timeout: 10_000 })
  expect(result.current.place.search).toBe('?category=form')
  act(() => result.current.form.set('f2', '3'))
  elements = [...elements, line('f3', { defaultValue: 'Red' })]
  rerender()
  expect(result.current.form.answers).toEqual({ f1: 'Attic', f2: '3', f3: 'Red' })
})
