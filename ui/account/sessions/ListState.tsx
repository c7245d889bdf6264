import { useIntl } from 'react-intl'
import { Button } from '../../kit/components/Button'
import { Spinner } from '../../kit/components/Spinner'

/** Above a list that the service gives: that it is on its way, or that something about it failed. */
export function ListState({ isLoading, isFailed, onRetry }: { isLoading: boolean; isFailed: boolean; onRetry: () => void }) {
  const intl = useIntl()
  if (isLoading)
    return (
      <div className="flex justify-center py-8 text-primary">
        <Spinner />
      </div>
    )
  if (!isFailed) return null
  return (
    <div role="alert" className="flex items-center gap-2 pt-3 text-error text-sm">
      <span className="flex-1">{intl.formatMessage({ id: 'menu.errors.UNKNOWN_ERROR' })}</span>
      <Button size="small" onPress={onRetry}>
        {intl.formatMessage({ id: 'button.retry' })}
      </Button>
    </div>
  )
}
