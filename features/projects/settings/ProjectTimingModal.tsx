/*
 * Edits the first and last day of a project in one draft and writes the days that changed. The
 * draft's keys are the names of the settings, so its changes can be written without a table
 * between them.
 */
import type { JsGroup } from '../../../api'
import { changeSetting, setting } from '../../../app/peers/group'
import { useDraft } from '../../../ui/kit/components/fields/draft'
import { DayField } from '../DayField'
import { ProjectSettingsDialogShell, withGroup } from './ProjectSettingsDialogShell'

/**
 * 0 and an absent setting both become null, the form in which a day field is left open.
 */
const dateOf = (group: JsGroup, key: string): number | null => setting(group, key, 0) || null

/** When the project begins and ends. */
export default withGroup<'projectTiming'>(function ProjectTimingModal({ group, dialog: { isOpen, onClose } }) {
  const { fields, set, changes, hasChanges } = useDraft({
    'meta-start-date': dateOf(group, 'meta-start-date'),
    'meta-due-date': dateOf(group, 'meta-due-date'),
  })
  // Moving just the due date makes one call; clearing it sends null. BigInt throws on fractions,
  // so a day must be a whole number. Both writes run side by side, and if one fails the other is
  // not taken back.
  const save = () => Promise.all(Object.entries(changes).map(([key, time]) => changeSetting(group.id, key, time ? BigInt(time) : null)))
  return (
    <ProjectSettingsDialogShell
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={hasChanges}
      isSubmitDisabled={!hasChanges}
      titleFormattedMessageId="modals.projectTiming.title"
      save={save}
    >
      <DayField
        labelId="modals.projectTiming.startDate"
        value={fields['meta-start-date']}
        onChange={(time) => set('meta-start-date', time)}
        autoFocus
      />
      <DayField labelId="modals.projectTiming.dueDate" value={fields['meta-due-date']} onChange={(time) => set('meta-due-date', time)} />
    </ProjectSettingsDialogShell>
  )
})
