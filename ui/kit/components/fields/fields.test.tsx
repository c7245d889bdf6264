// @vitest-environment jsdom
import { act, cleanup, fireEvent, renderHook, screen } from '@testing-library/react'
import { type ReactNode, useState } from 'react'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { ids } from '../../../../app/features/fields'
import { LANGUAGE_KEY, loadTexts } from '../../../../app/texts'
import { show } from '../../testing'
import { CodeField } from './CodeField'
import { ComboBox, type ComboBoxProps } from './ComboBox'
import { StarsField } from './choices'
import { instantOf } from './DateField'
import { DialogContext, useDraft } from './draft'
import { isAccepted, PictureField } from './FileField'
import { CountField, NumberField } from './NumberField'
import { PeoplePicker, type PickablePeer } from './PeoplePicker'
import { Select } from './Select'
import { TextField } from './TextField'

beforeEach(() => localStorage.setItem(LANGUAGE_KEY, 'fa'))
afterEach(cleanup)

const Name = (props: { allowed?: RegExp; isLatin?: boolean; type?: 'password' }) => {
  const [value, setValue] = useState('')
  return <TextField label="Name" value={value} onChange={setValue} required error={value.length < 3 ? 'Too short' : null} {...props} />
}

const Place = ({ suggest }: Pick<ComboBoxProps, 'suggest'>) => {
  const [value, setValue] = useState('')
  return <ComboBox label="Place" value={value} onChange={setValue} suggest={suggest} />
}

const Rating = () => {
  const [stars, setStars] = useState<number | null>(null)
  return <StarsField label="Rating" value={stars} onChange={setStars} />
}

const Colour = () => {
  const [value, setValue] = useState<string | null>(null)
  return <Select label="Colour" value={value} onChange={setValue} options={['Red', 'Blue'].map((id) => ({ id, label: id }))} />
}

const given = vi.fn()
const sent = vi.fn()
const Amount = ({ stored = '', ...limits }: { stored?: string; decimals?: number; maxDigits?: number; unit?: string }) => {
  const [value, setValue] = useState(stored)
  const take = (next: string) => {
    given(next)
    setValue(next)
  }
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault()
        sent()
      }}
    >
      <NumberField label="Amount" value={value} onChange={take} groupBy={3} unit="Toman" aria-label="Amount" stored={stored} {...limits} />
    </form>
  )
}

const PROBLEMS = Object.fromEntries(
  ['notAValidNumber', 'wholeNumber', 'decimals', 'numberLessDigitsThanLimit', 'numberShouldBeLessThanOrEqual'].map((id) => [
    `formValidation.${id}`,
    id,
  ]),
)

/** As a keyboard does: React notices only what it didn't write itself. */
function write(input: HTMLInputElement, value: string) {
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(input, value)
}

