// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest'
import '../testing'
import { listenToPage } from '.'
import { WAIT, whenSeen } from './hands'
import { noteRows } from './moving-rows'

// Once is enough for all tests: the listeners behind a press sit on the window, so a new body for
// each test leaves them in place.
listenToPage()

const HEIGHT = 50
const pressed: string[] = []
let list: HTMLElement
beforeEach(async () => {
  document.body.innerHTML = `
    <aside><input id="search"><div id="list">${['Ali', 'Sara', 'Reza'].map((id) => `<div id="${id}"><button></button></div>`).join('')}</div></aside>
    <main><textarea></textarea></main>`
  list = document.getElementById('list')!
  for (const row of list.children) {
    // Worked out anew at each call, from where the row stands by then: Sara begins at 50, and at 0
    // once she is on top. Without these places every width would be 0, and `noteRows` would keep
    // nothing.
    const placeOf = (left: number) => () => new DOMRect(left, [...list.children].indexOf(row) * HEIGHT, 100 - left, HEIGHT)
    row.getBoundingClientRect = placeOf(0)
    row.firstElementChild!.getBoundingClientRect = placeOf(80)
    for (const name of ['click', 'contextmenu'])
      row.addEventListener(name, ({ target }) => pressed.push(`${name} ${target === row ? '' : 'button of '}${row.id}`))
  }
  pressed.length = 0
  // What the test before has done can be seen by now.
  await new Promise((done) => setTimeout(done, WAIT.look))
})

/** Somebody writes, and his row comes to the top. */
const move = (id: string) => {
  // Has to come first: it measures the rows where they still are.
  noteRows(list)
  list.prepend(document.getElementById(id)!)
}
/**
 * Goes to what lies there now, as a browser would: 60 / 50 gives the second row, and from 80 on
 * its button. The count of 1 matters, since a click with 0 passes for one made by a key.
 */
const press = (clientX: number, clientY: number, last = 'click') => {
  const row = list.children[Math.floor(clientY / HEIGHT)]!
  const target = clientX < 80 ? row : row.firstElementChild!
  for (const name of ['pointerdown', 'pointerup', last])
    target.dispatchEvent(new MouseEvent(name, { bubbles: true, cancelable: true, clientX, clientY, detail: 1 }))
}

test.each([
  ['the row that was there', 10, 'click', 'click Sara'],
  ['its button', 90, 'click', 'click button of Sara'],
  ['its menu', 10, 'contextmenu', 'contextmenu Sara'],
])('a press right after the rows have moved meets %s', (_, x, last, met) => {
  // Ali, Sara, Reza become Reza, Ali, Sara, then Sara, Reza, Ali. The second move isn't noted
  // while the first is unseen, so 60 still means Sara, though Reza lies there.
  move('Reza')
  // He has seen neither of two moves.
  move('Sara')
  press(x, 60, last)
  expect(pressed).toEqual([met])
})

test('who can have seen it meets what is there, and where the row is gone nothing is met', async () => {
  move('Reza')
  // Ali now lies at 60, where Sara was. As she is no longer in the document, the press is stopped
  // and handed to nobody.
  document.getElementById('Sara')!.remove()
  press(10, 60)
  expect(pressed).toEqual([])
  // The 50 ms on top take the press past the time in which the old places count.
  await new Promise<void>((done) => whenSeen(done, WAIT.look + 50))
  press(10, 60)
  expect(pressed).toEqual(['click Ali'])
})

// The search stands in the same `aside` as the list, so its rows count as moved by him, and no
// places are kept. The message is written in `main`, and there the old places hold.
test.each([
  ['search', 'click Ali'],
  ['message', 'click Sara'],
])('after a letter in the field for a %s a press meets: %s', (field, met) => {
  document.querySelector(field === 'search' ? 'input' : 'textarea')!.dispatchEvent(new Event('input', { bubbles: true }))
  move('Reza')
  press(10, 60)
  expect(pressed).toEqual([met])
})

test('whoever comes back to a list that nobody could see meets what is there', () => {
  const rows = [...list.children].map((row) => [row, row.getBoundingClientRect] as const)
  // Rows without any width are hidden ones, so `noteRows` keeps no places for them. They get their
  // size back before the press.
  for (const [row] of rows) row.getBoundingClientRect = () => new DOMRect()
  move('Reza')
  for (const [row, placeOf] of rows) row.getBoundingClientRect = placeOf
  press(10, 60)
  expect(pressed).toEqual(['click Ali'])
})
