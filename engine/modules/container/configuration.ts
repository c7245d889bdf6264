import type { PhoneBookContact } from '../../model/contacts'
import type { OpenSocket } from '../../runtime/net/socket'
import type { Surroundings } from '../../runtime/surroundings'
import type { CallProvider } from '../calls/calls-module'
import type { CallMedia } from '../calls/media'
import type { NotificationHost } from '../notifications/notifications-module'

export type AppCategory = 'GENERIC' | 'ANDROID' | 'IOS' | 'WEB' | 'WIN' | 'LINUX' | 'MAC'
export type DeviceCategory = 'UNKNOWN' | 'DESKTOP' | 'TABLET' | 'MOBILE'

/** Who this client is and where its service lives. Settled at the start; nothing here changes while the engine runs. */
export interface Configuration {
  readonly appId: number
  readonly appName: string
  readonly appVersion: string
  readonly appCategory: AppCategory
  readonly deviceCategory: DeviceCategory
  /** What the list of sessions shows for this device. */
  readonly deviceTitle: string
  /** Tells this installation from all others. */
  readonly deviceId: string
  readonly timeZone: string
  /** The first one is the language of the engine's texts. */
  readonly preferredLanguages: readonly string[]
  /** Asked for endpoints when none are given. */
  readonly gateways: readonly string[]
  readonly endpoints: readonly string[]
  /** In hexadecimal; none: whatever key the server shows is taken. */
  readonly trustedKeys: readonly string[]
  readonly callsEnabled: boolean
  readonly uploadLogging: boolean
  /** Groups that every account of this brand joins, by the token of their link. */
  readonly autoJoin: readonly string[]
  /** When they are joined: once something is on the screen, or once all is loaded. */
  readonly autoJoinAt: 'ready' | 'loaded'
}

/** What start-ups leave out takes these values. */
export const configurationDefaults = {
  appCategory: 'WEB',
  deviceCategory: 'DESKTOP',
  endpoints: [],
  callsEnabled: true,
  uploadLogging: true,
  autoJoin: [],
  autoJoinAt: 'ready',
} as const satisfies Partial<Configuration>

/** What the engine takes from the program around it. Tests give their own; optional members are what not every program has. */
export interface Platform {
  readonly surroundings: Surroundings
  readonly openSocket: OpenSocket
  /** Whether an endpoint's address can be opened at all. */
  readonly canOpen?: (address: string) => boolean
  /** GET; comes to the text of a successful answer and fails with an HttpError otherwise. */
  readonly fetchText: (url: string) => Promise<string>
  /** Uploads and downloads. */
  readonly fetch: typeof fetch
  /**
   * Starts the program anew on what is stored: a page loads itself again. The engine has stopped by then. After a sign-out nothing of
   * the account may be stored in the meantime; with another login nothing of the one before may be left.
   */
  readonly restart: (goesOnWith: 'same login' | 'other login' | 'no login') => void
  /** The interface empties databases of its own whenever the engine empties its storage. */
  readonly clearCache?: () => void
  /** Ends when the interface has stored all that the engine has told it so far; absent where nothing is stored. */
  readonly whenStored?: () => Promise<unknown>
  /** The storage is full; told once each time it starts refusing. */
  readonly onStorageFull?: () => void
  readonly phoneBook?: () => Promise<readonly PhoneBookContact[]>
  readonly notifications?: NotificationHost
  /** Sounds and screens of calls. */
  readonly calls?: CallProvider
  /** Absent: the page's own microphone, camera and connections. */
  readonly media?: CallMedia
}
