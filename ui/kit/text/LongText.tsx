import { type ReactNode, useMemo, useState } from 'react'
import { asRead } from '../../../api/direction'
import { LONGEST_SHOWN_TEXT } from '../../../api/limits'
import { textParts } from '../../../app/chat/text-parts'
import { ShowMore } from '../components/LongList'

/** What each press on "show more" adds. */
const MORE = 32_000
/** The time that a browser takes for a Persian paragraph grows with the square of its length. */
const PARAGRAPH = 2000
/** A line takes at least as much room as so many characters. */
const LINE = 40

/** Where the beginning of a text ends that has this much room. */
function endOf(text: string, room: number): number {
  let left = room
  for (let at = 0; at < text.length; ) {
    if (left <= 0) return at
    const next = text.indexOf('\n', at) + 1 || text.length
    if (next - at > left) return at + left
    left -= Math.max(next - at, LINE)
    at = next
  }
  return text.length
}

/**
 * A text of others, however long. Only the beginning of an endless one is drawn until the reader asks for more. `children` draws a
 * piece of it; without them it stands there as it came.
 */
export function LongText({ text, children = asRead }: { text: string; children?: (part: string) => ReactNode }) {
  const [shown, setShown] = useState(LONGEST_SHOWN_TEXT)
  const isLong = useMemo(() => endOf(text, LONGEST_SHOWN_TEXT) < text.length, [text])
  const end = isLong ? endOf(text, shown) : text.length
  const parts = useMemo(() => (isLong ? textParts(text.slice(0, end), PARAGRAPH) : []), [isLong, text, end])
  if (!isLong) return children(text)
  return (
    <>
      {parts.map((part, index) => (
        // Pieces only join at the end, so their places name them.
        <span key={index} className="block">
          {children(part)}
        </span>
      ))}
      {text.length > end && <ShowMore onPress={() => setShown(shown + MORE)} />}
    </>
  )
}
