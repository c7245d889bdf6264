import { randomInt } from 'node:crypto'
import path from 'node:path'
import { type Account, openAccount } from './account'
import { Calls } from './calls'
import { serveConsoleText } from './console-texts'
import { clearLeftBehind } from './deletion'
import { FileBox } from './files'
import { Handlers } from './handlers'
import { storedKeys, takeOverKeys } from './keys'
import { summarizeAnew } from './messages'
import { methods } from './methods'
import { fail, servePage } from './pages'
import { renewPhones } from './phones'
import { Presence } from './presence'
import { seedDemo } from './seed/demo'
import { DEMO_PHONES, type SmallCast, seedSmall } from './seed/small'
import { refuse, type Service } from './service'
import { Store } from './store'
import { RpcFailure, type Session, startTransport, type Transport } from './transport'
import { serveUpdate } from './updates'
import { serveUrlHeaders } from './url-headers'
import { closeLeftAccounts } from './wallet'

export type { Account } from './account'

export interface GatewayOptions {
  /** Absent: any free port. */
  port?: number
  /** A folder for all that must outlive the process; absent: memory. */
  data?: string
  /** 32 bytes that its key is made of, where pages built before it must know it; absent: new ones, kept in the folder. */
  keySeed?: Uint8Array
  clock?: { now(): number; after?(ms: number, run: () => void): () => void }
  /** Fills an empty gateway: with the whole demonstration, or the small one for tests, to which a function adds what it wants. */
  seed?: boolean | 'small' | ((cast: SmallCast) => void)
  /** Five digits that log everybody in, kept with the rest. Absent: those from before, or drawn at the first start. */
  loginCode?: string | undefined
  /** A folder with updates of the desktop program; `updates` in `data` when that is given. */
  updates?: string
  /** Address of the page that this gateway serves, where links to groups lead. */
  page?: string
  /** Names of servers in the own network that publish lists for forms. */
  innerHosts?: readonly string[]
  /** Entries of the brand's configuration that differ from the usual ones. */
  brand?: Record<string, unknown>
}

/** The service in small, on this machine alone. */
export interface Gateway extends Pick<Transport, 'url' | 'publicKey' | 'openSocket' | 'cut' | 'loseAnswer'> {
  readonly loginCode: string
  /** The accounts of the seed that are meant for people to log in with, and the code that lets them in. */
  readonly demo: { readonly phones: readonly [string, string]; readonly code: string }
  close(): Promise<void>

  // For tests.
  /** Milliseconds by which every answer is held back. */
  delay: number
  /** Somebody who uses the service without a client; made when the number is new. */
  account(phone: string, name?: string): Account
  /** Answers the next request, or the next one of this kind, with an error. */
  failNext(tag: string, header?: number, code?: number): void
  /** Ends what has timed out by the clock; runs by itself every second of real time. */
  tick(): void
}

const BRAND = {
  authentication_type: 1,
  authentication_price: 0,
  min_join_group_price: 10_000,
  max_join_group_price: 50_000_000,
  min_voucher_amount: 10_000,
  max_voucher_amount: 500_000_000,
  qr_reference: 'wallet',
  account_price: {},
  max_file_size: 2_000_000_000,
}

/** The number of the bot that invites to meetings is fixed, and people are counted on from it. */
const FIRST_NUMBER = 600_000_000

/**
 * Nobody gets a number that a device may know from before: after older data were put back, what waits for a lost group or person would
 * reach others. So each start counts on from a number that its date gives.
 */
function passNumbers(store: Store, now: number): void {
  const first = FIRST_NUMBER + Math.floor((now - Date.UTC(2026)) / 1000)
  store.run("UPDATE sqlite_sequence SET seq = max(seq, ?) WHERE name IN ('users', 'groups')", first)
}

const HOUR = 3_600_000

/** A message is never older than the one before it, so where the clock was wrong once, all later ones are dated by it. */
function checkClock(store: Store, now: number): void {
  const newest = store.get<{ date: number | null }>('SELECT max(date) AS date FROM messages')?.date ?? 0
  if (newest < now + HOUR) return
  const [day, today] = [newest, now].map((date) => new Date(date).toISOString().slice(0, 16).replace('T', ' '))
  console.warn(
    `The newest message is from ${day} UTC, and the clock says ${today}. If the clock is wrong, set it right and start again. ` +
      'If it was wrong then, new messages in that conversation bear that date until it has come.',
  )
}

