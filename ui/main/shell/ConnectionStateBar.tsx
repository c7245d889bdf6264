import { useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { useConnection } from '../../../app/account/live'
import { Spinner } from '../../kit/components/Spinner'

/** Most connections are back before anybody would have noticed. */
const PATIENCE = 1000

/** Tells that what is shown may be old and that what is sent will wait. */
export function ConnectionStateBar() {
  const intl = useIntl()
  const isConnecting = useConnection() === 'connecting'
  const [isShown, setShown] = useState(false)
  useEffect(() => {
    if (!isConnecting) return setShown(false)
    const timer = setTimeout(setShown, PATIENCE, true)
    return () => clearTimeout(timer)
  }, [isConnecting])
  return (
    // Below everything, so that it covers no button while the person goes on writing.
    <div role="status" className="shrink-0">
      {isShown && (
        <div className="flex h-6 animate-[fade-in_200ms] items-center justify-center gap-2 bg-warning-light font-medium text-[#132029] text-xs">
          <Spinner className="size-3.5" />
          {intl.formatMessage({ id: 'connectionState.connecting' })}
        </div>
      )}
    </div>
  )
}
