import type { ComponentType } from 'react'
import { createRoot } from 'react-dom/client'
import { pageStorage } from '../../api/page-storage'
import { LoginStore } from '../account/login'
import { loadBrandConfigs } from '../frame/brand-configs'
import { followFont } from '../frame/font'
import { isDesktop, toHost } from '../host'
import { tell } from '../notices'
import { getI18n, loadTexts, takeLanguage } from '../texts'
import { initCrashReporting } from './crash-reports'
import { refuseEndlessPictures } from './endless-pictures'
import { startEngine } from './engine'
import { showFailure } from './failure'
import { reportLoadTimings } from './metrics'
import { isDeactivated, returnWhenAlone, showTab, singleTabGuard } from './tabs'

// The screens stand above this floor and name themselves.
const [Root] = Object.values(import.meta.glob<ComponentType>('../../ui/start/Root.tsx', { eager: true, import: 'default' }))

/** Once the page has time. */
const whenIdle = (next: () => void): void => {
  if ('requestIdleCallback' in window) requestIdleCallback(next, { timeout: 1000 })
  else setTimeout(next, 300)
}

async function connect(): Promise<void> {
  const session = import('./session')
  if (!(await startEngine())) return
  ;(await session).followLogin()
  void loadBrandConfigs()
}

async function start(): Promise<void> {
  // Shown inside a foreign page it could be pressed unseen, and it would put out the person's own tab.
  if (window.top !== window) return
  takeLanguage()
  await loadTexts()
  document.title = getI18n().appName
  // All that the browser keeps for the host counts as the program's own, and is deleted where nobody is logged in.
  if (/^\/.*\//.test(location.pathname)) return showFailure('It is served in a folder', 'start.needsHost')
  if (!pageStorage.isKept) tell('storage.refused')
  showTab()
  if (isDeactivated()) returnWhenAlone()
  else {
    singleTabGuard()
    // Without a login the engine has time: the person types a phone number first.
    if (LoginStore.getState()) void connect()
    else {
      whenIdle(connect)
      // Where the routes would lead to in several steps, each with a drawing of its own.
      if (!location.hash) history.replaceState(null, '', '#/auth')
    }
  }
  followFont()
  refuseEndlessPictures()
  if (isDesktop()) {
    window.addEventListener('keydown', ({ ctrlKey, shiftKey, code }) => {
      if (ctrlKey && shiftKey && code === 'KeyI') toHost('open devtools')
    })
  }
  if (Root) createRoot(document.getElementById('tavrune-web-app')!).render(<Root />)
}

/** An earlier version kept downloads where nobody finds them. */
const removeOldDownloads = (): Promise<void> =>
  navigator.storage
    .getDirectory()
    .then((files) => files.removeEntry('downloads', { recursive: true }))
    .catch((error: unknown) => {
      // Mostly there are none.
      if ((error as DOMException).name !== 'NotFoundError') console.warn('Old downloads were not looked for', error)
    })

/** Tells stylesheets how wide a scrollbar is here. */
function measureScrollbar(): void {
  const box = document.createElement('div')
  box.className = 'custom-scroll'
  box.style.cssText = 'position: absolute; visibility: hidden; overflow: scroll'
  document.body.append(box)
  document.documentElement.style.setProperty('--scrollbar-width', `${box.offsetWidth - box.clientWidth}px`)
  box.remove()
}

/** By then the conversations are on the screen. */
const QUIET = 10_000

/** Lets the page open without a network; the desktop program has its files with it. */
function registerServiceWorker(): void {
  if (!import.meta.env.PROD || isDesktop() || !('serviceWorker' in navigator)) return
  const register = () =>
    navigator.serviceWorker
      .register('./service-worker.js')
      .then(() => navigator.serviceWorker.ready)
      // A new version takes over in the meantime, and only it knows its parts.
      .then((registration) => setTimeout(() => registration.active?.postMessage('keep parts'), QUIET))
      .catch((error) => console.warn('The page will not open without a network', error))
  // Not before the page itself has what it needs.
  if (document.readyState === 'complete') void register()
  else window.addEventListener('load', register)
}

reportLoadTimings()
initCrashReporting()
registerServiceWorker()
whenIdle(() => {
  measureScrollbar()
  // Not every browser has such a place, nor a page without encryption.
  if ('getDirectory' in (navigator.storage ?? {})) void removeOldDownloads()
})
start().catch(showFailure)
