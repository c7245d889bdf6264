// Finds web addresses written in plain text. One regular expression for a whole address would need time that grows with the
// square of a hostile text's length, so each piece has its own, and no part of a host is read again after it has failed.

const LETTER = String.raw`\p{L}\p{M}`
const CREDENTIAL = String.raw`(?:[\w$.+!*'(),;?&=-]|%[\dA-Fa-f]{2})`
const SCHEME = /(?:[Hh]ttps?|[Rr]tsp):\/\//uy
const CREDENTIALS = new RegExp(`${CREDENTIAL}{1,64}(?::${CREDENTIAL}{1,25})?@`, 'uy')
const LABEL = new RegExp(String.raw`[${LETTER}\p{N}](?:[${LETTER}\p{N}-]{0,61}[${LETTER}\p{N}])?\.`, 'uy')
// Port and path. The address ends where a word ends, or with the text, but for a sentence's last mark.
const REST = String.raw`(?::\d{1,5})?(?:\/(?:[${LETTER}\p{N};\/?:@&=#~.+!*'(),_\-]|%[\dA-Fa-f]{2})*)?(?:(?<=[${LETTER}\p{N}_])(?![${LETTER}\p{N}_])|(?<![.,:;!?])$)`
const TOP_LABEL = new RegExp(`[${LETTER}]{2,63}${REST}`, 'uy')
const OCTET = String.raw`(?:25[0-5]|2[0-4]\d|[01]\d{2}|[1-9]\d|\d)`
const NUMERIC = new RegExp(String.raw`(?!0\.)${OCTET}(?:\.${OCTET}){3}${REST}`, 'uy')

/** Where the match ends, or -1. */
function endOf(pattern: RegExp, text: string, from: number): number {
  pattern.lastIndex = from
  return pattern.test(text) ? pattern.lastIndex : -1
}

/** Tells where an address that begins at a position ends, or -1. Positions must be asked for in rising order. */
export function addressFinder(text: string): (from: number) => number {
  // Labels in between belong to a row that has no top-level label behind them.
  let barren = { from: 0, to: 0 }

  function namedHost(from: number): number {
    if (from >= barren.from && from < barren.to) return -1
    const ends: number[] = []
    for (let at = endOf(LABEL, text, from); at !== -1; at = endOf(LABEL, text, at)) ends.push(at)
    barren = { from, to: ends.at(-1) ?? from }
    // The longest name wins.
    for (const start of ends.reverse()) {
      const end = endOf(TOP_LABEL, text, start)
      if (end !== -1) return end
    }
    return -1
  }
  function host(from: number): number {
    const end = namedHost(from)
    return end === -1 ? endOf(NUMERIC, text, from) : end
  }

  return (from) => {
    const afterScheme = endOf(SCHEME, text, from)
    if (afterScheme === -1) return host(from)
    const afterCredentials = endOf(CREDENTIALS, text, afterScheme)
    const end = afterCredentials === -1 ? -1 : host(afterCredentials)
    return end === -1 ? host(afterScheme) : end
  }
}
