/*
 * Checks what a press of Enter means under both settings, and that keys of an input method and
 * other keys mean nothing.
 */
import { expect, test } from 'vitest'
import { enterMeans } from './keys'

/**
 * Keys are found by substring, so no other word used in the table may contain an "a".
 */
const press = (keys = '') => ({
  key: keys.includes('a') ? 'a' : 'Enter',
  ctrlKey: keys.includes('ctrl'),
  metaKey: false,
  shiftKey: keys.includes('shift'),
  keyCode: keys.includes('process') ? 229 : 13,
  isComposing: keys.includes('composing'),
})

test.each([
  // pressed, sends by Enter, what it means
  ['', true, 'send'],
  ['shift', true, 'line'],
  ['ctrl', true, 'line'],
  ['', false, 'line'],
  ['shift', false, 'send'],
  ['ctrl', false, 'send'],
  ['composing', true, null],
  ['process', true, null],
  ['a ctrl', false, null],
] as const)('Enter with "%s", sending by Enter %s: %s', (keys, isSendByEnterEnabled, meaning) => {
  expect(enterMeans(press(keys), isSendByEnterEnabled)).toBe(meaning)
})
