/*
 * Tests the desktop host from outside: a test starts it with a TestShell, plays the page by
 * passing messages in, and reads what the host sent back from said and what it asked of the system
 * from done. Each test gets a home folder and a local HTTP server of its own, and sets the
 * server's reply through answer before asking for a download. Messages give no promise to wait
 * for, so their effects are polled. Some tests call the helpers for names, addresses and page
 * files directly.
 */
import { createHash, generateKeyPairSync } from 'node:crypto'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ToHost, ToPage } from '../app/host'
import { type Gateway, startGateway } from '../gateway'
import { isProgram, safeName } from './file-name'
import { startHost } from './host'
import { readPage } from './pages'
import type { Badge, Platform, SaveAnswer, Shell, TrayOptions, WindowOptions } from './shells/shell'
import { publicKeyOf, signUpdate } from './signed-updates'
import { updateAddress } from './updates'

/**
 * Ties each message name to its own arguments, so that one list can hold all kinds and be compared
 * as pairs.
 */
type Said = { [Name in keyof ToPage]: [Name, ToPage[Name]] }[keyof ToPage]

/** A desktop without a screen: remembers what it was asked for. */
class TestShell implements Shell {
  platform: Platform = 'linux'
  /**
   * Reads home while the shell is being made, so a shell must be created inside a test, after
   * beforeEach has set the folder.
   */
  readonly downloads = path.join(home, 'Downloads')
  readonly data = path.join(home, 'data')
  readonly said: Said[] = []
  readonly done: string[] = []
  badge: Badge = 'none'
  /**
   * "unasked" plays a shell without a dialog of its own, null a cancelled dialog, and a path the
   * user's choice.
   */
  saveAnswer: SaveAnswer = 'unasked'
  hasTray = true
  isFirst = true
  /**
   * This and the next two are filled by the host's own calls. They stay undefined until then,
   * which the test of a second start relies on.
   */
  onStart!: (address?: string) => void
  window!: WindowOptions
  tray!: TrayOptions

  constructor(private readonly address?: string) {}

  /**
   * Hands over the address before the promise settles, so the host gets it while there is no
   * window yet.
   */
  async claimInstance(_: string, onStart: (address?: string) => void) {
    this.onStart = onStart
    if (this.address) onStart(this.address)
    return this.isFirst
  }
  async openWindow(window: WindowOptions) {
    this.window = window
    // Gives back a function that records the word only when the host calls it, so done keeps the
    // order of the calls.
    const note = (what: string) => () => void this.done.push(what)
    return {
      send: <Name extends keyof ToPage>(name: Name, args: ToPage[Name]) => void this.said.push([name, args] as Said),
      show: note('show'),
      hide: note('hide'),
      minimize: note('minimize'),
      openDevTools: note('tools'),
    }
  }
  async openTray(tray: TrayOptions) {
    this.tray = tray
    // Undefined tells the host that this desktop has no tray.
    return this.hasTray ? { setBadge: (badge: Badge) => void (this.badge = badge) } : undefined
  }
  async askSavePath(proposed: string) {
    // Only the last part of the path is noted, because the home folder has a random name.
    this.done.push(`ask ${path.basename(proposed)}`)
    return this.saveAnswer
  }
  openAddress = async (url: string) => void this.done.push(`address ${url}`)
  openFile = async (file: string) => void this.done.push(`file ${path.basename(file)}`)
  quit = () => void this.done.push('quit')

  /** What the page says. */
  hear<Name extends keyof ToHost>(name: Name, args: ToHost[Name]) {
    // Goes straight to the handler that the host passed to openWindow, so it works only after
    // start has finished.
    this.window.onMessage(name, args)
  }
  heard = <Name extends keyof ToPage>(name: Name) => this.said.filter(([said]) => said === name).map(([, args]) => args as ToPage[Name])
}

let home = ''
let server: Server
let answer: (response: ServerResponse) => void
/**
 * A function, since the port is known only once the server listens, and differs from test to test.
 */
const address = () => `http://127.0.0.1:${(server.address() as AddressInfo).port}/files/report.pdf`
const folder = () => path.join(home, 'Downloads/Office Desktop')

async function start(shell = new TestShell(), updateKey?: string) {
  // Starting again within a test uses the same home folder, which is how the tests play a restart
  // of the program.
  await startHost(shell, { name: 'Office', icons: '/icons', updateKey, pages: async () => '/pages' })
  return shell
}

