/*
 * Shows pictures and videos in a lightbox that is drawn inside an accessible dialog, under a
 * header with its own buttons. The index held here drives both: the lightbox reports each slide it
 * comes to, and the header then shows the sender, place and actions of that item. Fresh addresses
 * are asked for around the current index and kept by file id; as they arrive the slides are
 * rebuilt, and until then they use the address from the message, or the preview of a picture.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import { Dialog } from 'react-aria-components/Dialog'
import { Modal, ModalOverlay } from 'react-aria-components/Modal'
import { useIntl } from 'react-intl'
import Lightbox, {
  ACTION_CLOSE,
  type ComponentProps,
  type ControllerRef,
  createModule,
  LightboxRoot,
  MODULE_NO_SCROLL,
  MODULE_PORTAL,
  type Plugin,
  type Slide,
  useEvents,
  type ZoomRef,
} from 'yet-another-react-lightbox'
import Video from 'yet-another-react-lightbox/plugins/video'
import Zoom from 'yet-another-react-lightbox/plugins/zoom'
import 'yet-another-react-lightbox/styles.css'
import { openModal } from '../../../app/modals'
import { formatDateByLocale, localizeDigits } from '../../../app/texts'
import { IconButton } from '../../kit/components/IconButton'
import { useLayer } from '../../kit/hooks/layers'
import { AddIcon, CloseIcon, DownloadIcon, ForwardIcon, MinusIcon } from '../../kit/icons'
import { EmojiText } from '../../kit/text/EmojiText'
import type { DialogProps } from '../../main/modals/dialog'
import type { MediaContent } from './album-items'
import { download } from './downloads'
import { addressNow } from './use-address'

/** The viewer stands in a dialog of ours, which keeps the keyboard inside and the page behind it out of reach. */
function Frame({ children, styles, close }: ComponentProps) {
  const { subscribe } = useEvents()
  // In the library it is the portal module that answers this event, and it is replaced here.
  // Without the subscription a click on the backdrop or a pull down would be announced and nothing
  // would close. The effect returns what subscribe gives, so the listener goes with the component.
  useEffect(() => subscribe(ACTION_CLOSE, () => close()), [subscribe, close])
  return (
    <LightboxRoot className="absolute inset-0" style={styles.root}>
      {children}
    </LightboxRoot>
  )
}

/**
 * The library's portal would put the lightbox at the end of the body, outside the dialog and its
 * hold on the focus. Its scroll lock is taken out too, as the modal overlay already keeps the page
 * from scrolling.
 */
const inDialog: Plugin = ({ replace, remove }) => {
  remove(MODULE_NO_SCROLL)
  replace(MODULE_PORTAL, createModule('in-dialog', Frame))
}

function toSlide({ content, w, h, preview }: MediaContent, url: string): Slide {
  // Both measures or neither: a width of 800 with a height of 0 gives a slide without a size.
  const size = { ...(w && h ? { width: w, height: h } : {}) }
  // A video without an address has no sources yet and shows its poster. The preview can't stand in
  // for the source here, as it does for a picture below.
  if (content === 'video') return { type: 'video', ...size, poster: preview, sources: url ? [{ src: url, type: 'video/mp4' }] : [] }
  return { src: url || preview, ...size }
}

