import { useEffect, useMemo } from 'react'
import { Api } from '../../../../api'
import { useUser } from '../../../../app/peers/live'
import { isGroupPeer, peerFromKey, userPeer } from '../../../../app/peers/peer'
import { markOf } from '../../../../app/peers/people'

/** Whether a name of the list stands for more than one in it. */
export function useShared(titles: readonly string[]): (title: string) => boolean {
  return useMemo(() => {
    const seen = new Set<string>()
    const shared = new Set<string>()
    for (const title of titles) (seen.has(title) ? shared : seen).add(title)
    return (title) => shared.has(title)
  }, [titles])
}

/** The user name of somebody. Whoever shares his name with another one in the list, and has none, is told by his number. */
export function PersonMark({ peerKey, isShared, className }: { peerKey: string; isShared: boolean; className?: string }) {
  const peer = peerFromKey(peerKey)
  const uid = peer && !isGroupPeer(peer) ? peer.id : null
  const user = useUser(uid)
  const mark = markOf(user)
  // Numbers come with the details, for those who may see them.
  const isWanted = isShared && user !== null && !mark && !user.isDeleted
  useEffect(() => {
    if (isWanted) Api.onUserVisible(userPeer(uid!))
  }, [isWanted, uid])
  return (
    mark && (
      <bdi dir="ltr" className={className} data-testid="person-mark">
        {mark}
      </bdi>
    )
  )
}