beforeEach(async () => {
  home = mkdtempSync(path.join(tmpdir(), 'desktop-'))
  // Keeps the output quiet and also records the calls: the update tests count warnings and errors
  // to learn when the host is done with a message.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  server = createServer((_, response) => answer(response))
  // Port 0 lets the system pick a free one.
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
})
afterEach(() => {
  vi.restoreAllMocks()
  // close alone would wait for open connections, such as the half-sent answer of the stopped
  // download.
  server.closeAllConnections()
  server.close()
  rmSync(home, { recursive: true, force: true })
})

const download = (fields: Partial<ToHost['download url']> = {}) => ({
  url: address(),
  id: '7',
  hasCallback: true,
  saveAs: false,
  ...fields,
})

test('an address waits until the page can act on it', async () => {
  const shell = await start(new TestShell('office://aB3/'))
  shell.onStart('office://wallets-refresh?paid=1')
  // An address of another scheme is dropped; it never shows up in what the page is sent.
  shell.onStart('mailto:a@b.c')
  shell.hear('listening', { to: 'join', isOn: true })
  await expect.poll(() => shell.said).toEqual([['join', { token: 'aB3' }]])
  // A fresh page has no listeners yet. Without forgetting the old ones, the host would send the
  // next join to a page that can't hear it.
  shell.window.onChange('load')
  shell.onStart('office://next/more')
  shell.hear('listening', { to: 'wallets-refresh', isOn: true })
  await expect.poll(() => shell.heard('wallets-refresh')).toEqual([{ address: 'office://wallets-refresh?paid=1' }])
  // "next" is still waiting: the new page has so far asked only for wallets-refresh.
  expect(shell.heard('join')).toHaveLength(1)
  shell.hear('listening', { to: 'join', isOn: true })
  // The token ends at the first slash, so "next/more" arrives as "next" and "aB3/" as "aB3".
  await expect.poll(() => shell.heard('join')).toEqual([{ token: 'aB3' }, { token: 'next' }])
})

test('closing hides the window until the program is ended from the tray', async () => {
  const shell = await start()
  // False keeps the window from closing; the host hides it instead and sends the page home.
  expect(shell.window.mayClose()).toBe(false)
  expect(shell.said).toEqual([['gohome', undefined]])
  shell.tray.onClick()
  // The second entry of the tray menu ends the program. After it the window may really close.
  shell.tray.menu[1]!.run()
  expect(shell.done).toEqual(['hide', 'show', 'quit'])
  expect(shell.window.mayClose()).toBe(true)
})

test('without a tray closing minimises, and closing what is out of sight ends', async () => {
  const shell = new TestShell()
  shell.hasTray = false
  await start(shell)
  expect(shell.window.mayClose()).toBe(false)
  // Focus means that the window is in sight again, so the next close minimises once more. The
  // third close comes without focus in between and is let through.
  shell.window.onChange('focus')
  expect(shell.window.mayClose()).toBe(false)
  expect(shell.done).toEqual(['minimize', 'minimize'])
  expect(shell.window.mayClose()).toBe(true)
})

test('a second start ends at once', async () => {
  const shell = new TestShell()
  shell.isFirst = false
  await start(shell)
  expect(shell.done).toEqual(['quit'])
  // The second process must stop before it opens a window; the first one goes on alone.
  expect(shell.window).toBeUndefined()
})

test.each([
  [2, 3, 'red'],
  [0, 3, 'grey'],
  [0, 0, 'none'],
])('unread messages %i, muted ones %i: %s', async (count, mutedCount, badge) => {
  // Unread messages outweigh muted ones: with 2 and 3 the badge is red, and grey shows only when
  // the first count is 0.
  const shell = await start()
  shell.hear('update badge count', { count, mutedCount })
  await expect.poll(() => shell.badge).toBe(badge)
})

test('a file comes with its progress, never over another, and can be opened by the page', async () => {
  const shell = await start()
  // The length fits the six bytes of the body, so the progress reaches exactly 1.
  answer = (response) => response.writeHead(200, { 'Content-Length': 6 }).end('office')
  shell.hear('download url', download({ fileName: '../گزارش.pdf' }))
  await expect.poll(() => shell.heard('file download finish')).toHaveLength(1)
  // Name and extension come apart this time but give the same file name, so this one gets " (1)".
  // Without hasCallback it adds no progress message.
  shell.hear('download url', download({ id: '8', hasCallback: false, fileName: 'گزارش', fileExtension: 'pdf' }))
  await expect.poll(() => shell.heard('file download finish')).toHaveLength(2)
  expect(shell.heard('file download progress')).toEqual([{ id: '7', progress: 1 }])
  expect(readdirSync(folder()).sort()).toEqual(['گزارش (1).pdf', 'گزارش.pdf'])
  const file = shell.heard('file download finish')[0]!.path
  expect(readFileSync(file, 'utf8')).toBe('office')

  // The next run still knows it; other files stay closed.
  const next = await start()
  next.hear('open file', { path: '/etc/passwd' })
  next.hear('digest file', { path: '/etc/passwd' })
  next.hear('open file', { path: file })
  next.hear('digest file', { path: file })
  // The unknown file is answered without a digest, its own with the 64 hexadecimal digits of a
  // SHA-256. Waiting for both also gives the refused opening time to show up in done.
  await expect.poll(() => next.heard('digest file finished').map(({ digest }) => digest?.length)).toEqual([undefined, 64])
  expect(next.done).toEqual(['file گزارش.pdf'])
})

