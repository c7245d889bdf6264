/*
 * Lets one of four states be picked for the project and saves it as a number in a setting. Radio
 * buttons work with text, so the number is text in the draft and turned into a BigInt on saving.
 * Without `isItem`, the shell runs the write through its busy state.
 */
import { useIntl } from 'react-intl'
import { changeSetting, setting } from '../../../app/peers/group'
import { capital } from '../../../app/texts'
import { RadioField } from '../../../ui/kit/components/fields/choices'
import { useDraft } from '../../../ui/kit/components/fields/draft'
import { ProjectSettingsDialogShell, withGroup } from './ProjectSettingsDialogShell'

/**
 * The position is the stored value: "doing" is 1 and "done" is 2. Reordering would change the
 * meaning of what projects have saved, so a new state belongs at the end.
 */
const STATES = ['notStarted', 'doing', 'done', 'canceled'] as const

/** Where the project as a whole stands. */
export default withGroup<'projectStatus'>(function ProjectStatusModal({ group, dialog: { isOpen, onClose } }) {
  const intl = useIntl()
  // A project without the setting starts at "0", the first state.
  const { fields, set, hasChanges } = useDraft<{ status: string }>({ status: setting(group, 'meta-status', '0') })
  return (
    <ProjectSettingsDialogShell
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={hasChanges}
      isSubmitDisabled={!hasChanges}
      titleFormattedMessageId="modals.projectStatus.title"
      save={() => changeSetting(group.id, 'meta-status', BigInt(fields.status))}
    >
      <RadioField
        value={fields.status}
        onChange={(status) => set('status', status ?? '0')}
        options={STATES.map((state, index) => ({
          id: String(index),
          label: capital(intl.formatMessage({ id: `modals.projectStatus.states.${state}` })),
        }))}
      />
    </ProjectSettingsDialogShell>
  )
})
