import { useState } from 'react'

/** A request that a dialog makes: whether it is on its way, and the failure of the last one. */
export function useRequest(work: () => Promise<unknown>) {
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState<{ tag?: string } | null>(null)
  const run = async () => {
    setBusy(true)
    setError(null)
    try {
      await work()
    } catch (failure) {
      console.error('The account was not deleted', failure)
      setError((failure ?? {}) as { tag?: string })
    } finally {
      setBusy(false)
    }
  }
  return { isBusy, error, run }
}
