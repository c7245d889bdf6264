import { Api } from '../../api'
import { createStore } from '../state'

export interface Preferences {
  isSendByEnterEnabled: boolean
  isSoundEffectsEnabled: boolean
  isGroupsNotificationsEnabled: boolean
  isOnlyMentionNotifications: boolean
  isShowNotificationsTextEnabled: boolean
  isAnimationAutoPlayEnabled: boolean
}

const read = (): Preferences => ({
  isSendByEnterEnabled: Api.isSendByEnterEnabled(),
  isSoundEffectsEnabled: Api.isSoundEffectsEnabled(),
  isGroupsNotificationsEnabled: Api.isGroupsNotificationsEnabled(),
  isOnlyMentionNotifications: Api.isOnlyMentionNotifications(),
  isShowNotificationsTextEnabled: Api.isShowNotificationsTextEnabled(),
  isAnimationAutoPlayEnabled: Api.isAnimationAutoPlayEnabled(),
})

const saving: { [Name in keyof Preferences]: (value: boolean) => void } = {
  isSendByEnterEnabled: (value) => Api.changeSendByEnter(value),
  isSoundEffectsEnabled: (value) => Api.changeSoundEffectsEnabled(value),
  isGroupsNotificationsEnabled: (value) => Api.changeGroupNotificationsEnabled(value),
  isOnlyMentionNotifications: (value) => Api.changeIsOnlyMentionNotifications(value),
  isShowNotificationsTextEnabled: (value) => Api.changeIsShowNotificationTextEnabled(value),
  isAnimationAutoPlayEnabled: (value) => Api.changeAnimationAutoPlayEnabled(value),
}

/** The person's settings, for views that follow them. Elsewhere `Api` tells each one. */
export const PreferencesStore = createStore<Preferences, { type: 'PREFERENCES_SAVE'; preferences: Partial<Preferences> }>({
  initial: {
    isSendByEnterEnabled: true,
    isSoundEffectsEnabled: true,
    isGroupsNotificationsEnabled: true,
    isOnlyMentionNotifications: false,
    isShowNotificationsTextEnabled: true,
    isAnimationAutoPlayEnabled: true,
  },
  reduce: (state, { preferences }) => ({ ...state, ...preferences }),
})

export const loadPreferences = (): void => PreferencesStore.dispatch({ type: 'PREFERENCES_SAVE', preferences: read() })

export function savePreferences(preferences: Partial<Preferences>): void {
  for (const [name, value] of Object.entries(preferences)) saving[name as keyof Preferences](value)
  PreferencesStore.dispatch({ type: 'PREFERENCES_SAVE', preferences })
}