describe('numbers', () => {
  const field = () => screen.getByLabelText<HTMLInputElement>('Amount')
  const change = (value: string, caret = value.length) =>
    fireEvent.change(field(), { target: { value, selectionStart: caret, selectionEnd: caret } })
  const type = (keys: string) => {
    for (const key of keys) change(field().value + key)
  }
  beforeEach(() => {
    given.mockClear()
    sent.mockClear()
  })

  // What was typed, key by key or pasted; what the field shows when it is left; the number, or none where it has to stay.
  const DECIMALS: [language: string, typed: string, shown: string, number: string | null][] = [
    ['fa', '۱۲٫۵', '۱۲٫۵', '12.5'],
    ['fa', '12.5', '۱۲٫۵', '12.5'],
    ['fa', '۱۲۳۴/۵۶', '۱٬۲۳۴٫۵۶', '1234.56'],
    ['fa', '۱٬۲۵۰٬۰۰۰', '۱٬۲۵۰٬۰۰۰', '1250000'],
    ['fa', '1,250.00', '۱٬۲۵۰٫۰۰', '1250.00'],
    ['fa', '۱۲,۵', '۱۲,۵', null],
    ['fa', '۵۰۰ تومان', '۵۰۰ تومان', null],
    ['en', '12.', '12', '12'],
    ['en', '.5', '0.5', '0.5'],
    ['en', '1,250,000.75', '1,250,000.75', '1250000.75'],
    ['en', '1.250,75', '1,250.75', '1250.75'],
    ['en', '1 250 000', '1,250,000', '1250000'],
    ['en', '12.500.000', '12,500,000', '12500000'],
    ['fa', '12.500.000', '۱۲٬۵۰۰٬۰۰۰', '12500000'],
    ['tr', '12,500,000', '12.500.000', '12500000'],
    ['en', '12,5', '12,5', null],
    ['en', '-500', '-500', null],
    ['en', '1.2.3', '1.2.3', null],
    ['ar', '١٢٫٥', '١٢٫٥', '12.5'],
    ['ar', '١٬٢٥٠', '١٬٢٥٠', '1250'],
    ['tr', '12,5', '12,5', '12.5'],
    ['tr', '12.5', '12,5', '12.5'],
    ['tr', '1.250.000,5', '1.250.000,5', '1250000.5'],
    ['tr', '1.250', '1.250', '1250'],
    ['tr', '1,250.00', '1.250,00', '1250.00'],
    ['ar', '٧٢,٥', '٧٢٫٥', '72.5'],
    ['ar', '١,٢٥٠', '١٬٢٥٠', '1250'],
    ['en', '0,125', '0,125', null],
  ]
  const THOUSANDTHS: typeof DECIMALS = [
    ['tr', '0.125', '0,125', '0.125'],
    ['ar', '٠,١٢٥', '٠٫١٢٥', '0.125'],
  ]
  const WHOLE: typeof DECIMALS = [
    ['en', '19.99', '19.99', null],
    ['en', '1,250', '1,250', '1250'],
    ['en', '12.500.000', '12,500,000', '12500000'],
    ['fa', '۱۲.۵۰۰.۰۰۰', '۱۲٬۵۰۰٬۰۰۰', '12500000'],
    ['en', '1,250,000.00', '1,250,000', '1250000'],
    ['en', '1,250,000 toman', '1,250,000', '1250000'],
    ['en', '1,250,000 Rial', '1,250,000 Rial', null],
    ['en', '500 TL', '500 TL', null],
    // It may be five hundred thousand.
    ['en', '500.000', '500.000', null],
    ['en', '1500.50', '1,500.50', null],
    ['fa', '۱۲۳۴٫۵۶', '۱٬۲۳۴٫۵۶', null],
    ['tr', '12,5', '12,5', null],
    ['ar', '1234567890123456789012345', '١٬٢٣٤٬٥٦٧٬٨٩٠٬١٢٣٬٤٥٦٬٧٨٩٬٠١٢٬٣٤٥', null],
  ]
  const cases = [
    ...DECIMALS.map((one) => [...one, 2] as const),
    ...THOUSANDTHS.map((one) => [...one, 3] as const),
    ...WHOLE.map((one) => [...one, 0] as const),
  ]
  test.each(cases)('on a page in %s, "%s" stands as "%s" and means %s', (language, typed, shown, number, decimals) => {
    localStorage.setItem(LANGUAGE_KEY, language)
    for (const enter of [type, change]) {
      show(<Amount decimals={decimals} />, PROBLEMS)
      enter(typed)
      fireEvent.blur(field())
      expect(field().value).toBe(shown)
      expect(field().getAttribute('aria-invalid')).toBe(number === null ? 'true' : null)
      if (number !== null) expect(given).toHaveBeenLastCalledWith(number)
      fireEvent.submit(field().form!)
      expect(sent).toHaveBeenCalledTimes(number === null ? 0 : 1)
      sent.mockClear()
      cleanup()
    }
  })

  test.each([
    ['500 TL', 'lira', '500'],
    ['₺1.250', 'lira', '1250'],
    ['$500', 'ABD doları', '500'],
    ['500 TL', 'euro', '500 TL'],
  ])('"%s" in a field for %s is %s', (pasted, unit, number) => {
    localStorage.setItem(LANGUAGE_KEY, 'tr')
    show(<Amount unit={unit} />, PROBLEMS)
    change(pasted)
    expect(given).toHaveBeenLastCalledWith(number)
  })

  test('typing in the middle keeps the caret there', () => {
    show(<Amount stored="1234" />, PROBLEMS)
    field().focus()
    // "۱٬۲|۳۴" with a 9 typed at the bar becomes "۱۲٬۹۳۴".
    change('۱٬۲9۳۴', 4)
    expect([field().value, field().selectionStart]).toEqual(['۱۲٬۹۳۴', 4])
    // Back to three digits: the separator that is left over separates nothing.
    change('۱۲٬۴', 3)
    expect([field().value, given.mock.lastCall]).toEqual(['۱۲۴', ['124']])
  })

  test('digits that a phone composes come into their groups at the end', () => {
    show(<Amount stored="1250" />, PROBLEMS)
    fireEvent.compositionStart(field())
    for (const value of ['۱٬۲۵۰۷', '۱٬۲۵۰۷۸'])
      fireEvent(field(), Object.assign(new InputEvent('input', { bubbles: true, isComposing: true }), write(field(), value)))
    fireEvent.compositionEnd(field())
    expect([field().value, given.mock.lastCall]).toEqual(['۱۲۵٬۰۷۸', ['125078']])
  })

  test('what another program wrote may stay, and is no number once it is changed', () => {
    show(<Amount stored="12 or so" />, PROBLEMS)
    fireEvent.submit(field().form!)
    change('13 or so')
    fireEvent.submit(field().form!)
    expect(sent).toHaveBeenCalledTimes(1)
  })

  test('a count that is none is seen, and changes nothing', () => {
    localStorage.setItem(LANGUAGE_KEY, 'en')
    show(<CountField label="Amount" value={3} onChange={given} most={59} />, PROBLEMS)
    change('3.5')
    expect([field().value, field().getAttribute('aria-invalid'), given.mock.calls]).toEqual(['3.5', 'true', []])
  })

  test('of a code only the digits count', () => {
    show(<CodeField label="Amount" value="6037991234" onChange={given} groupBy={4} maxLength={16} />, PROBLEMS)
    expect(field().value).toBe('۶۰۳۷ ۹۹۱۲ ۳۴')
    change('۶۰۳۷-9912-345')
    expect(given).toHaveBeenCalledWith('60379912345')
  })
})

