/** One line of a table. */
export interface Row {
  name: string
  value: string
  /** The same work done by what it is measured against. */
  beside?: string
  note?: string
}

/** Nothing takes no time: then the measuring is broken. */
function checked(time: number): number {
  if (time > 0 && Number.isFinite(time)) return time
  throw new Error(`A time of ${time} ms was measured`)
}

export const milliseconds = (time: number): string => `${checked(time).toFixed(time < 1 ? 3 : time < 10 ? 1 : 0)} ms`

/** The same work with much and with little. Without an aim it has to grow. */
export function compared(name: string, many: number, few: number, aim?: number): Row {
  const ratio = checked(many) / checked(few)
  const judged = aim === undefined ? '' : ratio > aim ? `; TOO MUCH, aim: at most ${aim}` : `; aim: at most ${aim}`
  return { name, value: milliseconds(many), beside: milliseconds(few), note: `${ratio.toFixed(2)} times${judged}` }
}
