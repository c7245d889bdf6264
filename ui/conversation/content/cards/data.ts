/** The fields of an item. People with other programs write them too, so each is read with care. */
export type CardData = Readonly<Record<string, unknown>>

/** A text or number as one line; the empty text for anything else. */
export const lineOf = (value: unknown): string => (typeof value === 'string' || typeof value === 'number' ? String(value) : '')

/** A number, also where it travels as text. */
export const numberOf = (value: unknown): number | null => {
  const number = lineOf(value).trim() === '' ? Number.NaN : Number(value)
  return Number.isFinite(number) ? number : null
}

/** A time in epoch milliseconds, if any calendar has it. */
export function timeOf(value: unknown): number | null {
  const time = numberOf(value)
  return time === null || Number.isNaN(new Date(time).getTime()) ? null : time
}
