/*
 * Turns an error into a message id, then into a translated line that screen readers announce as an
 * alert.
 */
import { useIntl } from 'react-intl'
import { reasonOf } from '../../../app/failures'
import { capital } from '../../../app/texts'
import { Typography } from './Typography'

/** Says below a form why it was not saved. */
export function Failure({ error, textId = 'common.simpleError', className }: { error: unknown; textId?: string; className?: string }) {
  const intl = useIntl()
  // Stays below the hook, which React needs called on every render, with or without an error.
  if (!error) return null
  return (
    <Typography role="alert" variant="body2" color="error" className={className}>
      {capital(intl.formatMessage({ id: reasonOf(error, textId) }))}
    </Typography>
  )
}
