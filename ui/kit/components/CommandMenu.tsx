import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { Menu, MenuItem, MenuSection } from 'react-aria-components/Menu'
import { Popover } from 'react-aria-components/Popover'
import { Sheet, SheetBackdrop, SheetContent, SheetOverlay } from 'react-aria-components/Sheet'
import { useIntl } from 'react-intl'
import { useLayer } from '../hooks/layers'
import { useIsTouch } from '../hooks/layout'
import { CheckIcon, MoreVerticalIcon } from '../icons'
import { Icon } from '../icons/Icon'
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
  badge?: number
  isDanger?: boolean
  isDisabled?: boolean
  /** Begins a new group of entries. */
  startsGroup?: boolean
  run(anchor: Element): void
}

export type MenuAnchor = Element | { x: number; y: number }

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
  const trigger = useRef<Element | null>(null)
  const [point, setPoint] = useState<{ x: number; y: number } | null>(null)
  const pointElement = useRef<HTMLSpanElement>(null)
  const isPoint = anchor !== null && !(anchor instanceof Element)
  useLayoutEffect(() => {
    if (isPoint) setPoint(anchor as { x: number; y: number })
    else if (anchor) trigger.current = anchor as Element
  }, [anchor, isPoint])

  const entries = commands.filter((command) => Boolean(command)) as MenuCommand[]
  const isOpen = useRef(false)
  isOpen.current = anchor !== null
  const run = (command: MenuCommand) => {
    // The second press of a double one, while the menu fades out.
    if (!isOpen.current) return
    const element = anchor instanceof Element ? anchor : (document.elementFromPoint(point?.x ?? 0, point?.y ?? 0) ?? document.body)
    onClose()
    command.run(element)
  }
  const list = <Entries commands={entries} run={run} label={label ?? text('more')} isLarge={isTouch} />

  if (isTouch)
    return (
      <SheetOverlay isOpen={anchor !== null} onOpenChange={(isOpen) => !isOpen && onClose()} className="fixed inset-0 z-[100]">
        <SheetBackdrop className="fixed inset-0 bg-black/45 data-entering:animate-[fade-in_160ms] data-exiting:animate-[fade-in_120ms_reverse]" />
        <Sheet className="fixed inset-x-0 bottom-0 mx-auto w-full max-h-[85%] max-w-lg rounded-t-2xl bg-background-backgroundPaper pb-2 shadow-16 data-entering:animate-[rise-in_220ms_cubic-bezier(0.2,0,0,1)] data-exiting:animate-[rise-in_160ms_ease-in_reverse]">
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
      {point && isPoint && <span ref={pointElement} aria-hidden="true" className="fixed size-0" style={{ left: point.x, top: point.y }} />}
      <Popover
        isOpen={isPoint ? point !== null : anchor !== null}
        onOpenChange={(isOpen) => !isOpen && onClose()}
        triggerRef={isPoint ? pointElement : trigger}
        aria-label={label ?? text('more')}
        placement={placement}
        offset={isPoint ? 2 : 6}
        className="min-w-48 max-w-xs origin-top overflow-auto rounded-xl border border-dividerBorder bg-background-backgroundPaper shadow-8 outline-none data-entering:animate-[pop-in_120ms_ease-out] data-exiting:animate-[fade-in_80ms_reverse]"
      >
        {header}
        {list}
      </Popover>
    </>
  )
}

function Entries({
  commands,
  run,
  label,
  isLarge,
}: {
  commands: readonly MenuCommand[]
  run: (command: MenuCommand) => void
  label: string
  isLarge: boolean
}) {
  const intl = useIntl()
  const groups: { command: MenuCommand; key: string }[][] = []
  commands.forEach((command, index) => {
    if (index === 0 || command.startsGroup) groups.push([])
    groups.at(-1)!.push({ command, key: String(index) })
  })
  const hasPictures = commands.some(({ icon, picture }) => icon || picture)
  return (
    <Menu aria-label={label} className="p-1.5 outline-none" autoFocus="first">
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
                <span className={cx('min-w-0 flex-1 truncate', command.textId && 'first-letter:uppercase')}>{name}</span>
                {command.badge ? <CountBadge count={command.badge} /> : null}
                {command.isOn && <CheckIcon color="primary" className="w-5" />}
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
