/**
 * Works out where each picture of an album goes, from nothing but the proportions and a width. The
 * tiles are placed first, and the size of the whole is then measured from how far they reach. Two
 * to four pictures, none wider than 2 to 1, get an arrangement that depends on their shapes;
 * larger albums and very wide pictures go in lines, chosen by score among the possible breaks.
 * Tiles come back in the order of the ratios, so a caller can match them by index.
 */
export interface Tile {
  x: number
  y: number
  width: number
  height: number
}

interface AlbumLayout {
  tiles: readonly Tile[]
  width: number
  height: number
}

/** As wide as a message can be. On a smaller screen the whole grid shrinks with its message. */
export const ALBUM_WIDTH = 464

const GAP = 2
/** A tile narrower than this shows nothing any more. */
const LEAST = 100

const clamp = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value))
const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0)

/** Places pictures of the given proportions (width by height) so that they fill a square of this width as well as they can. */
export function layoutAlbum(ratios: readonly number[], width: number): AlbumLayout {
  // No pictures give no tiles and a size of 0 by 0.
  const tiles = arrange(ratios, width)
  return {
    tiles,
    width: Math.max(0, ...tiles.map((tile) => tile.x + tile.width)),
    height: Math.max(0, ...tiles.map((tile) => tile.y + tile.height)),
  }
}

function arrange(ratios: readonly number[], width: number): Tile[] {
  if (ratios.length === 0) return []
  // The height follows the proportion but stays between LEAST and the width: at 464, a ratio of 2
  // gives 232, while 0.5 would give 928 and is held at 464.
  if (ratios.length === 1) return [{ x: 0, y: 0, width, height: Math.round(clamp(width / ratios[0]!, LEAST, width)) }]
  // Leans towards wide pictures: one more than the sum is divided.
  const average = (1 + sum(ratios)) / ratios.length
  // This comes before the choice by count, so even two pictures go in lines when one is wider than
  // 2.
  if (ratios.length > 4 || ratios.some((ratio) => ratio > 2)) return inLines(ratios, width, average)
  if (ratios.length === 2) return two(ratios, width, average)
  return ratios.length === 3 ? three(ratios, width) : four(ratios, width)
}

/**
 * Ratios from 0.8 to 1.2 are neither wide nor narrow and count as square.
 */
const isWide = (ratio: number) => ratio > 1.2
const isNarrow = (ratio: number) => ratio < 0.8

function two(ratios: readonly number[], width: number, average: number): Tile[] {
  const [a, b] = ratios as [number, number]
  const room = width - GAP
  const areWide = isWide(a) && isWide(b)
  if (areWide && average > 1.4 && b - a < 0.2) {
    // Both get the lowest of three heights: what either picture needs at full width, and half the
    // room. For 1.5 and 1.6 at 464 these are 309, 290 and 231, so 231 is taken and the pair is 464
    // high.
    const height = Math.round(Math.min(width / a, width / b, room / 2))
    return [
      { x: 0, y: 0, width, height },
      { x: 0, y: height + GAP, width, height },
    ]
  }
  const areSquare = ![a, b].some((ratio) => isWide(ratio) || isNarrow(ratio))
  // Unlike shapes share the room by proportion, but the second gets at least 40% and leaves the
  // first at least 150. For 0.6 and 1 in a room of 462 the second gets 289 and the first 173; the
  // common height is then 288.
  const second =
    areWide || areSquare ? room / 2 : Math.min(Math.round(Math.max(0.4 * room, room / a / (1 / a + 1 / b))), room - Math.round(1.5 * LEAST))
  const first = room - second
  const height = Math.min(width, Math.round(Math.min(first / a, second / b)))
  return [
    { x: 0, y: 0, width: first, height },
    { x: first + GAP, y: 0, width: second, height },
  ]
}

function three(ratios: readonly number[], width: number): Tile[] {
  const [a, b, c] = ratios as [number, number, number]
  const room = width - GAP
  if (isNarrow(a)) {
    // At these heights b and c come out equally wide, as lower × c equals upper × b. The lower one
    // never gets more than half the room.
    const lower = Math.round(Math.min(room / 2, (b * room) / (c + b)))
    const upper = room - lower
    const side = Math.max(LEAST, Math.round(Math.min(room / 2, lower * c, upper * b)))
    // The first picture gives way when its own width would leave too little for the side column.
    const first = Math.min(Math.round(width * a), room - side)
    return [
      { x: 0, y: 0, width: first, height: width },
      { x: first + GAP, y: 0, width: side, height: upper },
      { x: first + GAP, y: upper + GAP, width: side, height: lower },
    ]
  }
  // The cap keeps about a third of the room for the row below: a square on top at 464 gets 305 and
  // leaves 157.
  const top = Math.round(Math.min(width / a, 0.66 * room))
  const half = room / 2
  const below = Math.min(room - top, Math.round(Math.min(half / b, half / c)))
  return [
    { x: 0, y: 0, width, height: top },
    { x: 0, y: top + GAP, width: half, height: below },
    { x: half + GAP, y: top + GAP, width: half, height: below },
  ]
}

