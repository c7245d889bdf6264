import { type FocusEvent, type KeyboardEvent, type MouseEvent, type RefObject, useLayoutEffect, useRef } from 'react'
import { isPressed } from '../../kit/page/hands'

interface RowKeys {
  /** Opens the menu of a row at a point. */
  openMenu(rid: string, at: { x: number; y: number }): void
  select(rid: string): void
}

const rowAt = (element: Element | null) => element?.closest<HTMLElement>('[data-rid]') ?? null

/** The list without a mouse: arrows go from message to message, Enter opens a message's menu, the space bar selects it. */
export function onListKey(event: KeyboardEvent<HTMLElement>, { openMenu, select }: RowKeys): void {
  const frame = event.currentTarget
  const target = event.target as HTMLElement
  const row = rowAt(target)
  const { key, shiftKey, ctrlKey, altKey, metaKey } = event
  // Buttons and links in a message have keys of their own, but for the arrows.
  if (target !== frame && target !== row && !(/^Arrow(Up|Down)$/.test(key) && target.matches('button, a'))) return
  if (ctrlKey || altKey || metaKey) return
  if (key === 'ArrowUp' || key === 'ArrowDown') {
    const next = row ? (key === 'ArrowUp' ? row.previousElementSibling : row.nextElementSibling) : lastInView(frame)
    if (!(next instanceof HTMLElement)) return
    next.focus({ preventScroll: true })
    next.scrollIntoView({ block: 'nearest' })
  } else if (row && ((key === 'Enter' && !isPressed(row)) || key === 'ContextMenu' || (key === 'F10' && shiftKey))) {
    openMenu(row.dataset.rid!, placeOn(row))
  } else if (row && key === ' ' && !isPressed(row)) select(row.dataset.rid!)
  else return
  event.preventDefault()
}

/** A screen reader's press reaches the row itself. A finger or a mouse meets something in it, or the gap between two people's messages. */
export function onListClick({ target }: MouseEvent, { openMenu }: RowKeys): void {
  if (target instanceof HTMLElement && rowAt(target) === target && !isPressed(target)) openMenu(target.dataset.rid!, placeOn(target))
}

function placeOn(row: HTMLElement): { x: number; y: number } {
  const { left, top, height } = (row.querySelector('[data-testid=bubble]') ?? row).getBoundingClientRect()
  return { x: left + 24, y: top + Math.min(height, 32) }
}

/** When the row that has the keyboard goes, as after it was deleted, its neighbour takes over. Returns what the list does on focus. */
export function useRowFocus(rows: RefObject<HTMLElement | null>): (event: FocusEvent) => void {
  const focused = useRef<{ row: HTMLElement; place: number } | null>(null)
  const passOn = ({ row, place }: { row: HTMLElement; place: number }) => {
    focused.current = null
    const { children } = rows.current!
    const next = children[Math.min(place, children.length - 1)]
    // Whoever had pressed the row goes on writing.
    if (next instanceof HTMLElement && !isPressed(row)) next.focus({ preventScroll: true })
  }
  useLayoutEffect(() => {
    if (!focused.current || focused.current.row.isConnected) return
    if (document.activeElement === document.body) passOn(focused.current)
    // The dialog that asked about the row may still be closing: it gives the keyboard back to the list.
    else if (!document.activeElement?.closest('.modal-layer')) focused.current = null
  })
  return ({ target }) => {
    const row = rowAt(target)
    if (!row && focused.current && !focused.current.row.isConnected) return passOn(focused.current)
    focused.current = row && { row, place: [...rows.current!.children].indexOf(row) }
  }
}

function lastInView(frame: HTMLElement): Element | null {
  const { bottom } = frame.getBoundingClientRect()
  return [...frame.querySelectorAll('[data-rid]')].findLast((row) => row.getBoundingClientRect().bottom <= bottom + 1) ?? null
}
