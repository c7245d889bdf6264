import { useSyncExternalStore } from 'react'

/**
 * The time, in steps of so many milliseconds: countdowns take what is left from the clock, so a sleeping or throttled page shows
 * the right time as soon as it is seen again.
 */
export function useNow(step: number): number {
  return useSyncExternalStore(
    (listener) => {
      let timer: ReturnType<typeof setTimeout>
      const wait = () => {
        timer = setTimeout(
          () => {
            listener()
            wait()
          },
          step - (Date.now() % step),
        )
      }
      wait()
      return () => clearTimeout(timer)
    },
    () => Math.floor(Date.now() / step) * step,
  )
}
