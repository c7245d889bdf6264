import type { CoreConfig } from '../../api'
import { lasting } from '../../api/lasting'
import { type AppCategory, type Configuration, configurationDefaults } from '../modules/container/configuration'
import { logDebug, logWarning } from '../runtime/log'
import type { Surroundings } from '../runtime/surroundings'
import type { HostBridge } from './host'

const TAG = 'ConfigurationBuilder'
const DEVICE_ID = lasting('account', 'tech_unique_id')
const DEVICE_ID_LETTERS = 128

/** The same program has an id of its own on each system. */
const apps: Record<string, { readonly appCategory: AppCategory; readonly idOffset: number }> = {
  web: { appCategory: 'WEB', idOffset: 0 },
  win32: { appCategory: 'WIN', idOffset: 1 },
  linux: { appCategory: 'LINUX', idOffset: 2 },
  darwin: { appCategory: 'MAC', idOffset: 3 },
}

/** What the interface starts the engine with, as the engine keeps it. Throws when the engine couldn't work with it. */
export function readConfig(config: CoreConfig, surroundings: Surroundings, host: HostBridge | null): Configuration {
  const { gateways, trustedKeys, forceLocale, appName, appVersion } = config
  const app = apps[host?.platform ?? 'web']
  if (gateways.length === 0) throw new Error('Gateways not set')
  if (!app) throw new Error('Api Configuration not set')
  if (trustedKeys.length === 0) logWarning(TAG, 'No Trusted keys set. Using anonymous server authentication.')
  if (!config.endpoints?.length) logWarning(TAG, 'Endpoints not set')
  const locale = forceLocale ?? 'en-US'
  const timeZone = zoneName(new Date(surroundings.clock.now()).getTimezoneOffset())
  logDebug(TAG, `Version ${appVersion}, locale ${locale}, time zone ${timeZone}`)
  return {
    ...configurationDefaults,
    appId: config.appId + app.idOffset,
    appCategory: app.appCategory,
    appName,
    appVersion,
    deviceTitle: globalThis.navigator?.userAgent ?? '',
    deviceId: deviceId(surroundings),
    timeZone,
    preferredLanguages: [locale.toLowerCase()],
    gateways,
    endpoints: config.endpoints ?? [],
    trustedKeys,
  }
}

/** By the minutes to universal time, positive west of Greenwich. These names count the other way round: "Etc/GMT-3:30" is Tehran's. */
export function zoneName(offset: number): string {
  if (offset === 0) return 'Etc/GMT'
  const minutes = Math.abs(offset) % 60
  return `Etc/GMT${offset < 0 ? '-' : '+'}${Math.floor(Math.abs(offset) / 60)}${minutes === 0 ? '' : `:${minutes}`}`
}

/** Drawn once: it tells this installation from all others. */
function deviceId({ storage, random }: Surroundings): string {
  const known = storage.getItem(DEVICE_ID)
  if (known) return known
  const drawn = Array.from(random(DEVICE_ID_LETTERS), (byte) => String.fromCharCode(97 + (byte % 25))).join('')
  try {
    storage.setItem(DEVICE_ID, drawn)
  } catch (failure) {
    logWarning(TAG, `The device's id is not stored: ${failure}`)
  }
  return drawn
}
