/*
 * Checks that keys from an older file move into the store, that the file is then gone, and that
 * later exchanges push out old keys without a login.
 */
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, test } from 'vitest'
import { storedKeys, takeOverKeys } from './keys'
import { Store } from './store'

test('keys of an older gateway stay, and those that nobody logged in with make room', () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'keys-'))
  const file = path.join(folder, 'keys.json')
  writeFileSync(file, JSON.stringify({ seed: 'ab'.repeat(32), clients: { '-5': '0102', 7: '03' } }))
  const store = new Store()
  takeOverKeys(store, file)
  const keys = storedKeys(store)
  expect([keys.seed[0], keys.masterKey(-5n), keys.masterKey(7n)]).toEqual([0xab, new Uint8Array([1, 2]), new Uint8Array([3])])
  expect(existsSync(file)).toBe(false)

  store.run("INSERT INTO logins (auth, user, app, device, started) VALUES (7, 1, 0, '', 0)")
  // Each hundredth id sweeps away keys 1000 or more ids back that no login holds: 7 has its login
  // and stays, while -5 and 100 go. Up to 99 newer keys may pile up before the next sweep, so the
  // bound lies above 1000.
  for (let n = 0n; n < 1200n; n++) keys.remember(100n + n, new Uint8Array(32))
  expect([-5n, 7n, 100n, 1299n].map((auth) => keys.masterKey(auth) !== undefined)).toEqual([false, true, false, true])
  expect(store.get('SELECT count(*) AS count FROM keys')).toEqual({ count: expect.toSatisfy((count: number) => count < 1110) })
  store.close()
  rmSync(folder, { recursive: true })
})
