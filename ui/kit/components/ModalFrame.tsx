import {
  type CSSProperties,
  createContext,
  type FormEvent,
  type ReactNode,
  type RefObject,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { Dialog } from 'react-aria-components/Dialog'
import { Modal, ModalOverlay } from 'react-aria-components/Modal'
import { useIntl } from 'react-intl'
import { ask } from '../../../app/modals'
import { useKeyboardReturn } from '../hooks/keyboard'
import { LayerAround, useLayer } from '../hooks/layers'
import { isTouch } from '../hooks/layout'
import { expectDialog } from '../page/early-keys'
import { firstField } from '../page/keyboard'
import { Button } from './Button'
import { cx } from './cx'
import { ErrorBoundary } from './ErrorBoundary'
import { DialogContext } from './fields/draft'
import { ReadingContext, useReading } from './fields/reading'
import { ModalHeader, type ModalHeaderProps } from './ModalHeader'

const WIDTHS = { xs: 'max-w-[444px]', sm: 'max-w-[600px]', md: 'max-w-[900px]', lg: 'max-w-[1200px]' } as const

const DISCARD = 'modals.editProfile.discard'

const FULL = 'm-0 h-full max-h-none max-w-none rounded-none data-entering:animate-[slide-in_220ms_cubic-bezier(0.2,0,0,1)]'

// Written out, since the stylesheet is built from the class names found in the source.
const FULL_SCREEN_BELOW = {
  xs: 'max-[27.74rem]:m-0 max-[27.74rem]:h-full max-[27.74rem]:max-h-none max-[27.74rem]:max-w-none max-[27.74rem]:rounded-none max-[27.74rem]:data-entering:animate-[slide-in_220ms_cubic-bezier(0.2,0,0,1)]',
  sm: 'max-[37.49rem]:m-0 max-[37.49rem]:h-full max-[37.49rem]:max-h-none max-[37.49rem]:max-w-none max-[37.49rem]:rounded-none max-[37.49rem]:data-entering:animate-[slide-in_220ms_cubic-bezier(0.2,0,0,1)]',
  md: 'max-[56.24rem]:m-0 max-[56.24rem]:h-full max-[56.24rem]:max-h-none max-[56.24rem]:max-w-none max-[56.24rem]:rounded-none max-[56.24rem]:data-entering:animate-[slide-in_220ms_cubic-bezier(0.2,0,0,1)]',
  always: FULL,
  never: '',
} as const

export interface ModalFrameProps
  extends Pick<ModalHeaderProps, 'titleFormattedMessageId' | 'title' | 'backHandler' | 'actions' | 'hideCloseIcon'> {
  isOpen?: boolean
  onClose: () => void
  /** Something is typed or chosen that isn't saved. Cross, Escape, backdrop and Back ask before it is thrown away. */
  hasChanges?: boolean
  /** The dialog itself keeps what is written for the next time. */
  isKept?: boolean
  /** An editor above a dialog that opens it again with itself: whether it is open, and what is written, are kept there. */
  isPart?: boolean
  /** A question of the dialog's own in place of that one; false, or a promise of it, keeps the dialog open. */
  canClose?: () => boolean | Promise<boolean>
  width?: keyof typeof WIDTHS
  /** The dialog fills the screen on windows narrower than this. */
  fullScreenBelow?: keyof typeof FULL_SCREEN_BELOW
  /** A CSS length; without one the content decides. */
  height?: string
  /** Makes the dialog a form: Enter and the submit button of the foot call it. */
  onSubmit?: () => void
  /** Message id of the submit button that the frame draws; `foot` replaces the whole row. */
  submitTextId?: string
  isBusy?: boolean
  isSubmitDisabled?: boolean
  /** Buttons fixed below the content; `null` for none. */
  foot?: ReactNode
  /** The content brings its own header. */
  noHeader?: boolean
  /** The content brings its own padding and scrolling. */
  isBare?: boolean
  testId?: string
  className?: string
  'aria-label'?: string
  children: ReactNode
}

/** The frame that every dialog stands in: above the screen it belongs to, closed by cross, Escape or a press beside it. */
export function ModalFrame({
  isOpen = true,
  onClose,
  hasChanges,
  isKept,
  isPart = false,
  canClose,
  width = 'sm',
  fullScreenBelow = 'xs',
  height,
  onSubmit,
  submitTextId,
  isBusy,
  isSubmitDisabled,
  foot,
  noHeader,
  isBare,
  testId,
  className,
  children,
  backHandler,
  ...header
}: ModalFrameProps) {
  const dialog = useRef<HTMLElement>(null)
  const isFirst = useContext(LayerAround) === null
  const around = useContext(DialogContext)
  const asking = useRef(false)
  const mayClose = () => {
    if (layer.unsaved > 0) return ask(DISCARD)
    if (hasChanges === false) return true
    if (canClose) return canClose()
    // What is being saved goes on without its dialog.
    return !hasChanges || isBusy || ask(DISCARD)
  }
  const close = async (): Promise<boolean> => {
    if (asking.current) return false
    asking.current = true
    try {
      const answer = mayClose()
      const isClosing = answer === true || (await answer) === true
      if (isClosing) onClose()
      return isClosing
    } finally {
      asking.current = false
    }
  }
  const goBack = async () => {
    if (layer.unsaved === 0 || (await ask(DISCARD))) backHandler!()
  }
  const layer = useLayer(isOpen, {
    dialog,
    close,
    back() {
      if (backHandler) void goBack()
      return backHandler !== undefined
    },
    hasChanges: () => hasChanges ?? canClose !== undefined,
    isBusy: () => isBusy === true,
    isKept: () => isKept ?? ((isFirst || isPart) && around?.isKept === true),
  })
  const reading = useReading(() => {
    // Saved already while it fades out: whoever presses twice means one. And an Enter that comes before the question whether to leave
    // was meant for that.
    if (!isOpen || isBusy || isSubmitDisabled || asking.current) return
    onSubmit?.()
    // What is still wrong may lie out of sight.
    setTimeout(() => {
      const wrong = dialog.current?.querySelector<HTMLElement>('[aria-invalid=true]')
      // Screen readers say what is wrong only of a field that gets the keyboard anew.
      if (wrong === document.activeElement) wrong?.blur()
      wrong?.focus()
    })
  })
  const submit = (event: FormEvent) => {
    event.preventDefault()
    // A form inside a dialog opened from this one bubbles up to here through the component tree.
    event.stopPropagation()
    reading.save(event.currentTarget)
  }
  const Body = onSubmit ? 'form' : 'div'
  const content = (
    <>
      {!noHeader && <ModalHeader {...header} backHandler={backHandler && (() => void goBack())} closeHandler={() => void close()} />}
      <ErrorBoundary>
        <OnceInFront dialog={dialog}>
          <Body className="flex min-h-0 flex-1 flex-col" {...(onSubmit && { onSubmit: submit, noValidate: true })}>
            {/* On a low window the content scrolls; what cuts off its own would otherwise be pressed flat first. */}
            <div
              className={cx(
                'relative flex min-h-0 flex-1 flex-col',
                !isBare && 'overflow-y-auto px-6 pt-3 pb-6 [&>*:not(.min-h-0)]:shrink-0',
              )}
            >
              {children}
            </div>
            {foot !== undefined
              ? foot && <ModalFoot>{foot}</ModalFoot>
              : submitTextId && (
                  <ModalFoot>
                    <SubmitButton textId={submitTextId} isBusy={isBusy} disabled={isSubmitDisabled} />
                  </ModalFoot>
                )}
          </Body>
        </OnceInFront>
      </ErrorBoundary>
    </>
  )
  const latestClose = useRef(close)
  latestClose.current = close
  const label = header['aria-label']
  // Not made anew with every key that somebody types: all buttons of the dialog would be drawn again, also those in long lists.
  const overlay = useMemo(
    () => (
      <ModalOverlay
        isOpen={isOpen}
        onOpenChange={(next) => {
          if (!next) void latestClose.current()
        }}
        isDismissable
        // On phones it shows only once the keyboard is there. Whoever taps before has seen nothing to tap beside.
        shouldCloseOnInteractOutside={() => !(Number.parseFloat(getComputedStyle(dialog.current!.closest('.modal-layer')!).opacity) < 1)}
        // A second press on what fades out is no press beside the dialog below.
        {...(!isOpen && { 'data-react-aria-top-layer': true })}
        UNSTABLE_portalContainer={document.querySelector('.main') ?? document.body}
        // A dialog on a dialog darkens the page only a little more.
        className="modal-layer fixed inset-x-0 top-0 z-[100] flex h-(--visual-viewport-height) items-center justify-center low:items-start low:overflow-y-auto bg-black/45 [.modal-layer~&]:bg-black/20 data-entering:animate-[fade-in_160ms_ease-out] data-exiting:animate-[fade-in_120ms_ease-in_reverse]"
      >
        <Modal
          className={cx(
            'm-4 flex max-h-[calc(100%-2rem)] w-full min-w-0 flex-col overflow-hidden rounded-2xl bg-background-backgroundPaper shadow-16 data-entering:animate-[pop-in_180ms_cubic-bezier(0.2,0,0,1)] data-exiting:pointer-events-none',
            height && 'h-(--height)',
            WIDTHS[width],
            FULL_SCREEN_BELOW[fullScreenBelow],
            fullScreenBelow !== 'never' && 'low:min-h-80',
            className,
          )}
          style={{ '--height': height } as CSSProperties}
        >
          <Dialog ref={dialog} aria-label={label} data-testid={testId} className="flex min-h-0 flex-1 flex-col outline-none">
            <Content />
          </Dialog>
        </Modal>
      </ModalOverlay>
    ),
    [isOpen, height, width, fullScreenBelow, className, label, testId],
  )
  return (
    <LayerAround value={layer}>
      <ReadingContext value={reading}>
        <ContentContext value={content}>{overlay}</ContentContext>
      </ReadingContext>
    </LayerAround>
  )
}

/** What the nearest frame holds. */
const ContentContext = createContext<ReactNode>(null)
const Content = () => useContext(ContentContext)

/** A field that takes the keyboard before its dialog is in front loses it again to the dialog below. */
function OnceInFront({ dialog, children }: { dialog: RefObject<HTMLElement | null>; children: ReactNode }) {
  const [isInFront, setInFront] = useState(false)
  const settle = useRef(() => {})
  useLayoutEffect(() => {
    settle.current = expectDialog()
    return settle.current
  }, [])
  useEffect(() => {
    if (isInFront) settle.current()
    else setInFront(true)
  }, [isInFront])
  useKeyboard(dialog)
  useKeyboardReturn()
  return isInFront && children
}

/** The row beside one that was taken out with what had the keyboard. */
function rowBeside(changes: readonly MutationRecord[], held: Element | null): HTMLElement | undefined {
  for (const { removedNodes, nextSibling, previousSibling } of changes)
    for (const node of removedNodes)
      if (node !== held && node.contains(held))
        return [nextSibling, previousSibling].find(
          (other): other is HTMLElement => other instanceof HTMLElement && other.isConnected && other.nodeName === node.nodeName,
        )
}

/**
 * Gives the keyboard on when the focused element vanishes or is switched off: to the first field of what came in its place, such as the
 * next step, to the next row of a list that one just shortened, or to the dialog. Keys, Escape among them, would otherwise reach nobody.
 */
function useKeyboard(dialog: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const element = dialog.current
    if (!element) return
    let isHere = false
    let held: Element | null = null
    let row: HTMLElement | undefined
    const follow = () => {
      isHere = element.contains(document.activeElement)
      if (isHere) held = document.activeElement
      row = undefined
    }
    follow()
    const isNowhere = () => document.activeElement === document.body || document.activeElement?.matches(':disabled')
    let timer: ReturnType<typeof setTimeout> | undefined
    const observer = new MutationObserver((changes) => {
      if (!isHere || !isNowhere()) return
      for (const { addedNodes } of changes)
        for (const node of addedNodes) {
          const field = node instanceof Element && node.isConnected && !isTouch() && firstField(node)
          if (field) return field.focus()
        }
      // On its way from one field to the next the focus is nowhere for a moment, too. A drawn frame later it has gone to the first button:
      // that is the cross, and whoever presses Enter twice would leave.
      clearTimeout(timer)
      row = rowBeside(changes, held) ?? row
      if (row) row.tabIndex = -1
      const next = row ?? element
      timer = setTimeout(() => {
        const focused = document.activeElement
        if (isNowhere() || focused === element || focused === element.querySelector('button')) next.focus()
      })
    })
    document.addEventListener('focusin', follow)
    observer.observe(element, { subtree: true, childList: true, attributeFilter: ['disabled'] })

    return () => {
      document.removeEventListener('focusin', follow)
      observer.disconnect()
      clearTimeout(timer)
    }
  }, [dialog])
}

