/*
 * Offers editing commands for the text field in a menu. All but paste go through the browser's
 * execCommand under their own id; paste reads the clipboard asynchronously and inserts the text
 * itself, so it is added separately at the end.
 */
import type { RefObject } from 'react'
import { CommandMenu, type MenuCommand } from '../../kit/components/CommandMenu'
import { insertText } from './caret'

const COMMANDS = [
  { id: 'selectAll', icon: 'Checkbox' },
  { id: 'undo', icon: 'Undo' },
  { id: 'redo', icon: 'Redo' },
  { id: 'copy', icon: 'Copy' },
  { id: 'cut', icon: 'Cut' },
] as const

/** The composer's own right-click menu. */
export function ComposeMenu({
  place,
  field,
  onClose,
}: {
  place: { x: number; y: number } | null
  field: RefObject<HTMLTextAreaElement | null>
  onClose: () => void
}) {
  const commands: MenuCommand[] = COMMANDS.map(({ id, icon }) => ({
    textId: `contextmenu.compose.${id}`,
    icon,
    startsGroup: id === 'copy',
    run: () => {
      // execCommand works on whatever has the focus, so the field needs it first.
      field.current?.focus()
      document.execCommand(id)
    },
  }))
  const paste = async () => {
    const text = await navigator.clipboard.readText()
    // The field is checked after the wait, as it may be gone once the clipboard has answered.
    if (text && field.current) insertText(field.current, text)
  }
  commands.push({
    textId: 'contextmenu.compose.paste',
    icon: 'Paste',
    isDisabled: !navigator.clipboard?.readText,
    run: () => void paste().catch((error) => console.warn('The clipboard was not read', error)),
  })
  return <CommandMenu anchor={place} commands={commands} onClose={onClose} />
}
