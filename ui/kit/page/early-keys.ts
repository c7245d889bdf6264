import { isWrittenIn } from './keyboard'
import { isCommand, isText } from './keys'
import { hasJustPressed, isTyping } from './presses'

// Hands are quicker than a dialog. What is typed while it is on its way belongs into its first field. And when one without a field
// comes over what somebody is writing, the next letters are no answer to it: they go back to where they were meant.

/** So long a dialog without a field takes no letters, and on as long as somebody types. */
const REST = 1000
/** So long nobody has seen what opened, not even who expected it. */
const UNSEEN = 250
/** A dialog that isn't there by then has failed. */
const PATIENCE = 3000

interface Early {
  text: string
  /** Where the letters belong, if that is known. */
  field: Element | null
  until: number
  /** Somebody has pressed a button for the dialog, and may go on with the keyboard at once. */
  isMeant: boolean
  isSettled?: boolean
}
let early: Early | null = null

/** To be called when a dialog begins to open: it is being fetched, or drawn. */
export function expectDialog(): void {
  const field = isWrittenIn(document.activeElement) ? document.activeElement : null
  if (!early || early.until < performance.now()) early = { text: '', field, until: 0, isMeant: hasJustPressed() && !isTyping() }
  early.until = performance.now() + PATIENCE
  early.isSettled = false
}

/** The dialog is in front, or on its way out. */
export function settleDialog(): void {
  if (!early) return
  early.until = performance.now() + (early.isMeant ? UNSEEN : REST)
  early.isSettled = true
}

/** The same for a field of the page, such as that of a conversation which is only just opening. */
export function expectField(): void {
  expectDialog()
  early!.field = null
  settleDialog()
}

/** For words that were typed for it before it was expected. */
export function typeAhead(text: string): void {
  if (early) early.text += text
}

/** Whether one is on its way, and will have the keyboard. */
export const isDialogExpected = (): boolean => early?.isSettled === false && early.until > performance.now()

/** It is gone, and the keyboard is back where it was. Another one, or a field that letters wait for, may be on its way already. */
export function forgetEarlyKeys(): void {
  if (early?.isSettled && !early.text) early = null
}

/** Fields that take what is typed beside them. Each tells whether it can now. */
export const takers = new Set<() => boolean>()

/** A menu that closes gives the keyboard back to the page, though what was chosen there opens a dialog with a field of its own. */
const isPassing = (field: Element | null): boolean => isDialogExpected() && field !== early!.field && !field?.closest('[role=dialog]')

const MODIFIERS = ['Shift', 'AltGraph', 'CapsLock']

function onKey(event: KeyboardEvent): void {
  // When it was pressed: a busy page hears of it later.
  const { key, timeStamp } = event
  const { activeElement } = document
  if (!early || early.until < timeStamp || isCommand(event)) return
  if (isWrittenIn(activeElement) && !isPassing(activeElement)) return
  if ([...takers].some((canTake) => canTake())) return
  if (isText(key)) early.text += key
  else if (key === 'Backspace') early.text = [...early.text].slice(0, -1).join('')
  // Whoever goes through the dialog's buttons, or has called for it, has seen it.
  else if (key !== 'Enter' || (early.isMeant && early.isSettled)) return void (MODIFIERS.includes(key) || (early.until = 0))
  early.until = Math.max(early.until, timeStamp + REST)
  event.preventDefault()
  event.stopImmediatePropagation()
}

function onFocus({ target }: FocusEvent): void {
  if (!early) return
  if (!isWrittenIn(target as Element)) {
    // Unless letters wait for a field: a button gets the keyboard back for a moment before that has it.
    if (early.isSettled && !early.text && !(target as Element).matches('[role=dialog]')) early.until = 0
    return
  }
  if (isPassing(target as Element)) return
  const { text, field, until } = early
  early = null
  const isNew = field !== target
  if (isNew && (field || until < performance.now())) return
  queueMicrotask(() => {
    if (isNew) toEnd(target as Element)
    if (text) document.execCommand('insertText', false, text)
  })
}

/** Browsers put the caret before a text that stands there already. */
function toEnd(field: Element): void {
  if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) return
  const { length } = field.value
  // Null where a field knows no caret, as those for e-mail addresses.
  if (length > 0 && field.selectionStart === 0 && field.selectionEnd === 0) field.setSelectionRange(length, length)
}

export function followEarlyKeys(signal: AbortSignal): void {
  const options = { capture: true, signal }
  window.addEventListener('keydown', onKey, options)
  window.addEventListener('focusin', onFocus, options)
  // A press is an answer.
  window.addEventListener('pointerdown', () => early && (early.until = 0), options)
}
