/*
 * Binds a switch to one entry of PreferencesStore: the value is read from there and a change goes
 * to savePreference, with no copy kept here.
 */
import { useIntl } from 'react-intl'
import { type Preferences, PreferencesStore, savePreference } from '../../../app/account/preferences'
import { useSelected } from '../../../app/state'
import { SwitchField } from '../../kit/components/fields/choices'

/** The switch of one setting. */
export function SettingSwitch({
  name,
  textId,
  hintId,
  testId,
}: {
  name: keyof Preferences
  textId: string
  hintId?: string
  testId: string
}) {
  const intl = useIntl()
  // Selects this one setting instead of the whole store.
  const value = useSelected(PreferencesStore, (preferences) => preferences[name])
  return (
    <SwitchField
      labelId={textId}
      {...(hintId && { hint: intl.formatMessage({ id: hintId }) })}
      value={value}
      onChange={(next) => savePreference(name, next)}
      testId={testId}
    />
  )
}
