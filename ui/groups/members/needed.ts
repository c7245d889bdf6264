import { Api, type JsGroup, type JsGroupMember, type MembersCursor } from '../../../api'

const PAGE = 100

/** Whether anybody stays there who without the own user has no owner, or nobody who leads the group. */
export async function isNeeded({ id, canDelete: isOwner }: JsGroup): Promise<boolean> {
  const isOther = ({ peerInfo }: JsGroupMember) => !peerInfo.isDeleted && peerInfo.peer.id !== Api.getUid()
  let isAnybody = false
  let next: MembersCursor | null = null
  do {
    const page: Awaited<ReturnType<typeof Api.loadMembers>> = await Api.loadMembers(id, PAGE, next, null, [])
    const others = page.members.filter(isOther)
    if (!isOwner && others.some(({ isAdmin }) => isAdmin)) return false
    isAnybody ||= others.length > 0
    // A network may have thousands of members, and there is no second owner among them.
    next = isOwner && isAnybody ? null : page.next
  } while (next)
  return isAnybody
}
