/*
 * Draws a long list as a window: boxes placed by hand inside a spacer as tall as all rows
 * together. The heights of the rows go to `useRowWindow`, which says which slice to draw and
 * where, and both scrolling and the keyboard tell it when to move. The focus stays on the list
 * itself, while `active` names the row the keys have reached. A click or Enter opens a row, or
 * toggles it once something is selected. A long press leaves its mark in the `press` ref, where
 * the click that follows finds it.
 */
import { type KeyboardEvent, memo, type PointerEvent, type SyntheticEvent, useId, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { useLocation } from 'react-router'
import type { UiPeer } from '../../../app/peers/peer'
import { useStore } from '../../../app/state'
import { useShared } from '../../kit/components/fields/PersonMark'
import { MovingRows } from '../../kit/components/MovingRows'
import { isTouch, textScale } from '../../kit/hooks/layout'
import { openMenu } from '../menus/menu'
import { DialogRow } from './DialogRow'
import { dialogCommands } from './dialog-commands'
import { ContactRow, JoinRow, PeerRow } from './FoundRow'
import { nameOf, type Row, rowHeight } from './rows'
import { SelectionStore, toggleSelected } from './selection'
import type { OpenRow } from './use-open-row'
import { useRowWindow } from './window'

/**
 * In milliseconds. It is the delay of the timer and also the limit for the events' time stamps, so
 * both agree on what is long.
 */
const LONG_PRESS = 400
/**
 * Rows that Page Up and Page Down move by, however tall the list is.
 */
const PAGE = 8

/** How far each list was scrolled when another one took its place. */
const positions = new Map<string, number>()

/** The rows of the side bar. Only those in sight are drawn, so the work doesn't grow with their number. */
export function RecentList({
  rows,
  open,
  networkName,
  name,
}: {
  rows: readonly Row[]
  /**
   * Best kept the same between renders: it is handed to the memoised row content, which is drawn
   * again when it changes.
   */
  open: OpenRow
  networkName: string
  /** Tells one list from the next; each is found again where it was left. What a search finds has none and begins at its top. */
  name?: string
}) {
  const intl = useIntl()
  const id = useId()
  const list = useRef<HTMLDivElement>(null)
  const drawn = useRef<HTMLDivElement>(null)
  const heights = useMemo(() => rows.map((row) => textScale() * rowHeight(row)), [rows])
  const { pathname } = useLocation()
  const selected = useStore(SelectionStore)
  // The key and not the index, so the mark stays with its row when the order changes. If the row
  // is gone, `activeIndex` becomes -1.
  const [active, setActive] = useState<string | null>(null)
  // `held` is the peer this press has selected, or null. It has to outlast the lifting of the
  // finger, because the click comes after that and must still see it.
  const press = useRef<{ timer?: ReturnType<typeof setTimeout>; began: number; held: UiPeer | null }>({ began: 0, held: null })

  // Makes the effect below run again when a list with the same name, or none, begins with another
  // header. New rows under the same header leave the scrolling alone.
  const first = rows[0]?.kind === 'header' ? rows[0].key : ''
  // biome-ignore lint/correctness/useExhaustiveDependencies: the kind of list is what matters
  useLayoutEffect(() => {
    setActive(null)
    // In a layout effect, so it happens before the browser paints and the old place isn't seen in
    // the new list. No name or no stored place means 0.
    list.current!.scrollTop = (name && positions.get(name)) || 0
  }, [name, first])
  const view = useRowWindow(list, heights)

  const isShared = useShared(useMemo(() => rows.map(nameOf), [rows]))
  const activeIndex = active === null ? -1 : rows.findIndex(({ key }) => key === active)
  // Compares whole parts of the path, so `u2` doesn't count as open in `/im/u21`.
  const isOpen = (key: string) => pathname.split('/').includes(key)

  const choose = (row: Row) => {
    // Only dialog rows can be selected. The other kinds open even while a selection stands.
    const peer = row.kind === 'dialog' ? row.dialog.peer.peer : null
    if (peer && selected.length > 0) toggleSelected(peer)
    else open(row)
  }

  const move = (to: number, way: 1 | -1) => {
    // Targets beyond either end stop at that end. Without rows this gives -1, no row is found and
    // nothing moves.
    let next = Math.min(rows.length - 1, Math.max(0, to))
    // A header can't be active, so it is stepped over, or back from at the edge. Arrow Up from row
    // 1 to a header at 0 would lead to -1, so it returns to 1. It is a single step: two headers in
    // a row would leave the second one active.
    if (rows[next]?.kind === 'header') next += next + way >= 0 && next + way < rows.length ? way : -way
    const row = rows[next]
    if (!row) return
    setActive(row.key)
    view.reveal(next)
  }

  const pressKey = (event: KeyboardEvent) => {
    // Keys pressed inside a row bubble up to here but aren't meant for the list.
    if (event.target !== event.currentTarget) return
    const row = rows[activeIndex]
    // With nothing active the index is -1: Arrow Down goes to 0 and Page Down to 7, while Arrow Up
    // and Page Up are held at 0.
    const moves: Record<string, () => void> = {
      ArrowDown: () => move(activeIndex + 1, 1),
      ArrowUp: () => move(activeIndex - 1, -1),
      PageDown: () => move(activeIndex + PAGE, 1),
      PageUp: () => move(activeIndex - PAGE, -1),
      Home: () => move(0, 1),
      End: () => move(rows.length - 1, -1),
      Enter: () => row && choose(row),
      ' ': () => row?.kind === 'dialog' && toggleSelected(row.dialog.peer.peer),
      ContextMenu: () => row && showMenu(row, document.getElementById(`${id}-${row.key}`)!),
    }
    // Shift+F10 counts as the menu key. Keys that aren't in the table are left to the browser.
    const act = moves[event.shiftKey && event.key === 'F10' ? 'ContextMenu' : event.key]
    if (!act) return
    event.preventDefault()
    act()
  }

  const showMenu = (row: Row, anchor: Element | { x: number; y: number }) => {
    if (row.kind === 'dialog') openMenu(anchor, dialogCommands(row.dialog))
  }

  // A finger that stays selects; one that scrolls or lifts doesn't.
  const pressStart = (event: PointerEvent, row: Row) => {
    // Before the check below, so that it happens for each press: a `held` left by an earlier long
    // press would swallow the next click, whichever row it is on.
    Object.assign(press.current, { began: event.timeStamp, held: null })
    if (event.button !== 0 || row.kind !== 'dialog') return
    const { peer } = row.dialog.peer
    press.current.timer = setTimeout(() => {
      press.current.held = peer
      toggleSelected(peer)
    }, LONG_PRESS)
  }
  // Lifting, cancelling, leaving the row, scrolling and the context menu all end here, and several
  // may come for one press. A second call finds either no `held` or a time past the limit, and
  // changes nothing.
  const pressEnd = ({ timeStamp }: SyntheticEvent) => {
    const { timer, began, held } = press.current
    clearTimeout(timer)
    // A busy page may hear of it only after that time, though it was a short press.
    if (!held || timeStamp - began >= LONG_PRESS) return
    // The timer had fired although the press was short, say from 1000 to 1080. Clearing this lets
    // the coming click open the row, and the second toggle undoes the first.
    press.current.held = null
    toggleSelected(held)
  }

  return (
    <div
      ref={list}
      role="listbox"
      tabIndex={0}
      aria-label={intl.formatMessage({ id: 'sidebar.recents.recent' })}
      aria-activedescendant={activeIndex >= 0 ? `${id}-${active}` : undefined}
      aria-multiselectable={selected.length > 0 || undefined}
      data-testid="recent-list"
      onScroll={(event) => {
        pressEnd(event)
        // Stored at each scroll, so the place is already known when another list takes over.
        if (name) positions.set(name, list.current!.scrollTop)
        view.onScroll()
      }}
      onKeyDown={pressKey}
      onFocus={(event) => {
        // Only for focus that came by keyboard; a pointer picks its row itself. It starts at the
        // open conversation, or at the top where `findIndex` gives -1.
        if (event.target === event.currentTarget && activeIndex < 0 && event.currentTarget.matches(':focus-visible'))
          move(
            Math.max(
              0,
              rows.findIndex(({ key }) => isOpen(key)),
            ),
            1,
          )
      }}
      onBlur={() => setActive(null)}
      className="min-h-0 flex-1 overflow-y-auto outline-none [scrollbar-gutter:stable] pointer-coarse:no-scrollbar"
    >
      <MovingRows list={drawn} rows={rows} />
      <div ref={drawn} className="relative" style={{ height: view.total + 8 }}>
        {rows.slice(view.from, view.to).map((row, offset) => {
          // Heights, tops and the active row go by the place in the whole list, not in the slice.
          const index = view.from + offset
          const place = { top: view.topOf(index), height: heights[index] }
          if (row.kind === 'header')
            return (
              <div key={row.key} role="presentation" style={place} className="absolute inset-x-0 flex items-end px-5 pb-2">
                <span className="truncate font-medium text-sm text-typo-secondary">
                  {intl.formatMessage({ id: row.textId })} {row.name}
                </span>
              </div>
            )
          // A join row is compared with the address by its group's id, the others by their own
          // key.
          const peerKey = row.kind === 'join' ? `g${row.group.id}` : row.key
          const state = { isActive: index === activeIndex, isCurrent: isOpen(peerKey) }
          const isSelected = selected.some(({ key }) => key === row.key)
          return (
            // biome-ignore lint/a11y/useKeyWithClickEvents: the list has the keyboard and names the active row
            // biome-ignore lint/a11y/useFocusableInteractive: the same
            <div
              key={row.key}
              id={`${id}-${row.key}`}
              role="option"
              aria-selected={isSelected || state.isCurrent}
              data-testid="recent-item"
              data-key={peerKey}
              style={place}
              className="absolute inset-x-0 cursor-pointer select-none py-0.5"
              onClick={() => !press.current.held && choose(row)}
              onPointerDown={(event) => pressStart(event, row)}
              onPointerUp={pressEnd}
              onPointerCancel={pressEnd}
              onPointerLeave={pressEnd}
              onContextMenu={(event) => {
                if (row.kind !== 'dialog') return
                event.preventDefault()
                // Stops the timer, which would otherwise select the row while its menu is open.
                pressEnd(event)
                // There, a long press is the way to select.
                if (!isTouch()) showMenu(row, { x: event.clientX, y: event.clientY })
              }}
            >
              <RowContent
                row={row}
                {...state}
                isShared={isShared(nameOf(row))}
                isSelected={isSelected}
                networkName={networkName}
                open={open}
              />
            </div>
          )
        })}
      </div>
    </div>
  )
}

/** Scrolling moves the window; what stays in it isn't drawn again. */
const RowContent = memo(function RowContent({
  row,
  isShared,
  isSelected,
  networkName,
  open,
  ...state
}: {
  /**
   * Headers are drawn by the list itself, so the switch needs no case for them.
   */
  row: Exclude<Row, { kind: 'header' }>
  isActive: boolean
  isCurrent: boolean
  isShared: boolean
  isSelected: boolean
  networkName: string
  open: OpenRow
}) {
  switch (row.kind) {
    case 'dialog':
      return <DialogRow dialog={row.dialog} {...state} isShared={isShared} isSelected={isSelected} />
    case 'contact':
      return <ContactRow contact={row.contact} {...state} isShared={isShared} />
    case 'peer':
      return <PeerRow result={row.result} {...state} />
    case 'join':
      return <JoinRow group={row.group} network={networkName} {...state} />
  }
})
