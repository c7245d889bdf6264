import { Api, type JsGroupAdminSettings } from '../../../api'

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
