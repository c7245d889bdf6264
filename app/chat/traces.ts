// Cameras write into pictures and films where they were taken, and with what. Whoever sends one to be looked at means what is seen.

/** Numbers of JPEG's segments. */
const JPEG = { start: 0xd8, end: 0xd9, scan: 0xda, exif: 0xe1, profile: 0xe2, adobe: 0xee, note: 0xfe }
/** Parts of a PNG that say how it is drawn, beside those that it can't be without. */
const PNG_DRAWN = 'tRNS gAMA cHRM sRGB iCCP cICP mDCv cLLi sBIT pHYs bKGD hIST sPLT acTL fcTL fdAT'.split(' ')
const WEBP_DRAWN = ['VP8X', 'VP8 ', 'VP8L', 'ALPH', 'ANIM', 'ANMF', 'ICCP']
/** Boxes of a film that describe it. */
const ABOUT_FILM = ['udta', 'meta', 'uuid']
/** Larger than any film's table of contents: no memory is filled for a damaged one. */
const MOST_READ = 256 * 1_048_576

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
const nameAt = (bytes: Uint8Array, at: number, length = 4) => String.fromCharCode(...bytes.subarray(at, at + length))

/** How the camera was held, 1 to 8: the picture would lie on its side without it. */
function heldHow(exif: Uint8Array): number {
  const view = viewOf(exif)
  const isLittle = exif[0] === 0x49
  try {
    const table = view.getUint32(4, isLittle)
    for (let row = 0; row < view.getUint16(table, isLittle); row++) {
      const at = table + 2 + row * 12
      if (view.getUint16(at, isLittle) === 0x112) return view.getUint16(at + 8, isLittle)
    }
  } catch {
    // Cut short: it says nothing.
  }
  return 1
}

/** The segment that says this and nothing else. */
const heldSo = (how: number) =>
  new Uint8Array([
    ...[0xff, JPEG.exif, 0, 34, 0x45, 0x78, 0x69, 0x66, 0, 0],
    ...[0x4d, 0x4d, 0, 42, 0, 0, 0, 8, 0, 1, 0x01, 0x12, 0, 3, 0, 0, 0, 1, 0, how, 0, 0, 0, 0, 0, 0],
  ])

function cleanJpeg(bytes: Uint8Array): Uint8Array[] {
  const view = viewOf(bytes)
  const kept = [bytes.subarray(0, 2)]
  for (let at = 2; at + 4 <= bytes.length; ) {
    const kind = bytes[at + 1]!
    if (bytes[at] !== 0xff) return [...kept, bytes.subarray(at)] // Damaged: browsers draw what they can.
    if (kind === 0xff) {
      at++ // It only fills up.
      continue
    }
    // More pictures may follow, with notes of their own: nobody draws them.
    if (kind === JPEG.end) break
    let end = at + 2 + view.getUint16(at + 2)
    if (kind === JPEG.scan) while (end < bytes.length && !(bytes[end] === 0xff && isSegment(bytes[end + 1]))) end++
    const segment = bytes.subarray(at, end)
    if (kind === JPEG.exif && nameAt(segment, 4) === 'Exif') {
      const how = heldHow(segment.subarray(10))
      if (how > 1 && how <= 8) kept.push(heldSo(how))
    } else if (isDrawnInJpeg(kind, segment)) kept.push(segment)
    at = end
  }
  return [...kept, new Uint8Array([0xff, JPEG.end])]
}

/** Among the picture's own bytes, 255 is followed by 0 or by a mark to begin anew. */
const isSegment = (kind = 0) => kind !== 0 && kind !== 0xff && !(kind >= 0xd0 && kind <= 0xd7)

function isDrawnInJpeg(kind: number, segment: Uint8Array): boolean {
  if (kind === JPEG.profile) return nameAt(segment, 4, 11) === 'ICC_PROFILE'
  return kind !== JPEG.note && (kind <= 0xe0 || kind > 0xef || kind === JPEG.adobe)
}

