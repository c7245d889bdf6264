import { FormattedMessage } from 'react-intl'
import { FileTooLarge } from '../../../app/chat/upload'
import { Typography } from './Typography'

/** Says below a form that the service did not take it, or that a file in it is too large. */
export const Failure = ({ error, textId = 'common.simpleError', className }: { error: unknown; textId?: string; className?: string }) =>
  error ? (
    <Typography role="alert" variant="body2" color="error" className={className}>
      <FormattedMessage id={error instanceof FileTooLarge ? 'file.tooLarge' : textId} />
    </Typography>
  ) : null
