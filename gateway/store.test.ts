/*
 * Tests the store on real files: a failed statement, a clean end, and data that must be refused at
 * the start. The tests on disk share one folder, which is removed after each test and made again
 * by the next Store.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { Store } from './store'

const folder = mkdtempSync(path.join(tmpdir(), 'store-'))
const file = path.join(folder, 'gateway.db')
afterEach(() => rmSync(folder, { recursive: true, force: true }))

test('a refused change leaves the next one alone', () => {
  const store = new Store()
  const add = (key: string) => store.run("INSERT INTO meta (key, value) VALUES (?, '')", key)
  add('a')
  // The same SQL text is used again below, so this fails if the store keeps the statement that has
  // just failed.
  expect(() => add('a')).toThrow('UNIQUE')
  add('b')
  expect(store.all('SELECT key FROM meta ORDER BY key')).toEqual([{ key: 'a' }, { key: 'b' }])
  store.close()
})

const fill = (store: Store, key: string) =>
  store.transaction(() => {
    // 300 values of 500 characters make at least 150,000 bytes, so the hole from 20,000 to 60,000
    // falls inside the file.
    for (let n = 0; n < 300; n++) store.run('INSERT INTO meta (key, value) VALUES (?, ?)', `${key} ${n}`, key.repeat(500))
  })

test('what was ended is whole in one file', () => {
  const store = new Store(folder)
  fill(store, 'a')
  store.close()
  expect(readdirSync(folder)).toEqual(['gateway.db'])
})

test.each<[string, () => void]>([
  ['a file with a hole', () => writeFileSync(file, readFileSync(file).fill(7, 20_000, 60_000))],
  ['no database at all', () => writeFileSync(file, 'x'.repeat(9000))],
  [
    'an empty file beside those that people have sent',
    () => {
      // This folder makes the difference: without it an empty database file passes for a new one.
      mkdirSync(path.join(folder, 'files'))
      writeFileSync(file, '')
    },
  ],
  [
    'an older copy over the folder of a service that was killed',
    () => {
      const copy = readFileSync(file)
      for (const key of ['b', 'c']) {
        const store = new Store(folder)
        fill(store, key)
        store.close()
      }
      const store = new Store(folder)
      store.run("DELETE FROM meta WHERE key LIKE 'a%'")
      // Has to be read before closing, which writes the log into the database and removes it. Put
      // back beside the older copy, it belongs to a file that is no longer there.
      const log = readFileSync(`${file}-wal`)
      store.close()
      writeFileSync(`${file}-wal`, log)
      writeFileSync(file, copy)
    },
  ],
])('%s is refused at the start, and left as it is', (_, damage) => {
  const store = new Store(folder)
  fill(store, 'a')
  store.close()
  damage()
  // Taken after the damage, so the comparison shows that the refused start wrote nothing into the
  // file.
  const before = readFileSync(file)
  expect(() => new Store(folder)).toThrow(`The data in ${folder} can't be used`)
  expect(readFileSync(file).equals(before)).toBe(true)
  rmSync(folder, { recursive: true })
  // Works only if the refused start gave up its claim on the folder.
  new Store(folder).close()
})
