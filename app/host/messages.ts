// Every message between the page and the desktop program. Both sides build on these records, so a misspelt one doesn't compile.

export interface ToHost {
  'update badge count': { count: number; mutedCount: number }
  'download url': { url: string; id: string; hasCallback: boolean; saveAs: boolean; fileName?: string; fileExtension?: string }
  'stop download url': { id: string }
  /** Opens a file that the host saved itself. */
  'open file': { path: string }
  'open address': { url: string }
  /** Asks for the digest of a file that the host saved itself. */
  'digest file': { path: string }
  /** Whether the page can act on such addresses now; until then the host keeps them. */
  listening: { to: AddressMessage; isOn: boolean }
  'download update': { json: string }
  /** Starts the installer of the update that the host has downloaded and checked. */
  'quit and install': undefined
  'ensure path': { path: string }
  'empty .update': undefined
  'open devtools': undefined
}

export interface ToPage {
  /** `progress` runs from 0 to 1. */
  'file download progress': { id: string; progress: number }
  'file download finish': { id: string; path: string }
  'file download failed': { id: string }
  /** Null for a file that is gone or isn't the host's. */
  'digest file finished': { path: string; digest: string | null }
  /** A file that the person sent from this machine, under the id that it got. It needs no download. */
  'own file': { id: string; path: string; digest: string }
  'download update finish': { version: string; path: string; force: boolean }
  'download update retry': undefined
  /** The downloaded update is gone, or isn't what was checked. */
  'install refused': undefined
  'ensure path finished': { path: string; state: boolean }
  /** A join link was opened: the name or invitation in it. */
  join: { token: string }
  /** Somebody came back from a payment page, by this address. */
  'wallets-refresh': { address: string }
  /** The window was closed to the tray. */
  gohome: undefined
  /** The window left its maximised state: what was measured holds no more. */
  reload: undefined
  /** The window gained or lost the person's attention. */
  focus: { isFocused: boolean }
}

/** What an address of the program's own scheme asks for. */
export type AddressMessage = 'join' | 'wallets-refresh'
