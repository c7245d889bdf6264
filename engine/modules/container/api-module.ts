import { lasting } from '../../../api/lasting'
import { LOGIN } from '../../../api/login'
import { logError } from '../../runtime/log'
import { ApiBroker } from '../../runtime/net/broker'
import { ConnectionEndpoints, parseEndpointUrl, trustedKey } from '../../runtime/net/endpoints'
import type { AuthKey } from '../../runtime/net/manager'
import { sendPersistentRequests } from '../../runtime/net/persistent-requests'
import type { JsPreferencesStorage } from '../../runtime/storage/preferences'
import { type Call, decode, encode, list, str, struct } from '../../schema/codec'
import type { Modules } from './modules'

const CUSTOM_ENDPOINTS = lasting('device', 'custom_endpoints')
const CustomEndpoints = struct('CustomEndpoints', { urls: list(str(1)) })

/** The way to the service. */
export class ApiModule {
  private readonly broker: ApiBroker
  private readonly preferences: JsPreferencesStorage
  private readonly endpoints: ConnectionEndpoints

  constructor(modules: Modules) {
    const { configuration, events, platform, preferences } = modules
    this.preferences = preferences
    this.endpoints = new ConnectionEndpoints(configuration.endpoints.map(parseEndpointUrl), platform.canOpen)
    const network = {
      surroundings: platform.surroundings,
      openSocket: platform.openSocket,
      fetchText: platform.fetchText,
      gateways: configuration.gateways,
      endpoints: this.endpoints,
      trustedKeys: configuration.trustedKeys.map(trustedKey),
      reconnect: { minMs: 100, maxMs: 15_000, maxFailures: 50 },
      // Also while the window is hidden: notifications are for people who look elsewhere.
      mayConnect: () => true,
      onRefused: (refused: boolean) => modules.globalState.endpointsForbidden.change(refused),
      verbose: false,
    }
    const keys = authKeyStorage(preferences, configuration.trustedKeys)
    this.broker = new ApiBroker(network, keys, {
      connected: (isConnected) => events.post({ type: 'connecting_state_changed', connecting: !isConnected }),
      update: (box) => modules.updates?.onUpdateReceived(box),
      newSession: () => {
        // The service knows this login, so it belongs to all keys that are trusted by now: a new one comes in beside the old one.
        keys.save(keys.load())
        events.post({ type: 'new_session' })
      },
      authorisationLost: () => {
        // Whoever is about to log in again has nothing that the service could take away.
        if (!modules.auth.isForgotten) modules.storage.resetAndRestart({ signOut: true })
      },
      keyForgotten: (isForgotten) => {
        if (modules.auth.isLoggedIn) modules.globalState.isLoginForgotten.change(isForgotten)
        // Nobody has anything to lose by another one.
        else if (isForgotten) this.broker.renewKey()
      },
    })
    const custom = this.customEndpoints()
    if (custom.length > 0) this.broker.changeEndpoints(custom)
    events.subscribe('app_visible_changed', ({ visible }) => {
      if (visible) this.checkConnection()
    })
  }

  /** Begins to connect, and sends what an earlier start couldn't get answered. */
  start(modules: Modules): void {
    this.broker.start()
    // Without a login they would be refused.
    if (modules.auth.isForgotten) return
    const stored = modules.provider.keyValue('persistent_requests')
    sendPersistentRequests(this.broker, { read: () => stored.get(0), write: (state) => stored.put(0, state) })
  }

  stop(): void {
    this.broker.stop()
  }

  /** Somebody is there again, or the network is: no need to wait for the next attempt. Once it is gone, none to wait for an answer. */
  checkConnection(isGone = false): void {
    this.broker.checkConnection(isGone)
  }

  get isEncrypted(): boolean {
    return this.endpoints.isEncrypted
  }

  request<A>(call: Call<A>, timeoutMs?: number, signal?: AbortSignal, onDelay?: () => void): Promise<A> {
    return this.broker.request(call, timeoutMs, signal, onDelay)
  }

  /** Connects to these from now on, also after a restart. None: to those of the configuration. Throws for one that can't be read. */
  changeEndpoints(urls: readonly string[]): void {
    this.broker.changeEndpoints(urls)
    this.preferences.putBytes(CUSTOM_ENDPOINTS, urls.length > 0 ? encode(CustomEndpoints, CustomEndpoints({ urls })) : null)
  }

  private customEndpoints(): readonly string[] {
    try {
      const stored = this.preferences.getBytes(CUSTOM_ENDPOINTS)
      const { urls } = stored ? decode(CustomEndpoints, stored) : { urls: [] }
      urls.forEach(parseEndpointUrl)
      return urls
    } catch (failure) {
      logError('ApiModule', failure)
      return []
    }
  }
}

/** The key agreed with the service: whoever has it is this client. */
export function authKeyStorage(preferences: JsPreferencesStorage, trustedKeys: readonly string[] = []) {
  return {
    /** The key was agreed with a service that is no longer ours: this one would drop every package, without a word. */
    isForeign(): boolean {
      const agreedWith = preferences.getString(LOGIN.trustedKeys)?.split(',') ?? []
      return agreedWith.length > 0 && trustedKeys.length > 0 && !agreedWith.some((key) => trustedKeys.includes(key))
    },
    load(): AuthKey | null {
      const masterKey = preferences.getBytes(LOGIN.masterKey)
      const id = preferences.getLong(LOGIN.keyId, 0n)
      return masterKey && id !== 0n ? { id, masterKey } : null
    },
    save(key: AuthKey | null): void {
      preferences.putLong(LOGIN.keyId, key?.id ?? 0n)
      preferences.putBytes(LOGIN.masterKey, key?.masterKey ?? null)
      preferences.putString(LOGIN.trustedKeys, key && trustedKeys.length > 0 ? trustedKeys.join() : null)
    },
  }
}
