// @vitest-environment jsdom
import { expect, test } from 'vitest'
import '../testing'
import { listenToPage } from '.'

listenToPage()

// The cases lie 10 seconds apart, because what was pressed last outlives each of them: none may
// pass for the second press of the one before.
test.each([
  { at: 10_000, pause: 200, isClosing: true, isTaken: false },
  { at: 20_000, pause: 200, isClosing: false, isTaken: true },
  { at: 30_000, pause: 600, isClosing: true, isTaken: true },
])(
  'a second press after $pause ms, where the first closed its dialog: $isClosing, reaches what lies below: $isTaken',
  ({ at, pause, isClosing, isTaken }) => {
    document.body.innerHTML = '<div role="dialog"><button id="ok"></button></div><button id="below"></button>'
    const pressed: string[] = []
    const press = (id: string, timeStamp: number) => {
      for (const name of ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click']) {
        const event = new MouseEvent(name, { bubbles: true, cancelable: true, clientX: 50, clientY: 50, detail: 1 })
        // An event gets its time from the browser and can't be given another one, so it is covered
        // by a property of its own. What counts as double is told by these times, and no test has
        // to wait.
        Object.defineProperty(event, 'timeStamp', { value: timeStamp })
        document.getElementById(id)!.dispatchEvent(event)
      }
    }
    for (const id of ['ok', 'below']) document.getElementById(id)!.addEventListener('click', () => pressed.push(id))
    press('ok', at)
    // A dialog counts as closed once it has left the document. In the second case it stays, and
    // the same quick press goes through.
    if (isClosing) document.querySelector('[role=dialog]')!.remove()
    press('below', at + pause)
    expect(pressed).toEqual(isTaken ? ['ok', 'below'] : ['ok'])
    // Whoever goes on pressing means it.
    press('below', at + pause + 250)
    expect(pressed.at(-1)).toBe('below')
  },
)

// Only one case in four loses its second Enter: the dialog has to be gone, the pause short, and no
// other key in between.
test.each([
  { at: 50_000, pause: 200, isClosing: true, isTaken: false },
  { at: 60_000, pause: 200, isClosing: false, isTaken: true },
  { at: 70_000, pause: 600, isClosing: true, isTaken: true },
  { at: 80_000, pause: 200, isClosing: true, between: 'Escape', isTaken: true },
])('Enter twice in $pause ms, where the first closed its dialog: $isClosing, presses the button: $isTaken', ({ at, pause, ...how }) => {
  document.body.innerHTML = '<div role="dialog"><input id="field"></div><button id="opener"></button>'
  const heard: string[] = []
  const press = (id: string, timeStamp: number, key = 'Enter') => {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    Object.defineProperty(event, 'timeStamp', { value: timeStamp })
    document.getElementById(id)!.dispatchEvent(event)
  }
  document.getElementById('opener')!.addEventListener('keydown', () => heard.push('opener'))
  press('field', at)
  // Now Escape is the last key, so the Enter that follows is no second one, although it comes 200
  // ms after the first.
  if (how.between) press('field', at + 50, how.between)
  if (how.isClosing) document.querySelector('[role=dialog]')!.remove()
  press('opener', at + pause)
  expect(heard).toEqual(how.isTaken ? ['opener'] : [])
})

test('a double press on what leads to another page reaches nothing there', () => {
  document.body.innerHTML = '<div id="row"></div><button id="picture"></button>'
  const pressed: string[] = []
  const press = (id: string, timeStamp: number) => {
    for (const name of ['pointerdown', 'click']) {
      const event = new MouseEvent(name, { bubbles: true, cancelable: true, clientX: 50, clientY: 50, detail: 1 })
      Object.defineProperty(event, 'timeStamp', { value: timeStamp })
      document.getElementById(id)!.dispatchEvent(event)
    }
  }
  document.getElementById('picture')!.addEventListener('click', () => pressed.push('picture'))
  // What follows the question mark is left out: `#/im` is compared with `#/im/u2`, which begins
  // with it and so lies further in.
  location.hash = '#/im?category=chat'
  press('row', 90_000)
  // The row has to be gone as well: a new address counts as another page only where what was
  // pressed first is no longer drawn.
  document.getElementById('row')!.remove()
  location.hash = '#/im/u2?category=chat'
  press('picture', 90_200)
  expect(pressed).toEqual([])
  press('picture', 90_600)
  expect(pressed).toEqual(['picture'])
})

