/**
 * A stretch of a conversation's history of which nothing is missing on this device, in epoch milliseconds. The newest one has no
 * end: whatever is written from now on belongs to it. One without a beginning reaches back to the first message.
 */
export interface Piece {
  readonly from: number
  readonly to: number
}

/** In the order of dates, each with a gap before the next. */
export type Pieces = readonly Piece[]

/** Adds a stretch. What it meets, or follows by a millisecond, becomes one piece with it. */
export function join(pieces: Pieces, stretch: Piece): Pieces {
  let { from, to } = stretch
  const apart = pieces.filter((piece) => {
    if (piece.to + 1 < stretch.from || piece.from - 1 > stretch.to) return true
    from = Math.min(from, piece.from)
    to = Math.max(to, piece.to)
    return false
  })
  return [...apart, { from, to }].sort((a, b) => a.from - b.from)
}

export const pieceAt = (pieces: Pieces, date: number): Piece | null => pieces.find(({ from, to }) => from <= date && date <= to) ?? null

export const newestPiece = (pieces: Pieces): Piece | null => pieceAt(pieces, Number.POSITIVE_INFINITY)

/** A message has just been written: it and all that follow belong to the newest piece. */
export const receive = (pieces: Pieces, date: number): Pieces => join(pieces, { from: date, to: Number.POSITIVE_INFINITY })
