/*
 * Checks which gateways and keys the config accepts for a production build. Each case sets both
 * variables, calls the config and expects an error or a result; the variables are restored
 * afterwards.
 */
import { afterEach, expect, test, vi } from 'vitest'
import config from '../vite.config'

afterEach(() => vi.unstubAllEnvs())

const KEY = 'aB'.repeat(32)

// The third value is text that the error must contain; null means that the config is accepted.
test.each([
  ['', KEY, 'Set VITE_GATEWAYS'],
  ['service.example.com:443', KEY, 'service.example.com:443'],
  ['http://service.example.com', KEY, 'http://service.example.com'],
  ['https://a.example.com, wss://b.example.com', KEY, 'wss://b.example.com'],
  ['https://service.example.com', ' ', 'Set VITE_TRUSTED_KEYS'],
  ['http://127.0.0.1:4480', '', 'Set VITE_TRUSTED_KEYS'],
  ['https://service.example.com', `${KEY}, ${KEY.slice(1)}`, KEY.slice(1)],
  ['https://a.example.com/ , https://b.example.com/chat', `${KEY}, ${KEY}`, null],
  ['http://127.0.0.1:4480/', KEY, null],
])('a page for "%s" with the keys "%s": %s', (gateways, keys, refusal) => {
  vi.stubEnv('VITE_GATEWAYS', gateways)
  vi.stubEnv('VITE_TRUSTED_KEYS', keys)
  const build = () => config({ command: 'build', mode: 'production' })
  if (refusal) expect(build).toThrow(refusal)
  else expect(build()).toBeTruthy()
})
