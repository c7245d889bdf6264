import { useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { useConnection } from '../../../app/account/live'
import { logInAgain } from '../../../app/account/login'
import { showSnackBar } from '../../kit/components/SnackBar'
import { Spinner } from '../../kit/components/Spinner'

/** Milliseconds. Most connections are back before anybody would have noticed, and little was missed. */
const PATIENCE = { connecting: 1000, updating: 3000, online: 0, forgotten: 0 }

/** What is to be told of the connection; asked by what stays, since the bar moves from pane to pane. */
export function useConnectionTold() {
  const intl = useIntl()
  const state = useConnection()
  const [shown, setShown] = useState<typeof state>('online')
  useEffect(() => {
    setShown('online')
    if (state === 'online') return
    const timer = setTimeout(setShown, PATIENCE[state], state)
    return () => clearTimeout(timer)
  }, [state])
  useEffect(() => {
    if (state !== 'forgotten') return
    const text = (id: string) => intl.formatMessage({ id })
    return showSnackBar({ text: text('login.unknown'), action: { text: text('button.signIn'), run: logInAgain }, duration: 0 })
  }, [state, intl])
  return shown
}

/** Tells that what is shown may be old: nothing arrives and what is sent will wait, or much of what was missed is still on its way. */
export function ConnectionStateBar({ shown }: { shown: ReturnType<typeof useConnectionTold> }) {
  const intl = useIntl()
  return (
    // Moves nothing, and lets presses through: it may come in the middle of one. There is room below the header's first line.
    <div role="status" className="pointer-events-none absolute inset-x-0 top-12.5 z-10 flex justify-center">
      {shown !== 'online' && (
        <div className="flex h-5.5 animate-[fade-in_200ms] items-center gap-1.5 rounded-full bg-warning-light px-2.5 font-medium text-[#132029] text-xs shadow-2">
          {shown !== 'forgotten' && <Spinner className="size-3.5" />}
          {intl.formatMessage({ id: `connectionState.${shown}` })}
        </div>
      )}
    </div>
  )
}
