// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { lasting } from '../../api/lasting'
import { noteRefused } from '../../api/refused'
import { pageSurroundings } from './page'

// The tests rely on three lifetimes: `outbox` and the drafts outlast a wipe under the same login
// but go with the account, while `night-mode` outlasts both. The name with a space at its end
// covers keys that begin with it, such as `form-draft g1`.
lasting('unsent', 'outbox')
lasting('account', 'form-draft ')
lasting('device', 'night-mode')

let opened: IDBDatabase[] = []

beforeEach(async () => {
  localStorage.clear()
  localStorage.setItem('night-mode', 'true')
  // These connections stay open on purpose. An open one holds up `deleteDatabase`, so a test that
  // expects a deletion has to call `close` first.
  for (const name of ['u2', 'outbox']) {
    const request = indexedDB.open(name)
    opened.push(await new Promise((resolve) => request.addEventListener('success', () => resolve(request.result))))
  }
})

/**
 * With these three keys and no wipe begun, `prepare` returns before it deletes anything.
 */
function logIn() {
  localStorage.setItem('prefs_auth_yes', 'true')
  localStorage.setItem('prefs_storage_scheme_version', '113')
  localStorage.setItem('prefs_updates_seq', '7')
}

afterEach(() => {
  close()
  opened = []
})

const close = () => {
  for (const database of opened) database.close()
}
const left = async () => [...(await indexedDB.databases()).map(({ name }) => name), ...Object.keys(localStorage)]

test('a conversation whose messages are deleted from the device does not count as loaded any more', async () => {
  close()
  const deleted = pageSurroundings().deleteDatabases!()
  // Written while the deletion is still under way. It goes all the same, because the storage is
  // emptied only after the databases.
  localStorage.setItem('dialogs-status-data', '{"u2":{"1":{"loadComplete":true}}}')
  await deleted
  expect(await left()).toEqual(['outbox', 'night-mode'])
})

test('while somebody is logged in the start deletes nothing; without a login nothing of the last account is left', async () => {
  close()
  localStorage.setItem('form-draft g1', '{"salary":"1000"}')
  logIn()
  await pageSurroundings().prepare()
  // Two databases, `night-mode`, the draft and the three keys of `logIn`.
  expect((await left()).length).toBe(7)

  localStorage.removeItem('prefs_auth_yes')
  await pageSurroundings().prepare()
  // What the engine has stored it empties itself.
  expect((await left()).filter((name) => !name?.startsWith('prefs_'))).toEqual(['night-mode'])
})

test('whoever closes the window while he signs out leaves nothing behind, either', async () => {
  close()
  logIn()
  localStorage.setItem('prefs_auth_uid', '7')
  localStorage.setItem('kv_users_2', 'Daniel')
  localStorage.setItem('prefs_auth_yes', 'false')
  await pageSurroundings().prepare()
  expect((await left()).filter((name) => name !== 'lasting-names')).toEqual(['night-mode'])
})

test('what no update would reach any more is deleted, but for what only this device has', async () => {
  close()
  localStorage.setItem('form-draft g1', '{"salary":"1000"}')
  logIn()
  // The login stays but the stored state is no longer usable, so `prepare` wipes as for the same
  // account.
  localStorage.removeItem('prefs_updates_seq')
  await pageSurroundings().prepare()
  expect(await left()).toEqual(expect.arrayContaining(['outbox', 'form-draft g1', 'prefs_auth_yes']))
  expect(await left()).not.toContain('u2')
})

test('a message that the service has refused outlives all that can be loaded again', async () => {
  close()
  const open = () =>
    new Promise<IDBDatabase>((resolve) => {
      const request = indexedDB.open('u3')
      request.onupgradeneeded = () => request.result.createObjectStore('messages', { keyPath: 'rid' })
      request.onsuccess = () => resolve(request.result)
    })
  const before = await open()
  const table = before.transaction('messages', 'readwrite').objectStore('messages')
  // The state serves as the key too, so the keys that are left tell which rows survived.
  for (const state of ['sent', 'error']) table.put({ rid: state, state })
  before.close()
  // Without this note `u3` would be deleted whole, and opening it again would create an empty
  // table.
  noteRefused('u3')
  logIn()
  localStorage.removeItem('prefs_updates_seq')
  await pageSurroundings().prepare()
  const after = await open()
  const left = after.transaction('messages').objectStore('messages').getAllKeys()
  await new Promise((resolve) => left.addEventListener('success', resolve))
  expect(left.result).toEqual(['error'])
  after.close()
})

test('a device that could not delete what the last account has left takes nothing from whoever logs in then', async () => {
  close()
  // The failed listing yields null, not false: `prepare` doesn't throw, but the mark of an
  // unfinished wipe stays. After the login it forces another wipe, one that spares drafts and
  // unsent messages.
  const failing = vi.spyOn(indexedDB, 'databases').mockRejectedValue(new Error('The disk is full'))
  await pageSurroundings().prepare()
  failing.mockRestore()
  logIn()
  localStorage.setItem('form-draft g1', '{"salary":"1000"}')
  await pageSurroundings().prepare()
  expect(await left()).toEqual(expect.arrayContaining(['outbox', 'prefs_auth_yes', 'form-draft g1']))
  expect(await left()).not.toContain('u2')
})

test('nobody can log in while something of the last account is still there', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  // Nothing is closed here, so the deletions hang until the limit of 5000 ms makes the result
  // false. The expectation is attached before the clock moves, so that the rejection finds a
  // handler.
  const prepared = expect(pageSurroundings().prepare()).rejects.toThrow("can't be deleted")
  await vi.advanceTimersByTimeAsync(10_000)
  vi.useRealTimers()
  await prepared
})
