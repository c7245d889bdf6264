/*
 * Gives the interface its reads and changes of settings, in two groups. Those of the account go to
 * the settings object that account(modules) yields, with a peer turned into the engine's form on
 * the way. The preferences are written under a key as text: numbers and flags become strings
 * before they are stored, and they are handed back as strings too.
 */
import type { SettingsOperations } from '../../../api'
import { longText } from '../../../api/exact-json'
import { fromJsPeer, long } from '../../plain/from-plain'
import { flag } from '../args'
import type { Core } from '../core'
import { account } from '../request'

export function settingsOperations({ modules }: Core): SettingsOperations {
  const { preferences } = modules
  // Looked up at each call and not once here, so this object can be built without an account, and
  // a later call uses whatever account there is by then.
  const settings = () => account(modules).settings
  return {
    isSoundEffectsEnabled: () => settings().isSoundEffectsEnabled(),
    changeSoundEffectsEnabled: (isEnabled) => settings().changeSoundEffectsEnabled(isEnabled),
    isSendByEnterEnabled: () => settings().isSendByEnterEnabled(),
    changeSendByEnter: (isEnabled) => settings().changeSendByEnter(isEnabled),
    isShowNotificationsTextEnabled: () => settings().isShowNotificationsTextEnabled(),
    changeIsShowNotificationTextEnabled: (isEnabled) => settings().changeIsShowNotificationTextEnabled(isEnabled),
    isAnimationAutoPlayEnabled: () => settings().isAnimationAutoPlayEnabled(),
    changeAnimationAutoPlayEnabled: (isEnabled) => settings().changeAnimationAutoPlayEnabled(isEnabled),
    isNotificationsEnabled: (peer) => settings().isNotificationsEnabled(fromJsPeer(peer)),
    changeNotificationsEnabled: (peer, isEnabled) => settings().changeNotificationsEnabled(fromJsPeer(peer), isEnabled),
    isGroupsNotificationsEnabled: () => settings().isGroupsNotificationsEnabled(),
    changeGroupNotificationsEnabled: (isEnabled) => settings().changeGroupNotificationsEnabled(isEnabled),
    isOnlyMentionNotifications: () => settings().isOnlyMentionNotifications(),
    changeIsOnlyMentionNotifications: (isEnabled) => settings().changeIsOnlyMentionNotifications(isEnabled),
    isJustContactEnabled: () => settings().isJustContactEnabled(),
    changeJustContactEnabled: (isEnabled) => settings().changeJustContactEnabled(isEnabled),
    isHideContactRegisteredEnabled: () => settings().isHideContactRegisteredEnabled(),
    changeHideContactRegisteredEnabled: (isEnabled) => settings().changeHideContactRegisteredEnabled(isEnabled),

    // These stand beside the account: the language is chosen before the login.
    preferencesPutString: (key, value) => preferences.putString(key, value),
    // Null is passed on as null and isn't turned into a number. Anything else must get through
    // long before it is stored as text.
    preferencesPutLong: (key, value) => preferences.putString(key, value === null ? null : longText(long(value))),
    // "TRUE" is stored as "true" and "yes" as "false". Where flag finds no value in a non-null
    // argument, "false" is stored, so null alone passes as null.
    preferencesPutBool: (key, value) => preferences.putString(key, value === null ? null : String(flag(value) ?? false)),
    preferencesGetString: (key) => preferences.getString(key),
    preferencesGetLong: (key) => longText(preferences.getLong(key, 0n)),
    // The answer is text, not a boolean: a caller must compare it with "true", since the string
    // "false" is truthy.
    preferencesGetBool: (key) => (preferences.getBool(key, false) ? 'true' : 'false'),
  }
}
