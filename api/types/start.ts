import type { JsPeer } from './peers'
import type { LongText } from './values'

/** How the engine writes its log: levels are "d", "v", "w", "e" and "i". */
export type LogHandler = (tag: string, level: string, message: string) => void

/** What the interface starts the engine with. */
export interface CoreConfig {
  /** At least one address. */
  gateways: readonly string[]
  /** Fixed connection addresses; null asks the gateways for them. */
  endpoints: readonly string[] | null
  /** The servers' public keys in hexadecimal. */
  trustedKeys: readonly string[]
  logHandler?: LogHandler
  /** Ends when the interface has stored what it was told so far. The engine tells the rest again after a restart. */
  whenStored?: () => Promise<unknown>
  /** Whether one of these comments is for the own user. */
  concernsMe?: (peer: JsPeer, rids: readonly LongText[]) => Promise<boolean>
  /** The storage is full; told once each time it starts refusing. */
  onStorageFull?: () => void
  /** Language of the engine's texts; "en-US" when null. */
  forceLocale: string | null
  appVersion: string
  appId: number
  appName: string
  brandName?: string
  /** Beginning of the links by which people join a group. */
  joinEndpoint: string
}
