import type { OpenSocket } from '../runtime/net/socket'
import { MemoryStorage, type TestClock, type TestSurroundings, testSurroundings } from '../runtime/test-surroundings'
import { type Configuration, configurationDefaults, type Platform } from './container/configuration'
import { Modules } from './container/modules'

/** What an engine needs of the gateway that the test has started: `startGateway({ clock, seed: 'small' })`. */
export interface TestGateway {
  readonly publicKey: string
  readonly loginCode: string
  readonly openSocket: OpenSocket
}

export interface TestEngineOptions {
  /** The gateway's clock, so that all live in one time. */
  readonly clock: TestClock
  readonly storage?: MemoryStorage
  readonly configuration?: Partial<Configuration>
  readonly platform?: Partial<Platform>
}

/** A whole engine in this process. `modules` is a new object after every restart. */
export class TestEngine {
  readonly clock: TestClock
  readonly storage: MemoryStorage
  modules: Modules
  /** How often the engine asked to be started anew. */
  restarts = 0

  constructor(
    private readonly gateway: TestGateway,
    private readonly options: TestEngineOptions,
  ) {
    this.clock = options.clock
    this.storage = options.storage ?? new MemoryStorage()
    this.modules = this.start()
  }

  /** Signs in, and up when the number is new. */
  async logIn(phone: string, name = phone): Promise<this> {
    const { auth } = this.modules
    await this.wait(auth.startPhoneAuth(BigInt(phone.replace(/\D/g, ''))))
    if ((await this.wait(auth.validateCode(this.gateway.loginCode))) === 'SIGN_UP') await this.wait(auth.signUp(name))
    await this.clock.settle()
    return this
  }

  /** Lets time pass until the promise has come to its end. */
  wait<T>(promise: Promise<T>, ms?: number): Promise<T> {
    return this.clock.wait(promise, ms)
  }

  /** Ends the engine where it stands and starts it again on what it has stored. */
  restart(): this {
    this.stop()
    this.modules = this.start()
    return this
  }

  stop(): void {
    this.modules.stop()
  }

  private start(): Modules {
    const { configuration, platform } = this.options
    const surroundings: TestSurroundings = testSurroundings({ clock: this.clock, storage: this.storage })
    const modules = new Modules(
      {
        ...configurationDefaults,
        appId: 1,
        appName: 'Test',
        appVersion: '1.0',
        deviceTitle: 'A test',
        deviceId: 'test',
        timeZone: 'Etc/GMT-3:30',
        preferredLanguages: ['fa-ir'],
        gateways: [],
        endpoints: ['ws://gateway/'],
        trustedKeys: [this.gateway.publicKey],
        ...configuration,
      },
      {
        surroundings,
        openSocket: this.gateway.openSocket,
        fetchText: () => Promise.reject(new Error('Tests name the endpoint')),
        fetch,
        restart: () => {
          this.restarts++
          this.clock.soon(() => this.restart())
        },
        ...platform,
      },
    )
    modules.start()
    return modules
  }
}
