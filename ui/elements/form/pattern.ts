// The patterns of a form come from whoever made it, and are tried at every key that somebody presses. The browser's own search
// tries every way in which a text could fit, which for "(\w+\s?)+" and thirty letters takes longer than anybody waits. This one
// follows all ways at once, so its time grows with the text alone.

interface Pattern {
  test(text: string): boolean
}

type Step =
  /** One character that has to fit. */
  | { fits: RegExp }
  /** A condition on the place itself: an end of the text or of a word. */
  | { holds: (text: string, at: number) => boolean }
  /** Goes on at these distances. */
  | { go: readonly number[] }

/** Repeated parts are written out. Longer patterns, and those that refer to what an earlier part held, are left to the browser. */
const LONGEST = 2000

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
  /\\(?:x[\da-f]{2}|u[\da-f]{4}|c[a-z]|[\s\S])|\[(?:\\[\s\S]|[^\]\\])*\]|\((?:\?(?::|<(?![=!])[^>]*>|<?[=!]))?|\{\d+(?:,\d*)?\}|[\s\S]/giy

/** The steps of a pattern that is known to be one; null when it asks for more than steps can tell. */
function stepsOf(pattern: string): Step[] | null {
  const tokens = pattern.match(TOKEN) ?? []
  let at = 0

  const repeat = (part: Step[], least: number, most: number): Step[] => {
    if (part.length * (Number.isFinite(most) ? most : least + 1) > LONGEST) throw new RangeError('The pattern is too long')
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
      const inner = any()
      at++
      if (!/[=!]$/.test(token)) return inner
      const isWanted = token.endsWith('=')
      if (token[2] === '<') return [{ holds: (text, at) => fits(inner, text, { end: at }) === isWanted }]
      return [{ holds: (text, at) => fits(inner, text, { begin: at }) === isWanted }]
    }
    const holds = PLACES[token]
    if (holds) return [{ holds }]
    if (/^\\[1-9k]/.test(token)) throw new RangeError('The pattern refers to an earlier part')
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
  try {
    const steps = any()
    return steps.length > LONGEST ? null : steps
  } catch (error) {
    if (error instanceof RangeError) return null
    throw error
  }
}

/** Whether something in the text fits; where a place is given, only what begins or ends there. */
function fits(steps: readonly Step[], text: string, { begin, end }: { begin?: number; end?: number } = {}): boolean {
  let next = new Set<number>()
  for (let at = begin ?? 0; at <= (end ?? text.length); at++) {
    const here = next
    if (begin === undefined || at === begin) here.add(0)
    next = new Set()
    // What is added meanwhile gets its turn too.
    for (const place of here) {
      const step = steps[place]
      if (!step) {
        if (end === undefined || at === end) return true
      } else if ('go' in step) for (const distance of step.go) here.add(place + distance)
      else if ('holds' in step) step.holds(text, at) && here.add(place + 1)
      else if (at < text.length && step.fits.test(text[at]!)) next.add(place + 1)
    }
  }
  return false
}

const known = new Map<string, Pattern | null>()

/** Null for no pattern, and for one that can't be read: what doesn't compile is no rule. */
export function compilePattern(pattern: string | undefined): Pattern | null {
  if (!pattern) return null
  let compiled = known.get(pattern)
  if (compiled === undefined) {
    try {
      const own = new RegExp(pattern)
      const steps = isPlain(pattern) ? null : stepsOf(pattern)
      compiled = steps ? { test: (text) => fits(steps, text) } : own
    } catch {
      compiled = null
    }
    known.set(pattern, compiled)
  }
  return compiled
}
