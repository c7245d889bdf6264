/*
 * Draws an album's items as tiles in one box. The layout is computed from the proportions of the
 * items, and each tile is then placed by percentages of the box, so the arrangement holds when a
 * narrow parent makes the box smaller than its computed width.
 */
import type { UiMessage } from '../../../app/messages/message'
import type { CardData } from '../content/cards/data'
import { NotSupportedContent } from '../content/cards/people-and-places'
import { readAlbum } from './album-items'
import { ALBUM_WIDTH, layoutAlbum } from './album-layout'
import { PhotoMessageView } from './Picture'
import { VideoMessage } from './Video'

const percent = (part: number, whole: number) => `${(100 * part) / whole}%`

/** Several pictures as one message. */
export function AlbumMessageView({ data, message }: { data: CardData; message?: UiMessage }) {
  const { items } = readAlbum(data)
  // An item lacking either measure counts as square, which also keeps a zero height out of the
  // division.
  const { tiles, width, height } = layoutAlbum(
    items.map(({ w, h }) => (w && h ? w / h : 1)),
    ALBUM_WIDTH,
  )
  if (items.length === 0) return <NotSupportedContent />
  return (
    <div
      dir="ltr"
      data-testid="album"
      className="relative max-w-full overflow-hidden rounded-[inherit]"
      style={{ width, aspectRatio: `${width} / ${height}` }}
    >
      {items.map((item, index) => {
        // Tiles are matched to items by index, so the layout has to give one for each item, in the
        // same order.
        const tile = tiles[index]!
        const Drawing = item.content === 'video' ? VideoMessage : PhotoMessageView
        return (
          <span
            key={index}
            className="absolute block"
            style={{
              left: percent(tile.x, width),
              top: percent(tile.y, height),
              width: percent(tile.width, width),
              height: percent(tile.height, height),
            }}
          >
            <Drawing content={item as never} isTile {...(message && { message })} />
          </span>
        )
      })}
    </div>
  )
}
