/** Where each row begins, and at the end how high all are together. */
export function startsOf(count: number, heightOf: (index: number) => number): Float64Array {
  const starts = new Float64Array(count + 1)
  for (let index = 0; index < count; index++) starts[index + 1] = starts[index]! + heightOf(index)
  return starts
}

/** The row that covers a place, by halving. */
export function rowAt(starts: Float64Array, place: number): number {
  let low = 0
  let high = starts.length - 2
  while (low < high) {
    const middle = (low + high + 1) >> 1
    if (starts[middle]! <= place) low = middle
    else high = middle - 1
  }
  return Math.max(0, low)
}
