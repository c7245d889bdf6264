import { useEffect, useRef, useState } from 'react'
import { Api } from '../../../api'
import { type Following, followMessages } from '../../../app/messages/follow'
import type { UiPeer } from '../../../app/peers/peer'
import type { Submission } from '../forms'

/** Ids of the submissions of others that the own user hasn't opened yet. */
export function useUnseen({ key }: UiPeer, submissions: readonly Submission[]): ReadonlySet<string> {
  const [unseen, setUnseen] = useState<ReadonlySet<string>>(new Set())
  const following = useRef<Following>(null)
  const others = submissions.filter(({ senderId }) => senderId !== Api.getUid()).map(({ rid }) => rid)
  const wanted = others.join()
  useEffect(() => {
    following.current = followMessages(
      key,
      [],
      (row) => (row.isSeenByMe ? undefined : true),
      (rows) => setUnseen(new Set(rows.keys())),
    )
    return following.current.end
  }, [key])
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new list of the same ones, or another group
  useEffect(() => following.current?.want(others), [wanted, key])
  return unseen
}
