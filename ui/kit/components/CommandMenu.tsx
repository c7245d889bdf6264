import { type ReactNode, type RefObject, useEffect, useRef, useState } from 'react'
import { Menu, MenuItem, MenuSection } from 'react-aria-components/Menu'
import { Popover } from 'react-aria-components/Popover'
import { Sheet, SheetBackdrop, SheetContent, SheetOverlay } from 'react-aria-components/Sheet'
import { flushSync } from 'react-dom'
import { useIntl } from 'react-intl'
import { capital } from '../../../app/texts'
import { useLayer } from '../hooks/layers'
import { useIsTouch } from '../hooks/layout'
import { CheckIcon, MoreVerticalIcon } from '../icons'
import { Icon } from '../icons/Icon'
import { isMove, isWriting, wasKey } from '../page/hands'
import { useKitTexts } from '../texts'
import { CountBadge } from './CountBadge'
import { cx } from './cx'
import { IconButton, type IconButtonProps } from './IconButton'

/** One entry of a menu or toolbar: a name, a picture, and what it does. */
export interface MenuCommand {
  textId?: string
  /** A text that is no fixed message, such as a name. */
  text?: string
  icon?: string
  /** Drawn in place of the named icon. */
  picture?: ReactNode
  testId?: string
  /** Given for something that is on or off: a mark shows it. */
  isOn?: boolean
  /** How much waits behind it that nobody has read. */
  badge?: number
  isDanger?: boolean
  isDisabled?: boolean
  /** Begins a new group of entries. */
  startsGroup?: boolean
  run(anchor: Element): void
}

export type MenuAnchor = Element | { x: number; y: number }

interface Opening {
  anchor: MenuAnchor | null
  /** Where the menu stands while it fades out. */
  last: MenuAnchor | null
  count: number
  isByKey: boolean
}

/** A menu at an element or at a point of the window; on touch screens a sheet from below. */
export function CommandMenu({
  commands,
  anchor,
  onClose,
  header,
  placement = 'bottom start',
  'aria-label': label,
}: {
  commands: readonly (MenuCommand | false | null | undefined)[]
  /** Null while it is closed. */
  anchor: MenuAnchor | null
  onClose: () => void
  /** Stands above the entries, such as a row of reactions. */
  header?: ReactNode
  placement?: 'bottom start' | 'bottom end' | 'top start' | 'top end'
  'aria-label'?: string
}) {
  const text = useKitTexts()
  const isTouch = useIsTouch()
  useLayer(anchor !== null, { close: onClose, isPassing: true })
  // Each opening is a menu of its own, also while the last one fades out: that would keep the keyboard from it.
  const opening = useRef<Opening>({ anchor: null, last: null, count: 0, isByKey: false })
  if (opening.current.anchor !== anchor) {
    const { last, count, isByKey } = opening.current
    opening.current = anchor ? { anchor, last: anchor, count: count + 1, isByKey: wasKey() } : { anchor, last, count, isByKey }
  }
  const { last, count, isByKey } = opening.current
  const trigger = useRef<Element | null>(null)
  if (last instanceof Element) trigger.current = last
  // Its own: it is emptied when the mark goes, as for a menu at an element after one at a point.
  const mark = useRef<HTMLSpanElement>(null)
  const popover = useRef<HTMLElement>(null)
  useOutside(popover, anchor !== null && !isTouch, isByKey, onClose)

  const isGone = useGone(anchor === null)
  const sheet = useRef<HTMLDivElement>(null)
  useFullHeight(sheet, anchor !== null && isTouch)

  const entries = commands.filter((command) => Boolean(command)) as MenuCommand[]
  const isOpen = useRef(false)
  isOpen.current = anchor !== null
  const run = (command: MenuCommand) => {
    // The second press of a double one, while the menu fades out.
    if (!anchor || !isOpen.current) return
    const element = anchor instanceof Element ? anchor : (document.elementFromPoint(anchor.x, anchor.y) ?? document.body)
    onClose()
    command.run(element)
  }
  const list = <Entries key={count} commands={entries} run={run} label={label ?? text('more')} isLarge={isTouch} isByKey={isByKey} />

  if (isTouch)
    return isGone ? null : (
      <SheetOverlay isOpen={anchor !== null} onOpenChange={(isOpen) => !isOpen && onClose()} className="fixed inset-0 z-[100]">
        <SheetBackdrop className="fixed inset-0 bg-black/45 data-entering:animate-[fade-in_160ms] data-exiting:animate-[fade-in_120ms_reverse]" />
        <Sheet
          ref={sheet}
          className="fixed inset-x-0 bottom-0 mx-auto w-full max-h-[85%] max-w-lg rounded-t-2xl bg-background-backgroundPaper pb-2 shadow-16 data-entering:animate-[rise-in_220ms_cubic-bezier(0.2,0,0,1)] data-exiting:animate-[rise-in_160ms_ease-in_reverse]"
        >
          <SheetContent className="flex max-h-full flex-col overflow-y-auto outline-none" aria-label={label ?? text('more')}>
            <span className="mx-auto my-2 h-1 w-9 shrink-0 rounded-full bg-dividerBorder" />
            {header}
            {list}
          </SheetContent>
        </Sheet>
      </SheetOverlay>
    )

  return (
    <>
      {last && !(last instanceof Element) && (
        <span ref={mark} aria-hidden="true" className="fixed size-0" style={{ left: last.x, top: last.y }} />
      )}
      <Popover
        key={count}
        ref={popover}
        isOpen={anchor !== null}
        onOpenChange={(isOpen) => !isOpen && onClose()}
        triggerRef={last instanceof Element ? trigger : mark}
        aria-label={label ?? text('more')}
        placement={placement}
        offset={last instanceof Element ? 6 : 2}
        className="min-w-48 max-w-xs origin-top overflow-auto rounded-xl border border-dividerBorder bg-background-backgroundPaper shadow-8 outline-none data-entering:animate-[pop-in_120ms_ease-out] data-exiting:animate-[fade-in_80ms_reverse]"
      >
        {header}
        {list}
      </Popover>
    </>
  )
}