test('a double press on what opens a question doesn’t answer it', () => {
  // Both are there from the start. The question counts as opened because the second press lies in
  // a dialog and the first one didn't.
  document.body.innerHTML = '<button id="leave"></button><div role="dialog"><button id="yes"></button></div>'
  const pressed: string[] = []
  const press = (id: string, timeStamp: number, button = 0) => {
    for (const name of ['pointerdown', 'click']) {
      // Only `button` tells the two kinds of press apart here; the place is the same for all.
      const event = new MouseEvent(name, { bubbles: true, cancelable: true, clientX: 50, clientY: 50, detail: 1, button })
      Object.defineProperty(event, 'timeStamp', { value: timeStamp })
      document.getElementById(id)!.dispatchEvent(event)
    }
  }
  for (const id of ['leave', 'yes']) document.getElementById(id)!.addEventListener('click', () => pressed.push(id))
  press('leave', 60_000)
  press('yes', 60_200)
  expect(pressed).toEqual(['leave'])
  press('yes', 60_600)
  expect(pressed).toEqual(['leave', 'yes'])
  // A menu opens by the other button, under the pointer.
  press('leave', 70_000, 2)
  // Just as quick and in the same place as before, but with the main button after the other one.
  // Two different buttons make no double press, so the answer is taken.
  press('yes', 70_200)
  expect(pressed).toEqual(['leave', 'yes', 'leave', 'yes'])
})

// On the button, the space after و and the Enter after ب end a word and are held back. After Tab
// nothing is being written, so the space counts, and so does Enter behind a space. A field takes
// all its keys.
test.each([
  ['a word with what ends it', 'button', ['ن', 'و', ' ', 'ب', 'Enter'], [true, true, false, true, false]],
  ['Enter after Tab', 'button', ['a', 'Tab', ' ', 'Enter'], [true, true, true, true]],
  ['words in a field', 'textarea', ['a', ' ', 'Enter'], [true, true, true]],
])('%s on a %s', (_, name, keys, reached) => {
  document.body.innerHTML = `<${name}></${name}>`
  const press = (key: string) =>
    document.body.firstElementChild!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
  // `dispatchEvent` gives false where a listener has prevented the default, which is how a key
  // that was held back shows.
  expect(keys.map(press)).toEqual(reached)
})

// Pressed at 50, a click at 90 is 40 pixels off and may end a marking, while one at 52 is within
// the 10 that a hand trembles. Even at 90 it is held back only if the marked words touch the
// button itself.
test.each([
  ['words are marked on it', 90, 'row', []],
  ['the hand has only trembled', 52, 'row', ['row']],
  ['other words are marked', 90, 'text', ['row']],
])('a press on a row of a table, where %s', (_, end, marked, expected) => {
  document.body.innerHTML = '<p id="text">Above</p><button id="row"><span>Tea and cake</span></button>'
  const row = document.getElementById('row')!
  const pressed: string[] = []
  row.addEventListener('click', () => pressed.push('row'))
  // jsdom leaves out what is marked in part.
  Selection.prototype.containsNode = function (node) {
    // True for any overlap. The range below holds what is inside the button but not the button as
    // a whole, so only a partial match finds it.
    return this.getRangeAt(0).intersectsNode(node)
  }
  getSelection()!.selectAllChildren(document.getElementById(marked)!)
  const at = (clientX: number) => ({ bubbles: true, clientX, clientY: 50, detail: 1 })
  // Both events start at the span inside, so the button has to be found from there upwards.
  row.firstElementChild!.dispatchEvent(new MouseEvent('pointerdown', at(50)))
  row.firstElementChild!.dispatchEvent(new MouseEvent('click', at(end)))
  expect(pressed).toEqual(expected)
  // Marked words would outlast the new body of the next test only by accident, so none are left to
  // decide about its clicks.
  getSelection()!.removeAllRanges()
})

test('a double press on a button marks no word beside it, one on a text does', () => {
  document.body.innerHTML = '<button id="next"><span id="label"></span></button><p id="text"></p>'
  const press = (id: string, timeStamp: number) => {
    // The pointer event comes first, since it settles whether the press is a double one that began
    // on a button. Only the answer to `mousedown` is kept: false means that the browser may mark
    // nothing.
    const [, mousedown] = ['pointerdown', 'mousedown'].map((name) => {
      const event = new MouseEvent(name, { bubbles: true, cancelable: true, clientX: 500 })
      Object.defineProperty(event, 'timeStamp', { value: timeStamp })
      return document.getElementById(id)!.dispatchEvent(event)
    })
    return mousedown
  }
  // The label is no button itself, but stands in one, and that is enough.
  expect([press('label', 200_000), press('label', 200_100)]).toEqual([true, false])
  // The first has led to another page.
  expect([press('label', 210_000), press('text', 210_100)]).toEqual([true, false])
  // Here the first press met no button, so the second may mark a word as usual.
  expect([press('text', 220_000), press('text', 220_100)]).toEqual([true, true])
})
