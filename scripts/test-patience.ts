// Tests wait for a state, not for a time. What they wait with gives up after a second unless told otherwise: too soon on a busy machine.
import { vi } from 'vitest'

const PATIENCE_MS = 90_000

const { waitFor } = vi
vi.waitFor = (check, options) =>
  waitFor(check, typeof options === 'object' ? { timeout: PATIENCE_MS, ...options } : (options ?? PATIENCE_MS))

if (typeof document !== 'undefined') {
  const { configure } = await import('@testing-library/react')
  configure({ asyncUtilTimeout: PATIENCE_MS })
}
