import { useEffect, useRef } from 'react'
import { FormattedMessage } from 'react-intl'
import { type Attempt, type AttemptAnswer, type AttemptQuestion, type AttemptState, sheetWords } from '../../app/features/attempt'
import { tellDeleted } from '../../app/refusals'
import { useStore } from '../../app/state'

/** The state of an attempt whose questions somebody has before him. */
export function useAttempt(attempt: Attempt): AttemptState {
  useEffect(() => attempt.join(), [attempt])
  return useStore(attempt.store)
}

/**
 * Why an exam or a survey can't be handed in. Whoever was taken out of the group while answering keeps what was answered, and can hand it in
 * after an invitation.
 */
export function AttemptProblem({ isMember, failure }: Pick<AttemptState, 'failure'> & { isMember: boolean }) {
  // A file that was refused says so itself.
  if (isMember && (!failure || failure.questionId)) return null
  return (
    <p role="alert" className="text-error text-sm leading-6" data-testid="attempt-problem">
      <FormattedMessage id={isMember ? 'common.simpleError' : 'message.notMemberMeanwhile'} />
    </p>
  )
}

/** Somebody deletes questions while this person answers them. What was written there is shown once more. */
export function useGoneQuestions(questions: readonly AttemptQuestion[], answers: readonly AttemptAnswer[]): void {
  const before = useRef(questions)
  useEffect(() => {
    const gone = before.current.filter(({ id }) => !questions.some((question) => question.id === id))
    before.current = questions
    const written = answers.filter(({ q_id, text }) => text && gone.some(({ id }) => id === q_id))
    tellDeleted(sheetWords(gone, written, []))
  }, [questions, answers])
}
