import { useEffect, useState } from 'react'
import { Api } from '../../../api'
import { MessagesDB } from '../../../app/messages/database'
import type { UiPeer } from '../../../app/peers/peer'
import type { Submission } from '../forms'

const READ_AGAIN_AFTER = 200

/** Ids of the submissions of others that the own user hasn't opened yet. */
export function useUnseen(peer: UiPeer, submissions: readonly Submission[]): ReadonlySet<string> {
  const [unseen, setUnseen] = useState<ReadonlySet<string>>(new Set())
  const others = submissions.filter(({ senderId }) => senderId !== Api.getUid()).map(({ rid }) => rid)
  const wanted = others.join()
  useEffect(() => {
    if (!wanted) return setUnseen(new Set())
    let isShown = true
    let due: ReturnType<typeof setTimeout> | undefined
    const read = async () => {
      const rows = await MessagesDB(peer.key).getMessages(wanted.split(','))
      if (isShown) setUnseen(new Set(rows.flatMap((row) => (row && !row.isSeenByMe ? [row.rid] : []))))
    }
    void read()
    const end = MessagesDB(peer.key).watch(() => {
      clearTimeout(due)
      due = setTimeout(() => void read(), READ_AGAIN_AFTER)
    })
    return () => {
      isShown = false
      clearTimeout(due)
      end()
    }
  }, [peer.key, wanted])
  return unseen
}
