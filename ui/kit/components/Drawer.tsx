/*
 * Shows its children in a modal panel over a shade, for as long as the caller says so. The drawer
 * keeps no open state: closing is only asked for through `onClose`, and the panel leaves once
 * `isOpen` turns false.
 */
import { type ReactNode, useRef } from 'react'
import { Dialog } from 'react-aria-components/Dialog'
import { Modal, ModalOverlay } from 'react-aria-components/Modal'
import { LayerAround, useLayer } from '../hooks/layers'
import { cx } from './cx'

/** A panel that slides in over the start of the screen. */
export function Drawer({
  isOpen,
  onClose,
  'aria-label': label,
  className,
  children,
}: {
  isOpen: boolean
  /**
   * Called for a press on the shade or Escape, and also handed to the layer as its way to close.
   */
  onClose: () => void
  'aria-label': string
  /**
   * Goes to the panel, not to the shade around it.
   */
  className?: string
  children: ReactNode
}) {
  const dialog = useRef<HTMLElement>(null)
  // Handed down through `LayerAround`, so that the children know which layer they are in.
  const layer = useLayer(isOpen, { close: onClose, dialog })
  return (
    <ModalOverlay
      isOpen={isOpen}
      onOpenChange={(next) => !next && onClose()}
      isDismissable
      className="fixed inset-0 z-[90] bg-black/45 data-entering:animate-[fade-in_200ms] data-exiting:animate-[fade-in_160ms_reverse]"
    >
      <Modal
        className={cx(
          'absolute inset-y-0 start-0 w-80 max-w-[85vw] bg-background-backgroundPaper shadow-16 data-entering:animate-[slide-in_220ms_cubic-bezier(0.2,0,0,1)] data-exiting:animate-[slide-in_160ms_ease-in_reverse]',
          className,
        )}
      >
        <Dialog ref={dialog} aria-label={label} className="flex h-full flex-col overflow-y-auto outline-none">
          <LayerAround value={layer}>{children}</LayerAround>
        </Dialog>
      </Modal>
    </ModalOverlay>
  )
}
