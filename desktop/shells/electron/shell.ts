/*
 * Offers the host its desktop functions through Electron. `claimInstance` comes first, as it waits
 * until Electron is ready; `openWindow` then creates the window, and `showPages` connects it to
 * the host: page files go in through the app scheme, messages travel over two IPC channels, and
 * window events become `onChange` calls. `window` and `isQuitting` are shared, so the save dialog
 * finds its parent and a quit isn't held up by the close check.
 */
import path from 'node:path'
import { app, BrowserWindow, dialog, ipcMain, Menu, nativeTheme, protocol, session, shell, Tray } from 'electron'
import { readPage } from '../../pages'
import { canShowTray } from '../chromium/tray'
import type { Badge, Platform, SaveAnswer, Shell, ShellWindow, WindowOptions } from '../shell'

/** Never to be changed: everything that the page has stored belongs to it. */
const ORIGIN = 'app://view'
const MAKER = 'com.tavrune'
/**
 * Electron's names for what the page may ask for; a request for anything else is refused.
 */
const ALLOWED = [
  'media',
  'notifications',
  'geolocation',
  'clipboard-read',
  'clipboard-sanitized-write',
  'fullscreen',
  'local-network-access',
]

const isOurs = (address: string | undefined) => address !== undefined && `${address}/`.startsWith(`${ORIGIN}/`)

/** Must run before the program is ready. */
export function prepareElectron(): void {
  protocol.registerSchemesAsPrivileged([
    { scheme: 'app', privileges: { standard: true, secure: true, supportFetchAPI: true, stream: true } },
  ])
}

/** The program as it is installed on people's machines. `preload` is the file of the page's bridge. */
export function electronShell(name: string, preload: string): Shell {
  const title = name.charAt(0).toUpperCase() + name.slice(1)
  const isMac = process.platform === 'darwin'
  let window: BrowserWindow | undefined
  let isQuitting = false
  app.on('before-quit', () => {
    // This event comes before the windows get their close events, so `mayClose` isn't asked during
    // a quit.
    isQuitting = true
  })
  app.on('window-all-closed', () => app.quit())

  return {
    platform: process.platform as Platform,
    downloads: app.getPath('downloads'),
    data: path.join(app.getPath('userData'), 'host'),

    async claimInstance(scheme, onStart) {
      // Without the lock, Electron hands our arguments to the running instance, which gets them as
      // "second-instance".
      if (!app.requestSingleInstanceLock()) return false
      const script = process.argv[1]
      // Unpackaged, the executable is Electron itself, so the system must also be given the script
      // to run.
      if (!app.isPackaged && script) app.setAsDefaultProtocolClient(scheme, process.execPath, [path.resolve(script)])
      else app.setAsDefaultProtocolClient(scheme)
      app.setAppUserModelId(`${MAKER}.${scheme}`)

      const addressIn = (args: readonly string[]) => args.find((argument) => argument.startsWith(`${scheme}://`))
      app.on('second-instance', (_, args) => onStart(addressIn(args)))
      // macOS starts no second instance: it says what is wanted.
      app.on('open-url', (event, address) => {
        event.preventDefault()
        onStart(address)
      })
      // On macOS this comes among others from a click on the dock icon, and carries no address.
      app.on('activate', () => onStart())
      const address = addressIn(process.argv)
      // This runs before Electron is ready, so `onStart` can't count on a window yet.
      if (address) onStart(address)
      await app.whenReady()
      // Null takes away Electron's default menu on the other systems.
      Menu.setApplicationMenu(isMac ? macMenu(title) : null)
      return true
    },

    async openWindow(options) {
      window = new BrowserWindow({
        title: options.title,
        width: options.width,
        height: options.height,
        minWidth: options.minWidth,
        minHeight: options.minHeight,
        webPreferences: { preload, sandbox: true, contextIsolation: true, nodeIntegration: false },
      })
      window.on('close', (event) => {
        // Preventing the event keeps the window open; what happens instead is left to `mayClose`.
        if (!isQuitting && !options.mayClose()) event.preventDefault()
      })
      return showPages(window, options)
    },

    async openTray({ tip, icon, onClick, menu }) {
      // On Linux an icon could be created without anybody showing it, so the bus is asked first.
      if (process.platform === 'linux' && !(await canShowTray())) return undefined
      let badge: Badge = 'none'
      // Reads badge and theme at the moment of the call, so both `setBadge` and a change of theme
      // get the right file.
      const picture = () => icon(badge, nativeTheme.shouldUseDarkColors)
      const tray = new Tray(picture())
      tray.setToolTip(isMac ? title : tip)
      tray.on('click', onClick)
      if (!isMac) tray.setContextMenu(Menu.buildFromTemplate(menu.map(({ label, run }) => ({ label, click: run }))))
      nativeTheme.on('updated', () => tray.setImage(picture()))
      return {
        setBadge(next) {
          badge = next
          tray.setImage(picture())
        },
      }
    },

    async askSavePath(proposed, extension): Promise<SaveAnswer> {
      const filters = extension ? [{ name: `${extension.toUpperCase()} File`, extensions: [extension] }] : []
      // The dialog belongs to the window, so `openWindow` must have run before.
      const { canceled, filePath } = await dialog.showSaveDialog(window!, {
        defaultPath: proposed,
        filters: [...filters, { name: 'All Files', extensions: ['*'] }],
      })
      return canceled ? null : { path: filePath }
    },

    openAddress: (url) => shell.openExternal(url),
    async openFile(file) {
      // `openPath` doesn't reject: it resolves with an error text, empty on success. Throwing
      // gives the rejection that the interface promises.
      const error = await shell.openPath(file)
      if (error) throw new Error(error)
    },
    quit: () => app.quit(),
  }
}

