import type { CoreConfig, Operations } from '../../api'
import { longText } from '../../api/exact-json'
import { BRAND_CONFIGS, parseBrandConfig } from '../modules/auth/brand-config'
import type { Platform } from '../modules/container/configuration'
import { Modules } from '../modules/container/modules'
import { toJsPeer } from '../plain/peer-info'
import { asError, logWarning, setLogHandler } from '../runtime/log'
import { generateApis } from './api'
import { bindState, JsBindingsModule } from './bindings'
import { CallEvents, type PlayTone } from './call-events'
import { readConfig } from './config'
import { createContext } from './context'
import type { Core } from './core'
import { Files } from './files'
import { type HostBridge, JsIdleModule } from './host'
import { moreOperations } from './more-operations'
import { askToNotify, notificationHost, type SystemNotifications } from './notifications'
import type { ReadPicture } from './pictures'
import { account, runner } from './request'
import { createTexts } from './text'

/** Where an engine runs: in a page, or in a test of several engines. */
export interface Surroundings extends Platform {
  /** The desktop program around the page. */
  readonly host?: HostBridge | null
  /** Without it pictures are sent as documents. */
  readonly readPicture?: ReadPicture
  readonly playTone?: PlayTone
  readonly systemNotifications?: SystemNotifications | undefined
  /** Whose clicks and keys tell that somebody is there. */
  readonly page?: EventTarget
  readonly deleteDatabases?: () => Promise<void>
}

export interface Messenger {
  readonly operations: Operations
  /** Beyond what the interface uses. */
  readonly more: ReturnType<typeof moreOperations>
  /** Ends everything that runs; what is stored stays. */
  stop(): void
}

/** Builds one engine and starts it. Throws when its configuration is of no use; nothing runs then. */
export function createMessenger(config: CoreConfig, surroundings: Surroundings): Messenger {
  if (config.logHandler) setLogHandler(config.logHandler)
  const { host = null, readPicture = async () => null, page, deleteDatabases = async () => {} } = surroundings
  const configuration = readConfig(config, surroundings.surroundings, host)
  const calls = new CallEvents((id) => modules.calls.getCall(id)?.isOutgoing ?? false, surroundings.playTone)
  const { systemNotifications } = surroundings
  const { whenStored, onStorageFull, concernsMe } = config
  const notifications =
    systemNotifications &&
    notificationHost(
      systemNotifications,
      () => modules,
      () => texts,
      concernsMe && ((peer, rids) => concernsMe(toJsPeer(peer), rids.map(longText))),
    )
  const modules: Modules = new Modules(configuration, {
    calls,
    ...(notifications && { notifications }),
    ...(whenStored && { whenStored }),
    ...(onStorageFull && { onStorageFull }),
    ...surroundings,
  })
  const { clock } = modules.surroundings

  const texts = createTexts({
    language: configuration.preferredLanguages[0],
    calendarType: Number(modules.preferences.getString('calendar_type')) || 0,
    appName: configuration.appName,
    clock,
    ownUid: () => modules.auth.myUid,
    user: (uid) => context.user(uid)?.user,
  })
  const context = createContext(modules, texts)

  let bindings: JsBindingsModule | null = null
  const waiting = new Set<() => void>()
  const core: Core = {
    modules,
    texts,
    context,
    run: runner(modules),
    files: new Files(modules, readPicture),
    state: bindState(modules),
    idle: new JsIdleModule(modules.events, { now: () => clock.steady(), after: (ms, run) => modules.system.after(ms, run) }),
    calls,
    host,
    joinEndpoint: config.joinEndpoint,
    openPeer: null,
    deleteDatabases,
    bindings: () => (bindings ??= new JsBindingsModule(account(modules), context)),
    whenLoggedIn(run) {
      if (modules.hasAccount) run()
      else waiting.add(run)
      return () => waiting.delete(run)
    },
    loggedIn() {
      const all = [...waiting]
      waiting.clear()
      for (const run of all) run()
    },
  }
  if (page) core.idle.watch(page, host)
  page?.addEventListener('online', () => modules.api.checkConnection())
  page?.addEventListener('offline', () => modules.api.checkConnection(true))
  page?.addEventListener('pagehide', () => modules.hasAccount && modules.calls.endAll())
  const operations = generateApis(core)

  // Until the service has told its limits, those of the last run hold.
  const known = modules.preferences.getString(BRAND_CONFIGS)
  modules.brandConfig = known === null ? null : parseBrandConfig(known)
  try {
    modules.start()
  } catch (failure) {
    // Another try starts a new engine.
    modules.stop()
    throw failure
  }
  // Only the whole profile says in which language the account wants the program.
  core.whenLoggedIn(() => void modules.users.requestFullUser(modules.auth.myUid))
  if (page && systemNotifications) core.whenLoggedIn(() => askToNotify(page))
  followLimits(modules)
  return { operations, more: moreOperations(core), stop: () => modules.stop() }
}

/** Asks for the brand's limits until they are there: once now, and after each failure at the next connection. */
function followLimits({ auth, events }: Modules): void {
  let isDone = false
  const ask = async () => {
    isDone = true
    try {
      await auth.getBrandConfigs()
    } catch (failure) {
      isDone = false
      logWarning('BrandConfig', `The limits did not load: ${asError(failure).message}`)
    }
  }
  void ask()
  events.subscribe('connecting_state_changed', ({ connecting }) => {
    if (!connecting && !isDone) void ask()
  })
}
