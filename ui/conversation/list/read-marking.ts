/** Reading is told a moment after the last message came into view, so that scrolling past many of them tells once. */
const PAUSE = 200
const ATTEMPTS = 3

/**
 * Tells how far the person has read: only forwards, and again when it could not be told. `tell` gets a date in seconds and the
 * number of messages that are left.
 */
export function createReadMarking(tell: (date: number, unreadCount: number) => void) {
  let due: ReturnType<typeof setTimeout> | undefined
  let seen: [date: number, unreadCount: number] | null = null
  let told = 0

  const mark = (date: number, unreadCount: number, attempt: number) => {
    try {
      tell(date, unreadCount)
      told = date
      seen = null
    } catch (error) {
      console.warn(`Failed to mark messages as read (attempt ${attempt}/${ATTEMPTS})`, error)
      if (attempt < ATTEMPTS) due = setTimeout(mark, 1000 * 2 ** (attempt - 1), date, unreadCount, attempt + 1)
      else console.error('All retry attempts failed for marking messages as read')
    }
  }
  return {
    /** The newest message in view, and how far the person had read as the service knows it. */
    see(date: number, readByMeDate: number, unreadCount: number): void {
      if (date <= Math.max(told, readByMeDate)) return
      clearTimeout(due)
      seen = [date, unreadCount]
      due = setTimeout(mark, PAUSE, date, unreadCount, 1)
    },
    /** Whoever leaves at once has read it all the same. */
    end(): void {
      clearTimeout(due)
      if (seen) mark(...seen, ATTEMPTS)
    },
  }
}
