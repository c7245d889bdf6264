/*
 * Edits a group's permission switches as a draft and stores them together. The outer component
 * loads the flags and, once they and the group are there, hands them to the form; until then it
 * shows loading or a failure with a retry. What a save returns goes into the query cache, so the
 * cached flags are those the service answered with.
 */
import { useIntl } from 'react-intl'
import type { GroupTypeName, JsGroupAdminSettings } from '../../../api'
import { useGroup } from '../../../app/peers/live'
import { Button } from '../../kit/components/Button'
import { EmptyScreen } from '../../kit/components/EmptyScreen'
import { SwitchField } from '../../kit/components/fields/choices'
import { useDraft } from '../../kit/components/fields/draft'
import { useUnsaved } from '../../kit/hooks/layers'
import { queryClient } from '../../kit/query'
import { flagsIn, permissionsKey, saveFlags, usePermissions } from './permissions'
import { SavePage } from './SavePage'

export function DialogManagementModalPermissionsBody({ gid, onDone }: { gid: number; onDone: () => void }) {
  const intl = useIntl()
  // Another administrator settles them at the same time.
  const { data, isError, refetch } = usePermissions(gid)
  const group = useGroup(gid)
  // Both are needed: the query brings the flags, the group the type that decides which of them are
  // shown.
  if (data && group)
    return (
      <Flags
        type={group.type}
        stored={data}
        onDone={onDone}
        save={async (changes) => void queryClient.setQueryData(permissionsKey(gid), await saveFlags(gid, changes))}
      />
    )
  return (
    <EmptyScreen
      isBusy={!isError}
      text={isError && intl.formatMessage({ id: 'common.simpleError' })}
      action={isError && <Button onPress={() => void refetch()}>{intl.formatMessage({ id: 'button.retry' })}</Button>}
    />
  )
}

/**
 * A component of its own, so that the draft is first made when the stored flags exist; hooks can't
 * wait for a condition inside the parent.
 */
function Flags({
  type,
  stored,
  save,
  onDone,
}: {
  type: GroupTypeName
  stored: JsGroupAdminSettings
  /**
   * Takes a part of the settings: the form passes the changes of its draft, not all its fields.
   */
  save: (changes: Partial<JsGroupAdminSettings>) => Promise<void>
  onDone: () => void
}) {
  const intl = useIntl()
  // The fields feed the switches, while changes is what a save sends.
  const { fields, set, changes, hasChanges } = useDraft(stored)
  useUnsaved(hasChanges)
  // The type of the group picks the switches and their order. The hint about hidden messages
  // follows the draft: it appears as soon as showMessagesToMembers is switched off, before
  // anything is saved, and goes when it is switched on again.
  return (
    <SavePage save={() => save(changes)} onDone={onDone} isDisabled={!hasChanges} failureId="common.simpleError">
      {flagsIn(type).map((flag) => (
        <SwitchField
          key={flag}
          labelId={`permissions.${flag}`}
          hint={
            flag === 'showMessagesToMembers' && !fields[flag] ? intl.formatMessage({ id: 'permissions.messagesStayHidden' }) : undefined
          }
          value={fields[flag]}
          onChange={(value) => set(flag, value)}
          testId={`permission-${flag}`}
        />
      ))}
    </SavePage>
  )
}
