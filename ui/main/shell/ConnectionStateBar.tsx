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
    // Moves nothing, and lets presses through: it may come in the middle of one. There is room below the header's first line.
    <div role="status" className="pointer-events-none absolute inset-x-0 top-12.5 z-10 flex justify-center">
      {isShown && (
        <div className="flex h-5.5 animate-[fade-in_200ms] items-center gap-1.5 rounded-full bg-warning-light ps-2 pe-3 font-medium text-[#132029] text-xs shadow-2">
          <Spinner className="size-3.5" />
          {intl.formatMessage({ id: 'connectionState.connecting' })}
        </div>
      )}
    </div>
  )
}
