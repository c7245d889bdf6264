import { lasting } from '../../../api/lasting'
import { growingPause } from '../../runtime/actors/backoff'
import { asError, logError, logWarning } from '../../runtime/log'
import { EditParameter, GetParameters, type Parameter } from '../../schema'
import { decode, encode, list, of, str, struct } from '../../schema/codec'
import { ParameterChanged } from '../../schema/updates'
import type { Modules } from '../container/modules'

const TAG = 'Settings'
const TRY_AGAIN_MS = 15_000
const LONGEST_MS = 600_000
const PENDING = lasting('account', 'settings_sync_state_v2')
const LOADED = 'settings_sync_state_loaded_v2'

const PendingSetting = struct('PendingSetting', { key: str(1), value: str(2).opt })
const PendingSettings = struct('PendingSettings', { settings: list(of(1, PendingSetting)) })

/** Takes changes of settings to the service: of each setting the newest value only, one at a time, at the next start if need be. */
export class SettingsSync {
  private readonly pending = new Map<string, string | undefined>()
  /** Settings whose request is on its way. */
  private readonly sending = new Set<string>()

  constructor(
    private readonly modules: Modules,
    private readonly onLoaded: (parameters: readonly Parameter[]) => void,
  ) {}

  start(): void {
    for (const { key, value } of this.read()) this.pending.set(key, value)
    for (const key of [...this.pending.keys()]) void this.sendNewest(key)
    if (this.modules.preferences.getBool(LOADED, false)) this.modules.startup.milestone({ type: 'Loaded', load: 'settings' })
    else void this.load()
  }

  send(key: string, value: string | null): void {
    this.pending.set(key, value ?? undefined)
    this.store()
    void this.sendNewest(key)
  }

  /**
   * Whether a value that the service tells is older than one that is about to reach it. A change that didn't get through is given up
   * for what was set elsewhere since.
   */
  isOutdated(key: string): boolean {
    if (this.sending.has(key)) return true
    if (this.pending.delete(key)) this.store()
    return false
  }

  private async sendNewest(key: string): Promise<void> {
    if (this.sending.has(key)) return
    this.sending.add(key)
    try {
      while (this.pending.has(key)) {
        const value = this.pending.get(key)
        const { seq, state } = await this.modules.api.request(EditParameter({ key, value }))
        if (this.pending.get(key) === value) this.pending.delete(key)
        this.store()
        // Nothing is left to store: this moves on the place in the sequence.
        void this.modules.updates.applyLocalUpdate(seq, state, ParameterChanged({ key, value })).catch((failure) => logError(TAG, failure))
      }
    } catch (failure) {
      logWarning(TAG, `${key} was not changed: ${asError(failure).message}`)
    }
    this.sending.delete(key)
  }

  private async load(failures = 0): Promise<void> {
    try {
      const { parameters } = await this.modules.api.request(GetParameters({}))
      this.onLoaded(parameters.filter(({ key }) => !this.pending.has(key)))
      this.modules.preferences.putBool(LOADED, true)
      this.modules.startup.milestone({ type: 'Loaded', load: 'settings' })
    } catch (failure) {
      logWarning(TAG, `The settings did not load: ${asError(failure).message}`)
      this.modules.system.after(growingPause(TRY_AGAIN_MS, LONGEST_MS, failures), () => void this.load(failures + 1))
    }
  }

  private read() {
    try {
      const bytes = this.modules.preferences.getBytes(PENDING)
      return bytes ? decode(PendingSettings, bytes).settings : []
    } catch (failure) {
      logError(TAG, failure)
      return []
    }
  }

  private store(): void {
    const settings = [...this.pending].map(([key, value]) => PendingSetting({ key, value }))
    this.modules.preferences.putBytes(PENDING, encode(PendingSettings, PendingSettings({ settings })))
  }
}
