import type { UiMessage } from '../../app/messages/message'
import { studentOf } from '../../ui/elements/outline/unseen'

/** What belongs into a teacher's view of a lesson: what is said to everybody; with a student also what that one and the teachers say. */
export function belongs({ ext, sender }: UiMessage, studentId: number | undefined): boolean {
  const student = studentOf(ext, sender.peer.id)
  return student === undefined || student === studentId
}
