import type { UiMessage } from '../../app/messages/message'

const isPublic = ({ ext }: UiMessage) => ext?.['is-public'] === 'true'

/**
 * What belongs into a teacher's view of a lesson: what is said to everybody; with a student also what that student wrote, and
 * what was written to that student alone.
 */
export const belongs = (message: UiMessage, studentId: number | undefined): boolean =>
  isPublic(message) ||
  (studentId !== undefined && (message.sender.peer.id === studentId || message.ext?.['receiver-id'] === String(studentId)))