/** The one that is kept, unless another is given. */
function keptCode(store: Store, given?: string): string {
  const code = given ?? `${randomInt(100_000)}`.padStart(5, '0')
  store.run(`INSERT OR ${given ? 'REPLACE' : 'IGNORE'} INTO meta (key, value) VALUES ('login code', ?)`, code)
  return store.get<{ value: string }>("SELECT value FROM meta WHERE key = 'login code'")!.value
}

export async function startGateway(options: GatewayOptions = {}): Promise<Gateway> {
  const now = () => (options.clock ?? Date).now()
  if (options.loginCode !== undefined && !/^\d{5}$/.test(options.loginCode)) throw new Error('The login code must have five digits')
  const store = new Store(options.data)
  summarizeAnew(store)
  renewPhones(store)
  closeLeftAccounts(store)
  if (options.data) takeOverKeys(store, path.join(options.data, 'keys.json'))
  if (options.data) passNumbers(store, now())
  if (options.data) checkClock(store, now())
  const loginCode = keptCode(store, options.loginCode)
  const failures: { tag: string; code: number; header: number | undefined }[] = []
  const accounts = new Map<bigint, Session[]>()
  let address = ''

  const presence = new Presence(() => service)
  const calls = new Calls(() => service)
  const service: Service = {
    store,
    presence,
    calls,
    outbox: { parcels: [], weak: [] },
    files: new FileBox(store, options.data, now, () => address),
    settings: {
      loginCode,
      brand: JSON.stringify({ ...BRAND, ...options.brand }),
      joinEndpoint: (own) => `${own}/v1/join`,
      page: options.page,
    },
    now,
    address: () => address,
    sessionsOf: (auth) => accounts.get(auth) ?? transport.sessionsOf(auth),
  }
  const handlers = new Handlers(methods)
  const updates = options.updates ?? (options.data && path.join(options.data, 'updates'))

  const transport = await startTransport({
    ...(options.port !== undefined && { port: options.port }),
    ...(options.clock && { clock: options.clock }),
    keys: storedKeys(store, options.keySeed),
    http(request, response) {
      try {
        return (
          service.files.serve(request, response) ||
          serveConsoleText(request.url ?? '', request, response) ||
          servePage(service, request, response) ||
          serveUrlHeaders(request, response, options.page, options.innerHosts) ||
          serveUpdate(updates, address, request, response)
        )
      } catch (error) {
        fail(service, error, response)
        return true
      }
    },
    page: options.page,
    events: {
      async request(session, header, body) {
        const at = failures.findIndex((failure) => failure.header === undefined || failure.header === header)
        if (at >= 0) {
          const [{ tag, code }] = failures.splice(at, 1) as [(typeof failures)[0]]
          refuse(tag, 'A test asked for this', code)
        }
        try {
          return handlers.answer(service, session, header, body)
        } catch (error) {
          if (error instanceof RpcFailure) throw error
          console.error(`Request ${header} failed:`, store.explain(error))
          return refuse('INTERNAL_ERROR', '', 500)
        }
      },
    },
  }).catch((error) => {
    service.files.close()
    store.close()
    throw error
  })
  address = transport.url.replace(/\/$/, '')
  clearLeftBehind(service)
  if (options.seed && !store.get("SELECT 1 FROM meta WHERE key = 'seeded'")) {
    store.transaction(() => {
      const cast = seedSmall(service)
      if (options.seed === true) seedDemo(cast)
      else if (typeof options.seed === 'function') options.seed(cast)
      store.run("INSERT INTO meta (key, value) VALUES ('seeded', 'true')")
    })
  }
  // Nobody is connected yet.
  service.outbox.parcels = []
  let ending: Promise<void> | undefined
  const end = async () => {
    clearInterval(timer)
    const closed = transport.close()
    // At once: the process may end in this very moment.
    service.files.close()
    store.close()
    await closed
  }
  const tick = () => {
    for (const part of [presence, calls]) {
      try {
        part.tick()
      } catch (error) {
        console.error('What has timed out could not be ended:', store.explain(error))
      }
    }
  }
  const timer = setInterval(tick, 1000)
  timer.unref()

  return {
    url: transport.url,
    publicKey: transport.publicKey,
    loginCode,
    demo: { phones: DEMO_PHONES, code: loginCode },
    openSocket: transport.openSocket,
    get delay() {
      return transport.delay
    },
    set delay(ms) {
      transport.delay = ms
    },
    cut: (authId) => transport.cut(authId),
    loseAnswer: () => transport.loseAnswer(),
    failNext: (tag, header, code = 400) => void failures.push({ tag, code, header }),
    account: (phone, name) => openAccount(service, handlers, accounts, phone, name),
    tick,
    close: () => (ending ??= end()),
  }
}
