import { useQuery } from '@tanstack/react-query'
import { useIntl } from 'react-intl'
import { Api, type JsGroupAdminSettings } from '../../../api'
import { UpdateHeaderKey } from '../../../api/headers'
import { Button } from '../../kit/components/Button'
import { EmptyScreen } from '../../kit/components/EmptyScreen'
import { SwitchField } from '../../kit/components/fields/choices'
import { useDraft } from '../../kit/components/fields/draft'
import { useUnsaved } from '../../kit/hooks/layers'
import { useUpdates } from '../../kit/hooks/updates'
import { queryClient } from '../../kit/query'
import { SavePage } from './SavePage'

const FLAGS = [
  'showAdminsToMembers',
  'canMembersInvite',
  'canMembersEditGroupInfo',
  'canAdminsEditGroupInfo',
  'showJoinLeaveMessages',
  'showMessagesToMembers',
  'showMembersToMembers',
  'makeMembersGuestAtJoin',
  'stopMembersSendMessage',
  'stopMembersSendFile',
] as const satisfies readonly (keyof JsGroupAdminSettings)[]

const MOST_ROUNDS = 3

/**
 * The service takes all flags together, so another administrator who saves in the same moment may undo the own ones. Whoever finds that
 * writes them again, beside the other's.
 */
async function saveFlags(gid: number, changes: Partial<JsGroupAdminSettings>): Promise<JsGroupAdminSettings> {
  let flags = await Api.loadGroupPermission(gid)
  const isMissing = () => FLAGS.some((flag) => changes[flag] !== undefined && changes[flag] !== flags[flag])
  for (let round = 0; round < MOST_ROUNDS && isMissing(); round++) {
    await Api.saveGroupPermissions(gid, { ...flags, ...changes })
    flags = await Api.loadGroupPermission(gid)
  }
  if (isMissing()) throw new Error('Somebody else keeps settling the same permissions')
  return flags
}

export function DialogManagementModalPermissionsBody({ gid, onDone }: { gid: number; onDone: () => void }) {
  const intl = useIntl()
  const queryKey = ['GROUP_PERMISSION', gid]
  const { data, isError, refetch } = useQuery({ queryKey, queryFn: () => Api.loadGroupPermission(gid), staleTime: 0 })
  // Another administrator settles them at the same time.
  useUpdates({ [UpdateHeaderKey.GROUP_PERMISSIONS_CHANGED]: ({ groupId }) => groupId === gid && void refetch() })
  if (data)
    return (
      <Flags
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
  stored,
  save,
  onDone,
}: {
  stored: JsGroupAdminSettings
  save: (changes: Partial<JsGroupAdminSettings>) => Promise<void>
  onDone: () => void
}) {
  const { fields, set, changes, hasChanges } = useDraft(stored)
  useUnsaved(hasChanges)
  return (
    <SavePage save={() => save(changes)} onDone={onDone} isDisabled={!hasChanges} failureId="common.simpleError">
      {FLAGS.map((flag) => (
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
