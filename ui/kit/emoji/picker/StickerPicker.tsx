/*
 * Lists the sticker packs as sections in one scrolling area, under a strip with one button for
 * each pack. A strip button scrolls to its section, and scrolling marks the button of the section
 * at the top. Both directions match packs to sections by index, so the two must be drawn from the
 * same filtered array in the same order.
 */
import { useRef, useState } from 'react'
import type { JsStickerPack, StickerArg } from '../../../../api'
import { useStickerPacks } from '../../../../app/account/live'
import { cx } from '../../components/cx'
import { EmptyScreen } from '../../components/EmptyScreen'
import { StickersIcon } from '../../icons'
import { useKitTexts } from '../../texts'
import { pressInPlace } from '../EmojiButton'

/** The person's sticker packs. A pressed sticker goes to the composer, which knows where it belongs. */
export function StickerPicker({ onSelect, className }: { onSelect: (sticker: StickerArg) => void; className?: string }) {
  const text = useKitTexts()
  // Empty packs go out here, before any index is taken. The strip relies on it, as it draws
  // `stickers[0]` of each pack.
  const packs = useStickerPacks().filter(({ stickers }) => stickers.length > 0)
  const area = useRef<HTMLDivElement>(null)
  const [active, setActive] = useState(0)
  // Read afresh at each use, so it follows packs that come or go. It needs the area to be mounted,
  // which holds for its callers: a scroll and a strip press.
  const blocks = () => [...area.current!.querySelectorAll<HTMLElement>('section')]
  // The area is `relative`, so each `offsetTop` counts from its content's top. The extra pixel
  // absorbs rounding: a section at 300 with the scroll resting at 299.6 still counts as reached.
  const onScroll = () =>
    setActive(
      Math.max(
        0,
        blocks().findLastIndex((block) => block.offsetTop <= area.current!.scrollTop + 1),
      ),
    )
  if (packs.length === 0) return <EmptyScreen picture={<StickersIcon fontSize="40px" />} title={text('noStickers')} className={className} />
  return (
    <div className={cx('flex min-h-0 flex-col', className)}>
      <div className="no-scrollbar flex h-12 shrink-0 items-center gap-1 overflow-x-auto border-dividerBorder border-b px-2">
        {packs.map((pack, index) => (
          <button
            key={pack.id}
            type="button"
            aria-label={pack.name}
            title={pack.name}
            className={cx('shrink-0 rounded-lg p-1', index === active && 'bg-background-backgroundDark')}
            {...pressInPlace(() => area.current!.scrollTo({ top: blocks()[index]!.offsetTop }))}
          >
            <img src={pack.stickers[0]!.url ?? undefined} alt="" className="size-7.5 object-contain" />
          </button>
        ))}
      </div>
      <div ref={area} onScroll={onScroll} className="relative min-h-0 flex-1 overflow-y-auto px-2 pb-2">
        {packs.map((pack) => (
          <Pack key={pack.id} pack={pack} onSelect={onSelect} />
        ))}
      </div>
    </div>
  )
}

/**
 * A sticker without a `url` keeps its empty button and can still be chosen, since `onSelect` gets
 * the content and the pack's id and access hash, not the picture.
 */
const Pack = ({ pack, onSelect }: { pack: JsStickerPack; onSelect: (sticker: StickerArg) => void }) => (
  <section>
    <h3 dir="auto" className="px-1 pt-3 pb-2 font-medium text-typo-secondary text-xs">
      {pack.name}
    </h3>
    <div className="grid grid-cols-[repeat(auto-fill,minmax(4.75rem,1fr))] gap-1">
      {pack.stickers.map(({ id, url, content }) => (
        <button
          key={id}
          type="button"
          aria-label={`${pack.name} ${id}`}
          className="flex aspect-square items-center justify-center rounded-lg hover:bg-background-backgroundLight"
          {...pressInPlace(() => onSelect({ content, packAccessHash: pack.accessHash, packId: pack.id }))}
        >
          {url && <img src={url} alt="" loading="lazy" draggable={false} className="size-17.5 object-contain" />}
        </button>
      ))}
    </div>
  </section>
)
