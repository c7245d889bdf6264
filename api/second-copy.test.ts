// @vitest-environment jsdom
import { IDBFactory } from 'fake-indexeddb'
import 'fake-indexeddb/auto'
import { beforeEach, expect, test, vi } from 'vitest'

/** The next page on the same disk. */
async function startPage() {
  vi.resetModules()
  const { lasting } = await import('./lasting')
  for (const name of ['task', 'request']) lasting('unsent', name)
  const copy = await import('./second-copy')
  await copy.takeBackLost()
  return { ...copy, ...(await import('./page-storage')) }
}

/** What the browser has written of its storage when it crashes. */
const onDisk = () => ({ ...localStorage })
function crash(disk: object) {
  localStorage.clear()
  for (const [key, value] of Object.entries(disk)) localStorage.setItem(key, value)
}

beforeEach(() => {
  vi.restoreAllMocks()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.stubGlobal('indexedDB', new IDBFactory())
  crash({ prefs_auth_uid: '7', people: 'all' })
})

test('after a crash the storage has back what waited, and nothing that was done with', async () => {
  const { pageStorage, whenCopied } = await startPage()
  pageStorage.setItem('request', 'sent already')
  pageStorage.setItem('task', 'old')
  const disk = onDisk()
  pageStorage.setItem('task', 'new')
  pageStorage.removeItem('request')
  pageStorage.setItem('people', 'fewer')
  await whenCopied()
  for (let start = 0; start < 2; start++) {
    crash(disk)
    await startPage()
    expect(localStorage).toMatchObject({ task: 'new', people: 'all' })
    expect(localStorage.getItem('request')).toBeNull()
  }
})

test('what a page stored in its last moment is newer than the copy, and has one from the next start on', async () => {
  const { pageStorage, whenCopied } = await startPage()
  pageStorage.setItem('task', 'old')
  await whenCopied()
  const disk = onDisk()
  localStorage.setItem('task', 'new')
  const next = await startPage()
  expect(localStorage.getItem('task')).toBe('new')
  await next.whenCopied()
  crash(disk)
  await startPage()
  expect(localStorage.getItem('task')).toBe('new')
})

test('nobody gets back what another account has left', async () => {
  const { pageStorage, whenCopied } = await startPage()
  pageStorage.setItem('task', 'secret')
  await whenCopied()
  const { task, ...disk } = onDisk()
  for (const uid of ['8', '7']) {
    crash({ ...disk, prefs_auth_uid: uid })
    await startPage()
    expect(localStorage.getItem('task')).toBeNull()
  }
})

test.each([
  ['nothing', {}],
  [
    'what another account had there before',
    { prefs_auth_uid: '8', prefs_auth_yes: 'true', people: 'of 8', 'lasting-names': '{"task":"unsent"}' },
  ],
])('whoever logs in and saves is still logged in after a crash that leaves %s', async (_, disk) => {
  crash(disk)
  const { pageStorage, whenCopied } = await startPage()
  for (const key of Object.keys(localStorage)) pageStorage.removeItem(key)
  for (const [name, value] of Object.entries({ uid: '7', yes: 'true', id: '1', master_key: 'key', user: 'Sara' }))
    pageStorage.setItem(`prefs_auth_${name}`, value)
  pageStorage.setItem('task', 'new')
  await whenCopied()
  crash(disk)
  await startPage()
  expect(localStorage).toMatchObject({ prefs_auth_uid: '7', prefs_auth_yes: 'true', prefs_auth_master_key: 'key', task: 'new' })
  expect(localStorage.getItem('people')).toBeNull()
})

test('whoever has signed out before the crash is not back after it, with all that he read', async () => {
  const disk = onDisk()
  crash({})
  const { pageStorage, whenCopied } = await startPage()
  pageStorage.setItem('task', 'drawn for the next login')
  await whenCopied()
  crash(disk)
  await startPage()
  expect([localStorage.getItem('people'), localStorage.getItem('prefs_auth_uid')]).toEqual([null, null])
})

test('what a full storage refuses is there after a restart all the same, until it is done with', async () => {
  const { pageStorage, whenCopied } = await startPage()
  pageStorage.setItem('task', 'old')
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError')
  })
  expect(() => pageStorage.setItem('task', 'new')).toThrow()
  await whenCopied()
  const next = await startPage()
  expect(next.pageStorage.getItem('task')).toBe('new')
  full.mockRestore()
  next.pageStorage.removeItem('task')
  await next.whenCopied()
  expect((await startPage()).pageStorage.getItem('task')).toBeNull()
})

test('a browser without databases, or with one that hangs, starts and stores as ever', async () => {
  const refuse = () => {
    throw new DOMException('', 'SecurityError')
  }
  for (const open of [refuse, () => ({})]) {
    vi.stubGlobal('indexedDB', { open })
    vi.useFakeTimers()
    const starting = startPage()
    await vi.advanceTimersByTimeAsync(10_000)
    vi.useRealTimers()
    const { pageStorage, whenCopied } = await starting
    pageStorage.setItem('task', 'new')
    await whenCopied()
    expect(localStorage.getItem('task')).toBe('new')
  }
})
