/*
 * Opens the emoji and sticker panel from a button, as a pop-up that is placed by measuring that
 * button and drawn through a portal. Whether it is open belongs to the parent; here live only its
 * place and the timer that closes it after the pointer has left. Button and pop-up share that
 * timer, so crossing from one to the other keeps it open. With `hasOwnPanel` no pop-up is drawn
 * and a press just toggles the state.
 */
import { type PointerEvent, Suspense, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { EmptyScreen } from '../../components/EmptyScreen'
import { IconButton } from '../../components/IconButton'
import { useLayer } from '../../hooks/layers'
import { SmileyIcon } from '../../icons'
import { lazyUnit } from '../../lazy-unit'
import { useKitTexts } from '../../texts'
import type { EmojiStickerPanelProps } from './EmojiStickerPanel'

/**
 * The panel's code is fetched when it is first drawn; the Suspense fallback fills the pop-up until
 * then.
 */
const Panel = lazyUnit(async () => ({ default: (await import('./EmojiStickerPanel')).EmojiStickerPanel }))

/**
 * Used both to place the pop-up and to size it, so the two agree. Its classes cap the size in a
 * small window.
 */
const WIDTH = 400
const HEIGHT = 440

export interface EmojiPickerButtonProps extends EmojiStickerPanelProps {
  open: boolean
  setOpen: (isOpen: boolean) => void
  /** The composer shows the panel itself, in place of an on-screen keyboard. */
  hasOwnPanel?: boolean
}

/** The composer's emoji button. A mouse opens the panel by resting on it; the composer keeps focus and caret all the while. */
export function EmojiPickerButton({ open, setOpen, hasOwnPanel, ...panel }: EmojiPickerButtonProps) {
  const text = useKitTexts()
  const button = useRef<HTMLSpanElement>(null)
  const popUp = useRef<HTMLDivElement>(null)
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined)
  const [place, setPlace] = useState<{ left: number; bottom: number } | null>(null)
  const stay = () => clearTimeout(leaving.current)
  // The 50 ms give the pointer time to reach the other element, whose enter handler cancels the
  // close. Clearing first means that one timer at most is pending.
  const leave = ({ pointerType }: PointerEvent) => {
    stay()
    // A finger leaves as soon as it is lifted.
    if (pointerType === 'touch') return
    leaving.current = setTimeout(() => setOpen(false), 50)
  }
  const isShown = open && !hasOwnPanel
  useLayer(isShown, { close: () => setOpen(false) })
  // A layout effect, so the measured place is applied before the browser paints.
  useLayoutEffect(() => {
    if (!isShown) return
    const box = button.current!.getBoundingClientRect()
    const isRtl = getComputedStyle(button.current!).direction === 'rtl'
    // The pop-up lines up with the button's right edge, or its left edge in right-to-left text.
    const left = isRtl ? box.left : box.right - WIDTH
    // At least 8 pixels stay free at the left: a button ending at 380 would give -20, which
    // becomes 8. `bottom` counts from the window's lower edge, so the pop-up ends where the button
    // begins.
    setPlace({ left: Math.max(8, Math.min(left, window.innerWidth - WIDTH - 8)), bottom: window.innerHeight - box.top })
  }, [isShown])
  useEffect(() => {
    if (!isShown) return
    const close = (event: Event) => {
      // The pop-up is not inside the button in the document, so both are checked. A press on the
      // button is left to its own handler.
      if (event instanceof KeyboardEvent ? event.key === 'Escape' : !isInside(event.target, button.current, popUp.current)) setOpen(false)
    }
    document.addEventListener('keydown', close)
    document.addEventListener('pointerdown', close)
    return () => {
      document.removeEventListener('keydown', close)
      document.removeEventListener('pointerdown', close)
    }
  }, [isShown, setOpen])
  // A pending close must not call `setOpen` once the button is gone.
  useEffect(() => () => clearTimeout(leaving.current), [])
  const hover = hasOwnPanel ? {} : { onPointerEnter: stay, onPointerLeave: leave }
  // The pop-up stands beside the button, not in it: else coming back from it would not count as entering the button.
  return (
    <>
      <span
        ref={button}
        className="inline-flex"
        {...hover}
        onPointerEnter={(event) => {
          stay()
          if (!hasOwnPanel && event.pointerType === 'mouse') setOpen(true)
        }}
      >
        <IconButton
          size="large"
          aria-label={text('emoji')}
          aria-expanded={open}
          tooltip={false}
          preventFocusOnPress
          data-testid="emoji-button"
          // A mouse has opened it by coming here; its press must not close it again.
          onPress={({ pointerType }) => setOpen(pointerType === 'mouse' && !hasOwnPanel ? true : !open)}
        >
          <SmileyIcon color={open ? 'primary' : 'secondary'} />
        </IconButton>
      </span>
      {isShown &&
        place &&
        createPortal(
          <div ref={popUp} {...hover} className="fixed z-[95] pb-2" style={place}>
            <div
              className="flex max-h-[calc(100vh-6rem)] max-w-[calc(100vw-1rem)] animate-[pop-in_120ms_ease-out] flex-col overflow-hidden rounded-2xl border border-dividerBorder bg-background-backgroundPaper shadow-8"
              style={{ width: WIDTH, height: HEIGHT }}
            >
              <Suspense fallback={<EmptyScreen isBusy />}>
                <Panel {...panel} className="flex-1" />
              </Suspense>
            </div>
          </div>,
          document.querySelector('.main') ?? document.body,
        )}
    </>
  )
}

const isInside = (target: EventTarget | null, ...places: (Element | null)[]) =>
  target instanceof Node && places.some((place) => place?.contains(target))
