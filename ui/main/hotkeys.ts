import { useEffect, useRef } from 'react'
import { isCovered, topLayer } from '../kit/hooks/layers'
import { letterOf } from '../kit/page/keyboard'

export interface Hotkey {
  /** As it is shown: "ctrl+s". */
  keyCombination: string
  titleId: string
}

const hotkey = (keyCombination: string, scope: string, name: string): Hotkey => ({
  keyCombination,
  titleId: `modals.hotkeyHelp.${scope}.scopeHotkeys.${name}`,
})

/** Every key combination of the program; the help dialog lists them in this order. */
export const HotkeyDefinitions = {
  global: {
    scopeTitleId: 'modals.hotkeyHelp.global.scopeTitle',
    hotkeys: {
      home: hotkey('ctrl+1', 'global', 'home'),
      workspace: hotkey('ctrl+3', 'global', 'workspace'),
      showcase: hotkey('ctrl+4', 'global', 'showcase'),
      openSettings: hotkey('ctrl+s', 'global', 'openSettings'),
      focusSearchbar: hotkey('ctrl+f', 'global', 'focusSearchbar'),
    },
  },
  taskModal: {
    scopeTitleId: 'modals.hotkeyHelp.taskModal.scopeTitle',
    hotkeys: { deleteTask: hotkey('ctrl+delete', 'taskModal', 'deleteTask') },
  },
} as const

/** Digits and named keys count by their place: with a shift or in Persian they deliver something else. */
const codeOf = (key: string): string => (/^\d$/.test(key) ? `Digit${key}` : key.charAt(0).toUpperCase() + key.slice(1))

export function isPressed({ keyCombination }: Hotkey, event: KeyboardEvent): boolean {
  const parts = keyCombination.split('+')
  const key = parts.at(-1)!
  return (
    (/^[a-z]$/.test(key) ? letterOf(event) === key : event.code === codeOf(key)) &&
    event.ctrlKey === parts.includes('ctrl') &&
    event.shiftKey === parts.includes('shift') &&
    event.altKey === parts.includes('alt') &&
    !event.metaKey
  )
}

/** While a dialog is open, the keys belong to it, and within a field to that. */
const isFor = (scope: 'all' | 'task_modal', { target }: KeyboardEvent): boolean => {
  if (scope === 'all') return !isCovered()
  const isTyping = target instanceof Element && target.matches('input, textarea, [contenteditable="true"]')
  return !isTyping && topLayer()?.dialog?.current?.dataset.testid === 'task-modal'
}

/** Runs the handlers of key combinations as long as the component is shown. */
export function useScopedHotkeys(
  scope: 'all' | 'task_modal',
  hotkeys: readonly { shortcut: Hotkey; handler: (event: KeyboardEvent) => void }[],
): void {
  const latest = useRef(hotkeys)
  latest.current = hotkeys
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      const found = latest.current.find(({ shortcut }) => isPressed(shortcut, event))
      if (!found) return
      if (scope === 'task_modal' && !isFor(scope, event)) return
      event.preventDefault()
      if (isFor(scope, event)) found.handler(event)
    }
    // On the way down: a focused button keeps what reaches it.
    addEventListener('keydown', press, true)
    return () => removeEventListener('keydown', press, true)
  }, [scope])
}
