import { Api, type JsGroup, type JsGroupMember, type MembersCursor } from '../../api'

const PAGE = 100

/** Those of these people who belong to a group. Large groups don't list their members, so the service is asked. */
export async function membersAmong(group: JsGroup, uids: readonly number[]): Promise<readonly JsGroupMember[]> {
  if (!group.asyncMembers) return group.members.filter(({ peerInfo }) => uids.includes(peerInfo.peer.id))
  if (uids.length === 0) return []
  const found: JsGroupMember[] = []
  let next: MembersCursor | null = null
  do {
    const page: Awaited<ReturnType<typeof Api.loadMembers>> = await Api.loadMembers(group.id, PAGE, next, null, uids)
    found.push(...page.members)
    next = page.next
  } while (next)
  return found
}
