import type { CoreConfig, EntityEvent, Operations } from '../../api'
import type { TestGateway } from '../modules/test-engine'
import { MemoryStorage, type TestClock, testConfig, testSurroundings } from '../runtime/test-surroundings'
import { createMessenger, type Messenger, type Surroundings } from './messenger'

/** An engine as the interface sees it: nothing but its operations. */
export class TestMessenger {
  readonly storage = new MemoryStorage()
  readonly events: EntityEvent[] = []
  api!: Operations
  /** How often the engine asked for the program to be started anew. */
  restarts = 0
  private messenger!: Messenger

  constructor(
    private readonly gateway: TestGateway,
    readonly clock: TestClock,
    private readonly options: Partial<CoreConfig> & { surroundings?: Partial<Surroundings> } = {},
  ) {
    this.start()
  }

  start(): this {
    const { surroundings, ...config } = this.options
    this.messenger = createMessenger(
      {
        ...testConfig(this.gateway),
        ...config,
      },
      {
        surroundings: testSurroundings({ clock: this.clock, storage: this.storage }),
        openSocket: this.gateway.openSocket,
        fetchText: () => Promise.reject(new Error('Tests name the endpoint')),
        fetch,
        restart: () => {
          this.restarts++
        },
        ...surroundings,
      },
    )
    this.api = this.messenger.operations
    this.api.bindEntityProcessor('all', null, (event) => this.events.push(event))
    return this
  }

  get more(): Messenger['more'] {
    return this.messenger.more
  }

  stop(): this {
    this.messenger.stop()
    return this
  }

  /** Signs in, and up when the number is new. */
  async logIn(phone: string, name = phone): Promise<this> {
    await this.wait(this.api.requestSms(phone))
    if ((await this.wait(this.api.sendCode(this.gateway.loginCode))) === 'signup') await this.wait(this.api.signUp(name, ''))
    await this.wait(this.api.loadSessions())
    return this
  }

  /** Lets time pass until the promise has come to its end. */
  wait<T>(promise: Promise<T>, ms?: number): Promise<T> {
    return this.clock.wait(promise, ms)
  }

  /** The events of one kind, oldest first. */
  heard<Kind extends EntityEvent['content']>(content: Kind): (EntityEvent & { content: Kind })[] {
    return this.events.filter((event): event is EntityEvent & { content: Kind } => event.content === content)
  }
}
