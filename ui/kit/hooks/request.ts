import { useState } from 'react'

/** Something that a dialog asks of the service: whether it is under way, and how the last try failed. `failure` is for the log. */
export function useRequest<Args extends unknown[] = []>(failure: string, work: (...args: Args) => Promise<unknown>) {
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState<{ tag?: string } | null>(null)
  const run = async (...args: Args): Promise<void> => {
    setBusy(true)
    setError(null)
    try {
      await work(...args)
    } catch (error) {
      console.error(failure, error)
      setError((error ?? {}) as { tag?: string })
    } finally {
      setBusy(false)
    }
  }
  return { isBusy, error, run }
}