/** The row of buttons below a dialog's content, the main one last. */
export function ModalFoot({ children, className }: { children: ReactNode; className?: string }) {
  return <div className={cx('flex shrink-0 flex-wrap items-center justify-end gap-2 px-6 py-4', className)}>{children}</div>
}

/** The button beside the main one, for dialogs that draw their own. It asks before changes are thrown away, as the cross does. */
export function CancelButton() {
  const intl = useIntl()
  const layer = useContext(LayerAround)
  return (
    <Button color="secondary" onPress={() => void layer?.close()} className="px-4">
      {intl.formatMessage({ id: 'button.cancel' })}
    </Button>
  )
}

function SubmitButton({ textId, isBusy, disabled }: { textId: string; isBusy?: boolean; disabled?: boolean }) {
  const intl = useIntl()
  return (
    <>
      <CancelButton />
      <Button type="submit" variant="contained" isBusy={isBusy} disabled={disabled} data-testid="submit-button">
        {intl.formatMessage({ id: textId })}
      </Button>
    </>
  )
}

/** Pages inside one dialog: a deeper page comes in from the end of the line, the way back from its start. */
export function ModalPages({ page, depth, children }: { page: string; depth: number; children: ReactNode }) {
  const last = useRef(depth)
  const way = useRef(1)
  if (last.current !== depth) {
    way.current = depth > last.current ? 1 : -1
    last.current = depth
  }
  return (
    <div
      key={page}
      style={{ '--way': way.current } as CSSProperties}
      className="flex min-h-0 flex-1 flex-col animate-[slide-page_180ms_cubic-bezier(0.2,0,0,1)]"
    >
      {children}
    </div>
  )
}
