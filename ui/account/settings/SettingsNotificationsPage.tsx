import { SettingSwitch } from './SettingSwitch'

const TEXTS = 'modals.settings.notifications.'

export const SettingsNotificationsPage = () => (
  <div className="flex flex-col px-6 pt-3">
    <SettingSwitch name="isSoundEffectsEnabled" textId={`${TEXTS}soundEffects`} testId="soundEffects" />
    <SettingSwitch name="isGroupsNotificationsEnabled" textId={`${TEXTS}groupNotifications`} testId="groupNotifications" />
    <SettingSwitch name="isOnlyMentionNotifications" textId={`${TEXTS}onlyMentionNotifications`} testId="onlyMentionNotifications" />
    <SettingSwitch name="isShowNotificationsTextEnabled" textId={`${TEXTS}messagePreview`} testId="messagePreview" />
    <SettingSwitch name="isJustContactEnabled" textId={`${TEXTS}isJustContactEnabled`} testId="isJustContactEnabled" />
    <SettingSwitch
      name="isShowingJoinedContacts"
      textId={`${TEXTS}showNewContactMessage`}
      hintId={`${TEXTS}showNewContactMessageHint`}
      testId="showNewContactMessage"
    />
  </div>
)
