// How a search compares texts: people type the same word in many ways, and a name was typed by somebody else.
import { withoutHeaps } from './limits'

// What stands for another letter; half-spaces for a blank.
const FORMS: Readonly<Record<string, string>> = {
  ...{ ي: 'ی', ى: 'ی', ك: 'ک', ٱ: 'ا', ة: 'ه', ە: 'ه', ہ: 'ه', ھ: 'ه', ı: 'i' },
  ...{ '\u200b': ' ', '\u200c': ' ' },
}
// These, digits, and what is dropped: marks above and below letters, tatweel, signs without a width.
const FORMED = /[يىكٱةەہھı\u0660-\u0669\u06f0-\u06f9]|[\u0300-\u036f\u0610-\u061a\u0640\u064b-\u065f\u0670\u06d6-\u06ed]|\ufe0f|\p{Cf}/gu
const isDigit = (letter: string) => (letter >= '\u0660' && letter <= '\u0669') || (letter >= '\u06f0' && letter <= '\u06f9')

/** Letters without marks, Persian ones for Arabic ones, Latin digits, single blanks, also for half-spaces. */
const plainText = (text: string): string =>
  withoutHeaps(text)
    // Takes "آ", "أ", "ؤ" and "ۀ" apart into a letter and its mark.
    .normalize('NFKD')
    .replace(FORMED, (found) => FORMS[found] ?? (isDigit(found) ? String(found.charCodeAt(0) & 0xf) : ''))
    .replace(/\s+/g, ' ')

/** With each letter that somebody types, the same texts are compared again: a few thousand names or answers. */
const spelt = new Map<string, string>()
const MOST_SPELT = 20_000
const LONGEST_SPELT = 200

/** One spelling of the same words, in small letters. */
export function searchText(text: string): string {
  const known = spelt.get(text)
  if (known !== undefined) return known
  const simple = plainText(text).toLowerCase()
  if (text.length > LONGEST_SPELT) return simple
  if (spelt.size >= MOST_SPELT) spelt.clear()
  spelt.set(text, simple)
  return simple
}

const joinedText = (text: string) => plainText(text).replaceAll(' ', '')

/** Whether two texts are the same, whichever keyboard they were typed on. Small and capital letters differ. */
export const isSameText = (one: string, other: string): boolean => one === other || joinedText(one) === joinedText(other)

/**
 * Tells of texts whether they hold the typed words in their order, each but the first at the beginning of a word. Between two parts of
 * a word there may be a blank, a half-space or nothing on either side.
 */
export function searchFor(typed: string): (text: string) => boolean {
  const words = searchText(typed).trim().split(' ')
  const joined = words.join('')
  return (text) => {
    const simple = searchText(text)
    return holdsWords(simple, words) || holdsJoined(simple, joined)
  }
}

/** A name as it is searched: people may type the surname first. */
export const eitherWay = (name: string): string => `${name} ${name}`

function holdsWords(text: string, words: readonly string[]): boolean {
  let from = 0
  for (const [index, word] of words.entries()) {
    const wanted = index === 0 ? word : ` ${word}`
    const place = text.indexOf(wanted, from)
    if (place < 0) return false
    from = place + wanted.length
  }
  return true
}

/** Compares without blanks, from the beginning of a word: elsewhere the end of one and the beginning of the next would make a third. */
function holdsJoined(text: string, wanted: string): boolean {
  const joined = text.replaceAll(' ', '')
  if (!joined.includes(wanted)) return false
  let start = 0
  for (const word of text.split(' ')) {
    if (joined.startsWith(wanted, start)) return true
    start += word.length
  }
  return false
}
