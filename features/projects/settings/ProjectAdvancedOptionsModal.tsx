/*
 * Lets a project's task fields and its members' rights be settled in one draft. `stored` turns the
 * group into the draft's first values, the boxes change it through `set` and `toggleField`, and
 * `save` writes what differs. Rights are single settings, while the fields share one stored text
 * that is amended by way of `SPECIAL_FIELDS`. The order in `save` matters: the single settings are
 * awaited before the fields are touched.
 */
import { useIntl } from 'react-intl'
import type { JsGroup } from '../../../api'
import { idsOf } from '../../../app/features/fields'
import { amendSetting, type Whole } from '../../../app/features/settings'
import { openModal } from '../../../app/modals'
import { allows, changeSetting } from '../../../app/peers/group'
import { capital } from '../../../app/texts'
import { Button } from '../../../ui/kit/components/Button'
import { CheckboxField } from '../../../ui/kit/components/fields/choices'
import { useDraft } from '../../../ui/kit/components/fields/draft'
import { Select } from '../../../ui/kit/components/fields/Select'
import { type ProjectSpecialField, specialFields, writeSpecialFields } from '../model'
import { ProjectSettingsDialogShell, withGroup } from './ProjectSettingsDialogShell'

const TEXTS = 'modals.projectAdvancedOptions.'

/** Which fields tasks have, in the order of the task's form. */
const FIELDS: readonly (readonly [ProjectSpecialField, string])[] = [
  ['statusShow', 'statusShow'],
  ['taskListShow', 'taskListShow'],
  ['taskNum', 'taskNum'],
  ['progress', 'progress'],
  ['checklist', 'checklist'],
  ['startDate', 'startDate'],
  ['dueDate', 'dueDate'],
  ['relationship', 'taskRelationships'],
  ['weight', 'weight'],
  ['budget', 'budget'],
  ['estimatedTime', 'estimatedTime'],
  ['spentTime', 'spentTime'],
  ['supervision', 'supervision'],
]

/** What members may do. `isOff`: the box forbids what the setting allows. */
const RIGHTS = [
  { key: 'meta-project-member-can-create-task', textId: 'taskCreationPermission', isOff: true },
  { key: 'meta-project-member-can-reorder-task', textId: 'dragPermission', isOff: true },
  { key: 'meta-project-guest-can-send-message', textId: 'commentPermission', isOff: true },
  { key: 'meta-project-member-can-change-status', textId: 'statusChangePermission', isOff: false },
] as const

/**
 * `specialFields` and `writeSpecialFields` expect a group, so a bare stored text is wrapped in
 * just the part that holds it. An absent text becomes null.
 */
const groupWith = (text: string | undefined) => ({ ext: { 'meta-special-fields': text ?? null } })
/**
 * Tells `amendSetting` how to get from the stored text to a list of fields and back. The text as
 * stored is passed to `write` too, beside the new fields.
 */
const SPECIAL_FIELDS: Whole<readonly ProjectSpecialField[]> = {
  key: 'meta-special-fields',
  field: idsOf((stored) => stored as ProjectSpecialField),
  read: (stored) => [...specialFields(groupWith(stored))],
  write: (fields, stored) => writeSpecialFields(groupWith(stored), new Set(fields)),
}

/**
 * The keys come from `RIGHTS`, which is why that table is `as const`: a row added there extends
 * this type, the draft and the boxes together.
 */
type Settings = Record<(typeof RIGHTS)[number]['key'], boolean> & { fields: readonly ProjectSpecialField[] }

/**
 * The fields are sorted here as in `toggleField`, so the same choice gives the same array whatever
 * order it was made in. Ticking a box and unticking it again thus leads back to the first list.
 */
const stored = (group: JsGroup): Settings => ({
  ...(Object.fromEntries(RIGHTS.map(({ key }) => [key, allows(group, key)])) as Omit<Settings, 'fields'>),
  fields: [...specialFields(group)].sort(),
})

