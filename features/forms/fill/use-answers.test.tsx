// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { act, renderHook, waitFor } from '@testing-library/react'
import { IntlProvider } from 'react-intl'
import { MemoryRouter, useLocation } from 'react-router'
import { expect, test, vi } from 'vitest'
import { applyOperations, type Operations } from '../../../api'
import { putAway, ToldStore } from '../../../app/refusals'
import { loadTexts } from '../../../app/texts'
import { type FormElement, FormFieldType as T } from '../../../ui/elements/form/element'
import { readSettings } from '../definition'
import type { Submission } from '../forms'
import { loadDraft } from './drafts'
import { useAnswers } from './use-answers'

/**
 * A single-line text field unless `more` says otherwise: it is spread last, so a type given there
 * wins.
 */
const line = (tag: string, more: Partial<FormElement> = {}): FormElement => ({ tag, type: T.EDITTEXT_TEXT_SINGLELINE, ...more })
/**
 * Answers in the address go by a field's code, not by its tag: `place` reaches f1 below because f1
 * has that code.
 */
const address = `/im/g5?category=form&formValues=${encodeURIComponent('{"place":"Attic"}')}`

/**
 * The hook is called inside the render callback, so a test can reassign `elements` or `edited` and
 * the next rerender() picks them up. The arrays must be made outside that callback: a new one on
 * each drawing would look like a redesigned form each time, and the hook would set its state again
 * without end. The location comes from the same router, so it shows what the hook does to the
 * address.
 */
const show = (use: () => ReturnType<typeof useAnswers>, path = '/im/g5') =>
  renderHook(() => ({ form: use(), place: useLocation() }), {
    wrapper: ({ children }) => (
      <IntlProvider locale="en" messages={{ 'formValidation.invalid': 'Invalid' }}>
        <MemoryRouter initialEntries={[path]}>{children}</MemoryRouter>
      </IntlProvider>
    ),
  })

// f1 has a default too, but firstAnswers looks at the address first, which makes it 'Attic' and
// not 'Roof'. Each test here has a draft key of its own, since drafts stay in the database from
// one test to the next.
test('a form begins with what its address gives, and with the defaults of fields that it gains later', async () => {
  let elements = [line('f1', { code: 'place', defaultValue: 'Roof' }), line('f2')]
  const settings = readSettings(undefined)
  const { result, rerender } = show(() => useAnswers({ elements, settings, edited: null, draft: 'g5' }), address)
  await waitFor(() => expect(result.current.form.answers).toEqual({ f1: 'Attic' }))
  expect(result.current.place.search).toBe('?category=form')
  act(() => result.current.form.set('f2', '3'))
  // It has to be a new array, because the hook compares the definition by identity. Only f3 counts
  // as added, and its default is laid under what is held, so f1 and f2 stay as they are.
  elements = [...elements, line('f3', { defaultValue: 'Red' })]
  rerender()
  expect(result.current.form.answers).toEqual({ f1: 'Attic', f2: '3', f3: 'Red' })
})

test('what was written in a field that its author deletes meanwhile can still be read', async () => {
  await loadTexts('en')
  let elements = [line('f1', { defaultValue: 'Roof' }), line('f2'), line('f3', { type: T.TABLE })]
  const settings = readSettings(undefined)
  const { result, rerender } = show(() => useAnswers({ elements, settings, edited: null, draft: 'g10' }))
  await waitFor(() => expect(result.current.form.answers).toEqual({ f1: 'Roof' }))
  act(() => result.current.form.set('f2', 'Two rooms'))
  act(() => result.current.form.set('f3', '[[{"tag":"c1","value":"Cement"},{"tag":"c2","value":"3"}]]'))
  // All three fields go at once. f1 holds nothing but its default 'Roof', and that isn't among the
  // words told below.
  elements = [line('f4')]
  rerender()
  // Blank lines divide the told text, and what stands before the first one is skipped here. A
  // table row is told as its cells in order: 'Cement, 3'.
  expect(ToldStore.getState().split('\n\n').slice(1)).toEqual(['Two rooms\nCement, 3'])
})

