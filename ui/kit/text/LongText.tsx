import { type ReactNode, useMemo, useState } from 'react'
import { textParts } from '../../../app/chat/text-parts'
import { ShowMore } from '../components/LongList'

/** Nothing that people write for each other comes near this. */
const LONGEST = 8000
/** What each press on "show more" adds. */
const MORE = 32_000
/** The time that a browser takes for a Persian paragraph grows with the square of its length. */
const PARAGRAPH = 2000

/**
 * A text of others, however long. Only the beginning of an endless one is drawn until the reader asks for more. `children` draws a
 * piece of it; without them it stands there as it came.
 */
export function LongText({ text, children = (part) => part }: { text: string; children?: (part: string) => ReactNode }) {
  const [shown, setShown] = useState(LONGEST)
  const isLong = text.length > LONGEST
  const parts = useMemo(() => (isLong ? textParts(text.slice(0, shown), PARAGRAPH) : []), [isLong, text, shown])
  if (!isLong) return children(text)
  return (
    <>
      {parts.map((part, index) => (
        // Pieces only join at the end, so their places name them.
        <span key={index} className="block">
          {children(part)}
        </span>
      ))}
      {text.length > shown && <ShowMore onPress={() => setShown(shown + MORE)} />}
    </>
  )
}
