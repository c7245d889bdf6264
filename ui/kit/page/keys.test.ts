// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { followKeys } from './keys'

// Sends keys to one element and checks which get through: false is a space or Enter held back
// behind letters at a button.
followKeys(new AbortController().signal)

test.each([
  ['a word with what ends it', 'button', ['ن', 'و', ' ', 'ب', 'Enter'], [true, true, false, true, false]],
  ['Enter after Tab', 'button', ['a', 'Tab', ' ', 'Enter'], [true, true, true, true]],
  ['words in a field', 'textarea', ['a', ' ', 'Enter'], [true, true, true]],
])('%s on a %s', (_, name, keys, reached) => {
  document.body.innerHTML = `<${name}></${name}>`
  const press = (key: string) =>
    document.body.firstElementChild!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
  // Order matters: a letter at the button sets letterAt, and Tab clears it.
  expect(keys.map(press)).toEqual(reached)
})
