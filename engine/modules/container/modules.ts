import { LOGIN } from '../../../api/login'
import { ActorSystem } from '../../runtime/actors/system'
import { TimingTrace } from '../../runtime/log'
import type { JsPreferencesStorage } from '../../runtime/storage/preferences'
import { JsStorageProvider } from '../../runtime/storage/provider'
import type { Surroundings } from '../../runtime/surroundings'
import { AuthModule } from '../auth/auth-module'
import type { BrandConfig } from '../auth/brand-config'
import { CallsModule } from '../calls/calls-module'
import { ContactsModule } from '../contacts/contacts-module'
import { EventBusModule } from '../event-bus/event-bus-module'
import { FilesModule } from '../files/files-module'
import { GroupsModule } from '../groups/groups-module'
import { EntityListeners } from '../listeners/listeners'
import { MessagesModule } from '../messages/messages-module'
import { NotificationsModule } from '../notifications/notifications-module'
import { PresenceModule } from '../presence/presence-module'
import { ProfileModule } from '../profile/profile-module'
import { PushModule } from '../push/push-module'
import { SearchModule } from '../search/search-module'
import { SecurityModule } from '../security/security-module'
import { SettingsModule } from '../settings/settings-module'
import { StartupModule } from '../startup/startup-module'
import { StickersModule } from '../stickers/stickers-module'
import { StorageModule } from '../storage/storage-module'
import { TypingModule } from '../typing/typing-module'
import { UpdatesModule } from '../updates/module'
import { UsersModule } from '../users/users-module'
import { GlobalStateVM } from '../values/global-state'
import { WalletModule } from '../wallet/wallet-module'
import { ApiModule, authKeyStorage } from './api-module'
import type { Configuration, Platform } from './configuration'
import { CoreEventBus } from './core-event-bus'

/**
 * One engine: what it was started with, and its modules. The first group of modules is there from the beginning; those of the account
 * come with the login and stay until the program starts anew. Only code that runs after the login may touch them.
 */
export class Modules {
  readonly surroundings: Surroundings
  readonly system: ActorSystem
  readonly provider: JsStorageProvider
  readonly preferences: JsPreferencesStorage
  readonly events: CoreEventBus
  /** The order of names in the program's language. By the codes of their letters "پویا" would stand behind all others. */
  readonly compareNames: (one: string, other: string) => number
  /** The service's limits for this brand; none until it has told them. */
  brandConfig: BrandConfig | null = null

  readonly storage: StorageModule
  readonly listeners: EntityListeners
  readonly globalState: GlobalStateVM
  readonly api: ApiModule
  readonly push: PushModule
  readonly auth: AuthModule

  hasAccount = false
  users!: UsersModule
  wallet!: WalletModule
  groups!: GroupsModule
  startup!: StartupModule
  stickers!: StickersModule
  calls!: CallsModule
  search!: SearchModule
  security!: SecurityModule
  messages!: MessagesModule
  updates!: UpdatesModule
  presence!: PresenceModule
  typing!: TypingModule
  files!: FilesModule
  notifications!: NotificationsModule
  contacts!: ContactsModule
  settings!: SettingsModule
  profile!: ProfileModule
  eventBus!: EventBusModule

  constructor(
    readonly configuration: Configuration,
    readonly platform: Platform,
  ) {
    this.surroundings = platform.surroundings
    this.system = new ActorSystem(platform.surroundings)
    this.provider = new JsStorageProvider(platform.surroundings, platform.onStorageFull)
    this.preferences = this.provider.preferences
    this.storage = new StorageModule(this)
    this.events = new CoreEventBus(platform.surroundings.timers)
    this.compareNames = new Intl.Collator(configuration.preferredLanguages[0]?.slice(0, 2) || undefined).compare
    this.listeners = new EntityListeners(this)
    this.globalState = new GlobalStateVM(this.events)
    this.api = new ApiModule(this)
    this.push = new PushModule(this)
    this.auth = new AuthModule(this)
  }

  /** Connects, and goes on where a stored login left off. */
  start(): void {
    const key = authKeyStorage(this.preferences, this.configuration.trustedKeys)
    if (key.isForeign()) {
      // Once: what comes up after it has no key yet.
      if (this.preferences.getBool(LOGIN.isLoggedIn, false)) {
        this.storage.resetAndRestart({ signOut: true })
        return
      }
      key.save(null)
    }
    if (this.auth.isForgotten) key.save(null)
    this.api.start(this)
    this.auth.restoreAuthState()
  }

  /** Ends everything that runs; what is stored stays. For tests, and before the program starts anew. */
  stop(): void {
    this.api.stop()
    this.system.stop()
  }

  /** `fresh`: right after signing in, not at a start with a stored login. */
  onLoggedIn(fresh: boolean): void {
    this.create(fresh)
    this.hasAccount = true
    this.run()
  }

  // A module may use those created before it.
  private create(fresh: boolean): void {
    const step = this.steps('ACCOUNT_CREATE')
    step('Storage').storage.check(fresh)
    step('Users').users = new UsersModule(this)
    step('Wallet').wallet = new WalletModule(this)
    step('Groups').groups = new GroupsModule(this)
    step('Conductor').startup = new StartupModule(this)
    step('Stickers').stickers = new StickersModule(this)
    step('Calls').calls = new CallsModule(this)
    step('Search').search = new SearchModule(this)
    step('Security').security = new SecurityModule(this)
    step('Messages').messages = new MessagesModule(this)
    step('Updates').updates = new UpdatesModule(this)
    step('Presence').presence = new PresenceModule(this)
    step('Typing').typing = new TypingModule(this)
    step('Files').files = new FilesModule(this)
    step('Notifications').notifications = new NotificationsModule(this)
    step('Contacts').contacts = new ContactsModule(this)
    step('Settings').settings = new SettingsModule(this)
    step('Profile').profile = new ProfileModule(this)
    step('EventBus').eventBus = new EventBusModule(this)
  }

  // The order of the first messages that the actors get.
  private run(): void {
    const step = this.steps('ACCOUNT_RUN')
    step('Users').users.run()
    step('Wallet').wallet.run()
    step('Groups').groups.run()
    step('Settings').settings.run()
    step('Files').files.run()
    step('Search').search.run()
    step('Notifications').notifications.run()
    step('Contacts').contacts.run()
    step('Messages').messages.run()
    step('EventBus').eventBus.run()
    step('Updates').updates.run()
    step('Calls').calls.run()
    step('Stickers').stickers.run()
    step('Conductor:end').startup.run()
    step('End')
  }

  private steps(phase: string): (name: string) => this {
    const trace = new TimingTrace(phase, this.surroundings.clock)
    return (name) => {
      trace.section(name)
      return this
    }
  }
}
