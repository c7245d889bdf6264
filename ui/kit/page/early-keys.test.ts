// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import '../testing'
import { listenToPage } from '.'
import { expectDialog, expectField, giveLate, showPage, takers } from './early-keys'

// Sends synthetic key presses through the window listeners and checks which keys are kept from the
// page and in which field their letters end up. A test calls for a dialog or conversation, types,
// then lets a field or a taker appear. The listeners start once, and the waiting call, the takers
// and the shown address outlive a test, so tests remove their takers and end the page they showed.
listenToPage()

const part = <Type extends HTMLElement>(id: string) => document.getElementById(id) as Type
/** Whether the keys reach what has the keyboard. */
const type = (...keys: string[]) =>
  keys.map((key) => {
    // Without cancelable, preventDefault would do nothing and dispatchEvent would return true for
    // a kept key too.
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    Object.defineProperty(event, 'timeStamp', { value: performance.now() }) // the test page has another clock
    return document.activeElement!.dispatchEvent(event)
  })

beforeEach(() => {
  document.body.innerHTML =
    '<button id="opener"></button><input id="below" value="half"><div role="dialog"><button id="yes"></button><textarea id="field">Old </textarea></div>'
  // What the test page lacks: the browser writes where the keyboard is.
  document.execCommand = (_, __, text = '') => {
    const field = document.activeElement as HTMLInputElement
    field.setRangeText(text, field.selectionStart!, field.selectionEnd!, 'end')
    return true
  }
})

test('what is typed while a dialog is on its way stands behind the text of its first field', async () => {
  part('opener').focus()
  const settle = expectDialog()
  expect(type('ل', 'x', 'Backspace', 'لا', ' ', 'b', 'Enter', 'c')).toEqual(Array(8).fill(false))
  part('field').focus()
  settle()
  await null
  // Backspace took back the x, and Enter became a line break because letters were waiting and no
  // field was known.
  expect(part<HTMLTextAreaElement>('field').value).toBe('Old للا b\nc')
  expect(type('c')).toEqual([true])
})

test('letters answer no question that came over a field, but go back to it; who goes to a button means it', async () => {
  const below = part<HTMLInputElement>('below')
  below.focus()
  // toEnd() is skipped for the field that the letters came from, so they go in at this caret.
  below.setSelectionRange(4, 4)
  const settle = expectDialog()
  part('yes').focus()
  settle()
  expect(type(' ', 'a', 'Enter')).toEqual([false, false, false])
  // Tab sets until to 0, so the Enter behind it gets through too; the text stays, as the call
  // knows its field.
  expect(type('Tab', 'Enter')).toEqual([true, true])
  below.focus()
  await null
  expect(below.value).toBe('half a')
})

test.each([
  ['go where the keyboard goes back to', false, 'halfab'],
  ['go nowhere once somebody has pressed something else', true, 'half'],
])('letters at a dialog that was just closed %s', (_, isPressed, expected) => {
  const below = part<HTMLInputElement>('below')
  part('yes').focus()
  expect(type('Escape', 'a', 'b')).toEqual([true, false, false])
  // A press changes lastDoneAt(), which then differs from the time stored with ab, so giveLate()
  // writes nothing.
  if (isPressed) part('opener').dispatchEvent(new Event('pointerdown', { bubbles: true }))
  below.focus()
  below.setSelectionRange(4, 4)
  giveLate()
  expect(below.value).toBe(expected)
})

test('letters that nothing comes for go where typing goes otherwise', async () => {
  const below = part<HTMLInputElement>('below')
  const take = () => below
  part('opener').focus()
  const giveUp = expectDialog()
  type('a', 'b')
  // Added after typing: with a taker there, isEarly() would let a and b through.
  takers.add(take)
  giveUp()
  await vi.waitFor(() => expect(below.value).toBe('halfab'))
  takers.delete(take)
})

test('letters stand before what is typed in their field right after it came', async () => {
  const below = part<HTMLInputElement>('below')
  const take = () => below
  part('opener').focus()
  const settle = expectDialog()
  type('a', 'b')
  below.focus()
  takers.add(take)
  settle()
  // Focus alone gave nothing, as the dialog was still expected and the field lies outside it. This
  // key finds the taker focused and has ab given; a synthetic c writes nothing itself.
  expect(type('c')).toEqual([true])
  await null
  expect(below.value).toBe('halfab')
  takers.delete(take)
})

test('what is typed for a file that is being read stays with it when its writer goes elsewhere, and the rest is for the next', async () => {
  const below = part<HTMLInputElement>('below')
  below.value = ''
  const take = () => below
  const onLeft = vi.fn()
  location.hash = '#/im'
  // While the shown address is null, expectField() without an answer returns at once.
  showPage()
  part('opener').focus()
  let read = () => {}
  expectField(new Promise<void>((resolve) => (read = resolve)), onLeft)
  type('a', 'b')
  window.dispatchEvent(new Event('pointerdown'))
  location.hash = '#/im/u7'
  expectField()
  type('c')
  takers.add(take)
  const end = showPage()
  await vi.waitFor(() => expect(below.value).toBe('c'))
  read()
  takers.delete(take)
  end()
  expect(onLeft).toHaveBeenCalledExactlyOnceWith('ab')
})

test('what is typed for a conversation that somebody leaves before it is drawn waits there, and reaches no other', async () => {
  const below = part<HTMLInputElement>('below')
  below.value = ''
  const take = () => below
  const go = (address: string) => {
    // Has to come before expectField(), which replaces the call without telling onLeft: ab would
    // be lost instead of waiting under #/im/u1.
    window.dispatchEvent(new Event('pointerdown'))
    takers.delete(take)
    part('opener').focus()
    location.hash = address
    expectField()
  }
  const draw = () => {
    takers.add(take)
    return showPage()
  }
  location.hash = '#/im'
  showPage()
  go('#/im/u1')
  type('a', 'b')
  go('#/im/u2')
  type('c')
  draw()
  await vi.waitFor(() => expect(below.value).toBe('c'))
  below.value = ''
  go('#/im/u1')
  type('d')
  // showPage() puts the stored ab before the d of the current call.
  const end = draw()
  await vi.waitFor(() => expect(below.value).toBe('abd'))
  takers.delete(take)
  end()
})

test('the second half of a double press leaves what was called for its letters, and a press elsewhere does not', async () => {
  const press = (clientX: number) => part('opener').dispatchEvent(new MouseEvent('pointerdown', { bubbles: true, clientX }))
  for (const [place, expected] of [
    [5, 'Old ab'],
    [300, 'Old '],
  ] as const) {
    // beforeEach runs once for both rounds, so the ab of the first has to go.
    part<HTMLTextAreaElement>('field').value = 'Old '
    part('opener').focus()
    press(5)
    expectField(new Promise(() => {}))
    press(place)
    type('a', 'b')
    part('field').focus()
    await null
    expect(part<HTMLTextAreaElement>('field').value).toBe(expected)
    part('field').blur()
  }
})