test('a choice follows when its option gets another name, also after a break; what the form asks no more can still be read', async () => {
  const kind = (...options: string[]): FormElement => ({ tag: 'kind', type: T.PICKER_SINGLE, title: 'Kind', options })
  // The condition names the option by its words, so a renamed option has to be changed here as
  // well as in the answer for the field to stay visible.
  const onlyIf = (constant: string) =>
    JSON.stringify({ formula: 'c', conditions: [{ id: 'c', fieldTag: 'kind', operator: 'EQUAL', constant }] })
  const settings = readSettings(undefined)
  let elements = [kind('Sick', 'Holiday'), line('doctor', { displayConditions: onlyIf('Sick') }), line('deputy', { title: 'Deputy' })]
  const use = () => useAnswers({ elements, settings, edited: null, draft: 'g11' })
  const { result, rerender, unmount } = show(use)
  await waitFor(() => expect(result.current.form.answers).toEqual({}))
  const given = { doctor: 'Weber', deputy: 'Ali' }
  act(() => result.current.form.set('kind', 'Sick'))
  for (const [tag, value] of Object.entries(given)) act(() => result.current.form.set(tag, value))
  elements = [kind('Sick leave', 'Holiday', 'Other'), line('doctor', { displayConditions: onlyIf('Sick leave') }), elements[2]!]
  // The test before this one left its words in ToldStore, which would make the check for an empty
  // store fail.
  putAway()
  rerender()
  expect(result.current.form.answers).toEqual({ ...given, kind: 'Sick leave' })
  expect(ToldStore.getState()).toBe('')
  // The answer is 'Sick leave', so a deputy asked for only on 'Holiday' is no longer shown. The
  // hook tells the words once, but goes on holding the answer: 'Ali' is still there after the
  // break.
  elements = [...elements.slice(0, 2), line('deputy', { title: 'Deputy', displayConditions: onlyIf('Holiday') })]
  rerender()
  expect(ToldStore.getState().split('\n\n').slice(1)).toEqual(['Deputy: Ali'])
  // Leaving writes the draft at once, but only while the timer that `set` started is still
  // pending; a renamed option starts none.
  unmount()
  await waitFor(async () => expect(await loadDraft('g11')).toMatchObject({ kind: 'Sick leave' }))
  // This time the option is renamed while no form is open. The hook can't compare two definitions
  // then, and relies on the options that were saved beside the draft.
  elements = [kind('Illness', 'Holiday', 'Other'), ...elements.slice(1)]
  const again = show(use).result
  await waitFor(() => expect(again.current.form.answers).toEqual({ ...given, kind: 'Illness' }))
})

test('of a submission that is being changed only what this person does is held; the rest follows what others do', async () => {
  const elements = [line('days'), line('approval')]
  const settings = readSettings(undefined)
  // An empty approval is left out altogether, as in a submission where nobody has answered that
  // field yet.
  const submission = (days: string, approval: string): Submission => {
    const answers = [{ tag: 'days', value: days }, ...(approval ? [{ tag: 'approval', value: approval }] : [])]
    return { rid: '7', senderId: 1, date: 0, number: 1, answers, content: { fields: answers } }
  }
  let edited = submission('3', '')
  const use = () => useAnswers({ elements, settings, edited, draft: 'g8 7' })
  const { result, rerender, unmount } = show(use)
  await waitFor(() => expect(result.current.form.answers).toEqual({ days: '3' }))
  act(() => result.current.form.set('days', '5'))
  edited = submission('3', 'yes')
  rerender()
  // `given` has no approval, as that came from somebody else, while `answers` lays `given` over
  // the submission. `seen` keeps the '3' that stood there before the first change to days.
  expect(result.current.form.latest()).toMatchObject({ answers: { days: '5', approval: 'yes' }, given: { days: '5' }, seen: { days: '3' } })
  // The draft doesn't bring back an approval that was withdrawn meanwhile.
  unmount()
  await waitFor(async () => expect(await loadDraft('g8 7')).toEqual({ days: '5' }))
  edited = submission('3', 'no')
  const again = show(use).result
  await waitFor(() => expect(again.current.form.answers).toEqual({ days: '5', approval: 'no' }))
  // '3' is what the submission itself holds, so the answer is taken out of `given` instead of
  // being held as a change.
  act(() => again.current.form.set('days', '3'))
  expect(again.current.form.latest().given).toEqual({})
})

test('the checking address of a form is asked anew after sending, and not about what was sent', async () => {
  const asked: unknown[] = []
  applyOperations({ getUid: () => 1 } as Partial<Operations>)
  // Records which answers each request carries, and fills in the field with the code `place`,
  // which is f1.
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (_, options) => {
    asked.push(JSON.parse(String(options?.body)).submission)
    return Response.json({ data: [{ code: 'place', value: 'Library' }] })
  })
  const elements = [line('f1', { code: 'place' })]
  const settings = readSettings('{"validation_url":"https://example.com"}')
  const { result } = show(() => useAnswers({ elements, settings, edited: null, draft: 'g6' }))
  await waitFor(() => expect(result.current.form.answers).toEqual({ f1: 'Library' }))
  await act(() => result.current.form.begin())
  // The first request is empty because a form with a checking address takes no first answers of
  // its own. The second is empty because begin() resets what is held before it asks; otherwise
  // 'Library' would be sent along.
  expect(asked).toEqual([[], []])
})

