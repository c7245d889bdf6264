import { Api } from '../../api'
import { APP_VERSION } from '../brand'
import { isDesktop, platformCode } from '../host'
import { getLanguage } from '../texts'

// Where the reports go is a setting of the build; without it there are none.
const address: string | undefined = import.meta.env?.VITE_CRASH_REPORTS

const PLATFORMS = { WEB: 'web', WIN: 'windows', LINUX: 'linux', MAC: 'mac' } as const

export const releaseTag = (): string => `tavrune-${PLATFORMS[platformCode()]}-${APP_VERSION}`

/** On a person's own machine, addresses in an error name the folders of the installation: only the file's name is sent. */
export const withoutFolders = (stack: string): string =>
  stack.replace(/(?:[a-z][\w+.-]*:\/\/|\/|[A-Za-z]:\\)[^\s()]*[\\/](?=[^\s\\/()]+)/g, '/')

const ownId = (): string | undefined => {
  try {
    return String(Api.getUid())
  } catch {
    return undefined // the engine isn't there
  }
}

/** Reports an error that reached nobody who could handle it. Never throws. */
export function reportCrash(error: unknown, details: { componentStack?: string | null } = {}): void {
  console.error(error)
  if (!address) return
  const { name, message, stack = '' } = error instanceof Error ? error : new Error(String(error))
  const clean = isDesktop() ? withoutFolders : (text: string) => text
  const report = {
    release: releaseTag(),
    user: ownId(),
    language: getLanguage(),
    error: { name, message, stack: clean(stack) },
    extras: { componentStack: clean(details.componentStack ?? '') },
  }
  fetch(address, { method: 'POST', body: JSON.stringify(report), keepalive: true, credentials: 'omit' }).catch(() => {})
}

export function initCrashReporting(): void {
  addEventListener('error', ({ error }) => error && reportCrash(error))
  addEventListener('unhandledrejection', ({ reason }) => reportCrash(reason))
}
