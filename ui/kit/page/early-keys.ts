import { peerFromPath } from '../../../app/peers/routes'
import { topLayer } from '../hooks/layers'
import {
  hasJustPressed,
  isCommand,
  isText,
  isTyping,
  isWriting,
  isWrittenIn,
  lastDoneAt,
  lastKey,
  layerOf,
  MODIFIERS,
  WAIT,
  whenSeen,
} from './hands'
import { isPressRepeated } from './presses'

// Hands are quicker than a screen. What somebody types belongs to what he has called for last, also before it is there: the letters wait for
// its first field, as long as it takes. That ends when he goes elsewhere, never because time has passed. What he typed until then stays with
// what he typed it for, and the rest belongs to the next. When a dialog without a field comes over what he is writing, the next letters are
// no answer to it: they go back to where they were meant. Those that nothing comes for go where typing goes otherwise.

/** Takes what was typed for something that isn't there yet, once its writer has gone elsewhere. */
type OnLeft = (typed: string) => void

/** What somebody has called for last. */
interface Call {
  /** What he has typed for it. */
  text: string
  /** What is still on its way, such as its code, and then its page. */
  parts: Set<object>
  onLeft: OnLeft | undefined
  /** Where the letters belong, if that is known. */
  field: Element | null
  /**
   * So long, and on as long as somebody types, a dialog without a field takes no letters. Without end while something is on its way, 0 once
   * he has gone elsewhere.
   */
  until: number
  /** He has pressed a button for it, and may go on with the keyboard at once. */
  isMeant: boolean
}
let call: Call | null = null
const begin = (field: Element | null, isMeant: boolean, onLeft?: OnLeft): Call => ({
  text: '',
  parts: new Set(),
  onLeft,
  field,
  until: 0,
  isMeant,
})

/** The address whose page is drawn. */
let shown: string | null = null
const pathHere = () => location.hash.split('?')[0]!
const isPageComing = () => shown !== null && shown !== pathHere()
/** What was typed for conversations that somebody left before they were drawn, by address. It waits there. */
const left = new Map<string, string>()
const isComing = () => (call !== null && call.parts.size > 0) || isPageComing()

function wait(call: Call): () => void {
  const part = {}
  call.parts.add(part)
  call.until = Number.POSITIVE_INFINITY
  return () => {
    call.parts.delete(part)
    settle()
  }
}

/** To be called when a dialog begins to open: it is being fetched, or drawn. Returns what to call when it is in front, or doesn't come. */
export function expectDialog(onLeft?: OnLeft): () => void {
  const field = isWrittenIn(document.activeElement) ? document.activeElement : null
  // Letters may wait already, for what has opened this one.
  const isWaiting = call && call.until > (call.text ? 0 : performance.now())
  if (!call || !isWaiting) call = begin(field, hasJustPressed() && !isTyping())
  call.onLeft ??= onLeft
  return wait(call)
}

/** The same for the field of a conversation that the address names, now or once the given answer has come. */
export function expectField(answer?: Promise<unknown>, onLeft?: OnLeft): void {
  if (!answer && !isPageComing()) return
  const path = pathHere()
  const isConversation = !answer && peerFromPath(path.slice(1)) !== null
  call = begin(null, true, isConversation ? (typed) => left.set(path, typed) : onLeft)
  // An input method writes wherever the keyboard is, and the last conversation is still there.
  const { activeElement } = document
  if (!answer && isWrittenIn(activeElement) && activeElement!.closest('main')) (activeElement as HTMLElement).blur()
  const end = wait(call)
  if (answer) answer.then(end, end)
  else end()
}

/** To be called when the page of another address is drawn, and before it can take the keyboard. Returns what ends that. */
export function showPage(): () => void {
  shown = pathHere()
  const text = left.get(shown)
  if (text) {
    left.delete(shown)
    const { text: more, parts, onLeft } = call ?? begin(null, true)
    call = { text: text + more, parts, onLeft, field: null, until: Number.POSITIVE_INFINITY, isMeant: true }
  }
  settle()
  return () => {
    shown = null
  }
}

/** Whatever was on its way is there, or won't come. */
function settle(): void {
  const settled = call
  whenSeen(() => {
    if (!call || call !== settled || call.until !== Number.POSITIVE_INFINITY || isComing()) return
    call.until = performance.now() + (call.isMeant ? WAIT.look : WAIT.word)
    findField()
  })
}

/** For words that were typed for it before it was expected. */
export function typeAhead(text: string): void {
  if (!text) return
  call ??= begin(null, true)
  call.text += text
  if (!isComing()) findField()
}

/** Whether something is on its way, and will have the keyboard. */
export const isDialogExpected = (): boolean => call?.until === Number.POSITIVE_INFINITY && isComing()

