/*
 * Runs webAddress over typed texts: a missing scheme becomes https, a given one stays, and a bare
 * name without a dot gives null.
 */
import { expect, test } from 'vitest'
import { webAddress } from '.'

test('web addresses as people type them', () => {
  const addresses = {
    'meet.example.com/x': 'https://meet.example.com/x',
    ' kaj.ir/نقشه': 'https://kaj.ir/نقشه',
    'HTTP://a.ir': 'HTTP://a.ir',
    'http://intranet/wiki': 'http://intranet/wiki',
    'javascript:alert(1)': null,
    'sara@kaj': null,
    'ask Sara': null,
    '': null,
  }
  // Compared as text, so letter case and Persian paths stay as typed.
  for (const [typed, address] of Object.entries(addresses)) expect(webAddress(typed)).toBe(address)
})
