/*
 * Lets somebody change the settings of a form in a draft and saves them together. The stored
 * settings fill the draft; the switches, the limit and the address write to it field by field, and
 * submitting checks the address before anything is sent. `useSaving` receives the closing callback
 * and runs the save.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { isWebPage } from '../../app/host'
import { useGroup } from '../../app/peers/live'
import { useSaving } from '../../ui/elements/use-saving'
import { SwitchField } from '../../ui/kit/components/fields/choices'
import { useDraft } from '../../ui/kit/components/fields/draft'
import { CountField } from '../../ui/kit/components/fields/NumberField'
import { TextField } from '../../ui/kit/components/fields/TextField'
import { ModalFrame } from '../../ui/kit/components/ModalFrame'
import type { DialogProps } from '../../ui/main/modals/dialog'
import { saveSettings, useFormSettings } from './definition'

/** What members may do with a form. */
export default function FormSettingsModal({ isOpen, onClose, gid }: DialogProps<'formSettings'>) {
  const intl = useIntl()
  const group = useGroup(gid)
  const stored = useFormSettings(group)
  const { fields, set, seen, hasChanges } = useDraft(stored)
  const { isBusy, save } = useSaving(onClose)
  const [isTried, setTried] = useState(false)
  // An empty address is allowed and means that none is set; anything else has to pass as a web
  // page.
  const isWrong = fields.validationUrl !== '' && !isWebPage(fields.validationUrl)
  const submit = () => {
    // Set before the check, so that a refused attempt makes the error under the address visible.
    setTried(true)
    if (isWrong) return
    // The base is what is stored now, overlaid with what the draft reports as seen; the target is
    // the whole draft.
    void save(() => saveSettings(gid, { from: { ...stored, ...seen }, to: fields }))
  }
  // The button depends on changes alone, not on a wrong address: otherwise nobody could press it
  // and learn what is wrong. A cleared limit is kept as 0, and spaces around the address are
  // trimmed as it is typed.
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={hasChanges}
      isSubmitDisabled={!hasChanges}
      width="sm"
      titleFormattedMessageId="modals.formSettings.modalTitle"
      onSubmit={submit}
      submitTextId="button.save"
      isBusy={isBusy}
      testId="form-settings"
    >
      {(['editableByUser', 'deletableByUser', 'disabled'] as const).map((name) => (
        <SwitchField
          key={name}
          labelId={`modals.formSettings.${name}`}
          value={fields[name]}
          onChange={(value) => set(name, value)}
          testId={`form-settings-${name}`}
        />
      ))}
      <CountField
        className="mt-4"
        labelId="modals.formSettings.submissionLimit"
        hint={intl.formatMessage({ id: 'modals.formSettings.submissionLimitDescription' })}
        value={fields.submissionLimit}
        onChange={(value) => set('submissionLimit', value ?? 0)}
        maxDigits={6}
        testId="form-settings-submissionLimit"
      />
      <TextField
        labelId="modals.formSettings.validationUrl"
        type="url"
        placeholder="https://"
        value={fields.validationUrl}
        onChange={(value) => set('validationUrl', value.trim())}
        error={isWrong ? intl.formatMessage({ id: 'yupValidation.url' }) : null}
        showError={isTried}
      />
    </ModalFrame>
  )
}
