const FROM_RIGHT = /[\p{Script=Arabic}\p{Script=Hebrew}]/u
const FROM_LEFT = /[A-Za-z\u00c0-\u058f]/

/** People, pages and files have Latin names in every text, so these say nothing of its direction. */
const NAME = /^@\w|:\/\/|\w\.\w/

/** The words that tell a text's direction, which its beginning does. */
const wordsOf = (text: string): readonly string[] =>
  text
    .slice(0, 1000)
    .split(/\s+/)
    .filter((part) => !NAME.test(part))
    .join(' ')
    .match(/[\p{L}\p{M}\u200c]+/gu) ?? []

/**
 * Whether a text is read from right to left: where its first word is, or most of its words are, as in "PDF را فرستادم". Where as many are of
 * either kind, their letters are counted.
 */
export function isRtlText(text: string): boolean {
  const words = wordsOf(text)
  const fromRight = words.filter((word) => FROM_RIGHT.test(word))
  if (fromRight.length === 0 || fromRight[0] === words[0]) return fromRight.length > 0
  const lead = 2 * fromRight.length - words.length
  return lead > 0 || (lead === 0 && 2 * fromRight.join('').length > words.join('').length)
}

/** Whether a text from right to left begins with a foreign word. */
export const hasForeignStart = (text: string): boolean => FROM_RIGHT.test(text) && !FROM_RIGHT.test(wordsOf(text)[0] ?? '')

/** By itself a browser or a notification would draw this from right to left, too: a letter from there comes first, or the mark for it. */
const BEGINS_FROM_RIGHT = /^[^\p{L}\u200f]*[\p{Script=Arabic}\p{Script=Hebrew}\u200f]/u

/** A title or an answer, for places that go by its first letter: where "PDF قرارداد" would run from the left, a mark without a width comes first. */
export const asRead = (text: string): string =>
  FROM_RIGHT.test(text) && !BEGINS_FROM_RIGHT.test(text) && isRtlText(text) ? `\u200f${text}` : text

/** The same without that mark, for copies: nobody would see why "PDF قرارداد" isn't found in a table. */
export const asWritten = (text: string): string => (text.startsWith('\u200f') && asRead(text.slice(1)) === text ? text.slice(1) : text)

/** A name that runs the other way than its sentence stands by itself there: two beside each other would change places. */
export const apart = (name: string, sentence: string): string =>
  (FROM_RIGHT.test(sentence) ? FROM_LEFT : FROM_RIGHT).test(name) ? `\u2068${asRead(name)}\u2069` : name
