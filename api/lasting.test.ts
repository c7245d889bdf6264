// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'

test('what must stay is known before the file that defines it is loaded again', async () => {
  const { lasting } = await import('./lasting')
  lasting('unsent', 'own-requests')
  lasting('account', 'open-edit ')
  lasting('device', 'prefs_language')

  // Drops the loaded module, so the second import has nothing but the stored names to go by.
  vi.resetModules()
  const { hasUnsent, isLasting } = await import('./lasting')
  const lasts = (isSignedOut: boolean) =>
    ['prefs_own-requests', 'own-requests-of-others', 'prefs_open-edit g1', 'language', 'people'].filter((key) =>
      isLasting(key, isSignedOut),
    )
  // 'open-edit ' ends in a space and covers 'open-edit g1'; 'own-requests' doesn't, so
  // 'own-requests-of-others' goes.
  expect(lasts(false)).toEqual(['prefs_own-requests', 'prefs_open-edit g1', 'language'])
  expect(lasts(true)).toEqual(['language'])

  localStorage.setItem('prefs_open-edit g1', 'half a sentence')
  // An empty entry counts as nothing to send, and the edit above is only of the `account` kind.
  localStorage.setItem('prefs_own-requests', '')
  expect(hasUnsent()).toBe(false)
  localStorage.setItem('prefs_own-requests', '[1]')
  expect(hasUnsent()).toBe(true)
})