/**
 * Switches one field and keeps the rule that `relationship` stands only with both dates. Switching
 * it on from an empty list gives dueDate, relationship, startDate; switching dueDate off after
 * that leaves startDate alone. The given array is not changed.
 */
export function toggleField(fields: readonly ProjectSpecialField[], field: ProjectSpecialField): ProjectSpecialField[] {
  const next = new Set(fields)
  // `delete` answers whether the field was there, so this one call both tests and removes.
  if (next.delete(field)) {
    // Without both dates there is nothing that could follow from another task.
    if (field === 'startDate' || field === 'dueDate') next.delete('relationship')
  } else {
    next.add(field)
    // Adding to a set is harmless where a date is already chosen.
    if (field === 'relationship') next.add('startDate').add('dueDate')
  }
  return [...next].sort()
}

/** Which fields the project's tasks have, and what its members may do. */
export default withGroup<'projectAdvancedOptions'>(function ProjectAdvancedOptionsModal({ group, dialog: { isOpen, onClose } }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id: TEXTS + id })
  // Rights are kept as the settings' own values, not as ticks. Where `isOff` is true, an allowed
  // right shows an empty box, and ticking it stores false.
  const { fields: settings, set, changes, seen, hasChanges } = useDraft(stored(group))
  const chosen = settings.fields
  const save = async () => {
    // `fields` is undefined unless the choice of fields changed; then neither the relationship
    // setting nor the list of fields is written. With just "weight" ticked, the relationship
    // setting is written along with its present state.
    const { fields, ...rights } = changes
    // The fields come last: where the page goes in between, this dialog is open again and has them still to save.
    const others = { ...rights, ...(fields && { 'meta-task-relationships': fields.includes('relationship') }) }
    // These go out side by side. If one fails, the await throws and the fields below are not
    // written.
    await Promise.all(Object.entries(others).map(([key, value]) => changeSetting(group.id, key, value)))
    // Passes the step from the list the draft began with to the chosen one, rather than the new
    // list alone.
    if (fields) await amendSetting(group.id, SPECIAL_FIELDS, [{ from: seen.fields ?? [], to: fields }])
  }
  return (
    <ProjectSettingsDialogShell
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={hasChanges}
      isSubmitDisabled={!hasChanges}
      titleFormattedMessageId={`${TEXTS}title`}
      save={save}
      testId="project-advanced-options"
    >
      <div className="grid grid-cols-1 gap-x-4 tablet:grid-cols-2">
        {FIELDS.map(([field, textId]) => (
          <CheckboxField
            key={field}
            label={text(textId)}
            value={chosen.includes(field)}
            onChange={() => set('fields', toggleField(chosen, field))}
            testId={`project-field-${field}`}
          />
        ))}
      </div>
      {(chosen.includes('progress') || chosen.includes('preferedPercent')) && (
        <Select
          className="mt-3"
          label={text('changeTaskProgressDependOn')}
          value={chosen.includes('preferedPercent') ? 'percent' : 'checklist'}
          onChange={(by) => {
            // The field is toggled, not set, so picking the current answer again must do nothing:
            // "checklist" while `preferedPercent` is absent compares false with false and stops
            // here.
            if (by && (by === 'percent') !== chosen.includes('preferedPercent')) set('fields', toggleField(chosen, 'preferedPercent'))
          }}
          options={[
            { id: 'checklist', label: capital(text('checkListField')) },
            { id: 'percent', label: capital(text('percentProgressField').trim()) },
          ]}
        />
      )}
      <Button
        variant="outlined"
        size="small"
        className="my-3 self-start"
        data-testid="project-custom-fields"
        onPress={() => openModal('projectCustomFields', { gid: group.id })}
      >
        {text('customFields')}
      </Button>
      <div className="border-dividerBorder border-t pt-2">
        {RIGHTS.map(({ key, textId, isOff }) => (
          <CheckboxField key={key} label={text(textId)} value={settings[key] !== isOff} onChange={(isOn) => set(key, isOn !== isOff)} />
        ))}
      </div>
    </ProjectSettingsDialogShell>
  )
})
