import type { FlagArg, LongText, OptionalLong, PeerArg } from '../types'

/** Settings follow the account to other devices; preferences stay on this one, under the storage key "prefs_" and their own. */
export interface SettingsOperations {
  isSoundEffectsEnabled: () => boolean
  changeSoundEffectsEnabled: (isEnabled: boolean) => void
  isSendByEnterEnabled: () => boolean
  changeSendByEnter: (isEnabled: boolean) => void
  /** Notifications show what the message says. */
  isShowNotificationsTextEnabled: () => boolean
  changeIsShowNotificationTextEnabled: (isEnabled: boolean) => void
  isAnimationAutoPlayEnabled: () => boolean
  changeAnimationAutoPlayEnabled: (isEnabled: boolean) => void
  /** Notifications of one conversation. */
  isNotificationsEnabled: (peer: PeerArg) => boolean
  changeNotificationsEnabled: (peer: PeerArg, isEnabled: boolean) => void
  isGroupsNotificationsEnabled: () => boolean
  changeGroupNotificationsEnabled: (isEnabled: boolean) => void
  isOnlyMentionNotifications: () => boolean
  changeIsOnlyMentionNotifications: (isEnabled: boolean) => void
  /** Only contacts may write to the own user. */
  isJustContactEnabled: () => boolean
  changeJustContactEnabled: (isEnabled: boolean) => void
  isHideContactRegisteredEnabled: () => boolean
  changeHideContactRegisteredEnabled: (isEnabled: boolean) => void
  /** Null removes the entry, here and below. */
  preferencesPutString: (key: string, value: string | null) => void
  preferencesPutLong: (key: string, value: OptionalLong) => void
  preferencesPutBool: (key: string, value: FlagArg) => void
  preferencesGetString: (key: string) => string | null
  /** "0" when absent. */
  preferencesGetLong: (key: string) => LongText
  /** A text, and "false" when absent. */
  preferencesGetBool: (key: string) => 'true' | 'false'
}
