/*
 * Decodes a PNG into raw bytes, four to a pixel in the order red, green, blue, alpha, with rows
 * from top to bottom. It walks the chunks for the size and the compressed data, inflates that data
 * as one stream, then undoes the filter of each row from bytes it has already decoded.
 */
import { inflateSync } from 'node:zlib'

/** The pixels of a picture of our own making: eight bits a channel with transparency, not interlaced. */
export function readPng(file: Buffer): { width: number; height: number; pixels: Uint8Array } {
  const data: Buffer[] = []
  let [width, height] = [0, 0]
  for (let at = 8; at < file.length; ) {
    const length = file.readUInt32BE(at)
    const type = file.toString('latin1', at + 4, at + 8)
    const chunk = file.subarray(at + 8, at + 8 + length)
    if (type === 'IHDR') {
      width = chunk.readUInt32BE(0)
      height = chunk.readUInt32BE(4)
      if (chunk.toString('hex', 8, 13) !== '0806000000')
        throw new Error('Only pictures with 8 bits of red, green, blue and alpha can be read')
    } else if (type === 'IDAT') data.push(chunk)
    // Besides its data a chunk has twelve bytes: length, type and a checksum, which isn't compared
    // here.
    at += length + 12
  }
  const rows = inflateSync(Buffer.concat(data))
  const stride = width * 4
  const pixels = new Uint8Array(stride * height)
  for (let y = 0, from = 0; y < height; y++) {
    // Each row starts with its filter's number, so it takes stride + 1 bytes of `rows`.
    const filter = rows[from++]!
    for (let x = 0; x < stride; x++) {
      const at = y * stride + x
      const left = x < 4 ? 0 : pixels[at - 4]!
      const up = y === 0 ? 0 : pixels[at - stride]!
      const corner = x < 4 || y === 0 ? 0 : pixels[at - stride - 4]!
      // The byte array keeps the low eight bits, as the filters expect: 200 + 100 is stored as 44.
      pixels[at] = rows[from++]! + [0, left, up, (left + up) >> 1, nearest(left, up, corner)][filter]!
    }
  }
  return { width, height, pixels }
}

/** Whichever neighbour lies nearest to left + up - corner. */
function nearest(left: number, up: number, corner: number): number {
  // With left 10, up 20 and corner 12 the estimate is 18, the distances are 8, 2 and 6, and `up`
  // wins. Ties go to left, then up, as PNG demands.
  const [toLeft, toUp, toCorner] = [Math.abs(up - corner), Math.abs(left - corner), Math.abs(left + up - 2 * corner)]
  if (toLeft <= toUp && toLeft <= toCorner) return left
  return toUp <= toCorner ? up : corner
}
