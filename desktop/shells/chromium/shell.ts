/*
 * Offers the host its desktop functions on Linux, with a Chromium window for the view and small
 * command line programs for folders, dialogs, addresses and the scheme's registration. `context`
 * holds the browser launched last, so that `quit` can close it. The end of the program runs
 * through that browser's close event, which either calls `onEnd` or, after a late crash, opens a
 * new window behind the same handle.
 */
import { execFile, execFileSync } from 'node:child_process'
import { mkdir, writeFile } from 'node:fs/promises'
import os from 'node:os'
import path from 'node:path'
import type { BrowserContext } from 'playwright-core'
import type { SaveAnswer, Shell, ShellWindow } from '../shell'
import { claim } from './instance'
import { openTray } from './tray'
import { type ChromiumOptions, launch, showPages } from './window'

/** A page that crashes sooner would crash again. */
const HOLDS_AFTER = 10_000

/**
 * Rejects when the program ends with anything but 0 or can't be started. The error's `code` is
 * then the exit status, or a text such as ENOENT, and `askSavePath` tells the two apart by it.
 */
const run = (program: string, args: readonly string[]) =>
  new Promise<string>((done, fail) => execFile(program, args, (error, output) => (error ? fail(error) : done(output.trim()))))

function downloadsFolder(): string {
  try {
    const found = execFileSync('xdg-user-dir', ['DOWNLOAD'], { encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] }).trim()
    // Where no such folder is set up, the answer is the home folder.
    if (found && path.resolve(found) !== os.homedir()) return found
  } catch {
    // A desktop without these tools.
  }
  // Reached when the tool is missing or fails, when it prints nothing, and when it names the home
  // folder itself.
  return path.join(os.homedir(), 'Downloads')
}

/** The program in a window of the Chromium that is installed here. Linux alone. */
export function chromiumShell(options: ChromiumOptions): Shell {
  const { data } = options
  let context: BrowserContext | undefined
  return {
    platform: 'linux',
    downloads: downloadsFolder(),
    data,

    async claimInstance(scheme, onStart) {
      const address = process.argv.find((argument) => argument.startsWith(`${scheme}://`))
      // From here on `onStart` also hears later starts; one that came without an address arrives
      // as undefined.
      if (!(await claim(data, address ?? '', (said) => onStart(said || undefined)))) return false
      // A failed registration costs only the opening of addresses, so it is logged and the start
      // goes on.
      await registerScheme(scheme, options).catch((error) => console.warn(`Addresses with ${scheme}:// will not open here:`, error))
      if (address) onStart(address)
      return true
    },

    async openWindow(window) {
      const open = async (): Promise<ShellWindow> => {
        const opened = await launch(options, window)
        const openedAt = Date.now()
        context = opened
        let hasCrashed = false
        // The browser can't be led any further then, so all of it starts again; a page that never holds isn't opened for ever.
        opened.pages()[0]!.on('crash', () => {
          // Set before the browser is closed, because the close handler decides by it. A crash
          // after 3 seconds leaves it false and ends the program; one after a minute makes it true
          // and opens the window again.
          hasCrashed = Date.now() - openedAt > HOLDS_AFTER
          console.error('The page has crashed')
          void opened.close()
        })
        opened.on('close', () => {
          // Without such a crash, the window was closed by the person or by `quit`.
          if (!hasCrashed) return options.onEnd()
          open().then(
            (next) => {
              // Replaced only once the new window is ready; until then calls go to the old one.
              current = next
            },
            (error) => {
              console.error('The window could not be opened again:', error)
              options.onEnd()
            },
          )
        })
        options.onPage?.(opened.pages()[0]!)
        return showPages(opened, window)
      }
      let current = await open()
      // Each method looks up `current` when it is called, so the host can keep this one object
      // across a reopening.
      return {
        send: (name, args) => current.send(name, args),
        show: () => current.show(),
        hide: () => current.hide(),
        minimize: () => current.minimize(),
        openDevTools: () => current.openDevTools(),
      }
    },

    openTray,

    async askSavePath(proposed, extension): Promise<SaveAnswer> {
      // For "pdf" this gives "PDF File | *.pdf": the label, then the pattern.
      const filters = extension ? [`--file-filter=${extension.toUpperCase()} File | *.${extension}`] : []
      try {
        const dialog = ['--file-selection', '--save', '--confirm-overwrite', `--title=${options.name}`, `--filename=${proposed}`]
        const chosen = await run('zenity', [...dialog, ...filters, '--file-filter=All Files | *'])
        return { path: chosen }
      } catch (error) {
        // A dialog that was cancelled ends with 1.
        return (error as { code?: unknown }).code === 1 ? null : 'unasked'
      }
    },

    openAddress: async (url) => void (await run('xdg-open', [url])),
    openFile: async (file) => void (await run('xdg-open', [file])),
    // Closing the browser leads to `onEnd` through its close event; before the first launch there
    // is none, so `onEnd` is called directly.
    quit: () => void (context ? context.close() : options.onEnd()),
  }
}

/** Makes the system open the program with addresses of its scheme, and lets docks know its window. */
async function registerScheme(scheme: string, { name, command, icon }: ChromiumOptions): Promise<void> {
  const folder = path.join(process.env.XDG_DATA_HOME || path.join(os.homedir(), '.local/share'), 'applications')
  // The quotes keep a path with spaces in one argument. A percent sign starts a field code in this
  // format, like the %u below, so "100%" must be written as "100%%".
  const quoted = command.map((part) => `"${part.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`).join(' ')
  const entry = {
    Type: 'Application',
    Name: name,
    Exec: `${quoted} %u`,
    Icon: icon,
    StartupWMClass: name,
    NoDisplay: 'true',
    MimeType: `x-scheme-handler/${scheme};`,
  }
  const lines = Object.entries(entry).map(([key, value]) => `${key}=${value}\n`)
  await mkdir(folder, { recursive: true })
  await writeFile(path.join(folder, `${scheme}.desktop`), `[Desktop Entry]\n${lines.join('')}`)
  // The entry must be on the disk first, since xdg-mime refers to it by its file name.
  await run('xdg-mime', ['default', `${scheme}.desktop`, `x-scheme-handler/${scheme}`])
}
