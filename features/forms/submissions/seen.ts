import { useEffect, useRef, useState } from 'react'
import { Api } from '../../../api'
import { type Following, followMessages } from '../../../app/messages/follow'
import { followDiscussed } from '../../../app/messages/threads'
import type { UiPeer } from '../../../app/peers/peer'
import { useStore } from '../../../app/state'
import { unseenTalk } from '../../../ui/elements/outline/unseen'
import type { Submission } from '../forms'

const comments = followDiscussed<string, ReadonlyMap<string, number>>(
  (row) => unseenTalk(row, Api.getUid())?.item,
  (items) => {
    const counts = new Map<string, number>()
    for (const item of items) counts.set(item, (counts.get(item) ?? 0) + 1)
    return counts
  },
  new Map(),
)

/** How many comments the own user hasn't read, by submission. */
export const useUnreadComments = ({ key }: UiPeer): ReadonlyMap<string, number> => useStore(comments(key))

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
