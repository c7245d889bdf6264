/*
 * Lists a project's custom fields in a dialog whose button opens another dialog for a new field.
 * The frame and that button need no more than `gid`, so they are drawn at once, while the rows
 * wait until `WithGroup` has the group. Edit and delete start from the rows; nothing is kept in
 * local state, so the list follows the group it is given.
 */
import { useIntl } from 'react-intl'
import type { JsGroup } from '../../../api'
import { openModal } from '../../../app/modals'
import { Button } from '../../../ui/kit/components/Button'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { customFields } from '../model'
import { attempt } from '../writes'
import { changeCustomFields } from './custom-fields'
import { EntryRows } from './EntryRows'
import { WithGroup } from './SettingsFrame'

/** Fields of the project's own making. */
export default function CustomFieldsModal({ isOpen, onClose, gid }: DialogProps<'projectCustomFields'>) {
  const intl = useIntl()
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      titleFormattedMessageId="modals.projectCustomFields.title"
      testId="project-custom-fields-modal"
      foot={
        <Button variant="contained" data-testid="add-custom-field" onPress={() => openModal('projectCustomField', { gid })}>
          {intl.formatMessage({ id: 'button.add' })}
        </Button>
      }
    >
      <WithGroup gid={gid}>{(group) => <Fields group={group} />}</WithGroup>
    </ModalFrame>
  )
}

/**
 * A component of its own because it needs the group itself, which `WithGroup` passes in once it is
 * there.
 */
function Fields({ group }: { group: JsGroup }) {
  const intl = useIntl()
  return (
    <EntryRows
      entries={customFields(group).map((field, index) => ({
        id: field.tag ?? `${index}`,
        name: field.title,
        content: (
          <>
            <p className="truncate text-sm text-typo-primary">{field.title}</p>
            <p className="text-typo-secondary text-xs first-letter:uppercase">
              {intl.formatMessage({ id: `form.fieldTypes.${field.type}` })}
            </p>
          </>
        ),
        // The field is named by its position in `customFields(group)`, also where the row's id is
        // the field's tag.
        edit: () => openModal('projectCustomField', { gid: group.id, index }),
        // Fields are compared by their JSON, as the list given to the callback need not hold the
        // same objects as this render. A field that was changed in the meantime no longer matches
        // and is kept.
        remove: () =>
          openModal('confirm', {
            textID: 'modals.confirm.deleteCustomField',
            // Others may have changed the fields while the question stood.
            onConfirm: () =>
              attempt(changeCustomFields(group.id, (fields) => fields.filter((one) => JSON.stringify(one) !== JSON.stringify(field)))),
          }),
      }))}
    />
  )
}