const LONGEST_EXIT = 600

/** A sheet leaves by scrolling out of sight. Where something stops it on the way, its shade would stay on the page for good. */
function useGone(isClosed: boolean): boolean {
  const [isGone, setGone] = useState(isClosed)
  if (isGone && !isClosed) setGone(false)
  useEffect(() => {
    if (!isClosed) return
    const timer = setTimeout(() => setGone(true), LONGEST_EXIT)
    return () => clearTimeout(timer)
  }, [isClosed])
  return isGone && isClosed
}

/** As long as a sheet takes to rise, also where it waits for the keyboard first. */
const LONGEST_RISE = 1000

/**
 * A tap beside the field that one writes in also puts the screen's keyboard away, and the window grows while the menu opens. The sheet comes
 * by being scrolled up, and would stay where the lower window ended: below the edge.
 */
function useFullHeight(sheet: RefObject<HTMLElement | null>, isOpen: boolean): void {
  useEffect(() => {
    if (!isOpen) return
    let frame = 0
    let until = 0
    const rise = () => {
      const scroller = sheet.current?.closest('[data-sheet-scroll]')
      // One that hasn't set out yet finds the new height by itself.
      if (scroller && (scroller.scrollTop > 0 || scroller.closest('[data-entering]'))) {
        scroller.scrollTo({ top: scroller.scrollHeight, behavior: 'instant' })
        // It waits for the end of its way.
        scroller.dispatchEvent(new Event('scrollend'))
      }
      // It may only just set out for the old place.
      if (performance.now() < until) frame = requestAnimationFrame(rise)
    }
    const onResize = () => {
      cancelAnimationFrame(frame)
      until = performance.now() + LONGEST_RISE
      rise()
    }
    window.addEventListener('resize', onResize)
    return () => {
      window.removeEventListener('resize', onResize)
      cancelAnimationFrame(frame)
    }
  }, [sheet, isOpen])
}

/**
 * What somebody does without a look at the menu that a press has opened. A right click elsewhere means what lies there; letters are for
 * whatever is written in, never for the entries.
 */
