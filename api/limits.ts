/** The JSON text of an item, unpacked. A few packed kilobytes can hold gigabytes; the service takes no larger items either. */
export const LARGEST_ITEM_BYTES = 1_048_576

/** Nothing that people write for each other comes near this. Of longer texts only the beginning is drawn, until more is asked for. */
export const LONGEST_SHOWN_TEXT = 8000

/**
 * A text without the marks that stand above or below a letter behind thirty others. No letter has so many, and the time in which they are
 * put in order or drawn grows with the square of their number.
 */
export const withoutHeaps = (text: string): string => text.replace(/(\p{M}{30})\p{M}+/gu, '$1')

/** Elements of a long post, and how deep they stand in each other. What is beyond that is read as plain text. */
export const MOST_POST_ELEMENTS = 5000
export const DEEPEST_POST_ELEMENT = 20

/** Of a larger file that is on its way no copy is kept, since it would fill the disk. It goes with the page. */
export const LARGEST_KEPT_FILE = 100 * 2 ** 20

/** Mentions, cards, settings and their fields together. Each can be two bytes on its way and a hundred in the interface. */
const MOST_ENTRIES = 1000

/** Whether a record of others holds more than anybody means to say. */
export const isEndless = (record: object | undefined): boolean => entriesOf(record) > MOST_ENTRIES

function entriesOf(value: unknown): number {
  if (typeof value !== 'object' || value === null || value instanceof Uint8Array) return 0
  let entries = Array.isArray(value) ? value.length : 0
  if (entries > MOST_ENTRIES) return entries
  for (const one of Object.values(value)) entries += entriesOf(one)
  return entries
}
