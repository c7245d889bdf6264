// @vitest-environment jsdom
import { IDBFactory } from 'fake-indexeddb'
import 'fake-indexeddb/auto'
import { beforeEach, expect, test, vi } from 'vitest'

/** The next page on the same disk. */
async function startPage(startAnew?: () => void) {
  // Without this the imports below would return the modules of the page before, with what its
  // `memory` still holds. `localStorage` and the databases stay, as they do between two pages.
  vi.resetModules()
  const { lasting } = await import('./lasting')
  // "people" is not registered here: the tests want "task" and "request" back after a crash, but
  // let "people" fall back to an older value.
  for (const name of ['task', 'request']) lasting('unsent', name)
  const copy = await import('./second-copy')
  await copy.takeBackLost(undefined, startAnew)
  return { ...copy, ...(await import('./page-storage')) }
}

/** What the browser has written of its storage when it crashes. */
const onDisk = () => ({ ...localStorage })
/**
 * Writes to `localStorage` itself, past `pageStorage`, so that no follower hears of it: a page
 * isn't told either when the disk falls back.
 */
function crash(disk: object) {
  localStorage.clear()
  for (const [key, value] of Object.entries(disk)) localStorage.setItem(key, value)
}

/** Until `mockRestore`. */
const fillDisk = () =>
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    // `pageStorage.setItem` then keeps the value in its memory, tells the follower that it isn't
    // stored, and throws this error on to the test.
    throw new DOMException('', 'QuotaExceededError')
  })

beforeEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.stubGlobal('indexedDB', new IDBFactory())
  crash({ prefs_auth_uid: '7', people: 'all' })
})

