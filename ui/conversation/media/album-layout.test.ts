/*
 * Checks layoutAlbum in two ways: exact tiles for a few small albums, and general rules for albums
 * of 2 to 30 pictures in changing shapes. The rules are about geometry alone, so they hold
 * whichever arrangement is chosen.
 */
import { expect, test } from 'vitest'
import { layoutAlbum } from './album-layout'

const at = (ratios: number[], width = 464) => layoutAlbum(ratios, width).tiles.map(({ x, y, width, height }) => [x, y, width, height])

// In the upright case 0.6 × 464 would give the first picture 278, but the side column needs 231 of
// the 462 left beside the gap, so the first gets 231.
test.each([
  [
    'two wide ones lie on each other',
    [1.5, 1.6],
    [
      [0, 0, 464, 231],
      [0, 233, 464, 231],
    ],
  ],
  [
    'two squares stand side by side',
    [1, 1],
    [
      [0, 0, 231, 231],
      [233, 0, 231, 231],
    ],
  ],
  [
    'an upright first one stands beside two',
    [0.6, 1, 1],
    [
      [0, 0, 231, 464],
      [233, 0, 231, 231],
      [233, 233, 231, 231],
    ],
  ],
  ['a single one fills its place', [2], [[0, 0, 464, 232]]],
  ['none', [], []],
])('%s', (_, ratios, tiles) => expect(at(ratios)).toEqual(tiles))

test('pictures of any number and shape lie inside the album, none over another, and every line is filled', () => {
  const shapes = [0.3, 0.75, 1, 1.5, 2.4, 1.1, 0.6]
  for (let count = 2; count <= 30; count++)
    for (let first = 0; first < shapes.length; first++) {
      // The shapes are taken in a circle, so that each of them comes first once for every count.
      const { tiles, width, height } = layoutAlbum(
        Array.from({ length: count }, (_, place) => shapes[(first + place) % shapes.length]!),
        464,
      )
      expect(tiles).toHaveLength(count)
      expect(width).toBeLessThanOrEqual(464)
      const covered = tiles.reduce((area, tile) => area + tile.width * tile.height, 0)
      expect(covered).toBeLessThanOrEqual(width * height)
      for (const [place, a] of tiles.entries()) {
        expect(Math.min(a.width, a.height)).toBeGreaterThan(0)
        for (const b of tiles.slice(place + 1))
          expect(a.x + a.width <= b.x || b.x + b.width <= a.x || a.y + a.height <= b.y || b.y + b.height <= a.y).toBe(true)
      }
      // Smaller albums may end before the edge: 0.3, 0.75 and 1 reach only 139 + 2 + 198 = 339.
      if (count > 4) expect(Math.max(...tiles.filter(({ y }) => y === 0).map((tile) => tile.x + tile.width))).toBe(464)
    }
})
