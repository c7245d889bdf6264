import { useContext, useLayoutEffect, useRef, useState } from 'react'
import { reasonOf } from '../../../app/failures'
import { tell } from '../../../app/notices'
import { DialogContext } from '../components/fields/draft'

/** False once what asks for it has left the screen, with the dialog or without it. */
export function useIsDrawn(): { readonly current: boolean } {
  const isDrawn = useRef(true)
  useLayoutEffect(() => {
    isDrawn.current = true
    return () => {
      isDrawn.current = false
    }
  }, [])
  return isDrawn
}

/**
 * Something that a dialog asks of the service: whether it is under way, and how the last try failed. `failure` is for the log. Whoever has
 * closed the dialog by then is told by a notice, and it opens again with what was typed there.
 */
export function useRequest<Args extends unknown[] = []>(failure: string, work: (...args: Args) => Promise<unknown>) {
  const dialog = useContext(DialogContext)
  const isDrawn = useIsDrawn()
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState<{ tag?: string } | null>(null)
  const run = async (...args: Args): Promise<void> => {
    setBusy(true)
    setError(null)
    try {
      await work(...args)
    } catch (error) {
      console.error(failure, error)
      const isClosed = dialog?.isLive?.() === false
      if (isDrawn.current && !isClosed) setError((error ?? {}) as { tag?: string })
      else tell(reasonOf(error))
      if (isClosed && dialog.written.size > 0) dialog.reopen()
    } finally {
      setBusy(false)
    }
  }
  return { isBusy, error, run }
}