describe('a field of text', () => {
  test('says what is wrong once it was left', () => {
    show(<Name />)
    const input = screen.getByLabelText(/Name/)
    fireEvent.blur(input)
    expect(screen.queryByText('Too short')).toBeNull()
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

  test('addresses and codes take the digits of every keyboard, in the middle too', () => {
    show(<Name isLatin />)
    const input = screen.getByLabelText<HTMLInputElement>(/Name/)
    fireEvent.change(input, { target: { value: 'sara_۱٢.ir' } })
    expect(input.value).toBe('sara_12.ir')
    fireEvent.change(input, { target: { value: 'sara_1۳2.ir', selectionStart: 7, selectionEnd: 7 } })
    expect([input.value, input.selectionStart]).toEqual(['sara_132.ir', 7])
  })

  test('a password stays as it was typed', () => {
    show(<Name type="password" />)
    const input = screen.getByLabelText<HTMLInputElement>(/Name/)
    fireEvent.change(input, { target: { value: 'رمز۱۲' } })
    expect(input.value).toBe('رمز۱۲')
  })
})

test.each([
  ['1. سلام\nHello', 'rtl'],
  ['Hello\nسلام', 'ltr'],
])('the browser is not asked for the side of many lines: %j', (text, side) => {
  show(<TextField label="Text" lines={3} value={text} onChange={() => {}} />)
  expect(screen.getByRole('textbox').getAttribute('dir')).toBe(side)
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
  // Whoever merges has to know what it was made from.
  expect(result.current.seen).toEqual({ title: 'Plan' })
  act(() => result.current.set('title', 'Their plan'))
  expect(result.current.hasChanges).toBe(false)
})

test('a dialog that is opened again has what was typed, over what has changed since', () => {
  const dialog = { written: new Map(), reopen: () => {} }
  const open = (title: string, tags: string[]) => {
    const wrapper = ({ children }: { children: ReactNode }) => <DialogContext value={dialog}>{children}</DialogContext>
    return renderHook(() => useDraft({ title, tags }, { tags: ids }), { wrapper })
  }
  const { result: first, unmount } = open('Plan', ['1'])
  act(() => first.current.set('title', 'My plan'))
  act(() => first.current.set('tags', ['1', '2']))
  unmount()
  const { result: again } = open('Their plan', ['3', '1'])
  expect(again.current.fields).toEqual({ title: 'My plan', tags: ['3', '1', '2'] })
  expect(again.current.seen).toEqual({ title: 'Plan', tags: ['3', '1'] })
  // Whoever puts a second form with these fields beside the first hears that it needs a name.
  const complaint = vi.spyOn(console, 'error').mockImplementation(() => {})
  open('Other plan', [])
  expect(complaint).toHaveBeenCalledOnce()
  complaint.mockRestore()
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

test('a picture that others can not see is refused by its name, and the next one is taken', async () => {
  await loadTexts('en')
  vi.stubGlobal('createImageBitmap', async () => ({ close() {} }))
  const take = vi.fn()
  show(<PictureField label="Banner" value={null} onChange={take} testId="banner" />)
  const pick = (name: string, type: string) =>
    fireEvent.change(screen.getByTestId('banner'), { target: { files: [new File(['a'], name, { type })] } })
  pick('logo.svg', 'image/svg+xml')
  await screen.findByText(/logo\.svg/)
  expect(take).not.toHaveBeenCalled()
  pick('logo.png', 'image/png')
  await vi.waitFor(() => expect(take).toHaveBeenCalledOnce())
  expect(screen.queryByText(/logo\.svg/)).toBeNull()
  vi.unstubAllGlobals()
})

test('the caret stays among its words when somebody else changes the text', () => {
  const draw = (value: string) => <TextField label="Note" value={value} onChange={() => {}} lines={2} />
  const { rerender } = show(draw('one two'))
  const field = screen.getByLabelText<HTMLTextAreaElement>('Note')
  field.focus()
  field.setSelectionRange(4, 4)
  const changes = ['one two three', 'zero one two three', 'zero one two three\nfour'].map((value) => {
    rerender(draw(value))
    return field.value.slice(field.selectionStart).split(' ')[0]
  })
  expect(changes).toEqual(['two', 'two', 'two'])
})

const load = (search: string) => ({
  peers: ['Sara', 'Daniel', 'Danica'].filter((title) => title.startsWith(search)).map((title) => ({ key: title, title })),
  next: null,
})
const Team = () => {
  const [value, setValue] = useState<readonly PickablePeer[]>([])
  return (
    <form onSubmit={sent}>
      <PeoplePicker load={load} value={value} onChange={setValue} testId="people" />
      <b data-testid="chosen">{value.map(({ title }) => title).join()}</b>
    </form>
  )
}

test('Tab takes the option that the keyboard is on, and goes on from the field', async () => {
  await loadTexts('en')
  show(<Colour />)
  const field = screen.getByRole('button')
  const press = (key: string) => {
    const at = document.activeElement!
    fireEvent.keyDown(at, { key })
    fireEvent.keyUp(at, { key })
  }
  act(() => field.focus())
  for (const key of ['Enter', 'ArrowDown', 'Tab']) press(key)
  expect([field.textContent, document.activeElement, screen.queryByRole('listbox')]).toEqual(['Blue', field, null])
})

test('Enter behind a name chooses the first one found, and sends no form', async () => {
  sent.mockClear()
  show(<Team />)
  const field = screen.getByTestId<HTMLInputElement>('people')
  for (const name of ['Dani', 'Sa', 'Dani', 'Nobody']) {
    fireEvent.change(field, { target: { value: name } })
    // The list still shows everybody.
    expect(fireEvent.keyDown(field, { key: 'Enter' })).toBe(false)
    await act(async () => {})
  }
  expect(screen.getByTestId('chosen').textContent).toBe('Daniel,Sara')
  expect(field.value).toBe('Nobody')
  expect(sent).not.toHaveBeenCalled()
})

test('stars that are pressed twice stay, and a later press takes them back', () => {
  show(<Rating />)
  const third = screen.getAllByRole<HTMLInputElement>('radio')[2]!
  const pressAt = (time: number) => {
    const press = new MouseEvent('click', { bubbles: true })
    Object.defineProperty(press, 'timeStamp', { value: time })
    fireEvent(third, press)
    return third.checked
  }
  expect([1000, 1200, 2000].map(pressAt)).toEqual([true, true, false])
})
