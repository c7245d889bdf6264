/*
 * Lists the switches for notifications, with a hint above them for as long as the browser hasn't
 * granted permission. Each switch saves on its own; the hint neither asks for permission nor
 * disables a switch.
 */
import { useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { SettingSwitch } from './SettingSwitch'

const TEXTS = 'modals.settings.notifications.'

export const SettingsNotificationsPage = () => (
  <div className="flex flex-col px-6 pt-3">
    <BlockedHint />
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

/** Browsers on iPhones have none for pages. */
const hasNotifications = () => typeof Notification !== 'undefined'
/**
 * The order matters: where the browser has no Notification, reading its permission would throw.
 */
const areAllowed = () => hasNotifications() && Notification.permission === 'granted'

/** Without the browser's leave the switches below change nothing. */
function BlockedHint() {
  const intl = useIntl()
  // Read at the first render, so someone who has given permission doesn't see the hint flash up.
  const [isAllowed, setAllowed] = useState(areAllowed)
  // It is given beside the address, and the keyboard comes back from there.
  useEffect(() => {
    // The permission can also have been withdrawn, so this may bring the hint back.
    const look = () => setAllowed(areAllowed())
    window.addEventListener('focus', look)
    return () => window.removeEventListener('focus', look)
  }, [])
  // It stays for "default" as well as "denied", and where Notification is missing. The sentence on
  // how to allow it is added just where the browser has Notification and the page is a secure
  // context.
  if (isAllowed) return null
  return (
    <p
      className="mb-2 rounded-lg bg-background-backgroundLight px-3 py-2 text-sm text-typo-primary leading-6"
      data-testid="notifications-blocked"
    >
      {intl.formatMessage({ id: `${TEXTS}areBlocked` })}{' '}
      {hasNotifications() && window.isSecureContext && intl.formatMessage({ id: `${TEXTS}canBeAllowed` })}
    </p>
  )
}
