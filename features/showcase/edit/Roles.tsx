/*
 * Shows a row of two checkboxes for each role, one for seeing and one for editing. The parent owns
 * both id lists; a press runs them through `toggleRole` and reports the resulting value.
 */
import { useIntl } from 'react-intl'
import { capital } from '../../../app/texts'
import { CheckboxField } from '../../../ui/kit/components/fields/choices'
import { type ShowcaseRole, toggleRole } from '../rules'

/**
 * Both lists travel together, because `toggleRole` takes the whole value and not just the list
 * that was pressed.
 */
interface RoleIds {
  role_ids: readonly string[]
  edit_role_ids: readonly string[]
}

/** Which roles see an item, and which look after it. */
export function Roles({
  roles,
  value,
  onChange,
}: {
  roles: readonly Pick<ShowcaseRole, 'id' | 'name'>[]
  value: RoleIds
  onChange: (value: RoleIds) => void
}) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  // `field` decides whether the box is ticked and `right` what a press toggles, so the two must
  // name the same list: 'see' with `role_ids`, 'edit' with `edit_role_ids`.
  const box = (id: string, right: 'see' | 'edit', field: keyof RoleIds, label: string) => (
    <CheckboxField value={value[field].includes(id)} onChange={() => onChange(toggleRole(value, id, right))} label={label} />
  )
  return (
    <fieldset className="flex flex-col gap-1 rounded-xl border border-dividerBorder px-4 py-2">
      <legend className="px-1 text-typo-secondary text-xs">{capital(text('modals.showcaseEditImageItem.selectRoles'))}</legend>
      {roles.map(({ id, name }) => (
        <div key={id} className="flex items-center gap-5">
          {box(id, 'see', 'role_ids', name)}
          <span className="flex-1" />
          {box(id, 'edit', 'edit_role_ids', text('common.edit'))}
        </div>
      ))}
    </fieldset>
  )
}
