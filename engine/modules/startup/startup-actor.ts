/*
 * Decides in which order an account's start goes on. Messages tell the actor that a piece of data
 * is loaded or that a list is empty or not; it records this in the shared `appState` and acts when
 * a condition is first met. Once dialogs, contacts and settings are there it starts the phone book
 * import, and with the phone book uploaded everything counts as loaded. Apart from that chain, the
 * app is ready as soon as it is not empty. Either point can set off the automatic joining of
 * groups, as configured.
 */
import { lasting } from '../../../api/lasting'
import { asError, logDebug, logWarning } from '../../runtime/log'
import { NotifyAboutAppInfo, NotifyAboutDeviceInfo } from '../../schema'
import { ModuleActor } from '../container/module-actor'
import type { Load } from '../values/app-state'

export type StartupMessage =
  | { readonly type: 'Start' }
  | { readonly type: 'Loaded'; readonly load: Load }
  | { readonly type: 'Empty'; readonly list: 'dialogs' | 'contacts'; readonly empty: boolean }

const TAG = 'Startup'
const LANGUAGES = lasting('device', 'device_info_langs')
const LINES = { dialogs: 'Dialogs Loaded', contacts: 'Contacts Loaded', settings: 'Settings Loaded', phoneBook: 'Book Uploaded' } as const

/** Follows the start of the modules: when the first data is there the phone book is imported, then the program counts as loaded. */
export class Startup extends ModuleActor<StartupMessage> {
  private started = false

  override onStart(): void {
    // Does not wait for `Start`. The promise can be dropped because `report` catches what fails.
    void this.reportDevice()
  }

  onReceive(message: StartupMessage): unknown {
    // Modules may report before `Start` has come; their messages are put aside, and `start` brings
    // them back.
    if (!this.started && message.type !== 'Start') return this.stash()
    switch (message.type) {
      case 'Start':
        return this.start()
      case 'Loaded':
        return this.onLoaded(message.load)
      case 'Empty':
        return this.onEmpty(message.list, message.empty)
    }
  }

  private get app() {
    return this.modules.startup.appState
  }

  private start(): void {
    if (this.started) return
    this.started = true
    this.unstash()
    // `appState` is built on the stored preferences, so the three loads may be marked already.
    // `onLoaded` returns early for those, and without this check the import would not begin.
    if (this.hasInitialData) this.onInitialData()
    if (this.app.appLoaded.get() || !this.app.appEmpty.get()) this.onReady()
  }

  private onLoaded(load: Load): void {
    logDebug(TAG, LINES[load])
    if (this.app.isLoaded(load)) return
    this.app.markLoaded(load)
    if (load === 'phoneBook') this.onAllLoaded()
    else if (this.hasInitialData) this.onInitialData()
  }

  private onEmpty(list: 'dialogs' | 'contacts', empty: boolean): void {
    const wasEmpty = this.app.appEmpty.get()
    if (list === 'dialogs') this.app.setDialogsEmpty(empty)
    else this.app.setContactsEmpty(empty)
    // Acts on the change from empty to not empty, so a second list that fills up later does not
    // trigger it again.
    if (wasEmpty && !this.app.appEmpty.get()) this.onReady()
  }

  private get hasInitialData(): boolean {
    return this.app.isLoaded('dialogs') && this.app.isLoaded('contacts') && this.app.isLoaded('settings')
  }

  private onInitialData(): void {
    logDebug(TAG, 'Initial Data Loaded')
    this.modules.contacts.startImport()
    // A phone book that is already marked gets past no `onLoaded` again, so the last step has to
    // be taken from here.
    if (this.app.isLoaded('phoneBook')) this.onAllLoaded()
  }

  private onAllLoaded(): void {
    logDebug(TAG, 'App Loaded')
    if (this.modules.configuration.autoJoinAt === 'loaded') this.autoJoin()
  }

  private onReady(): void {
    logDebug(TAG, 'App Ready')
    if (this.modules.configuration.autoJoinAt === 'ready') this.autoJoin()
  }

  /** What fails is tried again at the next start. */
  private autoJoin(): void {
    const { settings, groups, configuration } = this.modules
    for (const token of configuration.autoJoin) {
      // One mark for each token, set only after joining. A token that failed stays unmarked while
      // the others are skipped next time.
      const key = `auto_join.${token}`
      if (settings.getBool(key, false)) continue
      groups.joinGroupViaLink(token).then(
        () => settings.changeBool(key, true),
        (failure) => logWarning(TAG, `Not joined: ${asError(failure).message}`),
      )
    }
  }

  private async reportDevice(): Promise<void> {
    const { preferences, configuration } = this.modules
    const { appVersion, preferredLanguages, timeZone } = configuration
    const report = async (send: () => Promise<unknown>, remembered: Record<string, string>) => {
      // Nothing is sent if all remembered values are the same. After a move to another time zone
      // the device is reported again, but not the app version.
      if (Object.entries(remembered).every(([key, value]) => preferences.getString(key) === value)) return
      try {
        await send()
        // Written only after the service has answered, so a failed report is repeated at the next
        // start.
        for (const [key, value] of Object.entries(remembered)) preferences.putString(key, value)
      } catch (failure) {
        logWarning(TAG, `The service was not told about this device: ${asError(failure).message}`)
      }
    }
    await Promise.all([
      report(() => this.request(NotifyAboutAppInfo({ version: appVersion })), { device_info_appversion: appVersion }),
      report(() => this.request(NotifyAboutDeviceInfo({ preferredLanguages, timeZone })), {
        [LANGUAGES]: preferredLanguages.map((language) => language.toLowerCase()).join(','),
        device_info_timezone: timeZone,
      }),
    ])
  }
}
