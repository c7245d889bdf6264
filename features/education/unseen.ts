import type { Outline } from '../../ui/elements/outline/entries'
import { countUnseen, type Unseen, useUnseenTalk } from '../../ui/elements/outline/unseen'

/**
 * Counts for the cards. Teachers see on a lesson what everybody wrote for all; what a student wrote to them counts for that
 * student.
 */
export function useUnseen(peerKey: string, outline: Outline, isAdmin: boolean): { ofCourse: Unseen; ofStudent(uid: number): Unseen } {
  const talk = useUnseenTalk(peerKey)
  return {
    ofCourse: countUnseen(isAdmin ? talk.filter(({ isPublic }) => isPublic) : talk, outline),
    ofStudent: (uid) =>
      countUnseen(
        talk.filter(({ sender }) => sender === uid),
        outline,
      ),
  }
}
