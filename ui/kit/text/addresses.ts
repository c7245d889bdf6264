import tlds from 'tlds'
import { withoutMarks } from './marks'

/** Where an address stands in a text. Positions count 16-bit units. */
export interface Address {
  type: 'url' | 'email'
  start: number
  end: number
}

const PUBLIC = new Set(tlds)

// Hosts are words with dots between them. Half-spaces may stand in them, and marks that came along when somebody copied them.
const LETTER = '\\p{L}\\p{M}\\p{N}\\p{Cf}'
const FIRST = `[\\p{L}\\p{N}](?:[${LETTER}_-]*[${LETTER}])?`
const LATER = `\\.[${LETTER}_-]*[${LETTER}]`
const BEGINS = '(?=[\\p{L}\\p{N}])(?<![\\p{L}\\p{N}][\\p{M}\\p{Cf}_-]*)'
const START = new RegExp(`https?://|${BEGINS}(?:${FIRST}(?:${LATER})+|localhost(?![\\p{L}\\p{N}]))`, 'gu')
/** Who logs in, and the host. */
const BEHIND_SCHEME = new RegExp(`(?:[^\\s/?#@"<>]+@)?(${FIRST}(?:${LATER})*)(?![\\p{L}\\p{N}]|://)`, 'uy')

/** Where Persian letters touch Latin ones, two words meet: people write on behind an address. */
const BORDER = /[\u0600-\u06ff\u200c](?=[a-z])|(?<=[a-z])[\u0600-\u06ff\u200c]/g

const MAILBOX = /[a-z\d._%+-]+@$/i
const IN_MAILBOX = /^[a-z\d._%+-]*@[a-z\d]/i
const LONGEST_MAILBOX = 65

/** Every address of a page or mailbox in a text, in one pass: everybody's texts come through here, and some are made to hold up the screen. */
export function* findAddresses(text: string): Generator<Address> {
  if (!/[^\s.]\.[^\s.]|:\/\/|localhost/i.test(text)) return
  // As long as the text: the places are the same.
  const plain = text.replace(/[A-Z]+/g, (letters) => letters.toLowerCase()).replace(BORDER, ' ')
  let from = 0
  for (const { 0: found, index } of plain.matchAll(START)) {
    if (index < from) continue
    if (found.endsWith('://')) {
      BEHIND_SCHEME.lastIndex = index + found.length
      const [whole, host] = BEHIND_SCHEME.exec(plain) ?? []
      const length = host ? lengthOfHost(host, true) : 0
      if (length === 0) continue
      from = endOfAddress(text, index + found.length + whole!.length - host!.length + length)
      yield { type: 'url', start: index, end: from }
      continue
    }
    const end = index + (found === 'localhost' ? found.length : lengthOfHost(found, false))
    if (end === index || IN_MAILBOX.test(text.slice(end, end + LONGEST_MAILBOX))) continue
    const before = text.slice(Math.max(from, index - LONGEST_MAILBOX), index)
    const mailbox = MAILBOX.exec(before)?.[0]
    if (!mailbox && isMeantOtherwise(text.slice(index, end))) continue
    from = mailbox ? end : endOfAddress(text, end)
    const front = mailbox ?? /(?:[a-z]+:)?\/\/$/i.exec(before)?.[0] ?? ''
    yield { type: mailbox ? 'email' : 'url', start: index - front.length, end: from }
  }
}

/**
 * How much of dotted words is a host: up to a public ending, behind which a sentence may follow without a blank. Behind a scheme it may also
 * be one inside a company, where names end as they like.
 */
function lengthOfHost(words: string, hasScheme: boolean): number {
  if (/^[\d.]+$/.test(words)) return hasScheme || isNumericHost(words) ? words.length : 0
  for (let end = words.length; end > 0; ) {
    const dot = words.lastIndexOf('.', end - 1)
    const ending = withoutMarks(words.slice(dot + 1, end))
    if (dot > 0 && PUBLIC.has(ending)) return end
    if (!/^\p{Script=Arabic}/u.test(ending)) {
      if (hasScheme) return end
      // "example.com-based"
      const [word = ''] = ending.split('-')
      return dot > 0 && PUBLIC.has(word) ? dot + 1 + word.length : 0
    }
    end = dot
  }
  return 0
}

const isNumericHost = (words: string): boolean => {
  const parts = words.split('.')
  return parts.length === 4 && parts.every((part) => Number(part) < 256)
}

/** "Thanks.Me too", where a blank is missing, and names of files. Behind "https://" they are addresses all the same. */
const isMeantOtherwise = (host: string): boolean => /\.(?:[A-Z][a-z]+|zip|mov|\p{Script=Arabic}+)$/u.test(host)

const PORT = /(?::\d{2,5})?(?=([/?#])?)/y
const MAY_END_PATH = /[()[\]]|[\s"<>«»“”`\p{Extended_Pictographic}\p{RI}]/gu
const SENTENCE_END = /[.,:;!?،؛؟…'’*]/

/** Where an address ends whose host ends here. Brackets are part of it if they were opened in it, the end of the sentence isn't. */
function endOfAddress(text: string, hostEnd: number): number {
  PORT.lastIndex = hostEnd
  const hasPath = PORT.exec(text)![1] !== undefined
  if (!hasPath) return PORT.lastIndex
  let end = text.length
  let opened = 0
  MAY_END_PATH.lastIndex = PORT.lastIndex
  for (let sign = MAY_END_PATH.exec(text); sign; sign = MAY_END_PATH.exec(text)) {
    if (sign[0] === '(' || sign[0] === '[') opened++
    else if (!/[)\]]/.test(sign[0]) || opened-- === 0) {
      end = sign.index
      break
    }
  }
  while (SENTENCE_END.test(text[end - 1]!)) end--
  return end
}
