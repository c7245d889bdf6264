import type { ComponentType } from 'react'
import { createRoot } from 'react-dom/client'
import { pageStorage } from '../../api/page-storage'
import { loadBrandConfigs } from '../frame/brand-configs'
import { followFont } from '../frame/font'
import { isDesktop, toHost } from '../host'
import { tell } from '../notices'
import { getI18n, loadTexts } from '../texts'
import './slices'
import { initCrashReporting } from './crash-reports'
import { startEngine } from './engine'
import { showFailure } from './failure'
import { reportLoadTimings } from './metrics'
import { followLogin } from './session'
import { isDeactivated, returnWhenAlone, singleTabGuard } from './tabs'

// The screens stand above this floor and name themselves.
const screens = import.meta.glob<{ default: ComponentType }>('../../ui/start/Root.tsx')

async function start(): Promise<void> {
  // Shown inside a foreign page it could be pressed unseen, and it would put out the person's own tab.
  if (window.top !== window) return
  const view = Object.values(screens)[0]?.()
  await loadTexts()
  document.title = getI18n().appName
  if (!pageStorage.isKept) tell('storage.refused')
  if (isDeactivated()) returnWhenAlone()
  else {
    singleTabGuard()
    void startEngine().then((isStarted) => {
      if (!isStarted) return
      followLogin()
      void loadBrandConfigs()
    })
  }
  followFont()
  if (isDesktop()) {
    window.addEventListener('keydown', ({ ctrlKey, shiftKey, code }) => {
      if (ctrlKey && shiftKey && code === 'KeyI') toHost('open devtools')
    })
  }
  const Root = (await view)?.default
  if (Root) createRoot(document.getElementById('tavrune-web-app')!).render(<Root />)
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
start().catch(showFailure)
