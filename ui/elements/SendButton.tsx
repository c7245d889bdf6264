import type { ComponentProps } from 'react'
import { useIntl } from 'react-intl'
import { useOnline } from '../../app/account/online'
import { Button } from '../kit/components/Button'

/** For what must not be kept and sent later: without a connection it says so and does nothing. */
export function SendButton({ textId, disabled, ...button }: Omit<ComponentProps<typeof Button>, 'children'> & { textId: string }) {
  const intl = useIntl()
  const isOnline = useOnline()
  return (
    <Button variant="contained" {...button} disabled={disabled || (!isOnline && !button.isBusy)}>
      {intl.formatMessage({ id: isOnline ? textId : 'common.offline' })}
    </Button>
  )
}
