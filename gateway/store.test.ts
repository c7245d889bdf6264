import { expect, test } from 'vitest'
import { Store } from './store'

test('a refused change leaves the next one alone', () => {
  const store = new Store()
  const add = (key: string) => store.run("INSERT INTO meta (key, value) VALUES (?, '')", key)
  add('a')
  expect(() => add('a')).toThrow('UNIQUE')
  add('b')
  expect(store.all('SELECT key FROM meta ORDER BY key')).toEqual([{ key: 'a' }, { key: 'b' }])
  store.close()
})
