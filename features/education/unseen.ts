import { Api } from '../../api'
import { decodeExt, type MessageRow } from '../../app/messages/message'
import { followDiscussed } from '../../app/messages/threads'
import { useStore } from '../../app/state'
import type { Outline } from '../../ui/elements/outline/entries'

/** How many messages the own user has not seen. */
export interface Unseen {
  all: number
  /** By lesson, and by section for all lessons in it. */
  byEntry: ReadonlyMap<string, number>
}

interface Talk {
  lesson: string
  sender: number
  isPublic: boolean
}

const SERVICE = 2
const ITEM = 4

/** What others wrote in lessons and the own user has not seen; items and notices of changes are no talk. */
export const unseenTalk = (rows: readonly MessageRow[], ownId: number): Talk[] =>
  rows.flatMap(({ parentId, senderUid, isSeenByMe, message, ext }) =>
    !parentId || isSeenByMe || senderUid === ownId || message.header === SERVICE || message.header === ITEM
      ? []
      : [{ lesson: parentId, sender: senderUid, isPublic: decodeExt(ext)?.['is-public'] === 'true' }],
  )

export function countUnseen(talk: readonly Talk[], { byRid }: Outline): Unseen {
  const byEntry = new Map<string, number>()
  const add = (rid: string) => byEntry.set(rid, (byEntry.get(rid) ?? 0) + 1)
  let all = 0
  for (const { lesson } of talk) {
    const entry = byRid.get(lesson)
    if (!entry) continue
    all++
    add(lesson)
    if (entry.sectionId) add(entry.sectionId)
  }
  return { all, byEntry }
}

const talks = followDiscussed<readonly Talk[]>((rows) => unseenTalk(rows, Api.getUid()), [])

/**
 * Counts for the cards. Teachers see on a lesson what everybody wrote for all; what a student wrote to them counts for that
 * student.
 */
export function useUnseen(peerKey: string, outline: Outline, isAdmin: boolean): { ofCourse: Unseen; ofStudent(uid: number): Unseen } {
  const talk = useStore(talks(peerKey))
  return {
    ofCourse: countUnseen(isAdmin ? talk.filter(({ isPublic }) => isPublic) : talk, outline),
    ofStudent: (uid) =>
      countUnseen(
        talk.filter(({ sender }) => sender === uid),
        outline,
      ),
  }
}
