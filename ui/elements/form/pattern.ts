// The patterns of a form come from whoever made it, and are tried at every key that somebody presses. The browser's own search
// tries every way in which a text could fit, which for "(\w+\s?)+" and thirty letters takes longer than anybody waits. This one
// follows all ways at once, so its time grows with the text alone. Where a pattern names what an earlier part held, each way counts by
// itself; there, as for very long patterns, the search has a limit.

interface Pattern {
  /** Null where it would take too long: then it is no rule. */
  test(text: string): boolean | null
}

type Step =
  /** One character that has to fit. */
  | { fits: RegExp }
  /** A condition on the place itself: an end of the text or of a word. */
  | { holds: (text: string, at: number) => boolean }
  /** Goes on at these distances. */
  | { go: readonly number[] }
  /** A part begins or ends that is named later. */
  | { opens: string }
  | { closes: string }
  /** The text that such a part held comes again. */
  | { again: string }

/** Repeated parts are written out. */
const LONGEST = 20_000
/** Places that one test looks at, some tens of milliseconds. */
const MOST_PLACES = 300_000
class TooLong extends Error {}

/** With a single repetition of a single character nothing can run away, and the browser is quicker. */
const isPlain = (pattern: string) => (pattern.match(/[*+?{|]/g) ?? []).length <= 1 && !/\)[*+?{]/.test(pattern)

const isWord = (text: string, at: number) => /^\w$/.test(text[at] ?? '')
const isEdge = (text: string, at: number) => isWord(text, at - 1) !== isWord(text, at)
const PLACES: Readonly<Record<string, (text: string, at: number) => boolean>> = {
  '^': (_, at) => at === 0,
  $: (text, at) => at === text.length,
  '\\b': isEdge,
  '\\B': (text, at) => !isEdge(text, at),
}

const TOKEN =
  /\\(?:[1-9]\d*|k<[^>]*>|x[\da-f]{2}|u[\da-f]{4}|c[a-z]|[\s\S])|\[(?:\\[\s\S]|[^\]\\])*\]|\((?:\?(?::|<(?![=!])[^>]*>|<?[=!]))?|\{\d+(?:,\d*)?\}|[\s\S]/giy

const nameIn = (token: string) => /^\\(?:k<(.*)>|([1-9]\d*))$/.exec(token)?.slice(1).find(Boolean)

/** The steps of a pattern that is known to be one. */
function stepsOf(pattern: string): Step[] {
  const tokens = pattern.match(TOKEN) ?? []
  const named = new Set(tokens.flatMap((token) => nameIn(token) ?? []))
  let parts = 0
  let at = 0

  const repeat = (part: Step[], least: number, most: number): Step[] => {
    if (part.length * (Number.isFinite(most) ? most : least + 1) > LONGEST) throw new TooLong()
    const must = Array.from({ length: least }, () => part).flat()
    if (most === Number.POSITIVE_INFINITY) return [...must, { go: [1, part.length + 2] }, ...part, { go: [-part.length - 1] }]
    return [...must, ...Array.from({ length: most - least }, () => [{ go: [1, part.length + 1] }, ...part]).flat()]
  }
  const quantified = (part: Step[]): Step[] => {
    const [, least, comma, most] = /^\{(\d+)(,?)(\d*)\}$/.exec(tokens[at] ?? '') ?? []
    const bounds = { '*': [0, Number.POSITIVE_INFINITY], '+': [1, Number.POSITIVE_INFINITY], '?': [0, 1] }[tokens[at] ?? '']
    if (!bounds && least === undefined) return part
    at++
    if (tokens[at] === '?') at++ // whether it takes few or many makes no difference here
    if (bounds) return repeat(part, bounds[0]!, bounds[1]!)
    return repeat(part, Number(least), comma ? Number(most || Number.POSITIVE_INFINITY) : Number(least))
  }
  const single = (): Step[] => {
    const token = tokens[at++]!
    if (token[0] === '(') {
      const name = token === '(' || /^\(\?<[^=!]/.test(token) ? [`${++parts}`, token.slice(3, -1)].find((one) => named.has(one)) : undefined
      const inner = any()
      at++
      if (!/[=!]$/.test(token)) return name ? [{ opens: name }, ...inner, { closes: name }] : inner
      const isWanted = token.endsWith('=')
      if (token[2] === '<') return [{ holds: (text, at) => fits(inner, text, { end: at }) === isWanted }]
      return [{ holds: (text, at) => fits(inner, text, { begin: at }) === isWanted }]
    }
    const holds = PLACES[token]
    if (holds) return [{ holds }]
    const again = nameIn(token)
    if (again) return [{ again }]
    return [{ fits: new RegExp(`^${/^[{}\]]/.test(token) ? `\\${token}` : token}$`) }]
  }
  const all = (): Step[] => {
    const steps: Step[] = []
    while (at < tokens.length && tokens[at] !== '|' && tokens[at] !== ')') steps.push(...quantified(single()))
    return steps
  }
  const any = (): Step[] => {
    const first = all()
    if (tokens[at] !== '|') return first
    at++
    const others = any()
    return [{ go: [1, first.length + 2] }, ...first, { go: [others.length + 1] }, ...others]
  }
  const steps = any()
  if (steps.length > LONGEST) throw new TooLong()
  return steps
}

interface Span {
  begin?: number
  end?: number
}

/** Whether something in the text fits; where a place is given, only what begins or ends there. */
function fits(steps: readonly Step[], text: string, span: Span = {}): boolean {
  if (steps.some((step) => 'again' in step)) return fitsAgain(steps, text, span)
  const { begin, end } = span
  let next = new Set<number>()
  let places = 0
  for (let at = begin ?? 0; at <= (end ?? text.length); at++) {
    const here = next
    if (begin === undefined || at === begin) here.add(0)
    next = new Set()
    // What is added meanwhile gets its turn too.
    for (const place of here) {
      if (++places > MOST_PLACES) throw new TooLong()
      const step = steps[place]
      if (!step) {
        if (end === undefined || at === end) return true
      } else if ('go' in step) for (const distance of step.go) here.add(place + distance)
      else if ('holds' in step) step.holds(text, at) && here.add(place + 1)
      else if ('fits' in step) at < text.length && step.fits.test(text[at]!) && next.add(place + 1)
      else here.add(place + 1)
    }
  }
  return false
}

/** The same where what a part held matters: one way after the other, none twice. */
function fitsAgain(steps: readonly Step[], text: string, { begin, end }: Span): boolean {
  type Way = [place: number, at: number, held: Readonly<Record<string, string>>, open: Readonly<Record<string, number>>]
  const last = end ?? text.length
  const ways: Way[] = Array.from({ length: begin === undefined ? last + 1 : 1 }, (_, index) => [0, (begin ?? last) - index, {}, {}])
  const seen = new Set<string>()
  for (let way = ways.pop(); way; way = ways.pop()) {
    const key = JSON.stringify(way)
    if (seen.has(key)) continue
    if (seen.add(key).size > MOST_PLACES / 10) throw new TooLong()
    const [place, at, held, open] = way
    const step = steps[place]
    if (!step) {
      if (end === undefined || at === end) return true
    } else if ('go' in step) for (const distance of step.go) ways.push([place + distance, at, held, open])
    else if ('holds' in step) step.holds(text, at) && ways.push([place + 1, at, held, open])
    else if ('fits' in step) at < last && step.fits.test(text[at]!) && ways.push([place + 1, at + 1, held, open])
    else if ('opens' in step) ways.push([place + 1, at, held, { ...open, [step.opens]: at }])
    else if ('closes' in step) ways.push([place + 1, at, { ...held, [step.closes]: text.slice(open[step.closes], at) }, open])
    else {
      const wanted = held[step.again] ?? ''
      if (text.startsWith(wanted, at) && at + wanted.length <= last) ways.push([place + 1, at + wanted.length, held, open])
    }
  }
  return false
}

const searchFor = (steps: readonly Step[]): Pattern => ({
  test(text) {
    try {
      return fits(steps, text)
    } catch (error) {
      if (error instanceof TooLong) return null
      throw error
    }
  },
})

const known = new Map<string, Pattern | null>()

/** Null for no pattern, and for one that can't be read: what doesn't compile is no rule. */
export function compilePattern(pattern: string | undefined): Pattern | null {
  if (!pattern) return null
  let compiled = known.get(pattern)
  if (compiled === undefined) {
    try {
      const own = new RegExp(pattern)
      compiled = isPlain(pattern) ? own : searchFor(stepsOf(pattern))
    } catch (error) {
      if (error instanceof TooLong) console.warn('A pattern is too long to be a rule')
      compiled = null
    }
    known.set(pattern, compiled)
  }
  return compiled
}
