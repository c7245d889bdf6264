import type { KeyboardEvent } from 'react'

export interface RowKeys {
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
  // Buttons and links in a message have keys of their own.
  if (target !== frame && target !== row) return
  const { key, shiftKey, ctrlKey, altKey, metaKey } = event
  if (ctrlKey || altKey || metaKey) return
  if (key === 'ArrowUp' || key === 'ArrowDown') {
    const next = row ? (key === 'ArrowUp' ? row.previousElementSibling : row.nextElementSibling) : lastInView(frame)
    if (!(next instanceof HTMLElement)) return
    next.focus({ preventScroll: true })
    next.scrollIntoView({ block: 'nearest' })
  } else if (row && (key === 'Enter' || key === 'ContextMenu' || (key === 'F10' && shiftKey))) {
    const { left, top, height } = (row.querySelector('[data-testid=bubble]') ?? row).getBoundingClientRect()
    openMenu(row.dataset.rid!, { x: left + 24, y: top + Math.min(height, 32) })
  } else if (row && key === ' ') select(row.dataset.rid!)
  else return
  event.preventDefault()
}

function lastInView(frame: HTMLElement): Element | null {
  const { bottom } = frame.getBoundingClientRect()
  return [...frame.querySelectorAll('[data-rid]')].findLast((row) => row.getBoundingClientRect().bottom <= bottom + 1) ?? null
}
