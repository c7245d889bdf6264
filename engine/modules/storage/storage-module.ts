import { isLasting, lasting } from '../../../api/lasting'
import { LOGIN } from '../../../api/login'
import { encodeUser, type User } from '../../model/user'
import { logWarning } from '../../runtime/log'
import type { AuthKey } from '../../runtime/net/manager'
import type { JsPreferencesStorage } from '../../runtime/storage/preferences'
import { authKeyStorage } from '../container/api-module'
import type { Modules } from '../container/modules'

const TAG = 'StorageModule'
/** What is stored under another number has another form. */
const SCHEME = 113
const SCHEME_VERSION = 'storage_scheme_version'
/** The number up to which all updates are applied and stored. */
export const LAST_UPDATE = 'updates_seq'

// Other programs on this engine note these about the device.
for (const name of [
  'run_counter',
  'rate_at_run',
  'rate_status',
  'start-slider',
  'denied_permissions',
  'default_tab',
  'key_synced_with_calendar_device',
  'device_info_dst',
  'is_keep_alive_service_enabled',
  'is_background_connection_enabled',
  'night_mode',
])
  lasting('device', name)

/**
 * Whether a start can go on with what is stored: in its present form, and with the number of the last update. A crash may have taken that,
 * and without it nobody would ever hear what has changed since.
 */
export const isUsable = (preferences: JsPreferencesStorage): boolean =>
  preferences.getInt(SCHEME_VERSION, 0) === SCHEME && preferences.getInt(LAST_UPDATE, -1) >= 0

interface Backup {
  readonly entries: ReadonlyMap<string, string>
  /** Agreed with the service before anybody has logged in. */
  readonly key: AuthKey | null
}

/** Empties the storage when it has to be, without losing the login or anything that exists nowhere else. */
export class StorageModule {
  private held: Backup | null = null

  constructor(private readonly modules: Modules) {}

  /** A new login never finds what another has left, whatever became of the rest of the storage. */
  check(freshLogin: boolean): void {
    if (freshLogin || !isUsable(this.modules.preferences)) this.reset(!freshLogin)
  }

  /** Holds in memory what `restore` writes back; between them the storage may be emptied. */
  backup(keepLogin = true): void {
    logWarning(TAG, 'Backing up sensitive data')
    const { preferences, provider } = this.modules
    this.held = {
      entries: provider.entries((key) => isLasting(key, !keepLogin)),
      key: authKeyStorage(preferences).load(),
    }
  }

  restore(): void {
    const { held, modules } = this
    if (!held) throw new Error('Nothing was backed up')
    logWarning(TAG, 'Restoring data')
    modules.provider.putBack(held.entries)
    authKeyStorage(modules.preferences, modules.configuration.trustedKeys).save(held.key)
    modules.preferences.putInt(SCHEME_VERSION, SCHEME)
  }

  /** Empties everything and starts the program anew; with `signOut` without the login. */
  resetAndRestart({ signOut }: { signOut: boolean }): void {
    // Whatever still ran would write what it remembers over the fresh storage.
    this.modules.stop()
    this.reset(!signOut)
    if (signOut) this.modules.auth.resetAuth()
    this.modules.platform.restart(signOut ? 'no login' : 'same login')
  }

  /** Somebody has logged in where the service had forgotten the login. Whoever was here before finds all that only this device has. */
  restartWith(user: User): void {
    const { auth, preferences, platform } = this.modules
    const phone = preferences.getLong('auth_phone', 0n)
    const isOther = user.uid !== auth.myUid && (phone === 0n || phone !== preferences.getLong(LOGIN.phone, 0n))
    this.modules.stop()
    this.reset(!isOther)
    preferences.putInt(LOGIN.uid, user.uid)
    preferences.putLong(LOGIN.phone, phone)
    preferences.putBytes(LOGIN.user, encodeUser(user))
    preferences.putBool(LOGIN.isLoggedIn, true)
    preferences.putString(LOGIN.isForgotten, null)
    platform.restart(isOther ? 'other login' : 'same login')
  }

  private reset(keepLogin: boolean): void {
    this.backup(keepLogin)
    logWarning(TAG, 'Resetting storage')
    this.modules.platform.clearCache?.()
    this.modules.provider.clear()
    this.restore()
  }
}
