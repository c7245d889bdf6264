// JSON that keeps 64-bit numbers whole. Ids and dates outgrow what a JavaScript number holds, so on reading such a number
// becomes its decimal text, and on writing a bigint becomes plain digits.

export type Json = null | boolean | number | string | Json[] | { [name: string]: Json }

// A text without 16 digits in a row (a point may stand between them) or a three-digit exponent holds no number that could lose anything.
const SUSPICIOUS = /[\d.]{16}|\d[eE]\+?\d{3}/

// Strings are taken whole, so digits inside them stay untouched. Both halves match whatever follows, closed or not, which keeps
// the search linear on hostile texts; JSON.parse judges the result.
const STRING_OR_NUMBER = /"[^"\\]*(?:\\[\s\S][^"\\]*)*(?:"|\\?$)|-?\d[\d.eE+-]*/g
const NUMBER = /^-?(?:0|[1-9]\d*)(?:\.\d+)?(?:[eE][+-]?\d+)?$/
const AFTER_VALUE = /\s*(?:[,\]}]|$)/y

/** No program nests its data this deep; whoever walks through it, or makes a text of it, would run out of stack. */
const DEEPEST = 500

/**
 * Parses a JSON text; a number that would lose digits as a JavaScript number is returned as its decimal text. Whatever comes out
 * can be turned into a text or number without an error. Throws on broken JSON.
 */
export function parseJson(text: string): Json {
  const value = parseExact(text)
  // Letters may be written as their codes. Most texts hold none of this, and cost no walk.
  return text.includes('toString') || text.includes('\\u00') || hasMany('[', text) || hasMany('{', text) ? tame(value) : value
}

function hasMany(bracket: string, text: string): boolean {
  let count = 0
  for (let at = text.indexOf(bracket); at >= 0; at = text.indexOf(bracket, at + 1)) if (++count > DEEPEST / 2) return true
  return false
}

/** An object with a member named "toString" has no text of its own any more: `String(value)` throws. */
function tame(root: Json): Json {
  let level = [root]
  for (let depth = 0; level.length > 0; depth++) {
    if (depth > DEEPEST) throw new SyntaxError('The JSON text is nested too deep')
    const next: Json[] = []
    for (const value of level) {
      if (typeof value !== 'object' || value === null) continue
      if (Object.hasOwn(value, 'toString')) Reflect.deleteProperty(value, 'toString')
      for (const member of Object.values(value)) next.push(member)
    }
    level = next
  }
  return root
}

function parseExact(text: string): Json {
  if (!SUSPICIOUS.test(text)) return JSON.parse(text)
  const quoted = text.replace(STRING_OR_NUMBER, (token, at: number) => {
    if (token[0] === '"' || token.length < 5 || !NUMBER.test(token) || survives(token)) return token
    // Only where a value may stand: a broken text must not become a valid one.
    AFTER_VALUE.lastIndex = at + token.length
    return AFTER_VALUE.test(text) ? `"${token}"` : token
  })
  return JSON.parse(quoted)
}

/** `parseJson`, and what stands at the given dotted paths becomes text in any case, so that ids always arrive in one form. */
export function enhancedJsonParse(text: string, textPaths: Iterable<string> = []): Json {
  const root = parseJson(text)
  for (const path of textPaths) {
    const names = path.split('.')
    const last = names.pop()!
    let parent: Json | undefined = root
    for (const name of names) parent = member(parent, name)
    const value = member(parent, last)
    if (value === undefined || value === null) continue
    // member() found the value inside an object, so the parent is one.
    ;(parent as { [name: string]: Json })[last] = Array.isArray(value) ? value.map(asText) : asText(value)
  }
  return root
}

/** Writes plain data as JSON without indentation; a bigint is written with all its digits and no quotes. */
export function writeJson(value: unknown): string {
  return write(value) ?? 'null'
}

/** Decimal text of a 64-bit number; the empty text stands for none. */
export function longText(value: bigint | null | undefined): string {
  return value == null ? '' : value.toString()
}

/** The 64-bit number a text holds; null for none, an empty text, and anything that is no decimal number of 64 bits. */
export function parseLong(text: string | number | null | undefined): bigint | null {
  if (text == null || !/^[+-]?\d{1,19}$/.test(String(text))) return null
  const value = BigInt(typeof text === 'string' && text[0] === '+' ? text.slice(1) : text)
  return BigInt.asIntN(64, value) === value ? value : null
}

/** Decimal text; as a sort key with its sign and 19 digits, so that all positive keys sort as text. */
export function formatSortKey(value: bigint, isSortKey: boolean): string {
  if (!isSortKey) return value.toString()
  const negative = value < 0n
  return (negative ? '-' : '+') + (negative ? -value : value).toString().padStart(19, '0')
}

// Whether a number text comes back unchanged from a JavaScript number.
function survives(text: string): boolean {
  const value = Number(text)
  if (/^-?\d+$/.test(text)) return Number.isSafeInteger(value) || (String(value) === text && BigInt(value) === BigInt(text))
  return Number.isFinite(value) && significantDigits(String(value)) === significantDigits(text)
}

function significantDigits(text: string): string {
  const digits = text.replace(/[eE].*/, '').replace(/[-.]/g, '')
  // By hand: a pattern for zeros at the end would begin anew at each zero of a hostile number.
  let [start, end] = [0, digits.length]
  while (digits[start] === '0') start++
  while (end > start && digits[end - 1] === '0') end--
  return digits.slice(start, end)
}

function member(value: Json | undefined, name: string): Json | undefined {
  return typeof value === 'object' && value !== null && !Array.isArray(value) && Object.hasOwn(value, name) ? value[name] : undefined
}

function asText(value: Json): Json {
  return typeof value === 'number' || typeof value === 'boolean' ? String(value) : value
}

function write(value: unknown): string | undefined {
  if (typeof value === 'bigint') return value.toString()
  if (Array.isArray(value)) return `[${value.map((item) => write(item) ?? 'null').join(',')}]`
  if (typeof value !== 'object' || value === null || 'toJSON' in value) return JSON.stringify(value)
  const members: string[] = []
  for (const [name, item] of Object.entries(value)) {
    const text = write(item)
    if (text !== undefined) members.push(`${JSON.stringify(name)}:${text}`)
  }
  return `{${members.join(',')}}`
}
