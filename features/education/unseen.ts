import { Api } from '../../api'
import { decodeExt } from '../../app/messages/message'
import { isTalkRow } from '../../app/messages/talk'
import { followDiscussed } from '../../app/messages/threads'
import { useStore } from '../../app/state'
import type { Outline } from '../../ui/elements/outline/entries'
import { countUnseen, type Unseen, useUnseenTalk } from '../../ui/elements/outline/unseen'

interface CourseUnseen {
  ofCourse: Unseen
  /** What all students wrote to the teachers. */
  ofStudents: number
  ofStudent(uid: number): Unseen
}

/**
 * Counts for the cards. Teachers see on a lesson what everybody wrote for all; what a student wrote to them counts for that
 * student.
 */
export function useUnseen(peerKey: string, outline: Outline, isAdmin: boolean): CourseUnseen {
  const talk = useUnseenTalk(peerKey)
  const questions = talk.filter(({ isPublic }) => !isPublic)
  return {
    ofCourse: countUnseen(isAdmin ? talk.filter(({ isPublic }) => isPublic) : talk, outline),
    ofStudents: countUnseen(questions, outline).all,
    ofStudent: (uid) =>
      countUnseen(
        questions.filter(({ sender }) => sender === uid),
        outline,
      ),
  }
}

const asking = followDiscussed<number, readonly number[]>(
  (row) => (row.senderUid !== Api.getUid() && isTalkRow(row) && decodeExt(row.ext)?.['is-public'] !== 'true' ? row.senderUid : undefined),
  (senders) => [...new Set(senders)],
  [],
)

/** Whoever has asked the teachers something: members may do so without having signed up. */
export const useAsking = (peerKey: string): readonly number[] => useStore(asking(peerKey))