test('a program that somebody sent is shown in its folder, never run', async () => {
  const shell = await start()
  answer = (response) => response.end('MZ')
  // The ending counts in any case of letters, and only the last one, so the "jpg" before it
  // doesn't help.
  shell.hear('download url', download({ fileName: 'photo.jpg.EXE' }))
  await expect.poll(() => shell.heard('file download finish')).toHaveLength(1)
  shell.hear('open file', { path: shell.heard('file download finish')[0]!.path })
  // What was opened is the folder that holds the file, not the file.
  await expect.poll(() => shell.done).toEqual(['file Office Desktop'])
})

test('a save dialog decides where a file goes', async () => {
  const shell = await start()
  answer = (response) => response.end('new')
  const chosen = path.join(home, 'chosen.pdf')
  writeFileSync(chosen, 'old')
  // Cancelling leads to no message at all, which is why the second download's finish is later the
  // only entry in said.
  shell.saveAnswer = null
  shell.hear('download url', download({ saveAs: true, hasCallback: false }))
  await expect.poll(() => shell.done).toEqual(['ask report.pdf'])
  shell.saveAnswer = { path: chosen }
  shell.hear('download url', download({ saveAs: true, hasCallback: false }))
  await expect.poll(() => shell.said).toEqual([['file download finish', { id: '7', path: chosen }]])
  // A path chosen in the dialog is written over, unlike a name in the download folder, which gets
  // a number.
  expect(readFileSync(chosen, 'utf8')).toBe('new')
})

test.each<[string, (response: ServerResponse) => void]>([
  ['refused', (response) => response.writeHead(410).end()],
  ['broken off', (response) => response.writeHead(200, { 'Content-Length': 10 }).write('half', () => response.destroy())],
])('a download that is %s says so and leaves nothing', async (_, how) => {
  const shell = await start()
  // One reply fails by its status before any file is written, the other breaks off after 4 of 10
  // bytes, when a part file exists.
  answer = how
  shell.hear('download url', download({ hasCallback: false }))
  await expect.poll(() => shell.said).toEqual([['file download failed', { id: '7' }]])
  expect(readdirSync(folder())).toEqual([])
})

test('a stopped download leaves nothing and says nothing', async () => {
  const shell = await start()
  // The reply is never ended, so the download hangs at 0.4 until it is stopped.
  answer = (response) => response.writeHead(200, { 'Content-Length': 10 }).write('half')
  shell.hear('download url', download())
  await expect.poll(() => shell.heard('file download progress')).toHaveLength(1)
  shell.hear('stop download url', { id: 'another' })
  shell.hear('stop download url', { id: '7' })
  await expect.poll(() => readdirSync(folder())).toEqual([])
  // The one message is the progress from before. Stopping counts neither as finished nor as
  // failed.
  expect(shell.said).toHaveLength(1)
})

test('only addresses of the web, mail and telephones are opened', async () => {
  const shell = await start()
  for (const url of ['file:///etc/passwd', 'javascript:alert(1)', 'nonsense', 'https://example.com/a b', 'tel:110'])
    shell.hear('open address', { url })
  // Every plain object inherits a property of this name, so a bare lookup among the handlers would
  // find a function for it. The host must ignore it.
  shell.window.onMessage('constructor', {})
  // Addresses are passed on as the URL parser writes them, hence the escaped blank.
  await expect.poll(() => shell.done).toEqual(['address https://example.com/a%20b', 'address tel:110'])
})

