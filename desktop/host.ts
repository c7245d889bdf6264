import { writeFile } from 'node:fs/promises'
import path from 'node:path'
import { APP_VERSION, urlScheme } from '../app/brand'
import type { ToHost, ToPage } from '../app/host'
import { AddressBox, readAddress } from './address'
import { Downloads, type Send } from './downloads'
import { digestFile } from './fetch-file'
import { isProgram } from './file-name'
import { SavedFiles } from './saved-files'
import type { Shell, ShellWindow } from './shells/shell'
import { badgeOf, getTrayIconPath } from './tray-icon'
import { Updates } from './updates'

export interface HostOptions {
  /** The program's name, from which the scheme of its addresses follows. */
  name: string
  /** The folder of the brand's tray icons. */
  icons: string
  /** The key of whoever makes the updates: `VITE_UPDATE_KEY` of the build. Without one any offered update is taken. */
  updateKey?: string | undefined
  /** Makes the view's files ready and tells their folder; asked only when no other instance runs. */
  pages(): Promise<string>
}

const OPENABLE = ['http:', 'https:', 'mailto:', 'tel:']

/** Runs the program in a shell. False when another instance runs already: it has been told. */
export async function startHost(shell: Shell, { name, icons, updateKey, pages }: HostOptions): Promise<boolean> {
  // A name in Persian letters makes none; the page names itself by its English one.
  const scheme = urlScheme(name) || urlScheme()
  const folder = path.join(shell.downloads, `${name} Desktop`)
  let window: ShellWindow | undefined
  let isQuitting = false
  let isAway = false

  const send: Send = (message, args) => window?.send(message, args)
  const addresses = new AddressBox((request) => send(request.name, request.args as ToPage[typeof request.name]))
  const show = () => {
    isAway = false
    window?.show()
  }
  const quit = () => {
    isQuitting = true
    shell.quit()
  }

  const isFirst = await shell.claimInstance(scheme, (address) => {
    show()
    const request = address && readAddress(scheme, address)
    if (request) addresses.add(request)
  })
  if (!isFirst) {
    quit()
    return false
  }

  const saved = new SavedFiles(path.join(shell.data, 'saved-files'))
  const downloads = new Downloads(folder, saved, send, (proposed, extension) => shell.askSavePath(proposed, extension))
  const maker = updateKey ? { key: updateKey, running: APP_VERSION } : undefined
  const updates = new Updates(path.join(folder, '.update'), path.join(shell.data, 'update.json'), send, maker)

  const handlers: { [Name in keyof ToHost]: (args: ToHost[Name]) => unknown } = {
    'update badge count': ({ count, mutedCount }) => tray?.setBadge(badgeOf(count, mutedCount)),
    'download url': (request) => downloads.start(request),
    'stop download url': ({ id }) => downloads.stop(id),
    'open file': async ({ path: file }) => {
      // What somebody sent never runs by a press on its message: its folder opens instead.
      if (saved.has(file)) await shell.openFile(isProgram(file) ? path.dirname(file) : file)
      else console.warn('The page asked to open a file that was not saved here')
    },
    'open address': async ({ url }) => {
      if (OPENABLE.includes(new URL(url).protocol)) await shell.openAddress(new URL(url).href)
    },
    'digest file': async ({ path: file }) => {
      const digest = saved.has(file) ? await digestFile(file, 'sha256').catch(() => null) : null
      send('digest file finished', { path: file, digest })
    },
    listening: ({ to, isOn }) => addresses.listen(to, isOn),
    'download update': ({ json }) => updates.download(json),
    'quit and install': async () => {
      const installer = await updates.installer()
      if (!installer) {
        console.warn('The update that was downloaded is gone or has changed')
        return send('install refused', undefined)
      }
      // Windows asks about files that it believes to come from the network; this one was checked just now.
      if (shell.platform === 'win32') await writeFile(`${installer}:Zone.Identifier`, '.\n').catch(() => {})
      await shell.openFile(installer)
      quit()
    },
    'ensure path': ({ path: file }) => send('ensure path finished', { path: file, state: updates.isReady(file) || saved.has(file) }),
    'empty .update': () => updates.empty(),
    'open devtools': () => window?.openDevTools(),
  }

  const [folderOfPages] = await Promise.all([
    pages(),
    // Without it the program runs all the same; each download says that it failed.
    downloads.prepare().catch((error) => console.error(`${folder} cannot be used:`, error)),
  ])
  const tray = await shell.openTray({
    tip: name,
    icon: (badge, isDark) => path.join(icons, getTrayIconPath(shell.platform, badge, isDark)),
    onClick: show,
    menu: [
      { label: name, run: show },
      { label: 'Quit', run: quit },
    ],
  })
  window = await shell.openWindow({
    title: name,
    pages: folderOfPages,
    width: 1100,
    height: 768,
    minWidth: 350,
    minHeight: 600,
    mayClose() {
      // Without a tray nothing else could end the program: whoever closes a window that is already out of sight means it.
      if (isQuitting || (!tray && isAway)) return true
      isAway = true
      send('gohome', undefined)
      if (tray) window?.hide()
      else window?.minimize()
      return false
    },
    onChange(change) {
      if (change === 'load') {
        addresses.forgetListeners()
        tray?.setBadge('none') // nobody may be logged in any more
      } else if (change === 'unmaximize') send('reload', undefined)
      else {
        if (change === 'focus') isAway = false
        send('focus', { isFocused: change === 'focus' })
      }
    },
    onOwnFile(id, file) {
      void saved.add(file)
      digestFile(file, 'sha256').then(
        (digest) => send('own file', { id, path: file, digest }),
        (error) => console.warn('An own file will be downloaded again:', error),
      )
    },
    onMessage(message, args) {
      if (!Object.hasOwn(handlers, message)) return
      const handle = handlers[message as keyof ToHost] as (args: unknown) => unknown
      Promise.resolve(args)
        .then(handle)
        .catch((error) => console.error(`"${message}" failed:`, error))
    },
  })
  return true
}