/** Null where it says how the camera was held: it has to be drawn anew. */
function cleanPng(bytes: Uint8Array): Uint8Array[] | null {
  const kept = [bytes.subarray(0, 8)]
  for (let at = 8; at + 12 <= bytes.length; ) {
    const end = at + 12 + viewOf(bytes).getUint32(at)
    const name = nameAt(bytes, at + 4)
    if (name === 'eXIf' && heldHow(bytes.subarray(at + 8, end)) > 1) return null
    if (/^[A-Z]/.test(name) || PNG_DRAWN.includes(name)) kept.push(bytes.subarray(at, end))
    // What a program has left behind it may be an older picture.
    if (name === 'IEND') break
    at = end
  }
  return kept
}

/** Null where it says how the camera was held, too. */
function cleanWebp(bytes: Uint8Array): Uint8Array[] | null {
  const kept: Uint8Array[] = []
  for (let at = 12; at + 8 <= bytes.length; ) {
    const size = viewOf(bytes).getUint32(at + 4, true)
    const end = at + 8 + size + (size % 2)
    const name = nameAt(bytes, at)
    const part = bytes.slice(at, end)
    if (name === 'EXIF' && heldHow(part.subarray(nameAt(part, 8) === 'Exif' ? 14 : 8)) > 1) return null
    // It announces what is taken out.
    if (name === 'VP8X') part[8]! &= ~0b1100
    if (WEBP_DRAWN.includes(name)) kept.push(part)
    at = end
  }
  const head = bytes.slice(0, 12)
  viewOf(head).setUint32(4, 4 + kept.reduce((sum, { length }) => sum + length, 0), true)
  return [head, ...kept]
}

/** Empties what describes a film. All else stays in its place, since the film's table names places. */
function emptyBoxes(bytes: Uint8Array, from = 0, until = bytes.length): void {
  for (let at = from; at + 8 <= until; ) {
    const size = viewOf(bytes).getUint32(at)
    const end = Math.min(until, size < 8 ? until : at + size)
    const name = nameAt(bytes, at + 4)
    if (name === 'moov' || name === 'trak') emptyBoxes(bytes, at + 8, end)
    else if (ABOUT_FILM.includes(name)) {
      bytes.set(new TextEncoder().encode('free'), at + 4)
      bytes.fill(0, at + 8, end)
    }
    at = end
  }
}

/** Only what describes it is read: a film may be larger than the memory. */
async function cleanFilm(file: Blob): Promise<BlobPart[]> {
  const parts: BlobPart[] = []
  for (let at = 0; at < file.size; ) {
    const head = new Uint8Array(await file.slice(at, at + 16).arrayBuffer())
    if (head.length < 8) return [...parts, file.slice(at)]
    const size = viewOf(head).getUint32(0)
    const length = size === 1 && head.length === 16 ? Number(viewOf(head).getBigUint64(8)) : size
    const end = length < 8 ? file.size : Math.min(file.size, at + length)
    const box = file.slice(at, end)
    if (['moov', ...ABOUT_FILM].includes(nameAt(head, 4)) && size > 1 && box.size < MOST_READ) {
      const bytes = new Uint8Array(await box.arrayBuffer())
      emptyBoxes(bytes)
      parts.push(bytes)
    } else parts.push(box)
    at = end
  }
  return parts
}

/** Firefox draws no picture that was put together of several parts. */
function joined(parts: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const all = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const part of parts) {
    all.set(part, at)
    at += part.length
  }
  return all
}

/**
 * A picture or film without place and device, drawn as before and byte by byte the same. Null for a picture that only drawing it anew rids of
 * them.
 */
export async function withoutTraces(file: Blob): Promise<BlobPart[] | null> {
  const start = new Uint8Array(await file.slice(0, 12).arrayBuffer())
  const whole = async () => new Uint8Array(await file.arrayBuffer())
  const known = (parts: Uint8Array[] | null) => parts && [joined(parts)]
  if (start[0] === 0xff && start[1] === JPEG.start) return known(cleanJpeg(await whole()))
  if (nameAt(start, 1, 3) === 'PNG') return known(cleanPng(await whole()))
  if (nameAt(start, 0) === 'RIFF' && nameAt(start, 8) === 'WEBP') return known(cleanWebp(await whole()))
  const isBoxed = nameAt(start, 4) === 'ftyp'
  if (isBoxed && file.type.startsWith('image/')) return null
  // Older films begin at once.
  return isBoxed || ['moov', 'mdat', 'wide', 'free'].includes(nameAt(start, 4)) ? cleanFilm(file) : [file]
}
