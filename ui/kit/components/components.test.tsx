// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { useState } from 'react'
import { Link, MemoryRouter } from 'react-router'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { FileTooLarge } from '../../../app/chat/upload'
import { show } from '../testing'
import { getFirstChar } from './Avatar'
import { Button } from './Button'
import { CommandMenu, type MenuAnchor } from './CommandMenu'
import { cx } from './cx'
import { countFitting } from './DynamicLabels'
import { Failure } from './Failure'
import { ModalFrame } from './ModalFrame'
import { StandingBars, showSnackBar } from './SnackBar'
import { Typography } from './Typography'

// `screen` searches the whole document, so what one test leaves rendered would be found by the
// queries of the next.
afterEach(cleanup)

// `text-error` replaces `text-typo-secondary`, `typography-h6` replaces `typography-body1`, and
// `shadow-message` replaces `shadow-4`. The last two pairs depend on the groups and shadow names
// that `cx` registers.
test('of two classes for one thing the later one stays', () => {
  expect(cx('text-typo-secondary typography-body1 shadow-4', 'text-error', 'typography-h6 shadow-message')).toBe(
    'text-error typography-h6 shadow-message',
  )
})

// The remainder is 50 wide. Three labels of 40 need 120, and two of them leave only 20 for it, so
// one stays: 40 + 50 = 90. With four of 60 in two rows, the second row can't hold 60 + 50, so only
// the label of the first row stays.
test.each([
  ['all in one row', [40, 40], 1, 2],
  ['a remainder takes the place of the last one', [40, 40, 40], 1, 1],
  ['the next row takes the others', [40, 40, 40, 40], 2, 4],
  ['the remainder stands in the last row', [60, 60, 60, 60], 2, 1],
  ['one that is wider than the row is cut off', [300, 40], 2, 2],
  ['nothing fits beside a wide remainder', [90, 40], 1, 0],
])('labels in rows of 100: %s', (_, widths, rows, count) => expect(countFitting(widths, 50, 100, rows)).toBe(count))

test('a text takes element and classes from its properties', () => {
  const { container } = render(
    <>
      <Typography>a</Typography>
      <Typography variant="subtitle2" color="textSecondary" className="text-error">
        b
      </Typography>
      <Typography variant="h3" component="span" noWrap paragraph>
        c
      </Typography>
    </>,
  )
  // Whole markup is compared, so the order of the classes counts too. The class from `className`
  // wins over the one from `color`, and `component` decides the element while `variant` still
  // gives the look.
  expect(container.innerHTML).toBe(
    '<p class="text-typo-primary">a</p>' +
      '<h6 class="typography-subtitle2 text-error">b</h6>' +
      '<span class="truncate text-typo-primary mb-2 typography-h3">c</span>',
  )
})

test.each([
  ['Ali', 'A'],
  ['  سارا', 'س'],
  ['', '#'],
  [null, '#'],
  ['🫡 Ali', '#'],
  ['🇮🇷', '#'],
  ['𝒜li', '𝒜'],
  ['1st', '1'],
])('the letter for %j is %s', (name, letter) => {
  // "𝒜" takes two UTF-16 units, so cutting off the first unit would give half a character. Emoji
  // and flags are no letters and end at "#", like an empty name.
  expect(getFirstChar(name)).toBe(letter)
})

test('a busy button ignores presses and keeps its name', () => {
  const press = vi.fn()
  show(
    <Button isBusy onPress={press}>
      Send
    </Button>,
  )
  // Finding the button is a check of its own: the query throws if the busy state takes "Send" out
  // of its name.
  fireEvent.click(screen.getByRole('button', { name: /Send/ }))
  expect(press).not.toHaveBeenCalled()
})

/**
 * It throws while rendering, since React's error boundaries catch that but not what an event
 * handler throws.
 */
const Broken = () => {
  throw new Error('broken')
}

function People() {
  const [names, setNames] = useState(['Sara', 'Daniel', 'Maryam'])
  // Keyed by name, so that the row of the pressed button itself leaves the page and takes the
  // focus with it. With the index as key, React would reuse that row for the next name.
  return names.map((name) => (
    <li key={name}>
      {name} <button type="button" aria-label={`Remove ${name}`} onClick={() => setNames(names.filter((other) => other !== name))} />
    </li>
  ))
}

