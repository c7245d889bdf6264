import type { AddressMessage, ToHost, ToPage } from './messages'

export type { AddressMessage, ToHost, ToPage } from './messages'

/** What the desktop program puts into the page. */
export interface HostBridge {
  platform: 'win32' | 'darwin' | 'linux'
  send<Name extends keyof ToHost>(name: Name, args: ToHost[Name]): void
  /** Lets the host find where a picked file lies, so that the page never names a path. */
  keepOwn(file: File, id: string): void
  /** Hears every message; gives a function that ends it. */
  listen(listener: <Name extends keyof ToPage>(name: Name, args: ToPage[Name]) => void): () => void
}

declare global {
  interface Window {
    /** Only in the desktop program. */
    host?: HostBridge
  }
}

const bridge = (): HostBridge | undefined => globalThis.window?.host

export const isDesktop = (): boolean => bridge() !== undefined

/** Says something to the desktop program; in a browser nothing happens. */
export function toHost<Name extends keyof ToHost>(name: Name, ...[args]: undefined extends ToHost[Name] ? [] : [args: ToHost[Name]]): void {
  bridge()?.send(name, args as ToHost[Name])
}

/** A file that was picked here and has been uploaded under an id: the desktop program answers with "own file". */
export const keepOwnFile = (file: File, id: string): void => bridge()?.keepOwn(file, id)

const isOfAddress = (name: keyof ToPage): name is AddressMessage => name === 'join' || name === 'wallets-refresh'

/** What comes by an address waits until somebody listens, so listen to that only where it can be acted on. */
export function onHost<Name extends keyof ToPage>(name: Name, listener: (args: ToPage[Name]) => void): () => void {
  const end = bridge()?.listen((heard, args) => {
    if ((heard as string) === name) listener(args as unknown as ToPage[Name])
  })
  if (!end) return () => {}
  if (isOfAddress(name)) toHost('listening', { to: name, isOn: true })
  return () => {
    if (isOfAddress(name)) toHost('listening', { to: name, isOn: false })
    end()
  }
}

/** The platform as the update manifest and crash reports name it. */
export const platformCode = (): 'WEB' | 'WIN' | 'LINUX' | 'MAC' => {
  const platform = bridge()?.platform
  return platform ? ({ win32: 'WIN', linux: 'LINUX', darwin: 'MAC' } as const)[platform] : 'WEB'
}

/** An iPhone or iPad. Newer iPads call themselves a Mac; no Mac has a touch screen. */
export const isIos = (): boolean =>
  /iPhone|iPad|iPod/.test(navigator.userAgent) || (navigator.platform === 'MacIntel' && navigator.maxTouchPoints > 2)

/** Only such addresses are opened or asked when others wrote them. */
export const isWebPage = (address: string | null | undefined): address is string =>
  /^https?:\/\//i.test(address ?? '') && URL.canParse(address!)

/** The address that somebody means, who seldom types how it begins. Null for what leads to no web page. */
export function webAddress(typed: string): string | null {
  const text = typed.trim()
  if (isWebPage(text)) return text
  const address = `https://${text}`
  return isWebPage(address) && /^[^.]+(\.[^.]+)+$|^localhost$/.test(new URL(address).hostname) ? address : null
}

const OPENABLE = ['http:', 'https:', 'mailto:', 'tel:']

/** Whether an address may be opened at all. Local files and scripts may not. */
export const isOpenable = (address: string): boolean => URL.canParse(address) && OPENABLE.includes(new URL(address).protocol)

/** Opens an address outside the program. False for one that may not be opened. */
export function openLink(address: string): boolean {
  if (!isOpenable(address)) return false
  const { href } = new URL(address)
  if (isDesktop()) toHost('open address', { url: href })
  else window.open(href, '_blank', 'noopener,noreferrer')
  return true
}

/** Hands a file that was made or fetched here to the person, as a download. */
export function offerFile(name: string, content: Blob): void {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(content)
  link.download = name
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}
