import type { ToPage } from '../../app/host'

export type Badge = 'none' | 'red' | 'grey'
export type Platform = 'win32' | 'darwin' | 'linux'

/** What the host needs of the desktop. Every form of the program offers the same, so the host's own work stands once. */
export interface Shell {
  readonly platform: Platform
  /** The person's folder for downloads. */
  readonly downloads: string
  /** A folder for what the program itself must remember. */
  readonly data: string
  /** False when another instance runs: it gets our address, and we quit. `onStart` hears later starts, and this one if it has an address. */
  claimInstance(scheme: string, onStart: (address?: string) => void): Promise<boolean>
  openWindow(options: WindowOptions): Promise<ShellWindow>
  /** Undefined where the desktop shows no tray. */
  openTray(options: TrayOptions): Promise<{ setBadge(badge: Badge): void } | undefined>
  askSavePath(proposed: string, extension: string): Promise<SaveAnswer>
  openAddress(url: string): Promise<void>
  /** Rejects when the system could not open it. */
  openFile(path: string): Promise<void>
  quit(): void
}

/** Null when the person changed their mind; "unasked" where there is no dialog to ask with. */
export type SaveAnswer = { path: string } | null | 'unasked'

export interface WindowOptions {
  title: string
  /** The folder of the view's files, or the address of a server while developing. */
  pages: string
  width: number
  height: number
  minWidth: number
  minHeight: number
  /** Asked when the person closes the window. */
  mayClose(): boolean
  /** "load" comes before the page's first message. */
  onChange(change: 'load' | 'focus' | 'blur' | 'unmaximize'): void
  onMessage(name: string, args: unknown): void
  /** The person sent a file of this machine: its id there, and where it lies. */
  onOwnFile(id: string, path: string): void
}

export interface ShellWindow {
  send<Name extends keyof ToPage>(name: Name, args: ToPage[Name]): void
  /** Brings the window forward, whatever it was. */
  show(): void
  hide(): void
  minimize(): void
  openDevTools(): void
}

export interface TrayOptions {
  tip: string
  /** The picture's file; asked again when the desktop turns dark or light. */
  icon(badge: Badge, isDark: boolean): string
  onClick(): void
  menu: readonly { label: string; run(): void }[]
}
