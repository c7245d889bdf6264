/*
 * Lays one image over everything else and tells its caller when it should go. It has no open state
 * of its own: the overlay, the close button and useLayer are all given `onClose`, and the picture
 * disappears when the caller passes `isOpen` as false.
 */
import { useRef } from 'react'
import { Dialog } from 'react-aria-components/Dialog'
import { Modal, ModalOverlay } from 'react-aria-components/Modal'
import { IconButton } from '../../kit/components/IconButton'
import { useLayer } from '../../kit/hooks/layers'
import { CloseIcon } from '../../kit/icons'
import { useKitTexts } from '../../kit/texts'

/** One picture over the whole window, put away by Escape or a press beside it. */
export function PictureView({ src, name, isOpen, onClose }: { src: string; name: string; isOpen: boolean; onClose: () => void }) {
  const text = useKitTexts()
  // Null as long as the dialog isn't rendered, so whoever gets this ref has to reckon with that.
  const dialog = useRef<HTMLElement>(null)
  // Called while closed as well, since React needs the same hooks on each render; `isOpen` tells
  // the two states apart.
  useLayer(isOpen, { close: onClose, dialog })
  return (
    <ModalOverlay
      isOpen={isOpen}
      onOpenChange={(next) => !next && onClose()}
      isDismissable
      className="fixed inset-0 z-[110] flex items-center justify-center bg-black/85 data-entering:animate-[fade-in_160ms_ease-out] data-exiting:animate-[fade-in_120ms_ease-in_reverse]"
    >
      <Modal className="data-entering:animate-[pop-in_180ms_cubic-bezier(0.2,0,0,1)]">
        <Dialog ref={dialog} aria-label={name} className="outline-none" data-testid="picture-view">
          <img src={src} alt={name} className="max-h-[88vh] max-w-[92vw] rounded-lg object-contain" />
          <IconButton
            aria-label={text('close')}
            tooltip={false}
            onPress={onClose}
            className="fixed end-4 top-4 bg-black/40 [--color-text-primary:#fff] [--icon-color:#fff]"
          >
            <CloseIcon />
          </IconButton>
        </Dialog>
      </Modal>
    </ModalOverlay>
  )
}
