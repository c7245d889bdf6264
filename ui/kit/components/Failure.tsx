import { FormattedMessage } from 'react-intl'
import { Typography } from './Typography'

/** Says below a form that the service did not take it. */
export const Failure = ({ error, textId = 'common.simpleError', className }: { error: unknown; textId?: string; className?: string }) =>
  error ? (
    <Typography role="alert" variant="body2" color="error" className={className}>
      <FormattedMessage id={textId} />
    </Typography>
  ) : null