/** A dialog is gone, and the keyboard is back where it was. Another one may be on its way already. */
export function forgetEarlyKeys(): void {
  if (!call || isDialogExpected()) return
  if (call.text) findField()
  else call = null
}

/** Those who take what is typed beside their field. Each gives it when it can now. */
export const takers = new Set<() => HTMLElement | null>()

function taker(): HTMLElement | null {
  for (const take of takers) {
    const field = take()
    if (field) return field
  }
  return null
}

/** Letters that wait for no other field go where typing goes otherwise. */
function findField(): void {
  if (!call?.text || call.field?.isConnected) return
  const field = taker()
  if (field && field === document.activeElement) give(field)
  else field?.focus({ preventScroll: true })
}

/** A menu that closes gives the keyboard back to the page, though what was chosen there opens a dialog with a field of its own. */
const isPassing = (field: Element | null): boolean => isDialogExpected() && field !== call!.field && !field?.closest('[role=dialog]')

/** What was typed at a dialog that was closing, and when the last thing before it was done. */
let late = { text: '', after: 0 }

/** Whether a letter is typed at a dialog that somebody has just closed. It belongs to where the keyboard goes back to. */
export function isLate(event: KeyboardEvent): boolean {
  const { activeElement } = document
  if (!isText(event.key) || isCommand(event) || isWrittenIn(activeElement) || taker()) return false
  // A busy page draws the end of a dialog some letters later.
  const last = lastKey()
  const isClosed = last?.event.key === 'Escape' && last.layer === layerOf(activeElement) && last.layer?.matches('[role=dialog]')
  if (!isClosed && !activeElement?.closest('[data-exiting]')) return false
  const after = lastDoneAt()
  late = { text: (late.after === after ? late.text : '') + event.key, after }
  return true
}

/** To be called when the keyboard is back. */
export function giveLate(): void {
  // Unless somebody has done something else since.
  if (!late.text || late.after !== lastDoneAt() || !isWrittenIn(document.activeElement)) return
  const { text } = late
  late = { text: '', after: 0 }
  document.execCommand('insertText', false, text)
}

/** Whether a key is for what comes, and kept for it. */
export function isEarly(event: KeyboardEvent): boolean {
  const { activeElement } = document
  // Several of these together choose another language.
  if (!call || MODIFIERS.includes(event.key)) return false
  if ((isWrittenIn(activeElement) && !isPassing(activeElement)) || taker()) {
    // The field may have had the keyboard before its letters could be given: they stand before this one.
    if (activeElement === taker()) findField()
    return false
  }
  if (keep(event, call)) return true
  if (!isWriting(event)) letGo()
  return false
}

function keep(event: KeyboardEvent, call: Call): boolean {
  // When it was pressed: a busy page hears of it later.
  const { key, timeStamp } = event
  if (call.until < timeStamp || isCommand(event)) return false
  if (isText(key)) call.text += key
  else if (key === 'Backspace') call.text = [...call.text].slice(0, -1).join('')
  // Whoever goes through a dialog's buttons has seen it. So has whoever answers what he has called for, unless he was writing.
  else if (key !== 'Enter' || (call.isMeant && !call.text && !isDialogExpected())) return false
  // Two messages don't run together. Nothing is sent that its writer hasn't seen.
  else if (call.text && !call.field) call.text += '\n'
  call.until = Math.max(call.until, timeStamp + WAIT.word)
  return true
}

/** Somebody goes elsewhere: what he has called for may come, but has no claim to his letters any more. */
function letGo(): void {
  if (!call) return
  if (!call.field && (isDialogExpected() || !topLayer())) {
    call.onLeft?.(call.text)
    call.onLeft = undefined
    call.text = ''
  }
  call.until = 0
  call.parts.clear()
}

function onFocus({ target }: FocusEvent): void {
  if (!call) return
  if (!isWrittenIn(target as Element)) {
    // Unless letters wait for a field: a button gets the keyboard back for a moment before that has it.
    if (!isDialogExpected() && !call.text && !(target as Element).matches('[role=dialog]')) call.until = 0
  } else if (!isPassing(target as Element)) give(target as Element)
}

function give(target: Element): void {
  const { field, until } = call!
  const isNew = field !== target
  // Once somebody has done something else, the next field isn't the one that they were typed for.
  if (isNew && until === 0 && taker() !== target) return void (call = null)
  queueMicrotask(() => {
    // What lies over it may have taken the keyboard back.
    if (!call || document.activeElement !== target) return
    const { text } = call
    call = null
    if (isNew) toEnd(target)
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
  window.addEventListener('focusin', onFocus, options)
  window.addEventListener('pointerdown', () => isPressRepeated() || letGo(), options)
}