/** Pictures over the whole window: on and back, zoom, download, forward. */
export default function MediaViewerModal({ isOpen, onClose, items, at, peer }: DialogProps<'mediaViewer'>) {
  const intl = useIntl()
  // Only the first value of `at` counts; afterwards the lightbox moves the index.
  const [index, setIndex] = useState(at)
  const viewer = useRef<ControllerRef>(null)
  const zoom = useRef<ZoomRef>(null)
  useEffect(() => {
    // The dialog takes the keyboard when it opens; the arrow keys are for the pictures.
    const timer = setTimeout(() => viewer.current?.focus(), 50)
    // A viewer that is gone within the 50 ms must not have its timer still running.
    return () => clearTimeout(timer)
  }, [])
  const urls = useAddresses(items, index)
  // Remade only when the items or an address change, so paging alone hands the lightbox the same
  // slides.
  const slides = useMemo(() => items.map(({ media }) => toSlide(media, urls[media.fileReference.fileId] ?? media.fileUrl)), [items, urls])
  // If the list gets shorter than the index, the item it was opened at is taken, so `at` has to be
  // a valid place in the list.
  const { media, message } = items[index] ?? items[at]!
  // Chosen as for the slide but without the preview: where only a preview is there to see, the
  // download button stays disabled.
  const url = urls[media.fileReference.fileId] ?? media.fileUrl
  const text = (id: string) => intl.formatMessage({ id })
  const dialog = useRef<HTMLElement>(null)
  useLayer(isOpen, { close: onClose, dialog })
  return (
    <ModalOverlay
      isOpen={isOpen}
      onOpenChange={(next) => !next && onClose()}
      UNSTABLE_portalContainer={document.querySelector('.main') ?? document.body}
      className="modal-layer fixed inset-x-0 top-0 z-[110] h-(--visual-viewport-height) bg-black data-entering:animate-[fade-in_160ms_ease-out] data-exiting:animate-[fade-in_120ms_ease-in_reverse]"
    >
      <Modal className="size-full">
        <Dialog
          ref={dialog}
          aria-label={text('contentTypes.photo')}
          data-testid="media-viewer"
          className="flex size-full flex-col text-white outline-none"
        >
          <header
            // Whoever presses a button goes on with the arrow keys.
            onPointerUp={() => setTimeout(() => viewer.current?.focus())}
            className="z-10 flex h-14 shrink-0 items-center gap-1 px-3 [--color-secondary:#fff] [--icon-color:#fff]"
          >
            <div className="min-w-0 flex-1 ps-1">
              {message && (
                <>
                  <bdi className="block truncate font-medium text-sm leading-5">
                    <EmojiText text={message.sender.title} />
                  </bdi>
                  <time className="block truncate text-white/70 text-xs leading-4">
                    {localizeDigits(formatDateByLocale(message.fullDate, 'D MMMM YYYY HH:mm', 'jD jMMMM jYYYY HH:mm'))}
                  </time>
                </>
              )}
            </div>
            {items.length > 1 && (
              <span role="status" dir="ltr" className="px-3 text-sm text-white/80" data-testid="media-place">
                {localizeDigits(`${index + 1} / ${items.length}`)}
              </span>
            )}
            {media.content !== 'video' && (
              <span className="flex gap-1 pointer-coarse:hidden">
                <IconButton
                  aria-label={`${text('modals.editAvatar.zoom')} −`}
                  className="text-white"
                  onPress={() => zoom.current?.zoomOut()}
                >
                  <MinusIcon />
                </IconButton>
                <IconButton
                  aria-label={`${text('modals.editAvatar.zoom')} +`}
                  className="text-white"
                  onPress={() => zoom.current?.zoomIn()}
                >
                  <AddIcon />
                </IconButton>
              </span>
            )}
            <IconButton
              aria-label={text('message.download')}
              isDisabled={!url}
              data-testid="media-download"
              className="text-white"
              onPress={() => url && download({ ...media, fileUrl: url }, true)}
            >
              <DownloadIcon />
            </IconButton>
            {message && peer && (
              <IconButton
                aria-label={text('message.forward')}
                data-testid="media-forward"
                className="text-white"
                onPress={() => {
                  onClose()
                  openModal('forward', { selectedMessages: [{ message, peer }] })
                }}
              >
                <ForwardIcon />
              </IconButton>
            )}
            <IconButton aria-label={text('button.close')} data-testid="media-close" className="text-white" onPress={onClose}>
              <CloseIcon />
            </IconButton>
          </header>
          {/* Logos and stamps are often dark, on nothing. */}
          <div className="relative min-h-0 flex-1 [&_.yarl\_\_button:focus-visible]:outline-2! [&_.yarl\_\_button:focus-visible]:outline-white! [&_.yarl\_\_button:focus-visible]:-outline-offset-4! [&_.yarl\_\_navigation\_next]:m-2 [&_.yarl\_\_navigation\_next]:rounded-full [&_.yarl\_\_navigation\_next]:bg-black/50! [&_.yarl\_\_navigation\_prev]:m-2 [&_.yarl\_\_navigation\_prev]:rounded-full [&_.yarl\_\_navigation\_prev]:bg-black/50! [&_.yarl\_\_slide\_image]:bg-white pointer-coarse:[&_.yarl\_\_navigation\_next]:hidden pointer-coarse:[&_.yarl\_\_navigation\_prev]:hidden">
            <Lightbox
              open
              close={onClose}
              // Where it stands: with each address that comes it looks here again.
              index={index}
              slides={slides}
              plugins={[Video, Zoom, inDialog]}
              on={{ view: ({ index: shown }) => setIndex(shown) }}
              carousel={{ finite: true, padding: 0, imageFit: 'contain' }}
              controller={{ ref: viewer, closeOnBackdropClick: true, closeOnPullDown: true }}
              zoom={{ ref: zoom, maxZoomPixelRatio: 100, scrollToZoom: true }}
              labels={{ Previous: text('button.previous'), Next: text('button.next') }}
              render={{
                // The header has these buttons already, and the library would draw its own over
                // the picture. A single item gets no arrows either, as there is nowhere to go.
                buttonClose: () => null,
                buttonZoom: () => null,
                ...(items.length > 1 ? {} : { buttonPrev: () => null, buttonNext: () => null }),
              }}
            />
          </div>
        </Dialog>
      </Modal>
    </ModalOverlay>
  )
}

/** The addresses of the picture shown and its neighbours. Those that came with the messages may have run out. */
function useAddresses(items: DialogProps<'mediaViewer'>['items'], index: number): Readonly<Record<string, string>> {
  // Kept by file id and not by index, so an answer that comes after the reader has moved on still
  // reaches the right slide.
  const [urls, setUrls] = useState<Readonly<Record<string, string>>>({})
  useEffect(() => {
    // At index 5 these are items 4, 5 and 6; at index 0 only 0 and 1. Without the lower bound, -1
    // would count from the end of the list and a longer one would give nothing. Past the end,
    // slice simply stops.
    for (const { media } of items.slice(Math.max(0, index - 1), index + 2)) {
      const { fileId } = media.fileReference
      // The first address of a file stays. Coming back to a picture asks again, but the same
      // object is then returned, so React sees no change, the slides aren't rebuilt and a playing
      // video keeps its source. The update works on the latest state because several answers may
      // arrive close together. An empty answer is dropped, which leaves the address from the
      // message in use.
      void addressNow(media).then((url) => url && setUrls((known) => (known[fileId] ? known : { ...known, [fileId]: url })))
    }
  }, [items, index])
  return urls
}
