import { Api } from '../../api'
import { lasting } from '../../api/lasting'
import { createValue } from '../state'
import { readStored, writeStored } from '../storage/local'

const ANIMATIONS = lasting('device', 'animations_enabled')

interface Setting {
  read(): boolean
  save(value: boolean): void
  /** Until the engine can tell. */
  initial: boolean
}

const setting = (read: () => boolean, save: (value: boolean) => void, initial: boolean): Setting => ({ read, save, initial })

/** The person's settings, a row each. What is saved through `Api` holds on all devices. */
const settings = {
  isSendByEnterEnabled: setting(Api.isSendByEnterEnabled, Api.changeSendByEnter, true),
  isSoundEffectsEnabled: setting(Api.isSoundEffectsEnabled, Api.changeSoundEffectsEnabled, true),
  isGroupsNotificationsEnabled: setting(Api.isGroupsNotificationsEnabled, Api.changeGroupNotificationsEnabled, true),
  isOnlyMentionNotifications: setting(Api.isOnlyMentionNotifications, Api.changeIsOnlyMentionNotifications, false),
  isShowNotificationsTextEnabled: setting(Api.isShowNotificationsTextEnabled, Api.changeIsShowNotificationTextEnabled, true),
  isAnimationAutoPlayEnabled: setting(Api.isAnimationAutoPlayEnabled, Api.changeAnimationAutoPlayEnabled, true),
  isJustContactEnabled: setting(Api.isJustContactEnabled, Api.changeJustContactEnabled, false),
  /** Whether the list tells of contacts who have joined. The engine asks the other way round. */
  isShowingJoinedContacts: setting(
    () => !Api.isHideContactRegisteredEnabled(),
    (value) => Api.changeHideContactRegisteredEnabled(!value),
    true,
  ),
  /** Of this device. A small script reads it before the page draws anything, so entry and mark keep their names. */
  areAnimationsEnabled: setting(
    () => readStored(ANIMATIONS) !== 'false',
    (value) => {
      writeStored(ANIMATIONS, String(value))
      if (value) delete document.documentElement.dataset.still
      else document.documentElement.dataset.still = ''
    },
    true,
  ),
}

export type Preferences = Readonly<Record<keyof typeof settings, boolean>>

const each = (value: (one: Setting) => boolean) =>
  Object.fromEntries(Object.entries(settings).map(([name, one]) => [name, value(one)])) as Preferences

/** For views that follow the settings. */
export const PreferencesStore = createValue(each(({ initial }) => initial))

export const loadPreferences = (): void => PreferencesStore.set(each(({ read }) => read()))

export function savePreference(name: keyof Preferences, value: boolean): void {
  settings[name].save(value)
  PreferencesStore.set({ ...PreferencesStore.getState(), [name]: value })
}
