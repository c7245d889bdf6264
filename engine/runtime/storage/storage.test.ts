/*
 * Checks the storage layer against a storage in memory, from base64 and preferences up to
 * collections, damaged indexes and a full storage. A restart is played by building new objects
 * over the same `MemoryStorage`: a new `Store` knows nothing of what an earlier one held in
 * memory, so it sees just what was really written. Several tests also read or change the raw keys,
 * which ties them to the stored format. Log lines are gathered anew for each test.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { BinaryInput, base64Encode } from '../../schema/binary'
import { setLogHandler } from '../log'
import { MemoryStorage, testSurroundings } from '../test-surroundings'
import { base64Decode } from './base64'
import { JsKeyValueStorage } from './key-value'
import { JsListStorage } from './list'
import { JsStorageProvider } from './provider'
import { Store } from './store'

const bytes = (text: string) => new TextEncoder().encode(text)
const text = (data: Uint8Array | null | undefined) => (data ? new TextDecoder().decode(data) : null)

let lines: string[]
beforeEach(() => {
  lines = []
  // Only the first line of a message is kept, so that tests can match its start or count messages.
  setLogHandler((tag, level, line) => lines.push(`${level} ${tag}: ${line.split('\n')[0]}`))
})
afterEach(() => setLogHandler(null))

describe('Base64', () => {
  it('carries all bytes and lengths, and leaves out the prefix of a picture', () => {
    // Lengths 0 to 3 go through each case of base64 padding, and from 256 on every byte value
    // occurs.
    for (const length of [0, 1, 2, 3, 256, 20_000]) {
      const data = Uint8Array.from({ length }, (_, index) => index & 255)
      expect(base64Decode(base64Encode(data))).toEqual(data)
    }
    // The bits of 251 and 255 split into 62, 63 and 60, so this pins the two symbols in which
    // base64 alphabets differ, and the padding.
    expect(base64Encode(Uint8Array.of(251, 255))).toBe('+/8=')
    expect(text(base64Decode(`data:image/png;base64,${base64Encode(bytes('pixels'))}`))).toBe('pixels')
    expect(() => base64Decode('%%% no')).not.toThrow()
  })
})

describe('preferences', () => {
  it('stand as plain text', () => {
    const storage = new MemoryStorage()
    const { preferences } = new JsStorageProvider(testSurroundings({ storage }))
    // The smallest signed 64-bit value, given as a bigint so that reading it back shows that no
    // digit is lost.
    preferences.putLong('auth_id', -(2n ** 63n))
    preferences.putInt('updates_seq', 7)
    preferences.putBool('auth_yes', true)
    preferences.putString('language', 'fa')
    preferences.putBytes('key', Uint8Array.of(1, 2))
    expect(storage.keys().map((key) => `${key}=${storage.getItem(key)}`)).toEqual([
      'prefs_auth_id=-9223372036854775808',
      'prefs_updates_seq=7',
      'prefs_auth_yes=true',
      'prefs_language=fa',
      'prefs_key=AQI=',
    ])
    // Written past the preferences, as the interface might do. Case doesn't matter for true, and
    // any other text counts as false: "yes" gives false although the fallback is true, because the
    // fallback serves missing keys only.
    storage.setItem('prefs_loud', 'TRUE')
    storage.setItem('prefs_odd', 'yes')
    expect([preferences.getBool('loud', false), preferences.getBool('odd', true), preferences.getBool('none', true)]).toEqual([
      true,
      false,
      true,
    ])
    expect([preferences.getInt('updates_seq', -1), preferences.getInt('none', -1)]).toEqual([7, -1])
    expect(preferences.getLong('auth_id', 0n)).toBe(-(2n ** 63n))
    // Text that is no number throws instead of giving the fallback, which would hide the damage.
    expect(() => preferences.getInt('odd', 0)).toThrow()
    preferences.putString('language', null)
    expect(preferences.getString('language')).toBeNull()
  })
})

describe('collections', () => {
  /** The ids and sort keys under the index key, as another reader of the storage sees them. */
  function index(storage: MemoryStorage, key: string, ordered: boolean) {
    // The layout is a 32-bit count, then a 64-bit id for each entry, followed by a 64-bit sort key
    // in ordered collections only.
    const input = new BinaryInput(base64Decode(storage.getItem(key)!))
    return Array.from({ length: input.readInt32() }, () => (ordered ? [input.readInt64(), input.readInt64()] : input.readInt64()))
  }

  it('survive a restart after any mix of changes', () => {
    const storage = new MemoryStorage()
    let list = new JsListStorage('dialogs_1', new Store(storage))
    let values = new JsKeyValueStorage('users', new Store(storage))
    const expected = new Map<bigint, bigint>()
    let state = 1
    // A generator with a fixed seed, so a failure comes back the same in each run. The product
    // stays below 2 ** 53 and is therefore exact as a number.
    const random = (below: number) => (state = (state * 48_271) % 2_147_483_647) % below
    for (let step = 0; step < 3000; step++) {
      // Ids run from -200 to 199, few enough for 3000 steps to hit the same ones again and again,
      // and negative ones take part.
      const id = BigInt(random(400)) - 200n
      if (random(4) === 0) {
        list.delete([id])
        values.remove(id)
        expected.delete(id)
      } else {
        const sort = BigInt(random(1_000_000))
        list.updateOrAdd([{ id, sort, bytes: bytes(`${id}/${sort}`) }])
        values.put(id, bytes(`${id}/${sort}`))
        expected.set(id, sort)
      }
      // About one step in a hundred reopens both collections, so index and notes are read back at
      // many different stages, not just at the end.
      if (random(100) === 0) {
        list = new JsListStorage('dialogs_1', new Store(storage))
        values = new JsKeyValueStorage('users', new Store(storage))
      }
    }
    const records = new JsListStorage('dialogs_1', new Store(storage)).records()
    expect(new Map(records.map((record) => [record.id, record.sort]))).toEqual(expected)
    // Compares sort keys alone, because `expected` doesn't follow the order among equal keys.
    expect(records.map((record) => record.sort)).toEqual([...expected.values()].sort((a, b) => Number(b - a)))
    expect(records.every((record) => text(record.bytes) === `${record.id}/${record.sort}`)).toBe(true)
    expect(new Set(new JsKeyValueStorage('users', new Store(storage)).keys())).toEqual(new Set(expected.keys()))
  })

  it('write one index for many items, in order, under the documented keys', () => {
    const storage = new MemoryStorage()
    const list = new JsListStorage('contacts', new Store(storage))
    // A hundred changes exceed the limit of 64 + 100 / 4 = 89, so the index is written whole at
    // once, without a note. Ids 49 and 99 share the key 49, and the one added first leads.
    list.updateOrAdd(Array.from({ length: 100 }, (_, id) => ({ id, sort: id % 50, bytes: bytes('x') })))
    expect(index(storage, 'list_contacts_index', true).slice(0, 3)).toEqual([
      [49n, 49n],
      [99n, 49n],
      [48n, 48n],
    ])
    expect(storage.getItem('list_contacts_7')).toBe(base64Encode(bytes('x')))
    // One write for the index and one for each of the 100 values.
    expect(storage.writes).toBe(101)
    const values = new JsKeyValueStorage('users', new Store(storage))
    values.putAll(Array.from({ length: 100 }, (_, id) => [id - 50, bytes('x')]))
    expect(index(storage, 'kv_users_index', false)).toHaveLength(100)
    expect(storage.getItem('kv_users_-50')).toBe(base64Encode(bytes('x')))
  })

  it('read the newer index, not the notes left beside it by a crash', () => {
    const storage = new MemoryStorage()
    const list = new JsListStorage('x', new Store(storage))
    list.updateOrAdd([{ id: 1, sort: 5, bytes: bytes('a') }])
    list.delete([1])
    const notes = ['list_x_index_0', 'list_x_index_1'].map((key) => [key, storage.getItem(key)!] as const)
    // Makes sure that both small changes went to notes; otherwise the rest of the test would prove
    // nothing.
    expect(notes.every(([, note]) => note !== null)).toBe(true)
    list.updateOrAdd(Array.from({ length: 100 }, (_, id) => ({ id, sort: 9, bytes: bytes('b') })))
    expect(storage.getItem('list_x_index_0')).toBeNull()
    // Restores the state of a crash while the notes were being dropped: the first is emptied, the
    // second still there. Applied over the newer index, that second note would take id 1 out and
    // leave 99 records.
    storage.setItem('list_x_index_0', '')
    storage.setItem(...(notes[1] as [string, string]))
    expect(new JsListStorage('x', new Store(storage)).records()).toHaveLength(100)
    expect(storage.getItem('list_x_index_1')).toBeNull()
  })

  it('keep what is readable of a damaged index', () => {
    const storage = new MemoryStorage()
    const list = new JsListStorage('x', new Store(storage))
    list.updateOrAdd(Array.from({ length: 100 }, (_, id) => ({ id, sort: -id, bytes: bytes('b') })))
    // 400 characters of base64 are 300 bytes: 4 for the count, then 18 whole entries of 16 bytes
    // and a part of the next. The bounds below leave room around that 18.
    storage.setItem('list_x_index', storage.getItem('list_x_index')!.slice(0, 400))
    const left = new JsListStorage('x', new Store(storage)).records().length
    expect(left).toBeGreaterThan(10)
    expect(left).toBeLessThan(100)
    expect(lines[0]).toMatch(/^e JsListStorage/)
  })
})

describe('a full storage', () => {
  it('keeps values in memory, says so once, and catches up when there is room', () => {
    const storage = new MemoryStorage()
    let reports = 0
    const provider = new JsStorageProvider(testSurroundings({ storage }), () => reports++)
    const users = provider.keyValue('users')
    users.put(1, bytes('old'))
    storage.full = true
    users.put(1, bytes('new'))
    users.put(2, bytes('two'))
    // Three writes are refused here, the two values and the index note for id 2, but only the
    // first is reported and logged.
    expect([text(users.get(1)), text(users.get(2)), reports, lines.length]).toEqual(['new', 'two', 1, 1])
    expect(provider.preferences.isBehind).toBe(true)
    // A second `Store` has no share in the values held in memory, so it still finds the old one.
    expect(text(new JsKeyValueStorage('users', new Store(storage)).get(1))).toBe('old')
    storage.full = false
    // Any write that succeeds makes the store retry what was refused, so an unrelated preference
    // is enough to bring the users up to date.
    provider.preferences.putInt('any', 1)
    expect(provider.preferences.isBehind).toBe(false)
    const after = new JsKeyValueStorage('users', new Store(storage))
    expect([text(after.get(1)), after.keys().length]).toEqual(['new', 2])
  })
})
