/*
 * Shows a menu at the given place and runs the chosen command on the text field. Each command is
 * wrapped so that it waits for the menu to close, gives the field its focus back and only then
 * acts. A failure, such as a refused clipboard, is logged and goes no further.
 */
import type { RefObject } from 'react'
import { CommandMenu, type MenuCommand } from '../../kit/components/CommandMenu'
import { UndoIcon } from '../../kit/icons'
import { travel } from '../../kit/page/undo'
import { insertText } from './caret'

type Field = HTMLTextAreaElement

const selected = ({ value, selectionStart, selectionEnd }: Field) => value.slice(selectionStart, selectionEnd)

/** Its `run` finds the field with focus and selection as they were before the menu opened. */
const COMMANDS: readonly (Omit<MenuCommand, 'run'> & { run: (field: Field) => unknown })[] = [
  { textId: 'contextmenu.compose.selectAll', icon: 'Checkbox', run: (field) => field.select() },
  { textId: 'contextmenu.compose.undo', icon: 'Undo', run: (field) => travel(field, 'undo') },
  {
    textId: 'contextmenu.compose.redo',
    picture: <UndoIcon className="-scale-x-100 rtl:scale-x-100" />,
    run: (field) => travel(field, 'redo'),
  },
  { textId: 'contextmenu.compose.copy', icon: 'Copy', startsGroup: true, run: (field) => navigator.clipboard.writeText(selected(field)) },
  {
    textId: 'contextmenu.compose.cut',
    icon: 'Cut',
    // The text is removed only after the clipboard has taken it; if writing is refused, the
    // selection stays in the field.
    run: async (field) => {
      await navigator.clipboard.writeText(selected(field))
      insertText(field, '')
    },
  },
  {
    textId: 'contextmenu.compose.paste',
    icon: 'Paste',
    run: async (field) => {
      const text = await navigator.clipboard.readText()
      // Inserting an empty text would only delete the selection, as cutting does.
      if (text) insertText(field, text)
    },
  },
]

/** As long as the closing menu holds the focus. */
const CLOSING = 100

/** The composer's own right-click menu. */
export function ComposeContextMenu({
  place,
  field,
  onClose,
}: {
  place: { x: number; y: number } | null
  field: RefObject<Field | null>
  onClose: () => void
}) {
  const isNothingSelected = !field.current || selected(field.current) === ''
  const canRead = Boolean(navigator.clipboard?.readText)
  // Keyed by textId; a command that is not listed here stays enabled.
  const disabled: Record<string, boolean> = {
    'contextmenu.compose.copy': isNothingSelected,
    'contextmenu.compose.cut': isNothingSelected,
    'contextmenu.compose.paste': !canRead,
  }
  const commands = COMMANDS.map(({ run, ...command }) => ({
    ...command,
    isDisabled: disabled[command.textId ?? ''] ?? false,
    run: () =>
      void setTimeout(async () => {
        // Looked up after the delay, since the field may have been replaced or removed by then.
        const element = field.current
        if (!element) return
        element.focus()
        try {
          // Without await, a rejection from copy, cut or paste would slip past the catch.
          await run(element)
        } catch (error) {
          console.warn('The browser keeps the clipboard to itself', error)
        }
      }, CLOSING),
  }))
  return <CommandMenu anchor={place} commands={commands} onClose={onClose} />
}
