/*
 * Reads and changes settings, which are stored as text in the preferences under a common prefix. A
 * change made here goes through `changeSetting`, which hands it to `SettingsSync` and stores it.
 * Values from the service come in through `applyUpdate` or the first load and end in `take`, which
 * stores them without sending them back. Both ways post `settings_changed` only if a value really
 * differs.
 */
import { lasting } from '../../../api/lasting'
import { type Peer, peerKey } from '../../model/peer'
import { CoreModule } from '../container/core-module'
import type { Modules } from '../container/modules'
import type { Update } from '../container/update'
import { SettingsSync } from './settings-sync'

const stored = (key: string) => `app.settings.${key}`

/** Drafts are kept among the settings, too, but never leave this device. */
const DRAFTS = ['drafts_', 'drafts2_']
// Registered with the prefix, as the keys are stored. `changeSetting` compares `DRAFTS` with the
// bare key instead.
for (const start of DRAFTS) lasting('account', stored(start))

/** What the user prefers: some of it for one kind of device, some for the whole account. All of it follows the account. */
export class SettingsModule extends CoreModule {
  private readonly sync: SettingsSync
  private readonly isPhone: boolean
  private readonly keys: Readonly<Record<'tones' | 'sendByEnter' | 'showText' | 'autoPlay', string>>

  constructor(modules: Modules) {
    super(modules)
    const { appCategory, deviceCategory } = modules.configuration
    // The same words as in the table `isNotificationWanted` uses. They have to agree, or the two
    // would read different keys for one device.
    const category = deviceCategory === 'UNKNOWN' ? 'generic' : deviceCategory.toLowerCase()
    // No dot stands between the two parts: ANDROID and MOBILE give
    // `app.androidmobile.tones_enabled`. Another spelling would lose the values already stored.
    const device = `app.${appCategory.toLowerCase()}${category}`
    this.isPhone = appCategory === 'ANDROID' || appCategory === 'IOS'
    this.keys = {
      tones: `${device}.tones_enabled`,
      sendByEnter: `${device}.send_by_enter`,
      showText: `category.${category}.notification.show_text`,
      autoPlay: `category.${category}.auto_play.enabled`,
    }
    this.sync = new SettingsSync(modules, (parameters) => this.take(parameters))
  }

  override run(): void {
    // What was still pending must be read before the first load, which passes over pending keys;
    // `start` sees to that order.
    this.sync.start()
  }

  isSoundEffectsEnabled = () => this.getBool(this.keys.tones, true)
  changeSoundEffectsEnabled = (value: boolean) => this.changeBool(this.keys.tones, value)
  /**
   * The one default that depends on the client: off on Android and iOS, on elsewhere, until the
   * user chooses.
   */
  isSendByEnterEnabled = () => this.getBool(this.keys.sendByEnter, !this.isPhone)
  changeSendByEnter = (value: boolean) => this.changeBool(this.keys.sendByEnter, value)
  isShowNotificationsTextEnabled = () => this.getBool(this.keys.showText, true)
  changeIsShowNotificationTextEnabled = (value: boolean) => this.changeBool(this.keys.showText, value)
  isAnimationAutoPlayEnabled = () => this.getBool(this.keys.autoPlay, true)
  changeAnimationAutoPlayEnabled = (value: boolean) => this.changeBool(this.keys.autoPlay, value)
  isGroupsNotificationsEnabled = () => this.getBool('account.notifications.group.enabled', true)
  changeGroupNotificationsEnabled = (value: boolean) => this.changeBool('account.notifications.group.enabled', value)
  isOnlyMentionNotifications = () => this.getBool('account.notifications.group.mentions', false)
  changeIsOnlyMentionNotifications = (value: boolean) => this.changeBool('account.notifications.group.mentions', value)
  /** Only contacts may write to the own user. */
  isJustContactEnabled = () => this.getBool('account.chat.just_contacts.enabled', false)
  changeJustContactEnabled = (value: boolean) => this.changeBool('account.chat.just_contacts.enabled', value)
  isHideContactRegisteredEnabled = () => this.getBool('account.chat.hide_contact_registered.enabled', false)
  changeHideContactRegisteredEnabled = (value: boolean) => this.changeBool('account.chat.hide_contact_registered.enabled', value)
  /**
   * On unless switched off for this conversation. Throws for peers that are neither private nor a
   * group, as `chatKey` does.
   */
  isNotificationsEnabled = (peer: Peer) => this.getBool(chatKey(peer), true)
  changeNotificationsEnabled = (peer: Peer, value: boolean) => this.changeBool(chatKey(peer), value)
  getPinnedDialogsRawJson = () => this.getString('account.dialogs.pinned_dialogs.raw_json')
  setPinnedDialogsRawJson = (value: string | null) => this.changeSetting('account.dialogs.pinned_dialogs.raw_json', value)

  getString(key: string): string | null {
    return this.modules.preferences.getString(stored(key))
  }

  /** Anything but "true" and "false" reads as missing. */
  getBool(key: string, missing: boolean): boolean {
    const text = this.getString(key)
    // With `missing` true, null and "TRUE" both give true and only "false" gives false. With
    // `missing` false, only "true" gives true.
    return text === 'true' || (text !== 'false' && missing)
  }

  changeBool(key: string, value: boolean): void {
    this.changeSetting(key, String(value))
  }

  /** Null removes the setting. */
  changeSetting(key: string, value: string | null): void {
    // Setting the value it already has does nothing: no request, no write, no event. This also
    // ends the loop if a listener to `settings_changed` writes the same value again.
    if (this.getString(key) === value) return
    if (!DRAFTS.some((start) => key.startsWith(start))) this.sync.send(key, value)
    this.modules.preferences.putString(stored(key), value)
    this.modules.events.post({ type: 'settings_changed' })
  }

  /**
   * Null means that the update isn't one for settings; a promise means that it was dealt with,
   * even if the value was ignored.
   */
  override applyUpdate(update: Update): Promise<unknown> | null {
    if (update.$ !== 'ParameterChanged') return null
    // Not a mere question: if a change of this key is pending but not on its way, the call
    // discards it, and the service's value is taken below. While one is on its way, the service's
    // value is ignored.
    if (this.sync.isOutdated(update.key)) return Promise.resolve()
    this.take([{ key: update.key, value: update.value ?? null }])
    return Promise.resolve()
  }

  private take(parameters: readonly { readonly key: string; readonly value: string | null }[]): void {
    // Compared before anything is written, so that a whole batch posts one event, and a batch
    // without news posts none.
    const changed = parameters.filter(({ key, value }) => this.getString(key) !== value)
    for (const { key, value } of changed) this.modules.preferences.putString(stored(key), value)
    if (changed.length > 0) this.modules.events.post({ type: 'settings_changed' })
  }
}

function chatKey(peer: Peer): string {
  if (peer.peerType !== 'PRIVATE' && peer.peerType !== 'GROUP') throw new Error('Unsupported peer')
  // Always `generic`, whatever the device, so muting a conversation holds for the whole account.
  return `category.generic.notification.chat.${peerKey(peer)}.enabled`
}
