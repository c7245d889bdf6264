import { useQuery } from '@tanstack/react-query'
import { Api, type GroupTypeName, type JsGroupAdminSettings } from '../../../api'
import { UpdateHeaderKey } from '../../../api/headers'
import { useUpdates } from '../../kit/hooks/updates'

export const FLAGS = [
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

type Flags = JsGroupAdminSettings

/** What members may do in a group, as its administrators settle it. */
export function usePermissions(gid: number) {
  const permissions = useQuery({ queryKey: permissionsKey(gid), queryFn: () => Api.loadGroupPermission(gid), staleTime: 0 })
  useUpdates({ [UpdateHeaderKey.GROUP_PERMISSIONS_CHANGED]: ({ groupId }) => groupId === gid && void permissions.refetch() })
  return permissions
}

export const permissionsKey = (gid: number) => ['GROUP_PERMISSION', gid]

/** Only administrators write there. */
const ANNOUNCING: readonly GroupTypeName[] = ['channel', 'webchannel', 'network', 'organ', 'showcase']
/** Where a switch would do nothing. */
const IDLE: Partial<Record<keyof Flags, readonly GroupTypeName[]>> = {
  // Its readers don't see each other.
  canMembersInvite: ['channel'],
  showMembersToMembers: ['channel'],
  // What a member writes in the others only administrators read.
  showMessagesToMembers: [...ANNOUNCING, 'form', 'exam', 'survey', 'education'],
  stopMembersSendMessage: ANNOUNCING,
  stopMembersSendFile: ANNOUNCING,
}

/** The switches for a kind of group. What isn't shown stays as it is stored. */
export const flagsIn = (type: GroupTypeName) => FLAGS.filter((flag) => !IDLE[flag]?.includes(type))

/** Whether whoever comes in reads all that was written before. What members answer in the others is for administrators. */
export const isReadByMembers = (type: GroupTypeName): boolean => type === 'channel' || !IDLE.showMessagesToMembers!.includes(type)

const changed = (from: Flags, to: Flags): Partial<Flags> =>
  Object.fromEntries(FLAGS.flatMap((flag) => (from[flag] === to[flag] ? [] : [[flag, to[flag]]])))

const MOST_ROUNDS = 10

/**
 * The service takes all flags together, so whoever saves may undo what another administrator has settled just before. What stood there is
 * asked in the same breath, since requests arrive in order, and put back.
 */
export async function saveFlags(gid: number, changes: Partial<Flags>): Promise<Flags> {
  let known = await Api.loadGroupPermission(gid)
  let wanted = { ...known, ...changes }
  for (let round = 0; round < MOST_ROUNDS && Object.keys(changed(known, wanted)).length > 0; round++) {
    const [covered] = await Promise.all([Api.loadGroupPermission(gid), Api.saveGroupPermissions(gid, wanted)])
    const theirs = changed(known, covered)
    known = wanted
    wanted = { ...wanted, ...theirs, ...changes }
  }
  return known
}