function four(ratios: readonly number[], width: number): Tile[] {
  const [a, b, c, d] = ratios as [number, number, number, number]
  const room = width - GAP
  const narrower = width - 2 * GAP
  if (isWide(a)) {
    const top = Math.round(Math.min(width / a, 0.66 * room))
    // The height at which the three lower pictures fill the row uncropped: three squares share
    // 460, which makes 153.
    const line = Math.round(narrower / (b + c + d))
    const first = Math.max(LEAST, Math.round(Math.min(0.4 * narrower, line * b)))
    const last = Math.round(Math.max(LEAST, 0.33 * narrower, line * d))
    // Takes the remainder, so that three tiles and two gaps add up to exactly the full width.
    const middle = narrower - first - last
    const height = Math.min(room - top, line)
    const y = top + GAP
    return [
      { x: 0, y: 0, width, height: top },
      { x: 0, y, width: first, height },
      { x: first + GAP, y, width: middle, height },
      { x: first + GAP + middle + GAP, y, width: last, height },
    ]
  }
  const first = Math.round(Math.min(width * a, 0.6 * room))
  // The width at which three pictures stacked uncropped fill the height. For three squares it is
  // 153; the last tile takes the rest, 460 - 153 - 153 = 154, so rounding leaves no step at the
  // bottom.
  const column = Math.round(narrower / (1 / b + 1 / c + 1 / d))
  const [upper, middle] = [Math.round(column / b), Math.round(column / c)]
  const side = Math.max(LEAST, Math.min(room - first, column))
  const x = first + GAP
  return [
    { x: 0, y: 0, width: first, height: width },
    { x, y: 0, width: side, height: upper },
    { x, y: upper + GAP, width: side, height: middle },
    { x, y: upper + middle + 2 * GAP, width: side, height: narrower - upper - middle },
  ]
}

/** Rows of one height each, every row as wide as the album. Of all ways to break the lines the one that comes closest to a square. */
function inLines(ratios: readonly number[], width: number, average: number): Tile[] {
  // Extreme shapes are planned as milder ones, or one picture would distort its whole line. In a
  // wide album a ratio of 0.6 counts as 1; in the others nothing counts as wider than 1.
  const cropped = ratios.map((ratio) => (average > 1.1 ? clamp(ratio, 1, 2.75) : clamp(ratio, 0.6667, 1)))
  const heightsOf = (counts: readonly number[]) => {
    let from = 0
    return counts.map((count) => {
      const line = cropped.slice(from, from + count)
      from += count
      // The height at which a line fills the width without its gaps: three squares at 464 get 460
      // / 3 = 153.3.
      return (width - (count - 1) * GAP) / sum(line)
    })
  }
  let best: { counts: readonly number[]; heights: readonly number[]; score: number } | undefined
  for (const counts of lineBreaks(ratios.length, average)) {
    const heights = heightsOf(counts)
    const tooLow = heights.some((height) => height < LEAST) ? 1.5 : 1
    const topHeavy = counts.some((count, line) => count > (counts[line + 1] ?? count)) ? 1.5 : 1
    // The distance from a square, made half as large again for a line that is too low and for one
    // holding more than the next. Five squares at 464 as 2 and 3 are 386.3 high and score 77.7; as
    // 3 and 2 they score 116.5, so the fuller line goes below.
    const score = Math.abs(sum(heights) + GAP * (counts.length - 1) - width) * tooLow * topHeavy
    if (!best || score < best.score) best = { counts, heights, score }
  }
  const tiles: Tile[] = []
  let y = 0
  best!.counts.forEach((count, line) => {
    const height = Math.round(best!.heights[line]!)
    let x = 0
    for (let place = 1; place <= count; place++) {
      // The number of tiles so far is also the index of the next picture. The last in a line takes
      // what is left, which keeps the right edge even despite rounding.
      const own = place === count ? width - x : Math.round(cropped[tiles.length]! * best!.heights[line]!)
      tiles.push({ x, y, width: own, height })
      x += own + GAP
    }
    y += height + GAP
  })
  return tiles
}

/** How many pictures each line may hold. */
function lineBreaks(count: number, average: number): number[][] {
  const found: number[][] = []
  const second = average < 0.85 ? 4 : 3
  for (let a = 1; a < count; a++) if (a <= 3 && count - a <= 3) found.push([a, count - a])
  for (let a = 1; a <= 3; a++)
    for (let b = 1; b <= second; b++) {
      const c = count - a - b
      if (c >= 1 && c <= 3) found.push([a, b, c])
    }
  for (let a = 1; a <= 3; a++)
    for (let b = 1; b <= 3; b++)
      for (let c = 1; c <= 3; c++) {
        // Four lines hold at most 3 + 3 + 3 + 4 = 13 pictures, so 14 or more find no break here.
        const d = count - a - b - c
        if (d >= 1 && d <= 4) found.push([a, b, c, d])
      }
  if (found.length > 0) return found
  // More than four lines take: as many lines of three as it needs, and never one picture alone.
  const lines: number[] = []
  // Stopping at 4 or fewer leaves two to four for the last line: 14 becomes 3, 3, 3, 3 and 2.
  let left = count
  for (; left > 4; left -= 3) lines.push(3)
  return [[...lines, left]]
}
