/*
 * Stores push tokens and registers them with the service. A registration is written to the
 * preferences first and sent from there, so one cut off by a restart is found again by the
 * constructor. Under each service's key stand a flag that there is a token, the token, a
 * `.registered` flag for the confirmation and, except for web, an id.
 */
import { asError, logWarning } from '../../runtime/log'
import { RegisterActorPush, RegisterApplePush, RegisterApplePushKit, RegisterGooglePush } from '../../schema'
import type { Call } from '../../schema/codec'
import type { Modules } from '../container/modules'

interface PushService {
  /** Stored keys begin with it. */
  readonly key: string
  /**
   * The last part of the name under which the token is stored: `push.google.token`, but
   * `push.actor.endpoint`.
   */
  readonly token: 'token' | 'endpoint'
  request(id: bigint, token: string): Call<unknown>
}

const services = {
  google: { key: 'push.google', token: 'token', request: (projectNumber, token) => RegisterGooglePush({ projectNumber, token }) },
  apple: { key: 'push.apple', token: 'token', request: (id, token) => RegisterApplePush({ id: Number(id), token }) },
  // Spelt so where it is stored.
  appleKit: { key: 'push.apple_puskkit', token: 'token', request: (id, token) => RegisterApplePushKit({ id: Number(id), token }) },
  web: { key: 'push.actor', token: 'endpoint', request: (_id, endpoint) => RegisterActorPush({ endpoint }) },
} satisfies Record<string, PushService>

/** Tells the service where this device can be woken: once for each token, and again at the next start until it is confirmed. */
export class PushModule {
  constructor(private readonly modules: Modules) {
    modules.surroundings.timers.soon(() => {
      for (const service of Object.values(services)) if (this.is(service.key) && !this.is(`${service.key}.registered`)) this.send(service)
    })
  }

  registerGooglePush(projectNumber: bigint, token: string): void {
    // Unlike the other three, this doesn't look at the confirmation: the same token, stored but
    // unconfirmed, is not sent again here but at the next start.
    if (!this.isStored(services.google, projectNumber, token)) this.register(services.google, projectNumber, token)
  }
  registerApplePush(id: number, token: string): void {
    // `BigInt` throws a RangeError for a number that isn't whole, so `id` must be an integer.
    this.registerUnlessConfirmed(services.apple, BigInt(id), token)
  }
  registerApplePushKit(id: number, token: string): void {
    this.registerUnlessConfirmed(services.appleKit, BigInt(id), token)
  }
  registerWebPush(endpoint: string): void {
    // Web has no id. The 0n equals what `stored` returns for a missing one, so the comparison in
    // `isStored` rests on the endpoint alone.
    this.registerUnlessConfirmed(services.web, 0n, endpoint)
  }

  private registerUnlessConfirmed(service: PushService, id: bigint, token: string): void {
    const isConfirmed = this.is(service.key) && this.is(`${service.key}.registered`)
    if (!isConfirmed || !this.isStored(service, id, token)) this.register(service, id, token)
  }

  private register(service: PushService, id: bigint, token: string): void {
    const { preferences } = this.modules
    preferences.putBool(service.key, true)
    // Taken back before the new token is stored, since the confirmation belonged to the old one.
    // Left at true, it would keep the constructor from sending the new token after a restart.
    preferences.putBool(`${service.key}.registered`, false)
    if (service !== services.web) preferences.putLong(`${service.key}.id`, id)
    preferences.putString(`${service.key}.${service.token}`, token)
    this.send(service)
  }

  private send(service: PushService): void {
    const { api, preferences } = this.modules
    // Kept for the answer: if token A is on its way when B is registered, the answer to A finds B
    // stored and confirms nothing. B is confirmed by its own answer.
    const { id, token } = this.stored(service)
    api.request(service.request(id, token ?? '')).then(
      // Another token may have taken its place meanwhile.
      () => this.isStored(service, id, token) && preferences.putBool(`${service.key}.registered`, true),
      (failure) => logWarning('Push', `Not registered: ${asError(failure).message}`),
    )
  }

  private is(key: string): boolean {
    return this.modules.preferences.getBool(key, false)
  }
  private stored({ key, token }: PushService): { id: bigint; token: string | null } {
    const { preferences } = this.modules
    return { id: preferences.getLong(`${key}.id`, 0n), token: preferences.getString(`${key}.${token}`) }
  }
  private isStored(service: PushService, id: bigint, token: string | null): boolean {
    const stored = this.stored(service)
    return stored.id === id && stored.token === token
  }
}
