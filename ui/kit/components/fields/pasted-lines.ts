import type { ClipboardEvent } from 'react'

/**
 * An `onPaste` for a field of one line, or for what stands around it, in which a list is being made: the browser would join pasted lines.
 * `take` gets the entries, which come in place of the field's text. A single line is pasted as always.
 */
export const pastedLines =
  (take: (entries: string[]) => void) =>
  (event: ClipboardEvent): void => {
    const { value, selectionStart, selectionEnd } = event.target as HTMLInputElement
    const pasted = event.clipboardData.getData('text/plain')
    if (entriesOf(pasted).length < 2) return
    event.preventDefault()
    take(entriesOf(value.slice(0, selectionStart ?? value.length) + pasted + value.slice(selectionEnd ?? value.length)))
  }

/** What stands before the entries of a list. Word processors have letters of symbol fonts there, with a tab behind them. */
const BULLET = /^(?:[•·‣⁃◦▪▫●○■□☐☑☒✓✔–—*-](?:\s+|$)|[oqvØü§]\t\s*)/

const entriesOf = (text: string): string[] => text.split(/[\r\n\u2028\u2029]+/).flatMap((line) => line.trim().replace(BULLET, '') || [])