test('after a crash the storage has back what waited, and nothing that was done with', async () => {
  const { pageStorage, whenCopied } = await startPage()
  pageStorage.setItem('request', 'sent already')
  pageStorage.setItem('task', 'old')
  // On this disk "task" is still old and "request" still there, so the next start has to replace
  // the one and remove the other.
  const disk = onDisk()
  pageStorage.setItem('task', 'new')
  pageStorage.removeItem('request')
  pageStorage.setItem('people', 'fewer')
  await whenCopied()
  // The second round falls back to the same disk: the first start must not have used up what it
  // gave back.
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
  // Goes past `pageStorage`, so this page makes no copy of it. The next start has to keep the
  // newer value, and copy it, since the crash further down brings the old one back to the disk.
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
  const full = fillDisk()
  expect(() => pageStorage.setItem('request', 'secret')).toThrow()
  full.mockRestore()
  await whenCopied()
  // The disk is kept without "task", and "request" never reached it. Whatever turns up of the two
  // could only come from the copy.
  const { task, ...disk } = onDisk()
  // The order matters. Once 8 has started, the copy is no longer that of 7: even a disk that names
  // 7 again ends up with the login of 8, and without the secret.
  for (const uid of ['8', '7']) {
    crash({ ...disk, prefs_auth_uid: uid })
    await startPage()
    expect(['task', 'request', 'prefs_auth_uid'].map((key) => localStorage.getItem(key))).toEqual([null, null, '8'])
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
  // In the second row the disk has "of 8" again after the crash, so the start must also take away
  // what the person before has left there.
  expect(localStorage.getItem('people')).toBeNull()
})

test('whoever has signed out is not back after a crash, nor is anything that he left; whoever logs in next stays', async () => {
  const { pageStorage, endAccount, whenCopied } = await startPage()
  pageStorage.setItem('task', 'secret')
  await whenCopied()
  const disk = onDisk()
  // Not awaited before the next line, so that a text is saved while the sign-out is still going
  // on. It must not come back either.
  const ended = endAccount()
  pageStorage.setItem('task', 'typed in the last moment')
  await ended
  for (let start = 0; start < 2; start++) {
    crash(disk)
    await startPage()
    expect(Object.keys(localStorage).filter((key) => !['lasting-names', 'latest-change'].includes(key))).toEqual([])
  }
  // Starts on the storage that the sign-out left. The later crash brings back the disk with the
  // login of 7 and his text, and the login of 8 has to win over both.
  const next = await startPage()
  next.pageStorage.setItem('prefs_auth_uid', '8')
  next.pageStorage.setItem('task', 'new')
  await next.whenCopied()
  crash(disk)
  await startPage()
  expect(localStorage).toMatchObject({ prefs_auth_uid: '8', task: 'new' })
})

test('a first visitor waits for no database to be made', async () => {
  crash({})
  const open = vi.spyOn(indexedDB, 'open')
  await startPage()
  expect(open).not.toHaveBeenCalled()
})

test('what a full storage refuses is there after a restart all the same, until it is done with', async () => {
  const { pageStorage, whenCopied } = await startPage()
  pageStorage.setItem('task', 'old')
  const full = fillDisk()
  expect(() => pageStorage.setItem('task', 'new')).toThrow()
  await whenCopied()
  const next = await startPage()
  // The disk is still full and holds "old", so the new value is asked of `pageStorage`, not of
  // `localStorage`.
  expect(next.pageStorage.getItem('task')).toBe('new')
  full.mockRestore()
  next.pageStorage.removeItem('task')
  await next.whenCopied()
  expect((await startPage()).pageStorage.getItem('task')).toBeNull()
})

test.each(['7', ''])('a browser without databases, or with some that hang, starts and stores as ever for "%s"', async (uid) => {
  const refuse = () => {
    throw new DOMException('', 'SecurityError')
  }
  const hang = () => new Promise(() => {})
  // Seconds are milliseconds.
  const wait = setTimeout
  vi.stubGlobal('setTimeout', (next: () => void, ms: number, ...values: []) => wait(next, ms / 1000, ...values))
  // The three ways to fail: each call throws, the list of databases never comes, or the database
  // is listed but the request to open it never gets an answer.
  for (const databases of [
    { databases: refuse, open: refuse },
    { databases: hang, open: () => ({}) },
    { databases: async () => [{ name: 'second-copy' }], open: () => ({}) },
  ]) {
    crash({ prefs_auth_uid: uid })
    vi.stubGlobal('indexedDB', databases)
    const { pageStorage, whenCopied, endAccount } = await startPage()
    pageStorage.setItem('task', 'new')
    await whenCopied()
    await endAccount()
    // Still there after `endAccount`, which only has to come to an end here: in `play`, too, the
    // caller removes the entries himself.
    expect(localStorage.getItem('task')).toBe('new')
  }
})

test('after a slow start all that is saved has its copy, unless something was lost: then the page starts anew, and has it back', async () => {
  const { pageStorage, whenCopied } = await startPage()
  pageStorage.setItem('task', 'old')
  await whenCopied()
  const disk = onDisk()
  const wait = setTimeout
  for (const isLost of [false, true]) {
    crash(disk)
    const open = indexedDB.open.bind(indexedDB)
    const late = { result: {}, onsuccess() {} }
    // Only the first request to open is held back; later ones reach the real database again.
    vi.spyOn(indexedDB, 'open').mockReturnValueOnce(late as unknown as IDBOpenDBRequest)
    const patience = vi.spyOn(globalThis, 'setTimeout')
    // Only the wait of 3000 is cut to 0, so the start goes on without the database at once. Other
    // waits keep their length.
    patience.mockImplementation(((next: () => void, ms: number, ...values: []) => wait(next, ms === 3000 ? 0 : ms, ...values)) as never)
    const startAnew = vi.fn()
    const slow = await startPage(startAnew)
    patience.mockRestore()
    // The first round saves this while the database is late, and its copy stays. In the second
    // round the copy has it and the disk doesn't, which is the loss.
    if (!isLost) slow.pageStorage.setItem('request', 'new')
    const request = open('second-copy')
    request.onsuccess = () => {
      late.result = request.result
      late.onsuccess()
    }
    for (let turn = 0; turn < 100; turn++) await new Promise(setImmediate)
    await slow.whenCopied()
    expect(startAnew).toHaveBeenCalledTimes(isLost ? 1 : 0)
    // The page has read its storage by now.
    expect(localStorage.getItem('request')).toBe(isLost ? null : 'new')
    if (!isLost) crash(disk)
    await startPage()
    expect(localStorage.getItem('request')).toBe('new')
  }
})

const LOGIN = 'prefs_auth_uid'
const WAITING = ['task', 'request']

/** Two people use one browser in turns. Its storage is full now and then, and now and then it crashes. Tells the first start that went wrong. */
async function play(seed: number): Promise<string | null> {
  let chance = seed * 7919
  const random = (below: number): number => {
    // Keeps 31 bits, so the division gives a fraction below 1 and the result stays below `below`.
    // The same seed draws the same story: storm 1 begins with 7919, draws 626273788, about 0.29 of
    // the range, so `random(2)` is 0 and the first key is "task".
    chance = (Math.imul(chance, 1103515245) + 12345) & 0x7fffffff
    return Math.floor((chance / 0x80000000) * below)
  }
  crash({})
  vi.stubGlobal('indexedDB', new IDBFactory())
  let page = await startPage()
  let wanted: Record<string, string> = {}
  /** What the browser may have written by now: any state since the last crash. */
  let disks = [onDisk()]
  const steps: string[] = []
  const save = (key: string, value: string) => {
    const full = random(4) === 0 ? fillDisk() : null
    try {
      page.pageStorage.setItem(key, value)
      steps.push(`${key} = ${value}`)
    } catch {
      steps.push(`${key} = ${value}, but the disk is full`)
    }
    full?.mockRestore()
    // Wanted even if the disk was full: what was refused must outlive a restart as well.
    wanted[key] = value
    disks.push(onDisk())
  }

  for (let step = 0; step < 40; step++) {
    const key = WAITING[random(WAITING.length)]!
    const what = random(8)
    if (!wanted[LOGIN]) {
      save(LOGIN, `${7 + random(2)}`)
      // Names its owner, so that a list left by the other person shows up in the check below.
      save('people', `of ${wanted[LOGIN]}`)
    } else if (what < 4) save(key, `${step}`)
    else if (what === 4) {
      steps.push(`no ${key}`)
      page.pageStorage.removeItem(key)
      delete wanted[key]
    }
    // Each step ends with a finished copy. What a crash can set back is the disk alone.
    await page.whenCopied()
    disks.push(onDisk())
    if (what < 5) continue

    if (what === 5) {
      steps.push('signs out')
      await page.endAccount()
      for (const name of Object.keys(wanted)) page.pageStorage.removeItem(name)
      wanted = {}
    }
    // Half the draws are a crash: with 6 states, 0 to 5 choose one of them and 6 to 11 only
    // reload.
    const back = random(disks.length * 2)
    steps.push(back < disks.length ? `crash back to ${back} of ${disks.length}` : 'reload')
    if (back < disks.length) {
      // The browser has shown what it had written, so the other states can't come back any more.
      // After a reload they all still can.
      disks = [disks[back]!]
      crash(disks[0]!)
    }
    page = await startPage()
    await page.whenCopied()
    disks.push(onDisk())
    const found = (name: string) => page.pageStorage.getItem(name) ?? undefined
    const wrong = [LOGIN, ...WAITING].filter((name) => found(name) !== wanted[name])
    // What the service can give again may be missing, but is never another person's.
    if (found('people') && found('people') !== wanted.people) wrong.push('people')
    if (wrong.length > 0) return [...steps, ...wrong.map((name) => `${name} is ${found(name)}, not ${wanted[name]}`)].join('; ')
  }
  return null
}

test('whatever two people did before a crash, the next start finds the login and all that waits, and nothing that somebody gave up', async () => {
  // `STORMS=1000` plays so many.
  for (let seed = 1; seed <= (Number(process.env.STORMS) || 40); seed++) expect(await play(seed), `storm ${seed}`).toBeNull()
})