// In the last row ".docx" takes 5 of the 200 bytes and leaves 195. The letter takes 2, so 97 of
// them fit with 194 bytes, and 98 would be one byte too many. In "a/.." only dots remain behind
// the slash, which makes the name empty and brings in "file".
test.each([
  ['../../.bashrc', '', 'bashrc'],
  ['C:\\Windows\\cmd.exe', '', 'cmd.exe'],
  ['con.txt', '', '_con.txt'],
  ['holiday\u202egnp.exe', '', 'holidaygnp.exe'],
  ['می‌خواهم.pdf', 'pdf', 'می‌خواهم.pdf'],
  ['bill.exe\u00a0\u200b\u3000', '', 'bill.exe'],
  ['', 'pdf', 'file.pdf'],
  ['a/..', '../sh', 'file.sh'],
  [`${'ن'.repeat(300)}.docx`, 'docx', `${'ن'.repeat(97)}.docx`],
])('the name %j with extension %j becomes %j', (given, extension, name) => {
  expect(safeName(given, extension)).toBe(name)
})

test('what a system would run is known by its ending, also behind blanks that nobody sees', () => {
  // The first six must be recognised. In the others the ending belongs to a folder, is harmless,
  // is missing, or stands before the real one.
  const files = ['a.EXE', 'a.pyw', 'a.docm', 'a.iso', 'a.exe\u200b', 'a.exe\u3000. ', '/x.sh/a.pdf', 'a.docx', 'a', 'exe', 'a.exe.png']
  expect(files.filter(isProgram)).toEqual(files.slice(0, 6))
})

// ---- Updates ------------------------------------------------------------------------------------------------------------

async function withUpdate(run: (gateway: Gateway, updates: string, manifest: string) => Promise<void>) {
  const updates = mkdtempSync(path.join(tmpdir(), 'updates-'))
  writeFileSync(path.join(updates, 'manifest.json'), JSON.stringify({ version: '13.0', file: 'setup.exe', force: true }))
  // The manifest names setup.exe, but what gets downloaded is the smaller name with "-update", as
  // updateAddress forms it.
  writeFileSync(path.join(updates, 'setup-update.exe'), 'the new program')
  const gateway = await startGateway({ updates })
  try {
    // Asks as a program of version 12.0 would. The text that comes back is what the page hands to
    // the host as json.
    const answer = await fetch(`${gateway.url}openapi/changes/v1/LINUX/1/12.0/update`)
    await run(gateway, updates, await answer.text())
  } finally {
    await gateway.close()
    rmSync(updates, { recursive: true })
  }
}

test('an update is checked when it arrives and again before it runs', () =>
  withUpdate(async (_, __, json) => {
    const shell = await start()
    // Nothing has been fetched yet, so this gives the first "install refused".
    shell.hear('quit and install', undefined)
    shell.hear('download update', { json })
    // The same offer twice in a row must lead to a single finish message.
    shell.hear('download update', { json })
    const file = path.join(folder(), '.update/setup-update.exe')
    await expect
      .poll(() => shell.said)
      .toEqual([
        ['install refused', undefined],
        ['download update finish', { version: '13.0', path: file, force: true }],
      ])

    // Changes the file after its first check. The host must notice before running it, refuse, and
    // fetch the update anew.
    writeFileSync(file, 'something else')
    shell.hear('quit and install', undefined)
    await expect.poll(() => shell.heard('download update finish')).toHaveLength(2)
    expect(shell.heard('install refused')).toHaveLength(2)
    // Neither the changed file nor the end of the program was asked for.
    expect(shell.done).toEqual([])
    shell.hear('quit and install', undefined)
    await expect.poll(() => shell.done).toEqual(['file setup-update.exe', 'quit'])

    // After the next start it is still known, until the folder is emptied.
    const next = await start(Object.assign(new TestShell(), { platform: 'win32' }))
    // A new host on the same home folder finds the earlier update without another download.
    next.hear('quit and install', undefined)
    await expect.poll(() => next.done).toEqual(['file setup-update.exe', 'quit'])
    // On NTFS this path names a stream attached to the file, where Windows keeps the mark of its
    // origin. On other file systems it is an ordinary file with a colon in its name.
    expect(readFileSync(`${file}:Zone.Identifier`, 'utf8')).toBe('.\n')
    next.hear('ensure path', { path: file })
    await expect.poll(() => next.said).toEqual([['ensure path finished', { path: file, state: true }]])
    next.hear('empty .update', undefined)
    await expect.poll(() => existsSync(file)).toBe(false)
  }))

test('a damaged update is fetched three times, then left to the next check', () =>
  withUpdate(async (_, updates, json) => {
    // A checksum that doesn't fit the file, so every fetch of the update counts as damaged.
    writeFileSync(path.join(updates, 'setup-update.exe.md5'), `${'0'.repeat(32)}  setup-update.exe`)
    const shell = await start()
    // The first two failures each send a retry message. The third adds none, so the count stays at
    // 2.
    for (const retries of [1, 2, 2]) {
      shell.hear('download update', { json })
      await expect.poll(() => vi.mocked(console.warn).mock.calls.length).toBeGreaterThan(0)
      await expect.poll(() => shell.heard('download update retry')).toHaveLength(retries)
      // Cleared so that the next round waits for a warning of its own and not for an old one.
      vi.mocked(console.warn).mockClear()
    }
    expect(shell.heard('download update finish')).toEqual([])
  }))

