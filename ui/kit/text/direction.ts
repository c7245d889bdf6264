import { hasForeignStart, isRtlText } from '../../../api/direction'
import { cx } from '../components/cx'

/** A field asks with each letter. */
const MOST_LETTERS = 10_000

/** A word processor puts a tab behind the dot or number of each line of a list. */
const LIST_MARK = /^\s*(?:[^\s\p{L}]{1,4}|o)\t/gmu

const hasColumns = (text: string): boolean => /\S\t/.test(text.replace(LIST_MARK, ''))

/**
 * Whether the lines of a text have directions of their own, as where a translation stands below it. Browsers then go by the first letter of
 * each, so not where a line only begins with a foreign word. The rows of a table have one, or a number would stand under another heading.
 */
export function hasLinesApart(text: string): boolean {
  if (!text.includes('\n') || hasColumns(text)) return false
  const isRtl = isRtlText(text)
  const lines = text.slice(0, MOST_LETTERS).split('\n')
  return lines.some((line) => /\p{L}/u.test(line) && isRtlText(line) !== isRtl) && !(isRtl && lines.some(hasForeignStart))
}

/** Columns, pasted from a spreadsheet: most words fit between two tabs, and four of short ones on a phone. */
function tabsOf(text: string): string | false {
  if (!hasColumns(text)) return false
  if (!/[^\t\n]{9}/.test(text)) return '[tab-size:16]'
  // A name that reaches the next column would push all behind it under another heading.
  if (!/[^\t\n]{14}\t/.test(text)) return '[tab-size:27]'
  return /\t.*\t/.test(text) ? '[tab-size:27] tablet:[tab-size:36]' : '[tab-size:36]'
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
      tabsOf(text),
    ),
  }
}
