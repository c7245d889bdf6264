import { logWarning } from '../../runtime/log'
import type { JsPreferencesStorage } from '../../runtime/storage/preferences'
import type { AuthSnapshot } from '../auth/auth-module'
import type { Modules } from '../container/modules'

const TAG = 'StorageModule'
/** What is stored under another number has another form. */
const SCHEME = 113

// Preferences that outlive a wipe: the key agreed with the service, and what concerns this device rather than its data.
const KEPT = [
  'auth_id',
  'auth_master_key',
  'auth_trusted_keys',
  'custom_endpoints',
  'run_counter',
  'rate_at_run',
  'rate_status',
  'upd_available_json',
  'device_info_langs',
  'start-slider',
  'denied_permissions',
  'default_tab',
  'key_synced_with_calendar_device',
  'device_info_dst',
  'is_keep_alive_service_enabled',
  'is_background_connection_enabled',
  'night_mode',
  'language',
]
// What nobody but this device has: messages, settings and other changes on their way out, and drafts.
const UNSENT = ['sender_pending', 'settings_sync_state_v2']
const UNSENT_PARTS = /^app\.settings\.drafts2?_|^item-change|^open-edit|^long-post|^own-requests$/
/** Deletions, archivings and their reverse that the service hasn't been told yet stand here. */
const QUEUES = { name: 'chat_cursor', keys: [3, 4, 5] }

interface Backup {
  readonly preferences: ReadonlyMap<string, string>
  readonly queues: readonly (readonly [key: number, bytes: Uint8Array])[]
  readonly login: AuthSnapshot | null
}

/** Empties the storage when it has to be, without losing the login or anything that exists nowhere else. */
export class StorageModule {
  private held: Backup | null = null

  constructor(private readonly modules: Modules) {}

  checkScheme(freshLogin: boolean): void {
    const stored = this.modules.preferences.getInt('storage_scheme_version', 0)
    if (stored === SCHEME) return
    logWarning(TAG, `Upgrading scheme from ${stored} to ${SCHEME}`)
    this.reset(!freshLogin)
  }

  /** Holds in memory what `restore` writes back; between them the storage may be emptied. */
  backup(keepLogin = true): void {
    logWarning(TAG, 'Backing up sensitive data')
    const { preferences, provider, auth } = this.modules
    const names = keepLogin ? [...KEPT, ...UNSENT, ...preferences.names().filter((name) => UNSENT_PARTS.test(name))] : KEPT
    const queues = provider.keyValue(QUEUES.name)
    this.held = {
      preferences: new Map(names.flatMap((name) => entry(preferences, name))),
      queues: keepLogin ? QUEUES.keys.flatMap((key) => bytesOf(key, queues.get(key))) : [],
      login: keepLogin ? auth.exportAuth() : null,
    }
  }

  restore(): void {
    const { held, modules } = this
    if (!held) throw new Error('Nothing was backed up')
    logWarning(TAG, 'Restoring data')
    for (const [name, text] of held.preferences) modules.preferences.putString(name, text)
    modules.provider.keyValue(QUEUES.name).putAll(held.queues)
    if (held.login) modules.auth.importAuth(held.login)
    modules.preferences.putInt('storage_scheme_version', SCHEME)
  }

  /** Empties everything and starts the program anew; with `signOut` without the login. */
  resetAndRestart({ signOut }: { signOut: boolean }): void {
    // Whatever still ran would write what it remembers over the fresh storage.
    this.modules.stop()
    this.reset(!signOut)
    if (signOut) this.modules.auth.resetAuth()
    this.modules.platform.restart(signOut)
  }

  private reset(keepLogin: boolean): void {
    this.backup(keepLogin)
    logWarning(TAG, 'Resetting storage')
    this.modules.platform.clearCache?.()
    this.modules.provider.clear()
    this.restore()
  }
}

function entry(preferences: JsPreferencesStorage, name: string): [string, string][] {
  const text = preferences.getString(name)
  return text === null ? [] : [[name, text]]
}

function bytesOf(key: number, bytes: Uint8Array | null): [number, Uint8Array][] {
  return bytes ? [[key, bytes]] : []
}