test('a program with the key of its maker takes only updates that the maker signed, and only newer ones', () =>
  withUpdate(async (_, updates, json) => {
    const makeKey = () => generateKeyPairSync('ed25519').privateKey.export({ type: 'pkcs8', format: 'pem' }) as string
    const [own, foreign] = [makeKey(), makeKey()]
    const sha256 = createHash('sha256').update('the new program').digest('hex')
    // The signature covers version, file name and digest. Whatever is in change is laid over the
    // manifest afterwards, so it can contradict what was signed.
    const signed = (version: string, key: string, change: object = {}) => {
      const signature = signUpdate({ version, file: 'setup-update.exe', sha256 }, key)
      return JSON.stringify({ ...JSON.parse(json), version, sha256, signature, ...change })
    }
    const shell = await start(undefined, publicKeyOf(own))
    // In order: no signature, the key of another maker, two versions that aren't newer, a version
    // altered after signing, and an address whose file name isn't the signed one.
    const refused = [
      json,
      signed('13.0', foreign),
      signed('0.0.1', own),
      signed('12.9', own),
      signed('13.0', own, { version: '13.1' }),
      signed('13.0', own, { downloadUrl: JSON.parse(json).downloadUrl.replace('setup.exe', 'setup.sh') }),
    ]
    const errors = vi.mocked(console.error)
    for (const offer of refused) shell.hear('download update', { json: offer })
    await expect.poll(() => errors.mock.calls.length).toBe(refused.length)
    // The folder doesn't even exist, so the offers were turned down before anything was fetched.
    expect(existsSync(path.join(folder(), '.update'))).toBe(false)

    // What lies there is not what was signed.
    writeFileSync(path.join(updates, 'setup-update.exe'), 'another program')
    shell.hear('download update', { json: signed('13.0', own) })
    // The manifest is in order here and the wrong digest shows only after the download, so this is
    // treated as a failed fetch that may be tried again.
    await expect.poll(() => shell.heard('download update retry')).toHaveLength(1)
    writeFileSync(path.join(updates, 'setup-update.exe'), 'the new program')
    shell.hear('download update', { json: signed('13.0', own) })
    await expect.poll(() => shell.heard('download update finish')).toHaveLength(1)
    shell.hear('quit and install', undefined)
    await expect.poll(() => shell.done).toEqual(['file setup-update.exe', 'quit'])
  }))

test('updates come over connections that nobody can write into', async () => {
  const shell = await start()
  // The refusal comes from isAllowed, which is asked before each request, so no connection is
  // attempted.
  shell.hear('download update', { json: JSON.stringify({ version: '13.0', downloadUrl: 'http://updates.example/setup.exe' }) })
  await expect
    .poll(() => String(vi.mocked(console.error).mock.calls[0]?.[1]))
    .toContain('Nothing is downloaded from http://updates.example')
})

// The suffix goes before the last dot of the file name. Dots in a folder such as "v1.2" or in the
// query don't count, and a name without a dot gets it at the end.
test.each([
  ['https://a.example/v1.2/setup.exe', 'https://a.example/v1.2/setup-update.exe'],
  ['https://a.example/v1.2/setup', 'https://a.example/v1.2/setup-update'],
  ['https://a.example/setup.tar.gz?key=a.b', 'https://a.example/setup.tar-update.gz?key=a.b'],
])('the update of %s', (full, update) => expect(updateAddress(full)).toBe(update))

test('the window gets its scripts as such, workers too, and nothing from outside of its folder', async () => {
  // The file really exists beside the page's folder, so an undefined result shows a refusal and
  // not a missing file.
  writeFileSync(path.join(home, 'secret'), '')
  mkdirSync(path.join(home, 'page'))
  writeFileSync(path.join(home, 'page', 'worker.mjs'), '')
  const typeOf = async (name: string) => (await readPage(path.join(home, 'page'), `https://app.localhost/${name}`))?.headers['Content-Type']
  // Browsers run module scripts and workers only with a JavaScript type. The escaped slash keeps
  // the URL parser from resolving the two dots, so readPage itself has to stop the path.
  expect([await typeOf('worker.mjs'), await typeOf('..%2fsecret')]).toEqual(['text/javascript', undefined])
})
