/*
 * Builds tiny pictures and films byte by byte, each with a place written into its notes, and
 * compares what `withoutTraces` leaves with the same file built without them. The builders follow
 * only as much of each format as the cleaning reads, so no real decoder is needed. A result of
 * null means that the picture has to be drawn anew.
 */
import { expect, test } from 'vitest'
import { withoutTraces } from './traces'

const ascii = (text: string) => [...new TextEncoder().encode(text)]
const u16 = (value: number) => [value >> 8, value & 255]
const u32 = (value: number) => [...u16(value >>> 16), ...u16(value & 0xffff)]
const PLACE = ascii('35.6892N 51.3890E, Phone 12')
/** What a camera writes: how it was held, then where. */
const exif = (how: number) => [
  ...ascii('MM'),
  0,
  42,
  ...u32(8),
  ...u16(1),
  0x01,
  0x12,
  0,
  3,
  ...u32(1),
  ...u16(how),
  0,
  0,
  ...u32(0),
  ...PLACE,
]

/**
 * The length counts its own two bytes but not the two of the mark before it.
 */
const segment = (kind: number, body: number[]) => [0xff, kind, ...u16(body.length + 2), ...body]
const jpeg = (how: number) => {
  const table = segment(0xdb, [0, 1, 2, 3])
  const profile = segment(0xe2, ascii('ICC_PROFILE\0colours'))
  // Behind the header come picture bytes in which 255 is followed by 0 and by 0xd0. Neither ends
  // the scan, so all of them have to survive.
  const scan = [...segment(0xda, [1, 2, 3]), 7, 0xff, 0, 8, 0xff, 0xd0, 9]
  const note = segment(0xe1, [...ascii('Exif\0\0'), ...exif(how)])
  const other = segment(0xe1, [...ascii('http://ns.adobe.com/xap/1.0/\0'), ...PLACE])
  // A second picture behind the end of the first, with notes of its own; it has to vanish whole.
  const more = [0xff, 0xd8, ...note, 0xff, 0xd9]
  return {
    taken: [0xff, 0xd8, ...note, ...other, ...segment(0xed, PLACE), ...profile, ...table, ...scan, 0xff, 0xd9, ...more],
    drawn: [...profile, ...table, ...scan, 0xff, 0xd9],
  }
}
/**
 * The last four bytes fill the place of the checksum, which is copied and never checked.
 */
const chunk = (name: string, body: number[]) => [...u32(body.length), ...ascii(name), ...body, 1, 2, 3, 4]
const png = (notes: number[]) => [
  ...[0x89, ...ascii('PNG'), 13, 10, 26, 10, ...chunk('IHDR', [1])],
  ...[...notes, ...chunk('gAMA', [2]), ...chunk('IDAT', [3]), ...chunk('IEND', [])],
]
/**
 * Sizes are written into one byte, so everything has to stay below 256. A part of odd length gets
 * a zero behind it that its size doesn't count: 'VP8 ' says 3 and takes 4.
 */
const webp = (flags: number, notes: number[]) => {
  const part = (name: string, body: number[]) => [...ascii(name), body.length, 0, 0, 0, ...body, ...(body.length % 2 ? [0] : [])]
  const body = [...ascii('WEBP'), ...part('VP8X', [flags, 0]), ...part('VP8 ', [5, 6, 7]), ...(notes.length > 0 ? part('EXIF', notes) : [])]
  return [...ascii('RIFF'), body.length, 0, 0, 0, ...body]
}
const box = (name: string, ...bodies: number[][]) => [...u32(8 + bodies.flat().length), ...ascii(name), ...bodies.flat()]
/**
 * Puts the same box at two depths, inside the track and beside it, so that the descent into both
 * is tested.
 */
const film = (about: (place: number[]) => number[]) => [
  ...box('ftyp', ascii('mp42')),
  ...box('moov', box('mvhd', [1]), box('trak', box('tkhd', [2]), about(PLACE)), about(PLACE)),
  ...box('mdat', [3, 4]),
]

const clean = async (bytes: number[], type = '') => {
  const parts = await withoutTraces(new Blob([new Uint8Array(bytes)], { type }))
  return parts && [...new Uint8Array(await new Blob(parts).arrayBuffer())]
}

test('a JPEG keeps what is drawn, and how the camera was held', async () => {
  expect(await clean(jpeg(1).taken)).toEqual([0xff, 0xd8, ...jpeg(1).drawn])
  const upright = (await clean(jpeg(6).taken))!
  expect(upright.slice(-jpeg(6).drawn.length)).toEqual(jpeg(6).drawn)
  // The new segment takes 2 + 2 + 6 + 26 = 36 bytes, from 2 to 38. The 26 are the table with its
  // single row, without the place that followed it.
  expect(upright.slice(2, 38)).toEqual([...segment(0xe1, [...ascii('Exif\0\0'), ...exif(6).slice(0, 26)])])
  // Sent on, it stays as it is.
  expect(await clean(upright)).toEqual(upright)
})

// WebP's flags lose the two bits that announce notes, 0b11100 becoming 0b10000. The film's boxes
// are renamed and zeroed at their old length, so nothing behind them moves.
test.each([
  ['PNG', png([...chunk('eXIf', exif(1)), ...chunk('iTXt', PLACE)]), png([])],
  ['WebP', webp(0b11100, exif(1)), webp(0b10000, [])],
  [
    'film',
    film((place) => box('udta', place)),
    film((place) =>
      box(
        'free',
        place.map(() => 0),
      ),
    ),
  ],
  ['document', ascii('%PDF-1.7 51.3890E'), ascii('%PDF-1.7 51.3890E')],
])('a %s keeps all but the notes', async (_, taken, seen) => {
  expect(await clean(taken)).toEqual(seen)
})

// The first two are refused for the 6 in their notes, the AVIF for its type alone, since it holds
// no notes.
test.each([
  ['PNG that says how it was held', png(chunk('eXIf', exif(6))), 'image/png'],
  ['WebP that does', webp(0b1000, exif(6)), 'image/webp'],
  ['AVIF', box('ftyp', ascii('avif')), 'image/avif'],
])('a %s has to be drawn anew', async (_, taken, type) => {
  expect(await clean(taken, type)).toBeNull()
})

// Tries each shorter beginning of each file. The result may outgrow its input only by what a JPEG
// gets added: 36 bytes for how it was held and 2 for the end. Null counts as 0.
test('a damaged file comes to an end', async () => {
  const { taken } = jpeg(6)
  for (const whole of [taken, png(chunk('eXIf', exif(6))), webp(8, exif(6)), film((place) => box('udta', place))])
    for (let length = 0; length < whole.length; length++)
      expect((await clean(whole.slice(0, length)))?.length ?? 0).toBeLessThanOrEqual(length + 38)
})
