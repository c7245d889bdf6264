import { FormattedMessage } from 'react-intl'
import { reasonOf } from '../../../app/failures'
import { Typography } from './Typography'

/** Says below a form why it was not saved. */
export const Failure = ({ error, textId = 'common.simpleError', className }: { error: unknown; textId?: string; className?: string }) =>
  error ? (
    <Typography role="alert" variant="body2" color="error" className={className}>
      <FormattedMessage id={reasonOf(error, textId)} />
    </Typography>
  ) : null
