/*
 * Shows the thread of one subject and lets its messages carry a question or answer mark. Marks and
 * commands reach the messages through MessageExtrasContext. A confirmed command writes to the
 * subject by setRole or clearRole, and the changed subject then comes in as a new prop, which
 * renews the marks.
 */
import { useMemo } from 'react'
import { useIntl } from 'react-intl'
import { onlyComments } from '../../app/messages/talk'
import { ask } from '../../app/modals'
import type { UiPeer } from '../../app/peers/peer'
import { capital } from '../../app/texts'
import { type MessageExtras, MessageExtrasContext } from '../../ui/conversation/chat-context'
import { ThreadSection } from '../../ui/conversation/threads/ThreadSection'
import { HelpIcon, SuccessIcon } from '../../ui/kit/icons'
import { clearRole, type Role, roleOf, type Subject, setRole } from './forum'

/** The discussion of a subject. Administrators name its question and its answer. */
export function ForumSubject({ peer, subject, isAdmin, isGuest }: { peer: UiPeer; subject: Subject; isAdmin: boolean; isGuest: boolean }) {
  // Kept between renders, because a new context value would make everything that reads it render
  // again. `subject` must stay among the dependencies, or the marks would show old roles.
  const extras = useMemo<MessageExtras>(
    () => ({
      mark(message) {
        const role = roleOf(subject, message.rid)
        return role && <Mark role={role} isOut={message.isOut} />
      },
      commands({ rid }) {
        // Others get no commands, but they still see the marks, as `mark` doesn't ask for the
        // right.
        if (!isAdmin) return []
        const role = roleOf(subject, rid)
        const change = (textId: string, confirmId: string, icon: string, run: () => void) => ({
          textId: `forum.subjectMessageMenu.${textId}`,
          icon,
          testId: `forum-${textId}`,
          // Nothing is written unless the question is answered with yes.
          run: async () => (await ask(`forum.subjectMessageMenu.${confirmId}`)) && run(),
        })
        // A message with a role only offers to give it up, so turning an answer into the question
        // takes two steps: revoke, then set.
        if (role === 'answer')
          return [change('revokeAnswer', 'revokeAnswerConfirmMessage', 'CancelCircle', () => clearRole(peer, subject, 'answer'))]
        if (role === 'question')
          return [change('revokeQuestion', 'revokeQuestionConfirmMessage', 'CancelCircle', () => clearRole(peer, subject, 'question'))]
        return [
          change('setAsQuestion', 'setQuestionConfirmMessage', 'Help', () => setRole(peer, subject, rid, 'question')),
          change('setAsAnswer', 'setAnswerConfirmMessage', 'Success', () => setRole(peer, subject, rid, 'answer')),
        ]
      },
    }),
    [peer, subject, isAdmin],
  )
  // The thread's key is the subject, so another subject starts a fresh thread instead of taking
  // over the state of the last one.
  return (
    <MessageExtrasContext value={extras}>
      <div className="min-h-0 flex-1" data-testid="forum-subject">
        <ThreadSection
          key={subject.rid}
          target={{ peer, parentId: subject.rid, isPublic: true }}
          filter={onlyComments}
          canWrite={!isGuest}
        />
      </div>
    </MessageExtrasContext>
  )
}

/**
 * Outgoing messages have their mark at the start of the line and others at the end; in a wide
 * container both stand at the start, with different insets.
 */
function Mark({ role, isOut }: { role: Role; isOut: boolean }) {
  const intl = useIntl()
  const Icon = role === 'answer' ? SuccessIcon : HelpIcon
  return (
    <div
      className={
        isOut
          ? 'flex ps-2 pt-2 tablet:ps-11 @3xl:ps-[calc(var(--spacing-beside)+2rem)]'
          : 'flex justify-end pe-13 pt-2 @3xl:justify-start @3xl:ps-[calc(var(--spacing-beside)+4.75rem)] @3xl:pe-0'
      }
    >
      <span
        data-testid={`forum-mark-${role}`}
        className={`inline-flex items-center gap-1 rounded-full px-2.5 py-0.5 font-medium text-white text-xs leading-5 [--icon-color:#fff] ${role === 'answer' ? 'bg-[#1b7a43]' : 'bg-[#2763c9]'}`}
      >
        <Icon className="w-4" />
        {capital(intl.formatMessage({ id: role === 'answer' ? 'forum.bestAnswer' : 'forum.question' }))}
      </span>
    </div>
  )
}
