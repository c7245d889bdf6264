import { useQuery } from '@tanstack/react-query'
import { Api, type JsGroup } from '../../../api'

/** Which of these people belong to the group already. Large groups don't list their members, so the service is asked. */
export function useMembership(group: JsGroup | null, uids: readonly number[]): ReadonlySet<number> {
  const isLarge = Boolean(group?.asyncMembers)
  const { data } = useQuery({
    queryKey: ['groupMembers', group?.id, 'among', uids],
    queryFn: async () => {
      const found: number[] = []
      let next = null
      do {
        const page = await Api.loadMembers(group!.id, 100, next, null, uids)
        found.push(...page.members.map(({ peerInfo }) => peerInfo.peer.id))
        next = page.next
      } while (next)
      return found
    },
    placeholderData: (before) => before,
    enabled: isLarge && uids.length > 0,
  })
  return new Set(isLarge ? data : group?.members.map(({ peerInfo }) => peerInfo.peer.id))
}
