import { useCallback, useEffect } from 'react'
import { useIntl } from 'react-intl'
import { takeDraft } from '../../app/chat/drafts'
import type { UiMessage } from '../../app/messages/message'
import { isTalk } from '../../app/messages/talk'
import type { UiPeer } from '../../app/peers/peer'
import { tellRefusal } from '../../app/refusals'
import { ThreadSection } from '../../ui/conversation/threads/ThreadSection'
import { EmptyScreen } from '../../ui/kit/components/EmptyScreen'
import { belongs } from './belongs'

/** The talk of one lesson: with everybody, or between the teachers and one student. */
export function EducationLesson({
  peer,
  lessonId,
  studentId,
  isAdmin,
  isGuest,
}: {
  peer: UiPeer
  lessonId: string
  studentId: number | undefined
  isAdmin: boolean
  isGuest: boolean
}) {
  const intl = useIntl()
  const filter = useCallback(
    (messages: readonly UiMessage[]) => messages.filter((message) => isTalk(message) && (!isAdmin || belongs(message, studentId))),
    [isAdmin, studentId],
  )
  // Whoever has become a teacher since he began a question to the teachers has it back: what he writes here now is for everybody. Nor
  // does a former teacher lose what he was writing for all.
  useEffect(() => {
    const words = takeDraft({ peer, parentId: lessonId, isPublic: !isAdmin })
    if (words) tellRefusal({ textId: 'education.newRole', words })
  }, [isAdmin, peer, lessonId])
  return (
    <div className="min-h-0 flex-1" data-testid="education-lesson-chat">
      <ThreadSection
        key={`${lessonId} ${studentId}`}
        target={{ peer, parentId: lessonId, isPublic: isAdmin && studentId === undefined, receiverId: studentId ?? null }}
        filter={filter}
        canWrite={!isGuest}
        {...(isAdmin && studentId === undefined && { empty: <EmptyScreen text={intl.formatMessage({ id: 'education.emptyLesson' })} /> })}
      />
    </div>
  )
}
