/*
 * Puts the main settings page together from the own user, the brand's languages and the saved
 * preferences. Switches and radio buttons save at once through savePreference; entries open
 * another dialog, start an action that asks first, or call onNotifications to change the page.
 * Mounting reloads the preferences, and what arrives shows through the store. The parts about the
 * person take the user from here, so they share one value.
 */
import { useEffect } from 'react'
import { useIntl } from 'react-intl'
import { loadPreferences, PreferencesStore, savePreference } from '../../../app/account/preferences'
import { getWhitebrandValues } from '../../../app/brand'
import { openModal } from '../../../app/modals'
import { useCurrentUser } from '../../../app/peers/live'
import { reportScreenView } from '../../../app/start/metrics'
import { useStore } from '../../../app/state'
import { RadioField } from '../../kit/components/fields/choices'
import { useIsTouch } from '../../kit/hooks/layout'
import { confirmClearLocalStorage, confirmLogout } from './account-actions'
import { Info } from './Info'
import { LanguageChoice } from './LanguageChoice'
import { ProfileCard } from './ProfileCard'
import { Entry, Section } from './Section'
import { SettingSwitch } from './SettingSwitch'

/**
 * Goes by the user agent, not by touch: a Windows laptop with a touch screen still gets the entry
 * for the keyboard shortcuts, while a phone doesn't.
 */
const isHandheld = () => /Android|iPhone|iPad|iPod|Mobile|Tablet/i.test(navigator.userAgent)

/**
 * The page to go to belongs to the parent; here it is just asked for.
 */
export function SettingsPage({ onNotifications }: { onNotifications: () => void }) {
  const user = useCurrentUser()
  // Another device may have changed them since the start.
  useEffect(loadPreferences, [])
  // Stands below the hooks, which have to run in the same order at each render, with a user or
  // without. So the preferences are loaded either way.
  if (!user) return null
  return (
    <>
      <ProfileCard user={user} />
      <Info user={user} />
      {getWhitebrandValues().enabledLanguages.length > 1 && <LanguageChoice />}
      <ChatSettings onNotifications={onNotifications} />
      <Section titleId="modals.settings.privacyAndSecurity.subheaderTitle">
        <Entry icon="BlockPerson" textId="modals.settings.privacyAndSecurity.blockedUsers" onClick={() => openModal('blockedUsers')} />
        <Entry icon="Sessions" textId="modals.settings.privacyAndSecurity.activeSessions" onClick={() => openModal('activeSessions')} />
        <Entry
          icon="Broom"
          textId="modals.settings.storage.clearLocalStorage"
          testId="settings-clear-cache"
          onClick={() => void confirmClearLocalStorage()}
        />
        <Entry icon="LogOut" textId="menu.signOut" testId="settings-sign-out" onClick={() => void confirmLogout()} />
      </Section>
      <Section>
        <Entry
          icon="Delete"
          isDanger
          textId="modals.settings.privacyAndSecurity.deleteAccount"
          testId="deleteAccount"
          onClick={() => {
            // This opens the dialog and deletes nothing yet. The view is reported on opening,
            // whatever the person decides there.
            openModal('deleteAccount')
            reportScreenView('delete_account')
          }}
        />
      </Section>
    </>
  )
}

/**
 * Holds how messages are typed and how animations behave, and the ways to the notifications and
 * the keyboard shortcuts.
 */
function ChatSettings({ onNotifications }: { onNotifications: () => void }) {
  const intl = useIntl()
  // One boolean stands behind the two radio buttons: true is "sendByEnter", false is
  // "sendByCtrlEnter". On the way back the comparison with "sendByEnter" makes a boolean of the id
  // again.
  const { isSendByEnterEnabled } = useStore(PreferencesStore)
  // Hides the choice and leaves the saved value alone.
  const isTouch = useIsTouch()
  return (
    <Section titleId="modals.settings.chatSetting.subheaderTitle">
      {/* On a touch screen Enter always begins a new line. */}
      {!isTouch && (
        <RadioField
          value={isSendByEnterEnabled ? 'sendByEnter' : 'sendByCtrlEnter'}
          onChange={(value) => savePreference('isSendByEnterEnabled', value === 'sendByEnter')}
          className="-mb-6"
          options={(['sendByEnter', 'sendByCtrlEnter'] as const).map((id) => ({
            id,
            label: intl.formatMessage({ id: `modals.settings.chatSetting.${id}` }),
          }))}
          testId="send-key"
        />
      )}
      <SettingSwitch name="areAnimationsEnabled" textId="modals.settings.animations.areAnimationsEnabled" testId="animations" />
      <SettingSwitch name="isAnimationAutoPlayEnabled" textId="modals.settings.chatSetting.autoplayAnimations" testId="autoplay" />
      <Entry
        icon="Notifications"
        textId="modals.settings.notifications.subheaderTitle"
        testId="settings-notifications"
        hasPage
        onClick={onNotifications}
      />
      {!isHandheld() && <Entry icon="Keyboard" textId="modals.hotkeysHelp.modalTitle" onClick={() => openModal('hotkeysHelp')} />}
    </Section>
  )
}