function useOutside(popover: RefObject<HTMLElement | null>, isOpen: boolean, isByKey: boolean, onClose: () => void): void {
  const close = useRef(onClose)
  close.current = onClose
  useEffect(() => {
    if (!isOpen) return
    const onMenu = (event: MouseEvent) => {
      const element = popover.current
      if (!event.isTrusted || !element || (event.target instanceof Node && element.contains(event.target))) return
      event.preventDefault()
      event.stopPropagation()
      const { clientX, clientY } = event
      flushSync(close.current)
      // Only now can the page be reached again.
      const below = document.elementFromPoint(clientX, clientY)
      below?.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true, button: 2, clientX, clientY }))
    }
    let isUsingKeys = isByKey
    const onKey = (event: KeyboardEvent) => {
      isUsingKeys ||= isMove(event)
      if (isUsingKeys) return
      if (isWriting(event)) flushSync(close.current)
      else if (event.key === 'Enter') event.stopPropagation()
    }
    window.addEventListener('contextmenu', onMenu, true)
    window.addEventListener('keydown', onKey, true)
    return () => {
      window.removeEventListener('contextmenu', onMenu, true)
      window.removeEventListener('keydown', onKey, true)
    }
  }, [popover, isOpen, isByKey])
}

function Entries({
  commands,
  run,
  label,
  isLarge,
  isByKey,
}: {
  commands: readonly MenuCommand[]
  run: (command: MenuCommand) => void
  label: string
  isLarge: boolean
  isByKey: boolean
}) {
  const intl = useIntl()
  const text = useKitTexts()
  const groups: { command: MenuCommand; key: string }[][] = []
  commands.forEach((command, index) => {
    if (index === 0 || command.startsGroup) groups.push([])
    groups.at(-1)!.push({ command, key: String(index) })
  })
  const hasPictures = commands.some(({ icon, picture }) => icon || picture)
  return (
    <Menu aria-label={label} className="p-1.5 outline-none" autoFocus={isByKey ? 'first' : true}>
      {groups.map((group) => (
        <MenuSection
          key={group[0]!.key}
          aria-label={label}
          className="not-first:mt-1.5 not-first:border-dividerBorder not-first:border-t not-first:pt-1.5"
        >
          {group.map(({ command, key }) => {
            const name = command.text ?? intl.formatMessage({ id: command.textId })
            return (
              <MenuItem
                key={key}
                id={key}
                textValue={name}
                data-testid={command.testId}
                isDisabled={command.isDisabled}
                onAction={() => run(command)}
                className={cx(
                  'flex cursor-default select-none items-center gap-3 rounded-lg px-2.5 text-sm -outline-offset-2 outline-primary data-focus-visible:outline-2 data-focused:bg-background-backgroundLight data-disabled:opacity-45',
                  isLarge ? 'min-h-12 text-base' : 'min-h-9 py-1',
                  command.isDanger
                    ? 'text-error [--icon-color:var(--color-error)]'
                    : 'text-typo-primary [--icon-color:var(--color-text-secondary)]',
                )}
              >
                {command.picture ?? (command.icon ? <Icon name={command.icon} className="w-5" /> : hasPictures && <span className="w-5" />)}
                <span className="min-w-0 flex-1 truncate">{command.textId ? capital(name) : name}</span>
                {command.badge ? <CountBadge count={command.badge} /> : null}
                {command.isOn && <CheckIcon color="primary" className="w-5" aria-label={text('selected')} />}
              </MenuItem>
            )
          })}
        </MenuSection>
      ))}
    </Menu>
  )
}

/** The button with three dots and the menu it opens. Commands are asked for when it opens. */
export function MenuButton({
  commands,
  children,
  ...rest
}: Omit<IconButtonProps, 'onPress'> & { commands: () => readonly (MenuCommand | false | null | undefined)[] }) {
  const text = useKitTexts()
  const [anchor, setAnchor] = useState<Element | null>(null)
  return (
    <>
      <IconButton aria-label={text('more')} aria-haspopup="menu" {...rest} onPress={(event) => setAnchor(event.target)}>
        {children ?? <MoreVerticalIcon />}
      </IconButton>
      <CommandMenu commands={anchor ? commands() : []} anchor={anchor} onClose={() => setAnchor(null)} placement="bottom end" />
    </>
  )
}
