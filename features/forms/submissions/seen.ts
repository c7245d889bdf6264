import { useEffect, useState } from 'react'
import { Api } from '../../../api'
import { followMessages } from '../../../app/messages/follow'
import type { UiPeer } from '../../../app/peers/peer'
import type { Submission } from '../forms'

/** Ids of the submissions of others that the own user hasn't opened yet. */
export function useUnseen(peer: UiPeer, submissions: readonly Submission[]): ReadonlySet<string> {
  const [unseen, setUnseen] = useState<ReadonlySet<string>>(new Set())
  const others = submissions.filter(({ senderId }) => senderId !== Api.getUid()).map(({ rid }) => rid)
  const wanted = others.join()
  useEffect(() => {
    if (!wanted) return setUnseen(new Set())
    return followMessages(
      peer.key,
      wanted.split(','),
      (row) => (row.isSeenByMe ? undefined : true),
      (rows) => setUnseen(new Set(rows.keys())),
    )
  }, [peer.key, wanted])
  return unseen
}
