import { cx } from '../components/cx'

const FROM_RIGHT = /[\p{Script=Arabic}\p{Script=Hebrew}]/u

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

/** A field asks with each letter. */
const MOST_LETTERS = 10_000

/**
 * Whether the lines of a text have directions of their own, as where a translation stands below it. Browsers then go by the first letter of
 * each, so not where a line only begins with a foreign word.
 */
export function hasLinesApart(text: string): boolean {
  if (!text.includes('\n')) return false
  const isRtl = isRtlText(text)
  const lines = text.slice(0, MOST_LETTERS).split('\n')
  return (
    lines.some((line) => /\p{L}/u.test(line) && isRtlText(line) !== isRtl) &&
    !(isRtl && lines.some((line) => FROM_RIGHT.test(line) && !FROM_RIGHT.test(wordsOf(line)[0] ?? '')))
  )
}

/** How a text lies on the page: while somebody writes it, as others will read it. */
export function layoutOf(text: string): { dir: 'rtl' | 'ltr'; className: string } {
  const isRtl = isRtlText(text)
  return {
    dir: isRtl ? 'rtl' : 'ltr',
    className: cx(
      // A line that is read in its own direction stands on the side of the others all the same.
      isRtl ? 'text-right' : 'text-left',
      hasLinesApart(text) && '[unicode-bidi:plaintext]',
      // Columns, pasted from a spreadsheet: most words fit between two tabs, and four of short ones on a phone.
      /\S\t/.test(text) && (/[^\t\n]{9}/.test(text) ? '[tab-size:24]' : '[tab-size:16]'),
    ),
  }
}
