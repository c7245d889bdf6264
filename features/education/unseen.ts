import { decodeExt } from '../../app/messages/message'
import { isTalkRow } from '../../app/messages/talk'
import { followDiscussed } from '../../app/messages/threads'
import { useStore } from '../../app/state'
import type { Outline } from '../../ui/elements/outline/entries'
import { countUnseen, studentOf, type Unseen, useUnseenTalk } from '../../ui/elements/outline/unseen'

interface CourseUnseen {
  ofCourse: Unseen
  /** What all students and the teachers wrote to each other. */
  ofStudents: number
  ofStudent(uid: number): Unseen
}

/**
 * Counts for the cards. Teachers see on a lesson what everybody wrote for all; what a student wrote to them, or a colleague to
 * that student, counts for the student.
 */
export function useUnseen(peerKey: string, outline: Outline, isAdmin: boolean): CourseUnseen {
  const talk = useUnseenTalk(peerKey)
  const questions = talk.filter(({ student }) => student !== undefined)
  return {
    ofCourse: countUnseen(isAdmin ? talk.filter(({ student }) => student === undefined) : talk, outline),
    ofStudents: countUnseen(questions, outline).all,
    ofStudent: (uid) =>
      countUnseen(
        questions.filter(({ student }) => student === uid),
        outline,
      ),
  }
}

const asking = followDiscussed<number, readonly number[]>(
  (row) => (isTalkRow(row) ? studentOf(decodeExt(row.ext), row.senderUid) : undefined),
  (students) => [...new Set(students)],
  [],
)

/**
 * Whoever has asked the teachers something: members may do so without having signed up. A teacher who was a student finds himself there, with
 * all that he asked.
 */
export const useAsking = (peerKey: string): readonly number[] => useStore(asking(peerKey))
