/** Hands on the first value at once, and of all that follow within the pause only the newest. */
export function newestEvery<Value>(pause: number, take: (value: Value) => void): (value: Value) => void {
  let waiting: { value: Value } | null = null
  let isResting = false
  const hand = (value: Value) => {
    isResting = true
    setTimeout(() => {
      isResting = false
      const next = waiting
      waiting = null
      if (next) hand(next.value)
    }, pause)
    take(value)
  }
  return (value) => {
    if (isResting) waiting = { value }
    else hand(value)
  }
}
