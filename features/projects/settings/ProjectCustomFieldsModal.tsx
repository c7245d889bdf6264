/*
 * Lists a project's custom fields and lets them be added, edited and deleted, with `EntriesModal`
 * drawing the rows. The fields come from the group, so the rows need not wait for the tasks. The
 * whole project is read to tell, before a deletion, how many tasks have an answer. Its loading
 * therefore counts only while there are fields; without any, the empty screen is final at once.
 */
import { useIntl } from 'react-intl'
import { asRead } from '../../../api/direction'
import { ask, openModal } from '../../../app/modals'
import { capital, nameOf } from '../../../app/texts'
import { cx } from '../../../ui/kit/components/cx'
import { cutOff } from '../../../ui/kit/text/cut-off'
import { customFields, readCustomValues } from '../model'
import { useWholeProject } from '../use-project'
import { attempt } from '../writes'
import { changeCustomFields, idOf } from './custom-fields'
import { EntriesModal } from './EntriesModal'
import { withGroup } from './ProjectSettingsDialogShell'

/** Fields of the project's own making. */
export default withGroup<'projectCustomFields'>(function ProjectCustomFieldsModal({ group, dialog: { gid, ...dialog } }) {
  const intl = useIntl()
  const fields = customFields(group)
  const { project, isLoading } = useWholeProject(group)
  const entries = fields.map((field) => {
    // Worked out from the field and its list together; the same id is the row's key and the
    // `fieldId` for the edit dialog.
    const id = idOf(field, fields)
    return {
      id,
      name: field.title,
      content: (
        <>
          <bdi className={cx(cutOff(field.title), 'block text-sm text-typo-primary')}>{asRead(field.title)}</bdi>
          <p className="text-typo-secondary text-xs">{capital(intl.formatMessage({ id: nameOf('form.fieldTypes', field.type) }))}</p>
        </>
      ),
      edit: () => openModal('addOrUpdateCustomField', { gid, fieldId: id }),
      async remove() {
        const { tag } = field
        // Counts tasks with a truthy value under the field's tag. A field without a tag counts 0.
        const answered = tag ? (project?.tasks ?? []).filter(({ customFields }) => readCustomValues(customFields)[tag]).length : 0
        if (!(await ask('modals.confirm.deleteCustomField', { what: field.title, effects: [['answersToField', answered]] }))) return
        // Comparing by identity works because `field` comes from this very array.
        const others = fields.filter((one) => one !== field)
        // Both lists are passed, the one this render saw and the one wanted, and not just the
        // result.
        attempt(changeCustomFields(gid, fields, others))
      },
    }
  })
  return (
    <EntriesModal
      {...dialog}
      titleFormattedMessageId="modals.projectCustomFields.title"
      testId="project-custom-fields-modal"
      entries={entries}
      isLoading={isLoading && fields.length > 0}
      add={() => openModal('addOrUpdateCustomField', { gid })}
      addTestId="add-custom-field"
    />
  )
})
