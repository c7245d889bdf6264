// How a search compares texts: people type the same word in many ways, and a name was typed by somebody else.
import { withoutHeaps } from './limits'

// What stands for another letter; half-spaces for a blank.
const FORMS: Readonly<Record<string, string>> = {
  ...{ ي: 'ی', ى: 'ی', ك: 'ک', ٱ: 'ا', ة: 'ه', ە: 'ه', ہ: 'ه', ھ: 'ه', ı: 'i' },
  ...{ ß: 'ss', ẞ: 'SS', '\u200b': ' ', '\u200c': ' ' },
}
// These, digits, and what is dropped: marks above and below letters, tatweel, signs without a width.
const FORMED = /[يىكٱةەہھıßẞ\u0660-\u0669\u06f0-\u06f9]|[\u0300-\u036f\u0610-\u061a\u0640\u064b-\u065f\u0670\u06d6-\u06ed]|\ufe0f|\p{Cf}/gu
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

/** Stands between the parts of an amount, a phone number, a date, a file's name: people type another sign there, a blank or nothing. */
const BETWEEN = /[ \-_.,،٫٬/'’‘ʼ`\u2010-\u2015]+/g

/** Words that are written in two ways, as they are once their letters have no marks. Both have the same length. */
const SPELT_TWICE: Readonly<Record<string, string>> = {
  ...{ هییت: 'هیات', مسیله: 'مساله', مسیول: 'مسوول', ریوف: 'رووف', شیون: 'شوون', اطاق: 'اتاق', بلیط: 'بلیت' },
}
const SPELT = new RegExp(Object.keys(SPELT_TWICE).join('|'), 'g')

/** "خانه‌ی ما" is "خانهٔ ما". */
const ITS = /(?<=ه) ی(?= |$)/g

/** The letters and digits of a text that `searchText` has made, without what may stand between them. */
export const lettersOf = (simple: string): string => simple.replace(BETWEEN, '').replace(SPELT, (word) => SPELT_TWICE[word]!)

const FEWEST_DIGITS = 7

/**
 * The digits of a long number, which is found whatever stands between them. A phone number may be written with the code of its country or
 * without: after that code the last nine digits are the same, and so is all after a single zero.
 */
export function longNumberIn(phrase: string): string | null {
  const digits = /^[+\d][\d +()./,٬-]+$/.test(phrase) ? phrase.replace(/\D+/g, '') : ''
  if (digits.length < FEWEST_DIGITS) return null
  return /^(\+|00)/.test(phrase) ? digits.slice(-9) : digits.replace(/^0/, '')
}

/**
 * Tells of texts whether they hold the typed words in their order, each but the first at the beginning of a word. Between two parts of
 * a word, a number or a name there may be a blank, a half-space, another sign or nothing on either side.
 */
export function searchFor(typed: string): (text: string) => boolean {
  const isFound = searchStored(typed)
  return (text) => isFound(searchText(text))
}

/** The same for texts that were stored as `searchText` makes them. */
export function searchStored(typed: string): (simple: string) => boolean {
  const phrase = searchText(typed).trim().replace(ITS, '')
  const words = phrase.split(' ')
  const parts = words.map(lettersOf).filter(Boolean)
  const joined = [parts.join('')]
  const number = longNumberIn(phrase)
  // "3.5" isn't 35. It may be the beginning of "3.500".
  const [, whole, part] = /(?<![\d.])(\d+)\.(\d\d?)(?![\d.])/.exec(phrase) ?? []
  const decimal = whole && new RegExp(whole + BETWEEN.source + part)
  return (simple) => {
    if (decimal && !decimal.test(simple)) return false
    if (holdsWords(simple, words)) return true
    if (number && simple.replace(/\D+/g, '').includes(number)) return true
    const letters = lettersOf(simple)
    if (parts.length === 0 || !parts.every((part) => letters.includes(part))) return false
    return holdsParts(simple, letters, joined) || holdsParts(simple, letters, parts)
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

/** Compares letters alone, from the beginning of a word: elsewhere the end of one and the beginning of the next would make a third. */
function holdsParts(text: string, letters: string, wanted: readonly string[]): boolean {
  let [start, from, found] = [0, 0, 0]
  for (const word of text.split(BETWEEN)) {
    const part = wanted[found]!
    if (start >= from && letters.startsWith(part, start)) {
      from = start + part.length
      if (++found === wanted.length) return true
    }
    start += word.length
  }
  return false
}
