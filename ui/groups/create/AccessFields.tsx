/*
 * Shows the choice of who may reach a group and, for a public one, the field for the name in its
 * link. Both values belong to the caller: a change goes up through onChange and comes back as a
 * prop. The only state kept here is whether the text typed last was refused.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { capital } from '../../../app/texts'
import { RadioField } from '../../kit/components/fields/choices'
import { TextField } from '../../kit/components/fields/TextField'
import { type Access, isShortName, linkStart } from './access'

/** Private, internal or public, and for the last the name in the link. */
export function AccessFields({
  access,
  shortName,
  isInNetwork,
  error,
  showError,
  onChange,
}: {
  access: Access
  shortName: string
  isInNetwork: boolean
  /** What the service said to the name. */
  error?: string | null
  showError?: boolean
  /**
   * Carries only the field that changed; the other one is undefined, which doesn't mean that it
   * was emptied.
   */
  onChange: (fields: { access?: Access; shortName?: string }) => void
}) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const [isRefused, setRefused] = useState(false)
  // 'internal' means the members of the network around the group, so it is offered only where
  // there is one.
  const kinds: Access[] = isInNetwork ? ['private', 'internal', 'public'] : ['private', 'public']
  return (
    <>
      <RadioField
        aria-label={text('modals.dialogInfo.dialogManagement.group.typeLabel')}
        value={access}
        onChange={(next) => onChange({ access: next ?? 'private' })}
        options={kinds.map((id) => ({
          id,
          label: text(`modals.createGroup.setGroupType.${id}Group`),
          description: capital(text(`modals.createGroup.setGroupType.${id}GroupDescription`)),
        }))}
        testId="group-access"
      />
      {access === 'public' && (
        <TextField
          aria-label={text('modals.dialogInfo.group.id')}
          value={shortName}
          onChange={(typed) => {
            // Text that cannot be a name isn't handed on. With `abc` as the name, typing `abc-`
            // leaves shortName at `abc` and shows the error until an accepted text is typed. An
            // empty text is accepted, so the field can be cleared.
            setRefused(!isShortName(typed))
            if (isShortName(typed)) onChange({ shortName: typed })
          }}
          isLatin
          autoFocus
          required
          prefix={linkStart()}
          error={isRefused ? text('modals.createGroup.publicIdCreationValidationError') : error}
          showError={showError || isRefused || Boolean(error)}
          maxLength={32}
          testId="dialogManagement-publicLink"
        />
      )}
    </>
  )
}
