// @vitest-environment jsdom
import { act, cleanup, fireEvent, renderHook, screen } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { LANGUAGE_KEY } from '../../../../app/texts'
import { show } from '../../testing'
import { ComboBox, type ComboBoxProps } from './ComboBox'
import { instantOf } from './DateField'
import { useDraft } from './draft'
import { isAccepted } from './FileField'
import { NumberField, readNumber, showNumber } from './NumberField'
import { TextField } from './TextField'

beforeEach(() => localStorage.setItem(LANGUAGE_KEY, 'fa'))
afterEach(cleanup)

const Amount = () => {
  const [value, setValue] = useState('1234')
  return <NumberField label="Amount" value={value} onChange={setValue} groupBy={3} />
}

const Name = (props: { allowed?: RegExp }) => {
  const [value, setValue] = useState('')
  return <TextField label="Name" value={value} onChange={setValue} required error={value.length < 3 ? 'Too short' : null} {...props} />
}

const Place = ({ suggest }: Pick<ComboBoxProps, 'suggest'>) => {
  const [value, setValue] = useState('')
  return <ComboBox label="Place" value={value} onChange={setValue} suggest={suggest} />
}

describe('numbers', () => {
  test.each([
    ['۱۲۳٤٥6', 0, '123456'],
    ['۱۲٫۳۴۵', 2, '12.34'],
    ['12.5', 0, '125'],
    ['1.2.3', 2, '1.23'],
    ['a-7 b', 0, '7'],
    ['12345678901234567890', 0, '12345678901234567890'],
  ])('%s is read as %s', (typed, decimals, expected) => {
    expect(readNumber(typed, decimals)).toBe(expected)
  })

  test('are shown in the language of the page, and handed out in Latin digits', () => {
    expect([showNumber('1250000', 3), showNumber('6037991234', 4)]).toEqual(['۱,۲۵۰,۰۰۰', '۶۰۳۷ ۹۹۱۲ ۳۴'])
    const change = vi.fn()
    show(<NumberField label="Amount" value="1200" onChange={change} groupBy={3} />)
    fireEvent.change(screen.getByLabelText('Amount'), { target: { value: '۱,۲۰۰۵' } })
    expect(change).toHaveBeenCalledWith('12005')
  })

  test('typing in the middle keeps the caret there', () => {
    show(<Amount />)
    const input = screen.getByLabelText<HTMLInputElement>('Amount')
    input.focus()
    // "۱,۲|۳۴" with a 9 typed at the bar becomes "۱۲,۹۳۴".
    fireEvent.change(input, { target: { value: '۱,۲9۳۴', selectionStart: 4, selectionEnd: 4 } })
    expect([input.value, input.selectionStart]).toEqual(['۱۲,۹۳۴', 4])
  })
})

describe('a field of text', () => {
  test('says what is wrong once it was left', () => {
    show(<Name />)
    const input = screen.getByLabelText(/Name/)
    fireEvent.change(input, { target: { value: 'ab' } })
    expect(screen.queryByText('Too short')).toBeNull()
    fireEvent.blur(input)
    expect(screen.getByText('Too short')).toBeTruthy()
    expect(input.getAttribute('aria-invalid')).toBe('true')
  })

  test('leaves out what may not be typed, and says so', () => {
    show(<Name allowed={/\w/} />)
    const input = screen.getByLabelText<HTMLInputElement>(/Name/)
    fireEvent.change(input, { target: { value: 'saسra' } })
    expect(input.value).toBe('sara')
    expect(screen.getByText(/Only Latin letters/)).toBeTruthy()
  })
})

test('suggestions of an older request never replace newer ones', async () => {
  vi.useFakeTimers()
  const answers = new Map<string, (labels: { id: string; label: string }[]) => void>()
  show(<Place suggest={(text) => new Promise((resolve) => answers.set(text, resolve))} />)
  const type = async (value: string) => {
    fireEvent.change(screen.getByLabelText('Place'), { target: { value } })
    await act(() => vi.advanceTimersByTimeAsync(300))
  }
  act(() => screen.getByLabelText('Place').focus())
  await type('t')
  await type('te')
  await act(async () => answers.get('te')!([{ id: '1', label: 'Tehran' }]))
  await act(async () => answers.get('t')!([{ id: '2', label: 'Tabriz' }]))
  vi.useRealTimers()
  expect(screen.queryAllByRole('option').map((option) => option.textContent)).toEqual(['Tehran'])
})

test('a draft keeps what was typed while the rest follows the record', () => {
  const { result, rerender } = renderHook((stored: { title: string; about: string }) => useDraft(stored), {
    initialProps: { title: 'Plan', about: 'old' },
  })
  act(() => result.current.set('title', 'My plan'))
  rerender({ title: 'Their plan', about: 'new' })
  expect(result.current.fields).toEqual({ title: 'My plan', about: 'new' })
  expect(result.current.changes).toEqual({ title: 'My plan' })
  act(() => result.current.set('title', 'Their plan'))
  expect(result.current.hasChanges).toBe(false)
})

test('a chosen day is kept at the hour asked for, by local time', async () => {
  const { CalendarDate } = await import('@internationalized/date')
  expect(new Date(instantOf(new CalendarDate(2026, 3, 21), 8)).toString()).toContain('Mar 21 2026 08:00')
})

test.each([
  ['plan.PDF', '', '.pdf,.docx', true],
  ['photo.png', 'image/png', 'image/*', true],
  ['photo.exe', 'application/x-msdownload', 'image/*,.pdf', false],
  ['any', '', '', true],
])('whether %s is accepted', (name, type, accept, expected) => {
  expect(isAccepted(new File([], name, { type }), accept)).toBe(expected)
})
