/*
 * Switches between the emoji picker and the sticker picker, with the choice held in local state.
 * The tabs, and with them the stickers, exist only when the caller can take a sticker. Only the
 * chosen picker is mounted, so changing tabs discards the other one's scroll place and active
 * category.
 */
import { useState } from 'react'
import type { StickerArg } from '../../../../api'
import { cx } from '../../components/cx'
import { SmileyIcon, StickersIcon } from '../../icons'
import { useKitTexts } from '../../texts'
import { pressInPlace } from '../EmojiButton'
import { EmojiPicker, type EmojiPickerProps } from './EmojiPicker'
import { StickerPicker } from './StickerPicker'

export interface EmojiStickerPanelProps extends EmojiPickerProps {
  /**
   * Leaving this out removes the tab bar and keeps the emoji picker showing, whatever `tab` holds.
   */
  onSticker?: (sticker: StickerArg) => void
}

/** Emoji and stickers, one at a time, with the tabs below. */
export function EmojiStickerPanel({ onSelect, onSticker, className }: EmojiStickerPanelProps) {
  const text = useKitTexts()
  const [tab, setTab] = useState<'emoji' | 'stickers'>('emoji')
  return (
    <div className={cx('flex min-h-0 flex-col', className)}>
      {tab === 'emoji' || !onSticker ? (
        <EmojiPicker onSelect={onSelect} className="flex-1" />
      ) : (
        <StickerPicker onSelect={onSticker} className="flex-1" />
      )}
      {onSticker && (
        <div className="flex h-11 shrink-0 items-center justify-center gap-2 border-dividerBorder border-t">
          {(['emoji', 'stickers'] as const).map((id) => {
            // The tabs act through `pressInPlace`, so changing them does not take the focus from
            // the text field.
            const Drawing = id === 'emoji' ? SmileyIcon : StickersIcon
            return (
              <button
                key={id}
                type="button"
                aria-label={text(id)}
                aria-pressed={tab === id}
                className={cx('flex h-8 w-14 items-center justify-center rounded-full', tab === id && 'bg-background-backgroundDark')}
                {...pressInPlace(() => setTab(id))}
              >
                <Drawing color={tab === id ? 'primary' : 'secondary'} className="w-5.5" />
              </button>
            )
          })}
        </div>
      )}
    </div>
  )
}
