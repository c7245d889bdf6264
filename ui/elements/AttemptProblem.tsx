import { FormattedMessage } from 'react-intl'
import type { AttemptState } from '../../app/features/attempt'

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
