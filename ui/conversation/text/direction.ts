import { EmojiRegex } from '../../../emoji-data/regex'

const PASSED_OVER = / |[\d.\u06F1-\u06F9#$%&'()*+,\-/:;<=>?@[\]^_`{|}~\u066B\uFDFC\u066A\u00D7\u060C\u061B\u00AB\u00BB\u061F]/
const RIGHT_TO_LEFT = /[\u0621-\u063A\u0641-\u0654\u0670\u067E\u0686\u0698\u06A9\u06AF\u06C0\u06CC\u060C\u200C\u06F0\u066C!]|[^\S ]/

/** Whom or what a text is about often stands before it, in Latin letters. */
const NAMED_FIRST = /^(?:\s*(?:@\w+|https?:\/\/\S+))+/i

/** Whether a text is written from right to left: its first letter decides. Emoji, digits, punctuation, mentions and links before it don't count. */
export function isRtlText(text: string): boolean {
  // The beginning tells; nobody puts more than this before the first letter.
  const beginning = text.slice(0, 1000).replace(NAMED_FIRST, '').replace(EmojiRegex, '')
  for (const character of beginning) if (!PASSED_OVER.test(character)) return RIGHT_TO_LEFT.test(character)
  return false
}

const ARABIC = /\p{Script=Arabic}/u

/**
 * Whether each line can be read in a direction of its own, as where a translation stands below a text. Not where one only begins with a
 * foreign word, as "PDF رسید".
 */
export const hasLinesApart = (text: string): boolean =>
  text.includes('\n') && !(isRtlText(text) && text.split('\n').some((line) => ARABIC.test(line) && !isRtlText(line)))