test('an error of a checking address goes when the same address takes it back, and is asked for before it stops anybody', async () => {
  applyOperations({ getUid: () => 1 } as Partial<Operations>)
  // The code of a store is right for the first one only.
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, options) => {
    const given = Object.fromEntries(
      JSON.parse(String(options?.body)).submission.map((one: { code: string; value: string }) => [one.code, one.value]),
    )
    return Response.json({ data: String(url).includes('store') ? [{ code: 'item', has_error: given.store !== '1' }] : [] })
  })
  const elements = [line('f1', { code: 'store' }), line('f2', { code: 'item' })]
  const settings = readSettings(undefined)
  const { result } = show(() => useAnswers({ elements, settings, edited: null, draft: 'g7' }))
  await waitFor(() => expect(result.current.form.answers).toEqual({}))
  const choose = async (value: string) => {
    act(() => result.current.form.set('f1', value))
    // Errors are kept under `from`, so this check can find fault with f2 and still be the one that
    // takes it back.
    const check = { from: 'f1', url: 'https://example.com/store', headers: undefined, changed: { tag: 'f1', value } }
    await act(() => result.current.form.callValidationWebhook(check))
  }
  act(() => result.current.form.set('f2', 'A7'))
  await choose('2')
  expect(result.current.form.errors).toEqual({ f2: 'Invalid' })
  // Another address that finds nothing wrong doesn't speak for this one.
  await act(() => result.current.form.callValidationWebhook({ from: 'page p1', url: 'https://example.com/page', headers: undefined }))
  expect(result.current.form.errors).toEqual({ f2: 'Invalid' })
  await choose('1')
  expect(result.current.form.errors).toEqual({})
  await choose('2')
  // Only the answer changes here and no check runs. `set` clears the errors of f1 alone, so the
  // one on f2 is now out of date.
  act(() => result.current.form.set('f1', '1'))
  let isRight = false
  await act(async () => {
    // askAgain finds that the check kept under 'f1' refused f2, and repeats it without its
    // `changed`. With it, the old '2' would be laid over the '1' that stands now, and the error
    // would come back.
    isRight = await result.current.form.askAgain(['f2'])
  })
  expect([isRight, result.current.form.errors]).toEqual([true, {}])
})

test('what is typed while a checking address thinks stays, though it answers with what it was asked about', async () => {
  applyOperations({ getUid: () => 1 } as Partial<Operations>)
  // Does nothing until fetch has been called; from then on it lets the waiting response go.
  let answer = () => {}
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (_, options) => {
    const data = JSON.parse(String(options?.body)).submission
    await new Promise<void>((resolve) => (answer = resolve))
    return Response.json({ data })
  })
  const elements = [line('f1', { code: 'kind' }), line('f2', { code: 'note' })]
  const settings = readSettings(undefined)
  const { result } = show(() => useAnswers({ elements, settings, edited: null, draft: 'g9' }))
  await waitFor(() => expect(result.current.form.answers).toEqual({}))
  act(() => result.current.form.set('f2', 'Five'))
  // f1 was never set, so its 'A' reaches the request only through `changed`. The answer for that
  // field is always taken over, whereas f2 is compared with what was asked about.
  const check = { from: 'f1', url: 'https://example.com', headers: undefined, changed: { tag: 'f1', value: 'A' } }
  let done: Promise<boolean> | undefined
  // The callback returns nothing, so act doesn't wait for the check, which can't end before
  // answer() is called.
  act(() => void (done = result.current.form.callValidationWebhook(check)))
  act(() => result.current.form.set('f2', 'Five boxes'))
  await act(async () => {
    answer()
    await done
  })
  // The response says 'Five' for f2, but 'Five boxes' no longer equals what was sent, so it counts
  // as newer and stays.
  expect(result.current.form.answers).toEqual({ f1: 'A', f2: 'Five boxes' })
})

test('a file that was still being copied when the form was left is there for whoever comes back', async () => {
  const elements = [line('f1'), line('f2', { type: T.FILE })]
  const settings = readSettings(undefined)
  const open = () => show(() => useAnswers({ elements, settings, edited: null, draft: 'g12' }))
  const { result, unmount } = open()
  await waitFor(() => expect(result.current.form.answers).toEqual({}))
  // Taken before the form is left, as a copy still under way would hold them. After unmounting,
  // `set` writes the draft at once instead of waiting for its timer.
  const { set, keepComing } = result.current.form
  unmount()
  let copied = () => {}
  // This must come before the form is opened again: begin() looks up the pending work by draft
  // key, and waits for it before it loads the draft.
  keepComing(new Promise<void>((resolve) => (copied = resolve)).then(() => set('f2', ['77'])))
  const again = open()
  copied()
  await waitFor(() => expect(again.result.current.form.answers).toEqual({ f2: ['77'] }))
})

test('what is given in the very moment in which the form is left is there for whoever comes back', async () => {
  const elements = [line('f1'), line('f2', { type: T.FILE })]
  const settings = readSettings(undefined)
  const open = () => show(() => useAnswers({ elements, settings, edited: null, draft: 'g13' }))
  const { result, unmount } = open()
  await waitFor(() => expect(result.current.form.answers).toEqual({}))
  act(() => result.current.form.set('f1', 'Dumplings'))
  // Both happen in one act, so the state with the file is never drawn. It is saved only because
  // `set` also writes to the ref that the draft is taken from on leaving.
  act(() => {
    result.current.form.set('f2', ['77'])
    unmount()
  })
  const again = open()
  await waitFor(() => expect(again.result.current.form.answers).toEqual({ f1: 'Dumplings', f2: ['77'] }))
})