/**
 * The protocol and IPC handlers belong to the whole process, and a second `protocol.handle` for
 * the same scheme throws, so this can run only once.
 */
function showPages(window: BrowserWindow, options: WindowOptions): ShellWindow {
  const { webContents } = window
  protocol.handle('app', async ({ url }) => {
    // The scheme's handler also gets requests for other hosts; these end as 404, like files that
    // aren't found.
    const page = isOurs(url) ? await readPage(options.pages, url) : undefined
    return page ? new Response(new Uint8Array(page.body), { headers: page.headers }) : new Response(null, { status: 404 })
  })
  session.defaultSession.setPermissionRequestHandler((asking, permission, answer, { requestingUrl }) =>
    answer(asking === webContents && isOurs(requestingUrl) && ALLOWED.includes(permission)),
  )

  const openOutside = (url: string) => options.onMessage('open address', { url })
  // No second window is ever opened; the address goes to the host as if the page had sent the
  // message itself.
  webContents.setWindowOpenHandler(({ url }) => {
    openOutside(url)
    return { action: 'deny' }
  })
  // Fires when the page or a person navigates, not for `loadURL`, so the first load below passes
  // untouched.
  webContents.on('will-navigate', (event) => {
    if (isOurs(event.url)) return
    event.preventDefault()
    openOutside(event.url)
  })
  webContents.on('did-start-navigation', ({ isMainFrame, isSameDocument }) => {
    // Frames inside the page and moves within the same document, such as a new hash, keep the page
    // alive and aren't a load.
    if (isMainFrame && !isSameDocument) options.onChange('load')
  })
  // The reload is a new main frame navigation, so the host hears "load" again and can start afresh
  // with the page.
  webContents.on('render-process-gone', () => webContents.reload())
  // The sender's frame is null once it is gone. Embedded frames are refused even when they share
  // the window.
  const isFromPage = ({ senderFrame }: Electron.IpcMainEvent) =>
    senderFrame !== null && senderFrame === webContents.mainFrame && isOurs(senderFrame.url)
  ipcMain.on('host', (event, name: string, args: unknown) => {
    if (isFromPage(event)) options.onMessage(name, args)
  })
  // Only the preload script can send this: the path is the one that the system gave.
  ipcMain.on('own file', (event, id: string, file: string) => {
    if (isFromPage(event)) options.onOwnFile(id, file)
  })
  window.on('focus', () => options.onChange('focus'))
  window.on('blur', () => options.onChange('blur'))
  window.on('unmaximize', () => options.onChange('unmaximize'))
  // Comes last, so that every handler stands before the page's first request and message.
  void window.loadURL(`${ORIGIN}/`)

  return {
    send(name, args) {
      // The host may still send after the window was closed, and a destroyed object would throw.
      if (!webContents.isDestroyed()) webContents.send('host', name, args)
    },
    show() {
      // A minimised window has to be restored before it can be shown and focused.
      if (window.isMinimized()) window.restore()
      window.show()
      window.focus()
    },
    hide: () => window.hide(),
    minimize: () => window.minimize(),
    openDevTools: () => webContents.openDevTools(),
  }
}

/**
 * On macOS the usual editing shortcuts, such as Cmd+C, work through menu entries, so the edit
 * roles are needed even if nobody opens the menu.
 */
const macMenu = (title: string) =>
  Menu.buildFromTemplate([
    {
      label: title,
      submenu: [{ role: 'hide', label: `Hide ${title}` }, { type: 'separator' }, { role: 'quit', label: `Quit ${title}` }],
    },
    {
      role: 'editMenu',
      submenu: [
        { role: 'undo' },
        { role: 'redo' },
        { type: 'separator' },
        { role: 'cut' },
        { role: 'copy' },
        { role: 'paste' },
        { role: 'delete' },
        { role: 'selectAll' },
      ],
    },
    { role: 'windowMenu' },
  ])