describe('a dialog', () => {
  const dialog = (props: Partial<Parameters<typeof ModalFrame>[0]>) =>
    show(
      <ModalFrame title="New group" onClose={() => {}} {...props}>
        <input aria-label="Name" />
      </ModalFrame>,
    )

  test('asks before it closes, whichever way', async () => {
    const close = vi.fn()
    // `canClose` reads this variable at each call, so the answer can change without rendering the
    // dialog again.
    let answer = false
    dialog({ onClose: close, canClose: async () => answer })
    // The async `act` waits until the promise of `canClose` has been dealt with. Otherwise the
    // check that nothing was closed would pass merely because the answer had not come yet.
    const press = async (run: () => void) => act(async () => run())
    await press(() => fireEvent.click(screen.getByTestId('close-modal')))
    await press(() => fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' }))
    expect(close).not.toHaveBeenCalled()
    answer = true
    await press(() => fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' }))
    expect(close).toHaveBeenCalledOnce()
  })

  test('is a form that is sent once at a time', () => {
    const submit = vi.fn()
    const { rerender } = dialog({ onSubmit: submit, submitTextId: 'button.save' })
    // The event goes straight to the form, so no button, disabled or not, decides whether it
    // arrives.
    fireEvent.submit(screen.getByLabelText('Name').closest('form')!)
    expect(submit).toHaveBeenCalledOnce()
    rerender(
      <ModalFrame onClose={() => {}} onSubmit={submit} submitTextId="button.save" isBusy title="x">
        <input aria-label="Name" />
      </ModalFrame>,
    )
    fireEvent.submit(screen.getByLabelText('Name').closest('form')!)
    // Still the one call from before: the second submit, sent while busy, must add none.
    expect(submit).toHaveBeenCalledOnce()
  })

  test('leads the keyboard to the next row when one is taken out, and to the one before the last', async () => {
    show(
      <ModalFrame title="People" onClose={() => {}}>
        <People />
      </ModalFrame>,
    )
    // The order matters, as the second pair works on the list that the first one leaves. Sara's
    // place is taken by Daniel, who comes next; Maryam is then the last, so the focus goes back to
    // Daniel.
    for (const [removed, next] of [
      ['Sara', 'Daniel'],
      ['Maryam', 'Daniel'],
    ]) {
      const button = screen.getByLabelText(`Remove ${removed}`)
      // `fireEvent.click` doesn't move the focus as a real press would, so it is set by hand.
      button.focus()
      fireEvent.click(button)
      // The buttons hold no text, only a label, so a match means that the focus is on the row and
      // not on its button.
      await waitFor(() => expect(document.activeElement?.textContent?.trim()).toBe(next))
    }
  })

  test('keeps a failure of its content to itself', () => {
    // React reports an error caught by a boundary to the console as well; this keeps the expected
    // one out of the test output.
    vi.spyOn(console, 'error').mockImplementation(() => {})
    show(
      <>
        <p>Conversation</p>
        <ModalFrame title="x" onClose={() => {}}>
          <Broken />
        </ModalFrame>
      </>,
    )
    expect(screen.getByText('This part could not be shown')).toBeTruthy()
    // An error that no boundary catches makes React unmount the whole tree, and this sibling would
    // be gone with it.
    expect(screen.getByText('Conversation')).toBeTruthy()
    vi.restoreAllMocks()
  })
})

test('a menu runs the chosen command with its anchor and leaves out what is not offered', () => {
  const run = vi.fn()
  const close = vi.fn()
  const anchor = document.body.appendChild(document.createElement('button'))
  show(
    <CommandMenu anchor={anchor} onClose={close} commands={[{ text: 'Edit', run }, false, { text: 'Delete', run() {}, isDanger: true }]} />,
  )
  // The `false` entry lets a caller write a condition in front of a command; it must leave no
  // empty item behind.
  expect(screen.getAllByRole('menuitem').map((item) => item.textContent)).toEqual(['Edit', 'Delete'])
  fireEvent.click(screen.getByText('Edit'))
  expect(run).toHaveBeenCalledExactlyOnceWith(anchor)
  expect(close).toHaveBeenCalled()
})

test('a menu at a button has its place also after one that was opened by a right click', async () => {
  const anchor = document.body.appendChild(document.createElement('button'))
  const menu = (at: MenuAnchor | null) => <CommandMenu anchor={at} onClose={() => {}} commands={[{ text: 'Edit', run() {} }]} />
  const { rerender } = show(menu({ x: 5, y: 5 }))
  // `rerender` keeps the same component, so whatever it remembers of the point at 5, 5 is still
  // there when it closes and then opens at the button.
  for (const at of [null, anchor]) rerender(menu(at))
  // The popover carries `data-placement` once its place has been worked out, which may be after
  // the first render.
  await waitFor(() => expect(screen.getByRole('menu').closest('[data-placement]')).toBeTruthy())
})

test.each([
  ['refused', new Error('refused'), 'Common.simpleError'],
  ['too large', new FileTooLarge(), 'File.tooLarge'],
])('what was not saved says why: %s', (_, error, text) => {
  // The message of an ordinary error isn't shown, only the general text; `FileTooLarge` is told
  // apart and gets its own.
  show(<Failure error={error} />)
  expect(screen.getByRole('alert').textContent).toBe(text)
})

test('what stays on a phone pushes the page down when the next one comes, not under a thumb', () => {
  show(
    <MemoryRouter>
      <StandingBars />
      <Link to="/next">Next</Link>
    </MemoryRouter>,
  )
  // `void` drops the return value, since `act` would treat a promise as async work that has to be
  // awaited.
  act(() => void showSnackBar({ text: 'A new version', duration: 0 }))
  expect(screen.queryByTestId('standing-bar')).toBeNull()
  // There are no routes here; the change of address alone must bring the bar into the page.
  fireEvent.click(screen.getByText('Next'))
  expect(screen.getByTestId('standing-bar').textContent).toBe('A new version')
  fireEvent.click(within(screen.getByTestId('standing-bar')).getByRole('button'))
  expect(screen.queryByTestId('standing-bar')).toBeNull()
})
