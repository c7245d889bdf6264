import { useState } from 'react'
import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import { type Preferences, PreferencesStore, savePreferences } from '../../../app/account/preferences'
import { useStore } from '../../../app/state'
import { SwitchField } from '../../kit/components/fields/choices'

const SWITCHES = {
  soundEffects: 'isSoundEffectsEnabled',
  groupNotifications: 'isGroupsNotificationsEnabled',
  onlyMentionNotifications: 'isOnlyMentionNotifications',
  messagePreview: 'isShowNotificationsTextEnabled',
} as const satisfies Record<string, keyof Preferences>

export function SettingsNotificationsPage() {
  const preferences = useStore(PreferencesStore)
  const [isJustContact, setJustContact] = useState(() => Api.isJustContactEnabled())
  const [isShowingJoined, setShowingJoined] = useState(() => !Api.isHideContactRegisteredEnabled())
  return (
    <div className="flex flex-col px-6 pt-3">
      {Object.entries(SWITCHES).map(([name, preference]) => (
        <SwitchField
          key={name}
          labelId={`modals.settings.notifications.${name}`}
          value={preferences[preference]}
          onChange={(value) => savePreferences({ [preference]: value })}
          testId={name}
        />
      ))}
      <SwitchField
        labelId="modals.settings.notifications.isJustContactEnabled"
        value={isJustContact}
        onChange={(value) => {
          setJustContact(value)
          Api.changeJustContactEnabled(value)
        }}
        testId="isJustContactEnabled"
      />
      <ShowJoined
        value={isShowingJoined}
        onChange={(value) => {
          setShowingJoined(value)
          // The setting is named for hiding them, the switch for showing them.
          Api.changeHideContactRegisteredEnabled(!value)
        }}
      />
    </div>
  )
}

function ShowJoined(props: { value: boolean; onChange: (value: boolean) => void }) {
  const intl = useIntl()
  const text = (name: string) => intl.formatMessage({ id: `modals.settings.notifications.${name}` })
  return (
    <SwitchField {...props} label={text('showNewContactMessage')} hint={text('showNewContactMessageHint')} testId="showNewContactMessage" />
  )
}
