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

const MINUTE = 60_000

/**
 * The moment at which this day began here. It is looked at each minute and whenever somebody comes back to the page: a timer that waits
 * for midnight stands still while the computer sleeps.
 */
export const useToday = (): number =>
  useSyncExternalStore(
    (listener) => {
      const timer = setInterval(listener, MINUTE)
      document.addEventListener('visibilitychange', listener)
      return () => {
        clearInterval(timer)
        document.removeEventListener('visibilitychange', listener)
      }
    },
    () => new Date().setHours(0, 0, 0, 0),
  )
