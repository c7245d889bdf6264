import { useQuery } from '@tanstack/react-query'
import { useIntl } from 'react-intl'
import { Api, type GroupTypeName, type JsGroupAdminSettings } from '../../../api'
import { UpdateHeaderKey } from '../../../api/headers'
import { useGroup } from '../../../app/peers/live'
import { Button } from '../../kit/components/Button'
import { EmptyScreen } from '../../kit/components/EmptyScreen'
import { SwitchField } from '../../kit/components/fields/choices'
import { useDraft } from '../../kit/components/fields/draft'
import { useUnsaved } from '../../kit/hooks/layers'
import { useUpdates } from '../../kit/hooks/updates'
import { queryClient } from '../../kit/query'
import { flagsIn, saveFlags } from './permissions'
import { SavePage } from './SavePage'

export function DialogManagementModalPermissionsBody({ gid, onDone }: { gid: number; onDone: () => void }) {
  const intl = useIntl()
  const queryKey = ['GROUP_PERMISSION', gid]
  const { data, isError, refetch } = useQuery({ queryKey, queryFn: () => Api.loadGroupPermission(gid), staleTime: 0 })
  // Another administrator settles them at the same time.
  useUpdates({ [UpdateHeaderKey.GROUP_PERMISSIONS_CHANGED]: ({ groupId }) => groupId === gid && void refetch() })
  const group = useGroup(gid)
  if (data && group)
    return (
      <Flags
        type={group.type}
        stored={data}
        onDone={onDone}
        save={async (changes) => void queryClient.setQueryData(queryKey, await saveFlags(gid, changes))}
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

function Flags({
  type,
  stored,
  save,
  onDone,
}: {
  type: GroupTypeName
  stored: JsGroupAdminSettings
  save: (changes: Partial<JsGroupAdminSettings>) => Promise<void>
  onDone: () => void
}) {
  const { fields, set, changes, hasChanges } = useDraft(stored)
  useUnsaved(hasChanges)
  return (
    <SavePage save={() => save(changes)} onDone={onDone} isDisabled={!hasChanges} failureId="common.simpleError">
      {flagsIn(type).map((flag) => (
        <SwitchField
          key={flag}
          labelId={`permissions.${flag}`}
          value={fields[flag]}
          onChange={(value) => set(flag, value)}
          testId={`permission-${flag}`}
        />
      ))}
    </SavePage>
  )
}
