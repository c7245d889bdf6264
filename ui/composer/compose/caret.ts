import { beginChange } from '../../kit/page/undo'

interface InsertOptions {
  /** The place of the new text; without it what is selected. */
  from?: number
  to?: number
  /** The focus stays elsewhere, so that no on-screen keyboard comes up. */
  isInPlace?: boolean
}

/**
 * Puts a text into the field as if it had been typed: the browser can undo it, and the field tells of the change itself. Setting
 * the value would throw the field's history away.
 */
export function insertText(
  field: HTMLTextAreaElement,
  text: string,
  { from = field.selectionStart, to = field.selectionEnd, isInPlace = false }: InsertOptions = {},
): void {
  beginChange(field)
  if (!isInPlace) {
    field.focus()
    field.setSelectionRange(from, to)
    if (document.execCommand?.('insertText', false, text)) return
  }
  field.setRangeText(text, from, to, 'end')
  field.dispatchEvent(new InputEvent('input', { bubbles: true, inputType: 'insertText', data: text }))
}
