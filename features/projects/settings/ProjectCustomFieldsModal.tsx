import { useIntl } from 'react-intl'
import { ask, openModal } from '../../../app/modals'
import { nameOf } from '../../../app/texts'
import { customFields } from '../model'
import { attempt } from '../writes'
import { changeCustomFields } from './custom-fields'
import { EntriesModal } from './EntriesModal'
import { withGroup } from './ProjectSettingsDialogShell'

/** Fields of the project's own making. */
export default withGroup<'projectCustomFields'>(function ProjectCustomFieldsModal({ group, dialog: { gid, ...dialog } }) {
  const intl = useIntl()
  const fields = customFields(group)
  const entries = fields.map((field, index) => {
    return {
      id: field.tag ?? `${index}`,
      name: field.title,
      content: (
        <>
          <p className="truncate text-sm text-typo-primary">{field.title}</p>
          <p className="text-typo-secondary text-xs first-letter:uppercase">
            {intl.formatMessage({ id: nameOf('form.fieldTypes', field.type) })}
          </p>
        </>
      ),
      edit: () => openModal('addOrUpdateCustomField', { gid, index }),
      remove: async () =>
        (await ask('modals.confirm.deleteCustomField')) &&
        attempt(
          changeCustomFields(
            gid,
            fields,
            fields.filter((one) => one !== field),
          ),
        ),
    }
  })
  return (
    <EntriesModal
      {...dialog}
      titleFormattedMessageId="modals.projectCustomFields.title"
      testId="project-custom-fields-modal"
      entries={entries}
      add={() => openModal('addOrUpdateCustomField', { gid })}
      addTestId="add-custom-field"
    />
  )
})
