// What `npm start` and `npm test` need before anything else: the packages, and for the browser tests a Chromium.
import { spawnSync } from 'node:child_process'
import { accessSync, constants, existsSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'

export const root = path.resolve(import.meta.dirname, '..')
const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm'

// Newer Nodes have a `localStorage` of their own: it hides the page's in tests, and warns while the page is built. All that is started
// from here goes without it.
const WITHOUT_STORAGE = '--no-experimental-webstorage'
if (process.allowedNodeEnvironmentFlags.has(WITHOUT_STORAGE))
  process.env.NODE_OPTIONS = [process.env.NODE_OPTIONS, WITHOUT_STORAGE].filter(Boolean).join(' ')

/** Installs the packages when they are missing or older than the lock file says. */
export function ensurePackages() {
  const lock = readFileSync(path.join(root, 'package-lock.json'), 'utf8')
  const mark = path.join(root, 'node_modules', '.installed')
  if (existsSync(mark) && readFileSync(mark, 'utf8') === lock) return
  console.log('Installing packages …')
  // Packages that are there already may be in use, so they are completed, not replaced.
  const how = existsSync(path.join(root, 'node_modules', 'vite')) ? 'install' : 'ci'
  const done = spawnSync(npm, [how, '--no-audit', '--no-fund', '--loglevel=error'], {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  })
  if (done.status !== 0) {
    console.error('The packages could not be installed. Is the network there?')
    process.exit(1)
  }
  writeFileSync(mark, lock)
}

function onPath(name) {
  for (const folder of (process.env.PATH ?? '').split(path.delimiter)) {
    const file = path.join(folder, name)
    try {
      accessSync(file, constants.X_OK)
      return file
    } catch {
      // Not here.
    }
  }
}

const findChromium = () =>
  process.env.CHROMIUM_PATH || ['chromium', 'chromium-browser', 'google-chrome', 'chrome'].map(onPath).find(Boolean)

/** How long another installation may take before this one gives up. */
const APT_PATIENCE_MS = 300_000

/** A machine that is just updating itself lets nobody else install; `apt-get` can wait for that by itself, but not before an update. */
function apt(...args) {
  const end = Date.now() + APT_PATIENCE_MS
  for (;;) {
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive', LC_ALL: 'C' }
    const { status, stderr } = spawnSync('apt-get', args, { stdio: ['ignore', 'ignore', 'pipe'], encoding: 'utf8', env })
    if (status === 0) return true
    if (/Could not get lock/.test(stderr) && Date.now() < end) spawnSync('sleep', ['2'])
    else {
      console.error(/^E: .*/m.exec(stderr)?.[0] ?? stderr)
      return false
    }
  }
}

/** Installs Debian's packages, where that is possible. */
function install(what, ...packages) {
  if (process.getuid?.() !== 0 || !onPath('apt-get')) return
  console.log(`Installing ${what} for the browser tests …`)
  apt('update', '-qq') && apt('install', '-y', '-qq', '--no-install-recommends', ...packages)
}

/** The path of a Chromium; installs Debian's where that is possible. Undefined when there is none to be had. */
export function ensureChromium() {
  if (!findChromium()) install('Chromium', 'chromium', 'fonts-noto-core')
  return findChromium()
}

/** What the short way through other browsers needs: Firefox, and Safari's engine with a screen that nobody sees. */
const OTHERS = { Firefox: ['firefox-esr'], WebKit: ['WebKitWebDriver', 'Xvfb'] }

/** Installs the other browsers where that is possible. Names those that are not to be had. */
export function missingEngines() {
  const missing = () => Object.keys(OTHERS).filter((name) => !OTHERS[name].every(onPath))
  if (missing().length > 0) install(missing().join(' and '), 'firefox-esr', 'webkit2gtk-driver', 'xvfb')
  return missing()
}
