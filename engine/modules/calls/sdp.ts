// Session descriptions (RFC 4566), read as far as the order of audio formats needs it. What isn't understood passes through.

export interface SdpDocument {
  readonly version: number
  readonly origin: string
  readonly name: string
  /** All other lines before the first medium, as they stand. */
  readonly lines: readonly string[]
  readonly media: readonly SdpMedia[]
}

export interface SdpMedia {
  readonly type: string
  readonly port: number
  readonly protocol: string
  readonly formats: readonly SdpMediaFormat[]
  /**
   * The last direction line counts; without one it is sendrecv.
   */
  readonly direction: (typeof DIRECTIONS)[number]
  readonly lines: readonly string[]
}

export interface SdpMediaFormat {
  readonly payload: number
  /** Name, clock rate and channels, as "opus/48000/2"; formats with a fixed number may have none. */
  readonly encoding: string | undefined
  /**
   * In the order read. A piece without an equals sign, such as "0-16", is a name whose value is
   * undefined.
   */
  readonly parameters: ReadonlyMap<string, string | undefined>
  readonly feedback: readonly string[]
}

const DIRECTIONS = ['sendrecv', 'sendonly', 'recvonly', 'inactive'] as const

export function parseSdp(text: string): SdpDocument {
  // Line breaks at the end go first, or the split would leave an empty last line for the check
  // below to refuse. Blank lines further up are refused, counted from 0: the third line is #2.
  const lines = text.replace(/(\r?\n)+$/, '').split(/\r?\n/)
  for (const [index, line] of lines.entries()) if (line[1] !== '=') throw new Error(`Incorrect Line #${index} in SDP`)
  let at = 0
  const take = (type: string): string => {
    const line = lines[at++]
    if (line === undefined) throw new Error('End reached')
    if (line[0] !== type) throw new Error(`Type mismatch. Expected: ${type}, got: ${line[0]}`)
    return line.slice(2)
  }
  const untilMedia = () => {
    const from = at
    while (at < lines.length && lines[at]![0] !== 'm') at++
    return lines.slice(from, at)
  }
  // The properties are evaluated in this order and each moves `at` on, so they can't be
  // rearranged: v, o and s have to be the first three lines.
  const session = { version: whole(take('v')), origin: take('o'), name: take('s'), lines: untilMedia() }
  const media: SdpMedia[] = []
  // `untilMedia` stops only at an m line or the end, so `take('m')` can't fail here. It has to run
  // before the second argument, which starts behind that line.
  while (at < lines.length) media.push(parseMedia(take('m'), untilMedia()))
  return { ...session, media }
}

/**
 * Attributes are gathered by payload number first and joined to the formats afterwards, so their
 * order among themselves doesn't matter. Those of a number that the m line doesn't list are lost.
 */
function parseMedia(head: string, all: readonly string[]): SdpMedia {
  const [type = '', port = '', protocol = '', ...payloads] = head.split(' ')
  const encodings = new Map<number, string>()
  const parameters = new Map<number, Map<string, string | undefined>>()
  const feedback = new Map<number, string[]>()
  const lines: string[] = []
  let direction: SdpMedia['direction'] = 'sendrecv'
  for (const line of all) {
    // Without a match all three stay undefined and the line is kept as it is, as with "a=rtcp-fb:*
    // nack", which names no single payload.
    const [, kind, payload, rest = ''] = /^a=(rtpmap|fmtp|rtcp-fb):(\d+) (.*)$/.exec(line) ?? []
    const found = DIRECTIONS.find((one) => line === `a=${one}`)
    if (found) direction = found
    else if (kind === 'rtpmap') encodings.set(Number(payload), rest)
    else if (kind === 'fmtp') parameters.set(Number(payload), parseParameters(rest))
    else if (kind === 'rtcp-fb') feedback.set(Number(payload), [...(feedback.get(Number(payload)) ?? []), rest])
    else lines.push(line)
  }
  const formats = payloads.map(whole).map((payload) => ({
    payload,
    encoding: encodings.get(payload),
    parameters: parameters.get(payload) ?? new Map(),
    feedback: feedback.get(payload) ?? [],
  }))
  return { type, port: whole(port), protocol, formats, direction, lines }
}

function parseParameters(text: string): Map<string, string | undefined> {
  const pieces = text.split(';').map((piece) => piece.trim())
  return new Map(
    pieces.filter(Boolean).map((piece) => {
      // Only the first equals sign divides: "a=b=c" becomes "a" with the value "b=c".
      const equals = piece.indexOf('=')
      return equals < 0 ? [piece, undefined] : [piece.slice(0, equals), piece.slice(equals + 1)]
    }),
  )
}

function whole(text: string): number {
  // `Number('')` would be 0, so a missing port would pass unnoticed without this check.
  if (!/^\d+$/.test(text)) throw new Error(`Not a number in SDP: ${text}`)
  return Number(text)
}

export function writeSdp({ version, origin, name, lines, media }: SdpDocument): string {
  const all = [`v=${version}`, `o=${origin}`, `s=${name}`, ...lines, ...media.flatMap(mediaLines)]
  return all.map((line) => `${line}\r\n`).join('')
}

/**
 * Formats are written in the order of the array, both in the m line and in their attributes; this
 * is what makes a reordering take effect.
 */
const mediaLines = ({ type, port, protocol, formats, direction, lines }: SdpMedia): string[] => [
  `m=${[type, port, protocol, ...formats.map(({ payload }) => payload)].join(' ')}`,
  `a=${direction}`,
  ...formats.flatMap(formatLines),
  ...lines,
]

function formatLines({ payload, encoding, parameters, feedback }: SdpMediaFormat): string[] {
  // Each value brings its own space and semicolon: "minptime=10;useinbandfec=1" is written as "
  // minptime=10; useinbandfec=1;".
  const values = [...parameters].map(([name, value]) => ` ${value === undefined ? name : `${name}=${value}`};`)
  return [
    ...(encoding === undefined ? [] : [`a=rtpmap:${payload} ${encoding}`]),
    ...(values.length > 0 ? [`a=fmtp:${payload}${values.join('')}`] : []),
    ...feedback.map((value) => `a=rtcp-fb:${payload} ${value}`),
  ]
}

const isIsac = ({ encoding }: SdpMediaFormat) => /^isac\//i.test(encoding ?? '')

/** Puts iSAC first where it is offered. Other descriptions stay as the web view wrote them. */
export function preferIsac(sdp: string): string {
  // Parsing comes first, so malformed or empty text throws even where there is no iSAC to move.
  const document = parseSdp(sdp)
  if (!document.media.some(({ formats }) => formats.some(isIsac))) return sdp
  const media = document.media.map((one) => {
    // Only the first iSAC format of a medium moves, the others keep their order: 111 103 9 110
    // becomes 103 111 9 110.
    const first = one.formats.find(isIsac)
    return first ? { ...one, formats: [first, ...one.formats.filter((format) => format !== first)] } : one
  })
  return writeSdp({ ...document, media })
}
