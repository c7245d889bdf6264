import { useEffect, useRef, useState } from 'react'
import { Api } from '../../../api'
import { ContentHeader } from '../../../api/headers'
import { type Following, followMessages } from '../../../app/messages/follow'
import type { UiPeer } from '../../../app/peers/peer'
import type { Submission } from '../forms'

/** Before this day nobody could look at the notes of changes here, so older ones don't make anything new. */
const NOTES_FROM = Date.UTC(2027, 0, 3)

/**
 * The submissions of others that the own user hasn't opened yet, or that somebody else has changed since. Each with the messages that are seen
 * once it is opened: itself, and the notes of its changes.
 */
export function useUnseen({ key }: UiPeer, submissions: readonly Submission[]): ReadonlyMap<string, readonly string[]> {
  const [unseen, setUnseen] = useState<ReadonlySet<string>>(new Set())
  const [notes, setNotes] = useState<ReadonlyMap<string, readonly string[]>>(new Map())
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
  useEffect(
    () =>
      followMessages(
        key,
        'discussed',
        ({ message, isSeenByMe, senderUid, date, parentId }) =>
          message.header === ContentHeader.SERVICE && !isSeenByMe && senderUid !== Api.getUid() && date >= NOTES_FROM
            ? (parentId ?? undefined)
            : undefined,
        (found) => {
          const notes = new Map<string, string[]>()
          for (const [note, item] of found) notes.set(item, [...(notes.get(item) ?? []), note])
          setNotes(notes)
        },
      ).end,
    [key],
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new list of the same ones, or another group
  useEffect(() => following.current?.want(others), [wanted, key])
  const news = others.flatMap((rid): [string, readonly string[]][] => {
    const changes = notes.get(rid) ?? []
    return unseen.has(rid) || changes.length > 0 ? [[rid, [rid, ...changes]]] : []
  })
  return new Map(news)
}
